#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigure3DVoxarDialog.h"

#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr int executableEdit = 5653, browseExecutable = 5522, directoryEdit = 5681, browseDirectory = 5521;

}

DMConfigure3DVoxarDialog::DMConfigure3DVoxarDialog(const DMVoxarConfiguration& edited, QWidget* parent)
    : Dialog("Configure 3D Voxar", parent), configuration(edited) {
    QLayout* const fields = Grid({
        {"&Executable path:", New<QLineEdit>(executableEdit), New<QPushButton>(browseExecutable, "&Browse...")},
        {"&Temporary directory:", New<QLineEdit>(directoryEdit), New<QPushButton>(browseDirectory, "B&rowse...")},
    });
    SetContent(Column({fields, Explanation("While Voxar shows images, they are in the temporary directory.")}));
    constexpr int lettersOfPath = 40;
    Control(executableEdit)->setMinimumWidth(lettersOfPath * fontMetrics().averageCharWidth());
    Bind(executableEdit, configuration.executable);
    Bind(directoryEdit, configuration.temporaryDirectory);
    OnClick(browseExecutable, [this] {
        BrowseInto(executableEdit, platform::FileDialogKind::OpenFile, platform::LoadString(text::BrowseExecutable));
    });
    OnClick(browseDirectory, [this] {
        BrowseInto(directoryEdit, platform::FileDialogKind::Folder, platform::LoadString(text::BrowseDirectory));
    });
}

void DMConfigure3DVoxarDialog::OnOK() {
    if (!ReadControls() || !Accept(executableEdit, CheckProgram(configuration.executable)))
        return;
    if (configuration.temporaryDirectory.empty())
        return (void)Refuse(directoryEdit, "Please choose a folder.");
    EndDialog(platform::IDOK);
}
