#include "ImageViewer/Dialogs/DMImageReductionDialog.h"

#include "Platform/Dialogs/NumberEdit.h"

#include <QCheckBox>

namespace {

enum Controls { apply = 6206, windowLevel = 6230, panning, thumbnails, navigation, level1, level2, side1, side2 };

}

DMImageReductionDialog::DMImageReductionDialog(const DMImageReductionConfiguration& edited, QWidget* parent)
    : Dialog("Image Reduction", parent), configuration(edited) {
    SetContent(Column({
        New<QCheckBox>(apply, "&Draw large images with fewer pixels while the mouse moves"),
        Group("When", {New<QCheckBox>(windowLevel, "&Window level"), New<QCheckBox>(panning, "&Panning"),
                       New<QCheckBox>(thumbnails, "&Thumbnails"), New<QCheckBox>(navigation, "&Navigation")}),
        Group("How much",
              Grid({
                  {New<QCheckBox>(level1, "&Half of the pixels of areas above this side length:"),
                   New<platform::NumberEdit>(side1)},
                  {New<QCheckBox>(level2, "A &quarter above this side length:"), New<platform::NumberEdit>(side2)},
              })),
    }));
    Bind(apply, configuration.applyReduction);
    Bind(windowLevel, configuration.windowLevel);
    Bind(panning, configuration.panning);
    Bind(thumbnails, configuration.thumbnails);
    Bind(navigation, configuration.navigation);
    Bind(level1, configuration.reductionLevel1);
    Bind(level2, configuration.reductionLevel2);
    Bind(side1, configuration.reductionLevel1WidthHeight, 1, 65535);
    Bind(side2, configuration.reductionLevel2WidthHeight, 1, 65535);
    for (const int id : {apply, level1, level2})
        OnClick(id, [this] { EnableControls(); });
}

bool DMImageReductionDialog::OnInitDialog() {
    const bool isFocusFree = Dialog::OnInitDialog();
    EnableControls();
    return isFocusFree;
}

void DMImageReductionDialog::EnableControls() {
    const auto isChecked = [this](int id) { return Control<QCheckBox>(id)->isChecked(); };
    Enable({windowLevel, panning, thumbnails, navigation, level1, level2}, isChecked(apply));
    Enable({side1}, isChecked(apply) && isChecked(level1));
    Enable({side2}, isChecked(apply) && isChecked(level2));
}
