#include "ImageViewer/Commands/AnnotationCommands.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/AnnotationEdit.h"
#include "ImageViewer/Commands/DrawingTools.h"
#include "ImageViewer/Dialogs/DMTrueLengthDialog.h"
#include "ImageViewer/Tools/DrawTool.h"
#include "ImageViewer/Tools/ReshapeTool.h"
#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "ImageViewer/Views/ShownFrame.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraDataModel/Operations/SaveCalibration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateCircleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateMeasurementAnnotation.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <QApplication>
#include <QToolTip>

#include <cmath>
#include <vector>

using namespace std::chrono_literals;

namespace {

struct ArmedTool {
    DrawingTool tool;
    const AnnotationCommands* viewport = nullptr; // null: all of them
};
std::optional<ArmedTool> armed;

// What has been clicked since it was armed, all of it in one viewport.
const AnnotationCommands* clickedViewport = nullptr;
std::vector<POINT> clicks; // in the coordinates of annotations, so that they stay on what the user has clicked

void Arm(const platform::Document& document, std::optional<ArmedTool> tool) {
    armed = std::move(tool);
    clicks.clear();
    for (platform::View* const view : document.GetViews())
        if (auto* const frameView = dynamic_cast<DMFrameView*>(view)) {
            frameView->UpdateCursor();
            frameView->update();
        }
}

// The detector behind a patient shows him larger than he is, but never several times as large; breasts lie close to it,
// and slices have their true size. Where the length makes the image higher than its detector, or that much lower, the
// user decides.
bool IsLikely(double millimetres, double imageHeight, const DMImage& image) {
    constexpr double inaccuracy = 1.02;
    const double greatestMagnification = !image.IsXRayShadow() ? inaccuracy : IsMammogram(image) ? 2 : 5;
    constexpr unsigned useAllTheSame = 6121;
    const double told = image.GetToldHeight().value_or(imageHeight);
    if (imageHeight <= inaccuracy * told && imageHeight * greatestMagnification >= told)
        return true;
    const std::string length = FormatExactly(millimetres);
    const auto toCentimetres = [](double height) { return FormatNumber(height / 10, 1); };
    return platform::ShowMessageBox({.text = platform::FormatString(useAllTheSame, {length, toCentimetres(imageHeight),
                                                                                    toCentimetres(told), length}),
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES;
}

} // namespace

AnnotationCommands::AnnotationCommands(DMFrameView& view) : ViewportCommands(view) {
    rest.setSingleShot(true);
    rest.setInterval(100ms);
    QObject::connect(&rest, &QTimer::timeout, &rest, platform::Guarded([this] { OnUserRests(); }));
}

const platform::CommandMap& AnnotationCommands::GetCommandMap() const {
    using Commands = AnnotationCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {{command::DrawLine, command::DrawText}, &Commands::OnArm, &Commands::OnUpdateArm},
            {{command::MeasureLength, command::CalibrateWithCircle}, &Commands::OnArm, &Commands::OnUpdateArm},
            {command::ClearAnnotations, &Commands::OnClear, &Commands::OnUpdateClear},
            {command::ClearMeasurements, &Commands::OnClear, &Commands::OnUpdateClear},
            {command::DeleteAnnotation, &Commands::OnDelete, &Commands::OnUpdateDelete},
        });
    return map;
}

DMAnnotationsOverlay* AnnotationCommands::GetOverlay() const {
    const DMPresentationStateManager& state = view.GetState();
    if (!state.GetFrame().IsValid() || !state.IsOverlayShown(OverlayType::Annotations))
        return nullptr;
    return static_cast<DMAnnotationsOverlay*>(state.GetOverlay(OverlayType::Annotations));
}

// Whoever is about to draw wants to see it.
void AnnotationCommands::ShowAnnotations() {
    DMPresentationStateManager& state = view.GetState();
    if (!state.GetFrame().IsValid() || state.IsOverlayShown(OverlayType::Annotations))
        return;
    state.ShowOverlay(OverlayType::Annotations, true);
    view.Redraw();
}

int AnnotationCommands::GetTolerance() const {
    constexpr float pixels = 4;
    return std::max(1, static_cast<int>(std::lround(pixels / view.GetState().GetZoomFactor())));
}

SIZE AnnotationCommands::GetImageSize() const {
    const DMFrame& frame = view.GetState().GetFrame();
    return frame.GetTransformation().ImageToDisplayIntSize(frame.GetImageSize());
}

int AnnotationCommands::GetFrameNumber() const {
    return view.GetState().GetFrame().GetFrameNumber();
}

