#include "StudyDataModel/Annotations/DMPositionOverlay.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/DMVector3d.h"

#include <array>
#include <cmath>

namespace {

// Where a direction leads in the patient, by up to three letters: the main one first.
std::string OrientationLetters(DMVector3d direction) {
    std::string letters;
    for (;;) {
        const double x = std::abs(direction.x), y = std::abs(direction.y), z = std::abs(direction.z);
        constexpr double least = 0.0001;
        if (x > least && x >= y && x >= z)
            letters += std::exchange(direction.x, 0) < 0 ? 'R' : 'L';
        else if (y > least && y >= z)
            letters += std::exchange(direction.y, 0) < 0 ? 'A' : 'P';
        else if (z > least)
            letters += std::exchange(direction.z, 0) < 0 ? 'F' : 'H';
        else
            return letters;
    }
}

std::string OppositeLetters(std::string letters) {
    constexpr std::string_view known = "APLRHF", opposite = "PARLFH";
    for (char& letter : letters) {
        const auto index = known.find(letter);
        letter = index == known.npos ? ' ' : opposite[index];
    }
    return letters;
}

// Of the left, right, top and bottom edge; empty when the image does not tell.
std::array<std::string, 4> ReadLetters(const DMFrame& frame) {
    const std::string orientation = GetPatientOrientation(frame);
    const auto backslash = orientation.find('\\');
    if (backslash != 1 && backslash != 2)
        return {};
    const std::string right = orientation.substr(0, backslash), bottom = orientation.substr(backslash + 1, 2);
    return {OppositeLetters(right), right, OppositeLetters(bottom), bottom};
}

// Texts lie to the right of their position and below it. So the labels stay away from those edges of the area that the
// view shows on its right and at its bottom.
RECT GetLabelArea(RECT area, const DMImageTransformation& transformation) {
    using Edge = LONG RECT::*;
    struct Edges {
        Edge bottomOfView, rightOfView, rightOfMirroredView;
    };
    constexpr Edges edgesByAngle[] = {{&RECT::bottom, &RECT::right, &RECT::left},
                                      {&RECT::right, &RECT::top, &RECT::bottom},
                                      {&RECT::top, &RECT::left, &RECT::right},
                                      {&RECT::left, &RECT::bottom, &RECT::top}};
    const Edges& edges = edgesByAngle[transformation.GetOrientationCode() % 4];
    const LONG dx = area.Width() / 20, dy = area.Height() / 20;
    const RECT inwards{dx, dy, -dx, -dy};
    for (const Edge edge :
         {edges.bottomOfView, transformation.IsFlipped() ? edges.rightOfMirroredView : edges.rightOfView})
        area.*edge += inwards.*edge;
    return area;
}

} // namespace

std::string GetPatientOrientation(const DMFrame& frame) {
    std::string orientation, cosines;
    frame.GetInstanceProperty(tag::PatientOrientation, orientation, "");
    frame.GetInstanceProperty(tag::ImageOrientationPatient, cosines, "");
    if (!orientation.empty() || cosines.empty())
        return orientation;
    // There is room for two letters of an oblique direction.
    return OrientationLetters(DMVector3d(cosines)).substr(0, 2) + "\\" + OrientationLetters(DMVector3d(cosines, 3));
}

DMPositionOverlay::DMPositionOverlay(const DMFrame& frame, const RECT& imageArea,
                                     const DMImageTransformation& transformation)
    : DMOverlay(OverlayType::Position) {
    if (!frame.GetDataset())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid image.\n");
    for (int edge = 0; edge < 4; ++edge)
        AddAnnotation(std::make_unique<DMTextAnnotation>("", POINT{}, true));
    Update(frame, imageArea, transformation);
}

void DMPositionOverlay::Update(const DMFrame& frame, const RECT& imageArea,
                               const DMImageTransformation& transformation) {
    const RECT area = GetLabelArea(imageArea, transformation);
    const LONG middleX = area.left + imageArea.Width() / 2, middleY = area.top + imageArea.Height() / 2;
    const POINT positions[] = {
        {area.left, middleY}, {area.right, middleY}, {middleX, area.top}, {middleX, area.bottom}};
    const auto letters = ReadLetters(frame);
    std::size_t edge = 0;
    for (const auto& annotation : annotations) {
        auto& label = static_cast<DMTextAnnotation&>(*annotation);
        label.SetText(letters[edge]);
        label.SetPosition(positions[edge++]);
    }
}
