#include "ImageViewer/Views/OrthoOrientation.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"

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

// Letters of the patient to which rows and columns lead; zero where the image does not tell.
std::pair<char, char> GetDirections(const DMPresentationStateManager& state) {
    auto directions = SplitString(state.GetFrame().GetAttributeValue(tag::PatientOrientation).value_or(""), '\\');
    directions.resize(2);
    return {directions[0][0], directions[1][0]};
}

} // namespace

std::optional<bool> IsHipOrientation(const DMPresentationStateManager& state) {
    const auto directions = SplitString(state.GetFrame().GetAttributeValue(tag::PatientOrientation).value_or(""), '\\');
    const auto isKnown = [](std::string_view direction) {
        return !direction.empty() && std::string_view("AFHLPR").find(direction.front()) != std::string_view::npos;
    };
    if (directions.size() != 2 || !std::ranges::all_of(directions, isKnown))
        return std::nullopt;
    const char rows = directions[0].front(), columns = directions[1].front();
    return LeadsTo('L', 'R', {1, 0}, state.GetTransformation(), rows, columns) &&
           LeadsTo('F', 'H', {0, 1}, state.GetTransformation(), rows, columns);
}

bool AreHipsExchanged(const DMPresentationStateManager& state, const DMTotalHipMeasurementAnnotation& hips) {
    const auto [rows, columns] = GetDirections(state);
    const POINT right = hips.GetRightSide().centre.GetCentre(), left = hips.GetLeftSide().centre.GetCentre();
    const PointF towardsLeft{static_cast<float>(left.x - right.x), static_cast<float>(left.y - right.y)};
    return LeadsTo('R', 'L', towardsLeft, DMTransformation(), rows, columns);
}

bool NeedsMirroredTemplates(const DMPresentationStateManager& state) {
    const auto [rows, columns] = GetDirections(state);
    const bool isRightSideOnTheRight = LeadsTo('R', 'L', {1, 0}, state.GetTransformation(), rows, columns);
    return state.IsMirrored() != isRightSideOnTheRight;
}
