#include "LumedraGUI/Startup/DMLumedraDisclaimerDlg.h"

#include "LumedraGUI/Startup/ProgramVersion.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/Texts/TextIds.h"

#include <QCheckBox>
#include <QFontMetrics>
#include <QLabel>
#include <QPlainTextEdit>

namespace {

// A refused write only means that the user is asked again next time.
void ShowNextTime(bool show) {
    WriteNumber(Setting::ShowDisclaimer, show);
}

void ShowText(QPlainTextEdit& edit, unsigned stringId, int lines) {
    edit.setReadOnly(true);
    edit.setTabChangesFocus(true);
    edit.setPlainText(QString::fromStdString(platform::LoadString(stringId)));
    const QFontMetrics metrics(edit.font());
    edit.setMinimumWidth(metrics.averageCharWidth() * 80);
    edit.setFixedHeight(metrics.lineSpacing() * (lines + 1));
}

} // namespace

DMLumedraDisclaimerDlg::DMLumedraDisclaimerDlg(QWidget* parent) : Dialog("Velto Lumedra Suite Disclaimer", parent) {
    auto* title = New<QLabel>(5934, platform::LoadString(text::Edition));
    auto* conditions = New<QPlainTextEdit>(5651);
    auto* consequences = New<QPlainTextEdit>(5647);
    auto* rights = New<QLabel>(5903, platform::LoadString(text::Copyright));
    auto* version = New<QLabel>(5964, GetVersionLine());
    for (QLabel* text : {title, rights, version})
        text->setAlignment(Qt::AlignCenter);
    ShowText(*conditions, text::DisclaimerConditions, 5);
    ShowText(*consequences, text::DisclaimerConsequences, 3);

    SetContent(Column({
                   Group(5914, "Disclaimer", Column({title, conditions, consequences, rights, version})),
                   New<QCheckBox>(5551, "I have read the disclaimer and understand its contents and do not want to see "
                                        "it again."),
               }),
               {{platform::IDOK, "Accept"}, {platform::IDCANCEL, "Cancel"}});
    Bind(5551, doNotShowAgain);
}

bool DMLumedraDisclaimerDlg::IsToBeShown() {
    return ReadNumber(Setting::ShowDisclaimer) != 0;
}

void DMLumedraDisclaimerDlg::OnOK() {
    if (!ReadControls())
        return;
    ShowNextTime(!doNotShowAgain);
    EndDialog(platform::IDOK);
}

void DMLumedraDisclaimerDlg::OnCancel() {
    ShowNextTime(true);
    EndDialog(platform::IDCANCEL);
}
