#include "WorklistViewer/QualityControl/Dialogs/DMQCLoginDialog.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QLabel>
#include <QLineEdit>

DMQCLoginDialog::DMQCLoginDialog(QWidget* parent) : Dialog("Login for QualityControl", parent) {
    auto* icon = new QLabel(this);
    icon->setPixmap(platform::Picture(20007).GetIcon().pixmap(32, 32));
    auto* message = New<QLabel>(20618, platform::LoadString(text::NotLoggedIn));
    auto* user = New<QLineEdit>(20615);
    auto* secret = New<QLineEdit>(20599);
    secret->setEchoMode(QLineEdit::Password);
    SetContent(Column({
                   Row({icon, message, platform::Stretch()}),
                   Grid({{"User name:", user}, {"Password:", secret}}),
               }),
               {{platform::IDOK, "&Log in"}, {platform::IDCANCEL, "Cancel"}});
    Bind(20615, userName);
    Bind(20599, password);
    const auto enable = [this, user, secret] {
        Enable({platform::IDOK}, !user->text().isEmpty() && !secret->text().isEmpty());
    };
    for (const auto* edit : {user, secret})
        connect(edit, &QLineEdit::textChanged, this, platform::Guarded(enable));
    enable();
}
