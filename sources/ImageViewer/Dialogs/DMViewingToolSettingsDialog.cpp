#include "ImageViewer/Dialogs/DMViewingToolSettingsDialog.h"

#include "Platform/Dialogs/NumberEdit.h"

#include <QCheckBox>

using platform::NumberEdit;

namespace {

enum Controls {
    magnification = 6270,
    glassSize,
    shutterSize,
    lightBoxSize,
    lightBoxWidth,
    lightBoxCentre,
    pairedModeEnabled
};

} // namespace

DMViewingToolSettingsDialog::DMViewingToolSettingsDialog(const ViewingToolSettings& edited, QWidget* parent)
    : Dialog("Viewing Tool Settings", parent), settings(edited) {
    SetContent(Column({
        Group("Magnifier", Grid({
                               {"&Magnification in per cent:", New<NumberEdit>(magnification)},
                               {"Width and height in &pixels:", New<NumberEdit>(glassSize)},
                           })),
        Group("Viewing Shutter", Grid({{"Width and height in pi&xels:", New<NumberEdit>(shutterSize)}})),
        Group("Light Box", Grid({
                               {"Width and height in pix&els:", New<NumberEdit>(lightBoxSize)},
                               {"&Window width (0: half of the image's):", New<NumberEdit>(lightBoxWidth)},
                               {"Window &centre, if there is a width:", New<QLineEdit>(lightBoxCentre)},
                           })),
        New<QCheckBox>(pairedModeEnabled, "Paired mode can be &switched on"),
    }));
    const auto bind = [this](int id, int& value, ViewingToolSettings::Range range) {
        Bind(id, value, range.lowest, range.highest);
    };
    bind(magnification, settings.magnification, settings.magnificationRange);
    bind(glassSize, settings.glassSize, settings.sideRange);
    bind(shutterSize, settings.shutterSize, settings.sideRange);
    bind(lightBoxSize, settings.lightBoxSize, settings.sideRange);
    bind(lightBoxWidth, settings.lightBoxWidth, settings.widthRange);
    Bind(lightBoxCentre, settings.lightBoxCentre);
    Bind(pairedModeEnabled, settings.isPairedModeEnabled);
}