DMAnnotation* AnnotationCommands::FindAnnotationAt(POINT point) const {
    const DMAnnotationsOverlay* const overlay = GetOverlay();
    if (!overlay)
        return nullptr;
    DMAnnotation::SetAdjustmentPointSize(GetImageSize(), view.GetState().GetZoomFactor());
    return overlay->AnnotationAt(view.GetState().ToOverlayPoint(point), GetTolerance(), true,
                                 view.GetPixelManager().GetTextPlaces(), GetFrameNumber());
}

// Drawing

const DrawingTool* AnnotationCommands::GetArmedTool() const {
    return armed && (!armed->viewport || armed->viewport == this) ? &armed->tool : nullptr;
}

bool AnnotationCommands::IsArmed(unsigned command) const {
    const DrawingTool* const tool = GetArmedTool();
    return tool && tool->command == command;
}

void AnnotationCommands::OnArm(unsigned id) {
    const bool wasArmed = IsArmed(id);
    Abandon();
    if (wasArmed)
        return;
    ShowAnnotations();
    Arm(*view.GetDocument(), ArmedTool{*FindDrawingTool(id)});
}

void AnnotationCommands::OnUpdateArm(platform::CommandState& state) {
    state.enabled = view.GetState().GetFrame().IsValid();
    state.checked = IsArmed(state.id);
}

void AnnotationCommands::ArmHere(const DrawingTool& tool) {
    ShowAnnotations();
    Arm(*view.GetDocument(), ArmedTool{tool, this});
    TellWhatToDo(armed->tool, clicks.size());
}

bool AnnotationCommands::IsUnderWay() const {
    return GetArmedTool() != nullptr;
}

void AnnotationCommands::Abandon() {
    Arm(*view.GetDocument(), std::nullopt);
    view.ShowMessage({});
}

void AnnotationCommands::TellWhatToDo(const DrawingTool& tool, std::size_t clicksBefore) const {
    if (const auto prompt = tool.prompts.find(clicksBefore); prompt != tool.prompts.end())
        view.ShowMessage(QString::fromStdString(platform::LoadString(prompt->second)));
}

std::unique_ptr<MouseTool> AnnotationCommands::TakeMouse(Qt::MouseButton button, POINT point,
                                                         Qt::KeyboardModifiers modifiers) {
    const DrawingTool* const tool = GetArmedTool();
    if (tool && button == Qt::RightButton) {
        Abandon();
        return nullptr;
    }
    if (tool && button == Qt::LeftButton)
        ShowAnnotations();
    DMAnnotationsOverlay* const overlay = GetOverlay();
    if (!overlay || button != Qt::LeftButton)
        return nullptr;
    if (tool)
        return std::make_unique<DrawTool>(*this, tool->clicks == 2, modifiers.testFlag(Qt::ControlModifier));

    DMAnnotation* const hit = FindAnnotationAt(point);
    Select(hit);
    if (!hit)
        return nullptr;
    using Action = ReshapeTool::Action;
    const POINT place = view.GetState().ToOverlayPoint(point);
    const bool turns = hit->IsOnRotationHandle(place, GetTolerance());
    const Action action = turns ? Action::Turn : hit->GrabAdjustmentPoint(place) ? Action::MovePoint : Action::MoveAll;
    return std::make_unique<ReshapeTool>(view, *this, *hit, action);
}

void AnnotationCommands::StopDrawingHere() {
    if (clickedViewport == this) {
        clickedViewport = nullptr;
        clicks.clear();
        view.ShowMessage({}); // it is about what was drawn
    }
    if (armed && armed->viewport == this)
        Abandon();
}

void AnnotationCommands::AddClick(POINT point, bool staysArmed) {
    const DrawingTool* const tool = GetArmedTool();
    if (!tool)
        return;
    if (std::exchange(clickedViewport, this) != this)
        clicks.clear();
    clicks.push_back(view.GetState().ToOverlayPoint(point));
    view.StayHere();
    view.update();
    TellWhatToDo(armed->tool, clicks.size());
    if (clicks.size() == tool->clicks)
        Finish(DrawingTool(*tool), staysArmed && !armed->viewport);
}

void AnnotationCommands::Finish(const DrawingTool& tool, bool staysArmed) {
    const SIZE size = GetImageSize();
    std::vector<POINT> points; // those outside the image are taken at its edge
    for (const POINT click : std::exchange(clicks, {}))
        points.push_back({std::clamp(click.x, 0, size.cx - 1), std::clamp(click.y, 0, size.cy - 1)});
    const ShownFrame drawnOn(view);
    auto annotation = tool.make(points, view.GetState().GetFrame());
    if (!drawnOn.IsStillShown())
        return;
    if (!annotation && !tool.refusal.empty()) {
        platform::ShowMessageBox(tool.refusal);
        if (!drawnOn.IsStillShown() || !IsArmed(tool.command))
            return;
        TellWhatToDo(armed->tool, clicks.size()); // the tool waits for better points
        return view.update();
    }
    if (!staysArmed)
        Abandon();
    if (!annotation)
        return view.update();
    if (tool.command == command::CalibrateWithLine || tool.command == command::CalibrateWithCircle)
        return Calibrate(*annotation);
    DMAnnotation* const added = annotation.get();
    Add(std::move(annotation));
    CCommandHistory::Instance().AddCommand(
        std::make_unique<AnnotationEdit>(view, GetCommandName(tool.command), std::vector{added}));
    Select(added);
    OnAnnotationsChanged();
    TellWhatToDo(tool, tool.clicks);
}

