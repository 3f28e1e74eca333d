#include "ImageViewer/Commands/OrthoCommands.h"

#include "ImageViewer/Commands/AnnotationCommands.h"
#include "ImageViewer/Commands/AnnotationEdit.h"
#include "ImageViewer/Commands/DrawingTools.h"
#include "ImageViewer/Tools/TurnTemplateTool.h"
#include "ImageViewer/Views/OrthoOrientation.h"
#include "ImageViewer/Views/ShownFrame.h"
#include "LumedraGUI/Dialogs/Reports/OrientationWarnings.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateErrorCode.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"

#include <cmath>
#include <functional>

namespace {

using Points = std::span<const POINT>;

template <std::size_t count>
std::array<POINT, count> Take(Points points, std::size_t first) {
    std::array<POINT, count> taken;
    std::ranges::copy(points.subspan(first, count), taken.begin());
    return taken;
}

// The tool can only be had while the patient's right side is on the left, so it does not matter which one is clicked
// first.
std::unique_ptr<DMAnnotation> MakeTotalHip(Points points, const DMCalibrationInfo& calibration,
                                           const DMTransformation& shown) {
    const auto getX = [&](POINT point) {
        return shown.ImageToDisplay({static_cast<float>(point.x), static_cast<float>(point.y)}).x;
    };
    const auto [rightCentre, leftCentre] = std::ranges::minmax({points[0], points[1]}, {}, getX);
    const auto [rightFemur, leftFemur] = std::ranges::minmax({points[4], points[5]}, {}, getX);
    const TotalHipLandmarks landmarks{.horizontalStart = points[2],
                                      .horizontalEnd = points[3],
                                      .rightCentre = rightCentre,
                                      .leftCentre = leftCentre,
                                      .rightFemur = rightFemur,
                                      .leftFemur = leftFemur};
    return std::make_unique<DMTotalHipMeasurementAnnotation>(landmarks, calibration);
}

// Both outlines have as many points; the user begins with the cup. Of a metal-backed one the opening follows.
template <std::size_t count>
std::unique_ptr<DMAnnotation> MakeCupWear(Points points, const DMCalibrationInfo& calibration,
                                          const DMTransformation& shown) {
    std::unique_ptr<DMCupWearMeasurementAnnotation> measurement;
    try {
        measurement = std::make_unique<DMCupWearMeasurementAnnotation>(Take<count>(points, count),
                                                                       Take<count>(points, 0), calibration);
    } catch (const DMException&) {
        return nullptr; // some lie on a line
    }
    if (points.size() > 2 * count) {
        if (points[2 * count] == points[2 * count + 1])
            return nullptr;
        measurement->SetCupOpeningLine(points[2 * count], points[2 * count + 1]);
    }
    measurement->viewAngle = static_cast<int>(std::lround(shown.GetAngle())) % 360;
    measurement->viewMirrored = shown.IsMirrored();
    return measurement;
}

template <class Measurement>
Measurement* FindLast(
    const DMPresentationStateManager& state,
    const std::function<bool(const Measurement&)>& isMeant = [](const Measurement&) { return true; }) {
    const DMOverlay* const overlay = state.GetOverlay(OverlayType::Annotations);
    Measurement* last = nullptr;
    if (overlay)
        for (const auto& annotation : overlay->GetAnnotationList())
            if (auto* const measurement = dynamic_cast<Measurement*>(annotation.get());
                measurement && measurement->IsOnFrame(state.GetFrame().GetFrameNumber()) && isMeant(*measurement))
                last = measurement;
    return last;
}

template <class Measurement>
Measurement* FindMeant(const DMPresentationStateManager& state, DMAnnotation* selected) {
    if (auto* const measurement = dynamic_cast<Measurement*>(selected))
        return measurement;
    auto* const last = FindLast<Measurement>(state);
    const auto isAnother = [last](const Measurement& measurement) { return &measurement != last; };
    return FindLast<Measurement>(state, isAnother) ? nullptr : last;
}

// Right and left may be exchanged on the screen.
bool IsSeenFromBehind(const DMPresentationStateManager& state) {
    return state.IsMirrored() || state.GetTransformation().GetAngle() != 0 ||
           state.GetFrame().GetAttributeValue(tag::ViewPosition) == "PA";
}

// Where the image does not tell how the patient lies, the user does.
bool IsWellOriented(unsigned command, DMFrameView& view) {
    if (const auto stated = view.CheckOrthoOrientation(command))
        return *stated;
    const bool isDoubtful = IsSeenFromBehind(view.GetState());
    const int answer = command == command::MeasureTotalHip
                           ? DMTotalHipOrientationWarning(&view).DoModal(isDoubtful)
                           : DMCupWearOrientationWarning(command, &view).DoModal(isDoubtful);
    return answer == platform::IDOK;
}

DMCalibrationInfo GetCalibration(const DMFrame& frame) {
    DMCalibrationInfo calibration;
    frame.GetCalibration(calibration);
    return calibration;
}

// Some of it is worth measuring without a true size, such as what differs between both sides, so the user decides.
bool IsSizeSettled(const DMCalibrationInfo& calibration) {
    constexpr unsigned measureWithoutSize = 6113, measureAtDetector = 6114;
    if (calibration.TellsTrueSizes())
        return true;
    return platform::ShowMessageBox(
               {.text = platform::LoadString(calibration.atDetector ? measureAtDetector : measureWithoutSize),
                .buttons = platform::MessageBoxButtons::YesNo,
                .icon = platform::MessageBoxIcon::Question,
                .defaultIsNo = true}) == platform::IDYES;
}

unsigned GetReasonAgainstTemplates(const DMCalibrationInfo& calibration) {
    constexpr unsigned cannotPlaceAtDetector = 6112;
    return calibration.noLengthUnit ? text::CannotPlaceWithoutUnit
           : calibration.atDetector ? cannotPlaceAtDetector
                                    : text::CannotPlaceWithoutCalibration;
}

// From the front a knee of the wrong side looks the same, and from the side it may even seem to fit better.
bool IsSideSettled(DMFrameView& view, OrthoSide side) {
    constexpr unsigned placeOtherSide = 6122;
    const OrthoSide stated = GetStatedSide(view.GetState().GetFrame());
    if (stated == OrthoSide::None || stated == side)
        return true;
    return platform::ShowMessageBox(
               {.text = platform::FormatString(placeOtherSide, {GetSideText(stated), GetSideText(side)}),
                .buttons = platform::MessageBoxButtons::YesNo,
                .icon = platform::MessageBoxIcon::Question,
                .defaultIsNo = true}) == platform::IDYES;
}

} // namespace

