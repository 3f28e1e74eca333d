#include "LumedraGUI/Dialogs/Reports/OrientationWarnings.h"

#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Drawing/Picture.h"

#include <QLabel>

namespace {

constexpr const char* notSpecified = "The image does not specify a patient orientation.";
constexpr const char* question = "Is the orientation correct?";

Setting GetSwitch(unsigned command) {
    if (command == command::MeasureCupWearPolyethylene)
        return Setting::HidePolyethyleneOrientationWarning;
    if (command == command::MeasureCupWearMetal)
        return Setting::HideMetalOrientationWarning;
    throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid command id");
}

QWidget* NewDrawing(unsigned number) {
    const platform::Picture picture(number);
    auto* const label = new QLabel;
    label->setAlignment(Qt::AlignCenter);
    label->setPixmap(picture.GetPixmap(picture.GetSize(), label->devicePixelRatioF()));
    return label;
}

} // namespace

DMTotalHipOrientationWarning::DMTotalHipOrientationWarning(QWidget* parent)
    : DMDontDisplayAgainMessageBox(Setting::HideHipOrientationWarning, parent) {
    constexpr unsigned pelvis = 6000;
    SetWarning({notSpecified, "Before doing a total hip measurement the image should be oriented as follows:",
                NewDrawing(pelvis), question});
}

DMCupWearOrientationWarning::DMCupWearOrientationWarning(unsigned command, QWidget* parent)
    : DMDontDisplayAgainMessageBox(GetSwitch(command), parent) {
    constexpr unsigned rightHip = 6128, leftHip = 6129;
    SetWarning({notSpecified, "Before doing a cup wear measurement the image should be oriented as follows:",
                Row({Group("Right Hip", NewDrawing(rightHip)), Group("Left Hip", NewDrawing(leftHip))}), question});
}