void AnnotationCommands::Add(std::unique_ptr<DMAnnotation> annotation) {
    ShowAnnotations(); // which a key may have hidden since the mouse button went down
    if (view.GetCurrentImage()->GetFrameList()->GetFrameCount() > 1)
        annotation->SetFrameNumber(GetFrameNumber());
    view.GetCurrentImage()->GetAnnotationsOverlay()->AddAnnotation(std::move(annotation));
}

// None when he does not tell it, or another image is shown by then.
std::optional<double> AnnotationCommands::AskForLength(double pixels, const ShownFrame& drawnOn) {
    while (drawnOn.IsStillShown()) {
        DMTrueLengthDialog dialog(&view);
        if (dialog.DoModal() != platform::IDOK || !drawnOn.IsStillShown())
            break;
        const double millimetres = dialog.GetMillimetres();
        if (IsLikely(millimetres, GetImageSize().cy * millimetres / pixels, *view.GetCurrentImage()))
            return millimetres;
    }
    return std::nullopt;
}

// What the user knows of the image gives all measurements their unit.
void AnnotationCommands::Calibrate(const DMAnnotation& known) {
    const DMImage& image = *view.GetCurrentImage();
    const auto* const line = dynamic_cast<const DMCalibrateMeasurementAnnotation*>(&known);
    const auto& measurement = line ? line->GetMeasurement() : dynamic_cast<const DMMeasurementAnnotation&>(known);
    if (!image.HasOneScale() || image.ReachesTimeOrSpeed(measurement)) {
        view.update();
        platform::ShowMessageBox("This ultrasound shows several scales, or time, and cannot be calibrated here.");
        return;
    }
    const double pixels = line ? line->GetLine().GetLength()
                               : 2 * dynamic_cast<const DMCalibrateCircleMeasurementAnnotation&>(known).GetRadius();
    const ShownFrame drawnOn(view);
    beingMeasured = &known;
    view.update();
    const std::optional<double> millimetres = AskForLength(pixels, drawnOn);
    if (!drawnOn.IsStillShown())
        return;
    beingMeasured = nullptr;
    if (!millimetres)
        return view.update();
    ::Calibrate(*view.GetCurrentImage(), *millimetres / pixels, view.GetLumedraDocument());
    OnAnnotationsChanged();
}

void AnnotationCommands::Paint(QPainter& painter) const {
    if (beingMeasured)
        view.GetPixelManager().DrawAnnotations(painter, {&beingMeasured, 1});
    if (clickedViewport != this || clicks.empty())
        return;
    constexpr unsigned pointPicture = 6200;
    const RECT viewport = view.GetPixelManager().GetViewportRect();
    const DMTransformation transformation = view.GetState().GetTransformationWithoutAspectRatio();
    std::vector<POINT> places;
    for (const POINT click : clicks) {
        const POINT place = transformation.ImageToDisplayPoint(click);
        places.push_back({place.x + viewport.left, place.y + viewport.top});
    }
    DrawIconAtPoints(painter, platform::Picture(pointPicture), places);
}

// Editing

bool AnnotationCommands::Hover(POINT point) {
    DMAnnotationsOverlay* const overlay = IsUnderWay() ? nullptr : GetOverlay();
    if (!overlay)
        return IsUnderWay();
    const POINT place = pointer = view.GetState().ToOverlayPoint(point);
    DMAnnotation* const under = FindAnnotationAt(point);
    bool isOutdated = overlay->TrackAdjustmentPoints(place, GetFrameNumber());
    if (under != hot) {
        if (hot)
            hot->SetHot(false);
        hot = under;
        if (hot && hot->IsAdjustable())
            hot->SetHot(true);
        isOutdated = true;
        QToolTip::showText(QCursor::pos(), hot ? QString::fromStdString(hot->GetToolTipText()) : QString(), &view);
    }
    if (isOutdated)
        view.Redraw();
    return hot != nullptr;
}

std::optional<QCursor> AnnotationCommands::GetCursor() const {
    constexpr unsigned turningArrow = 6201;
    if (hot && !IsUnderWay() && hot->IsOnRotationHandle(pointer, GetTolerance()))
        return platform::Picture(turningArrow).GetCursor(view.devicePixelRatioF());
    if (IsUnderWay() || (hot && hot->IsOnAdjustmentPoint(pointer)))
        return Qt::CrossCursor;
    if (hot && hot->IsMovable())
        return Qt::SizeAllCursor;
    return std::nullopt;
}