const platform::CommandMap& OrthoCommands::GetCommandMap() const {
    using Commands = OrthoCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::MeasureTotalHip, &Commands::OnMeasure, &Commands::OnUpdateMeasure},
            {command::MeasureCupWearPolyethylene, &Commands::OnMeasure, &Commands::OnUpdateMeasure},
            {command::MeasureCupWearMetal, &Commands::OnMeasure, &Commands::OnUpdateMeasure},
        });
    return map;
}

// Measuring

DMTotalHipMeasurementAnnotation* OrthoCommands::GetTotalHipMeasurement() const {
    return FindMeant<DMTotalHipMeasurementAnnotation>(view.GetState(), annotations.GetSelected());
}

DMCupWearMeasurementAnnotation* OrthoCommands::GetCupWearMeasurement() const {
    return FindMeant<DMCupWearMeasurementAnnotation>(view.GetState(), annotations.GetSelected());
}

bool OrthoCommands::IsMeasured(unsigned command) const {
    return command == command::MeasureTotalHip ? FindLast<DMTotalHipMeasurementAnnotation>(view.GetState()) != nullptr
                                               : FindLast<DMCupWearMeasurementAnnotation>(view.GetState()) != nullptr;
}

DrawingTool OrthoCommands::MakeTool(unsigned command) const {
    const std::string refusal = "The cup wear measurement is invalid";
    const auto useShownTransformation = [this](auto make) {
        return [=, this](Points points, const DMFrame& frame) {
            return make(points, GetCalibration(frame), view.GetState().GetTransformation());
        };
    };
    constexpr unsigned fitAxes = 6117;
    switch (command) {
    case command::MeasureTotalHip:
        return {
            command,
            6,
            [shown = view.GetState().GetTransformation()](Points points, const DMFrame& frame) {
                return MakeTotalHip(points, GetCalibration(frame), shown);
            },
            {},
            {{0, text::ClickOnHeadCentres}, {2, text::ClickOnHorizontalLine}, {4, text::ClickOnFemurs}, {6, fitAxes}}};
    case command::MeasureCupWearPolyethylene:
        return {command,
                12,
                useShownTransformation(MakeCupWear<6>),
                refusal,
                {{0, text::ClickOnRingOfCup}, {6, text::ClickOnHeadSixTimes}}};
    default:
        return {command,
                8,
                useShownTransformation(MakeCupWear<3>),
                refusal,
                {{0, text::ClickOnMetalOfCup}, {3, text::ClickOnHeadThreeTimes}, {6, text::ClickOnOpeningOfCup}}};
    }
}

