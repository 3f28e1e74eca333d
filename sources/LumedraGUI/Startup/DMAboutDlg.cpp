#include "LumedraGUI/Startup/DMAboutDlg.h"

#include "LumedraGUI/Startup/ProgramVersion.h"
#include "LumedraGUI/Startup/SplashPicture.h"
#include "Platform/Texts/TextIds.h"

#include <QLabel>

DMAboutDlg::DMAboutDlg(QWidget* parent) : Dialog("About Lumedra Suite", parent) {
    auto* picture = new QLabel(this);
    picture->setPixmap(GetSplashPicture(*this));
    auto* version = New<QLabel>(5964, platform::LoadString(text::ProductName) + " " + GetVersionLine());
    auto* rights = New<QLabel>(5903, platform::LoadString(text::Copyright));
    for (QLabel* text : {version, rights})
        text->setAlignment(Qt::AlignCenter);
    SetContent(Column({picture, version, rights}), {{platform::IDOK, "OK"}});
}