// Only one is selected at a time, over all monitors: else nobody could tell which template gets another size.
void AnnotationCommands::Select(DMAnnotation* annotation) {
    if (!annotation && !selected)
        return;
    if (annotation)
        for (platform::View* const other : view.GetDocument()->GetViews())
            if (auto* const viewport = dynamic_cast<DMFrameView*>(other); viewport && viewport != &view)
                viewport->ReleaseSelectedAnnotation();
    if (selected)
        selected->SetSelected(false);
    selected = annotation;
    if (selected)
        selected->SetSelected(true);
    view.Redraw();
    view.GetLumedraDocument().UpdateAllViews(&view, hint::TemplatesOutdated);
}

void AnnotationCommands::OnReshaped() {
    view.StayHere();
    SaveChangesSoon();
    view.Redraw();
}

void AnnotationCommands::PutDown() {
    const POINT travel = selected->GetTextOffset();
    selected->ResetTextOffset();
    if (travel != POINT())
        selected->Move(travel.x, travel.y);
}

void AnnotationCommands::OnAnnotationsChanged() {
    DMImage& image = *view.GetCurrentImage();
    if (image.GetDataset()->ContainsTag(tag::SequenceOfUltrasoundRegions) == DMBasicErrorCode::SUCCESS)
        image.CalibrateMeasurements(); // one may have come to a part with another scale
    SaveChangesSoon();
    DMOverlayHint hint(*image.GetAnnotationsOverlay());
    view.GetLumedraDocument().UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
}

void AnnotationCommands::OnDelete() {
    if (selected)
        Remove(command::DeleteAnnotation, {selected});
}

void AnnotationCommands::OnUpdateDelete(platform::CommandState& state) {
    state.enabled = selected && GetOverlay();
}

void AnnotationCommands::OnClear(unsigned id) {
    const DMAnnotationsOverlay* const overlay = GetOverlay();
    if (!overlay)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid AnnotationsOverlay pointer.\n");
    const auto kind = id == command::ClearAnnotations ? AnnotationKind::Plain() : AnnotationKind::Measurements();
    Remove(id, overlay->FindAnnotations(kind, GetFrameNumber()));
}

void AnnotationCommands::Remove(unsigned id, const std::vector<DMAnnotation*>& annotations) {
    hot = nullptr;
    Select(nullptr);
    if (!annotations.empty())
        CCommandHistory::Instance().Execute(std::make_unique<AnnotationEdit>(view, GetCommandName(id), annotations));
}

void AnnotationCommands::OnUpdateClear(platform::CommandState& state) {
    state.enabled = GetOverlay() != nullptr;
}

// Keeping

// An image may be looked at for long, and what was measured on it must not be lost with the program or the power.
void AnnotationCommands::SaveChangesSoon() {
    isChanged = true;
    rest.start();
}

void AnnotationCommands::OnUserRests() {
    const auto* const location =
        view.GetLumedraDocument().GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    if (QApplication::mouseButtons() != Qt::NoButton)
        rest.start(); // he is dragging
    else if (location)
        SaveChanges(); // or he is told that a disc keeps nothing
}

void AnnotationCommands::SaveChanges() {
    if (isChanged)
        SaveAnnotations(*view.GetState().GetFrame().GetImage(), view.GetLumedraDocument());
    isChanged = false;
}

void AnnotationCommands::OnLeavingFrame() {
    if (selected)
        PutDown();
    SaveChanges();
    if (hot)
        hot->SetHot(false);
    if (selected)
        selected->SetSelected(false);
    hot = selected = nullptr;
    StopDrawingHere();
}

void AnnotationCommands::OnFrameChanged() {
    hot = selected = nullptr;
    beingMeasured = nullptr;
    StopDrawingHere();
}

// Another viewport or reader may have deleted what was marked here, also while it is hidden here.
void AnnotationCommands::OnUpdate(int hint, platform::Payload* payload) {
    if (hint != hint::AnnotationsChanged)
        return;
    const DMAnnotationsOverlay& changed = GetPayload<DMOverlayHint>(payload).overlay;
    if (&changed != view.GetState().GetOverlay(OverlayType::Annotations))
        return;
    if (!changed.Contains(hot))
        hot = nullptr;
    const auto isStillSelected = [&] { return changed.Contains(selected) && selected->IsSelected(); };
    if (!selected || isStillSelected()) // a new one may lie where it was in memory
        return;
    selected = nullptr;
    view.GetLumedraDocument().UpdateAllViews(&view, hint::TemplatesOutdated);
}