void OrthoCommands::OnMeasure(unsigned id) {
    if (annotations.IsArmed(id))
        return annotations.Abandon();
    const ShownFrame measured(view);
    if (!IsWellOriented(id, view) || !measured.IsStillShown() ||
        !IsSizeSettled(GetCalibration(view.GetState().GetFrame())) || !measured.IsStillShown())
        return;
    const DrawingTool tool = MakeTool(id);
    annotations.ArmHere(tool);
    platform::ShowMessageBox(platform::LoadString(tool.prompts.at(0)), platform::MessageBoxIcon::Information);
}

void OrthoCommands::OnUpdateMeasure(platform::CommandState& state) {
    state.enabled = annotations.GetOverlay() && !IsMeasured(state.id) && view.CheckOrthoOrientation(state.id) != false;
    state.checked = annotations.IsArmed(state.id);
}

// Planning

const DMOrthoTemplateAnnotation* OrthoCommands::GetSelectedTemplate() const {
    return dynamic_cast<const DMOrthoTemplateAnnotation*>(annotations.GetSelected());
}

DMOrthoProsthesisAnnotation* OrthoCommands::GetSelectedProsthesis() const {
    const auto* const selected = GetSelectedTemplate();
    return selected ? &selected->GetProsthesis() : nullptr;
}

void OrthoCommands::PlaceProsthesisTemplate(const DMOrthoTemplateData& data, int component) {
    DMPresentationStateManager& state = view.GetState();
    if (!state.GetFrame().IsValid())
        return;
    const DMCalibrationInfo calibration = GetCalibration(state.GetFrame());
    if (!calibration.TellsTrueSizes()) {
        platform::ShowMessageBox(platform::LoadString(GetReasonAgainstTemplates(calibration)));
        return;
    }
    if (component < 0 || component >= DMOrthoProsthesisAnnotation::GetComponentCount())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Template index out of range\n");

    DMOrthoProsthesisAnnotation* prosthesis = GetSelectedProsthesis();
    std::unique_ptr<DMOrthoProsthesisAnnotation> begun;
    if (!prosthesis || !prosthesis->IsForJointOf(data)) {
        const ShownFrame planned(view);
        if (!IsSideSettled(view, data.GetId().side) || !planned.IsStillShown())
            return;
        begun = std::make_unique<DMOrthoProsthesisAnnotation>(NeedsMirroredTemplates(state));
        begun->SetCalibration(calibration);
        prosthesis = begun.get();
    }
    DMOrthoTemplateAnnotation* const former = prosthesis->GetComponent(component);
    auto replacement = former ? std::make_unique<AnnotationEdit>(view, *former) : nullptr;
    try {
        prosthesis->SetComponentData(component, data);
    } catch (const DMException& exception) {
        const DMErrorCode& code = exception.GetErrorCode();
        if (code.GetModule() != DMOrthoTemplateErrorCode::module)
            throw;
        platform::ShowMessageBox(code.GetText() + "\n" + exception.GetDescription());
        return;
    }
    DMOrthoTemplateAnnotation& placed = *prosthesis->GetComponent(component);
    if (replacement) {
        CCommandHistory::Instance().AddCommand(std::move(replacement));
    } else {
        const SIZE viewport = view.GetPixelManager().GetViewportSize();
        placed.StandUprightIn(state.GetTransformation());
        placed.CentreAt(state.ToOverlayPoint({viewport.cx / 2, viewport.cy / 2}));
    }
    state.ShowOverlay(OverlayType::Annotations, true); // else the user would not see what he has placed
    if (begun)
        annotations.Add(std::move(begun));
    if (!former)
        CCommandHistory::Instance().AddCommand(std::make_unique<AnnotationEdit>(
            view, platform::LoadString(text::OrthoTemplatesBar), std::vector<DMAnnotation*>{&placed}));
    annotations.Select(&placed);
    annotations.OnAnnotationsChanged();
}

void OrthoCommands::ReleaseSelectedAnnotation() {
    annotations.Select(nullptr);
}

std::unique_ptr<MouseTool> OrthoCommands::TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers) {
    if (button != Qt::RightButton)
        return nullptr;
    auto* const hit = dynamic_cast<DMOrthoTemplateAnnotation*>(annotations.FindAnnotationAt(point));
    return hit ? std::make_unique<TurnTemplateTool>(view, annotations, *hit) : nullptr;
}
