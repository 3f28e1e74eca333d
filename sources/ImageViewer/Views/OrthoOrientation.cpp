#include "ImageViewer/Views/OrthoOrientation.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Images/PatientOrientation.h"

#include <cmath>

namespace {

// Where a direction of the screen leads in the patient. Rows and columns of the image lead to these letters.
bool LeadsTo(char letter, char oppositeLetter, PointF direction, const DMTransformation& transformation, char rows,
             char columns) {
    const PointF from = transformation.DisplayToImage({0, 0}), to = transformation.DisplayToImage(direction);
    const float dx = to.x - from.x, dy = to.y - from.y;
    return std::abs(dx) > std::abs(dy) ? rows == (dx > 0 ? letter : oppositeLetter)
                                       : columns == (dy > 0 ? letter : oppositeLetter);
}

std::string GetOrientation(const DMFrame& frame) {
    return frame.GetAttributeValue(tag::PatientOrientation).value_or("");
}

// Of an image that shows both legs: the one on which the component lies. None near the middle, where it comes first.
OrthoSide GetSideBelow(const DMOrthoTemplateAnnotation& component, const DMFrame& frame) {
    if (frame.GetAttributeValue(tag::ImageLaterality) != "B")
        return OrthoSide::None;
    const RECT place = component.GetBoundingRect();
    const SIZE size = frame.GetImageSize();
    const double x = (place.left + place.right) / 2.0 / size.cx - 0.5,
                 y = (place.top + place.bottom) / 2.0 / size.cy - 0.5;
    auto directions = SplitString(GetOrientation(frame), '\\');
    directions.resize(2);
    for (const auto& [direction, distance] : {std::pair(directions[0][0], x), {directions[1][0], y}})
        if (constexpr double nearMiddle = 0.1;
            (direction == 'L' || direction == 'R') && std::abs(distance) > nearMiddle)
            return (direction == 'L') == (distance > 0) ? OrthoSide::Left : OrthoSide::Right;
    return OrthoSide::None;
}

} // namespace

std::optional<bool> IsHipOrientation(const DMPresentationStateManager& state) {
    const auto directions = SplitString(GetOrientation(state.GetFrame()), '\\');
    const auto isKnown = [](std::string_view direction) {
        return !direction.empty() && std::string_view("AFHLPR").find(direction.front()) != std::string_view::npos;
    };
    if (directions.size() != 2 || !std::ranges::all_of(directions, isKnown))
        return std::nullopt;
    const char rows = directions[0].front(), columns = directions[1].front();
    return LeadsTo('L', 'R', {1, 0}, state.GetTransformation(), rows, columns) &&
           LeadsTo('F', 'H', {0, 1}, state.GetTransformation(), rows, columns);
}

bool AreHipsExchanged(const DMFrame& frame, const DMTotalHipMeasurementAnnotation& hips) {
    return AreSidesExchanged(hips.GetPatientOrientation(), GetOrientation(frame));
}

OrthoSide GetStatedSide(const DMFrame& frame) {
    const std::string side = GetSide(*frame.GetImage());
    return side == "L" ? OrthoSide::Left : side == "R" ? OrthoSide::Right : OrthoSide::None;
}

bool IsOnOtherSide(const DMFrame& frame, const DMOrthoProsthesisAnnotation& prosthesis) {
    const OrthoSide stated = GetStatedSide(frame);
    const auto isForOther = [&](const DMOrthoTemplateAnnotation* component) {
        if (!component)
            return false;
        const OrthoSide side = stated != OrthoSide::None ? stated : GetSideBelow(*component, frame);
        return (side != OrthoSide::None && side != component->GetTemplateData().GetId().side) ||
               AreSidesExchanged(component->GetPatientOrientation(), GetOrientation(frame));
    };
    return isForOther(prosthesis.GetComponent(0)) || isForOther(prosthesis.GetComponent(1));
}

bool NeedsMirroredTemplates(const DMPresentationStateManager& state) {
    auto directions = SplitString(GetOrientation(state.GetFrame()), '\\');
    directions.resize(2);
    const bool isRightSideOnTheRight =
        LeadsTo('R', 'L', {1, 0}, state.GetTransformation(), directions[0][0], directions[1][0]);
    return state.IsMirrored() != isRightSideOnTheRight;
}
