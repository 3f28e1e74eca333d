#include "ImageViewer/Dialogs/DMWindowLevelDialog.h"

#include "StudyDataModel/Looks/DMWindowLevel.h"

#include <QLineEdit>

namespace {

enum Controls { nameEdit = 6202, centreEdit = 6220, widthEdit };

}

DMWindowLevelDialog::DMWindowLevelDialog(const DMWindowLevel& preset, std::vector<std::string> otherNames,
                                         QWidget* parent)
    : Dialog("Window Level Preset", parent),
      otherNames(std::move(otherNames)),
      name(preset.GetName()),
      centre(preset.GetCenter()),
      width(preset.GetWidth()) {
    SetContent(Grid({
        {"&Name:", New<QLineEdit>(nameEdit)},
        {"Window &centre:", New<QLineEdit>(centreEdit)},
        {"Window &width:", New<QLineEdit>(widthEdit)},
    }));
    Bind(nameEdit, name);
    Bind(centreEdit, centre);
    Bind(widthEdit, width, 1.);
}

void DMWindowLevelDialog::OnOK() {
    if (!ReadControls())
        return;
    if (name.empty())
        return (void)Refuse(nameEdit, "Please enter a name.");
    if (std::ranges::find(otherNames, name) != otherNames.end())
        return (void)Refuse(nameEdit, "Another preset has this name.");
    if (!DMWindowLevel::IsValid(centre, width))
        return (void)Refuse(widthEdit, "No image has such a window.");
    EndDialog(platform::IDOK);
}

void DMWindowLevelDialog::ApplyTo(DMWindowLevel& preset) const {
    preset.SetName(name);
    preset.Set(centre, width);
}
