#include "ImageViewer/Commands/GeometryCommands.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/LookCommand.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Images/DMImageTransformation.h"

namespace {

bool IsOrientationSaved() {
    return ReadNumber(Setting::SaveOrientation) == 1;
}

// The orientation belongs to the image, so other workstations may show it likewise. Not for stacks, where one click
// would mean hundreds of changes.
void StoreOrientation(const DMFrame& frame, const std::optional<std::string>& former, DMLumedraDoc& document) {
    if (!frame.IsStackModality() && IsOrientationSaved())
        document.GetOperations().GetAttributeWriter().Store(
            *frame.GetImage(), tag::Transforms, frame.GetAttributeValue(tag::Transforms).value_or(""),
            *document.GetPACSProfileManager().GetSelectedProfile(), {}, former.value_or(""));
}

class TurnCommand : public LookCommand {
public:
    TurnCommand(DMFrameView& view, unsigned command, bool mirrors, float angle)
        : LookCommand(view, command), mirrors(mirrors), angle(angle) {}

private:
    void Change(DMViewPortPresentationState& state, bool isDone) override {
        if (isDone)
            middle = state.GetMiddleOfPicture();
        if (mirrors)
            state.Mirror(middle);
        if (angle != 0)
            state.Turn(isDone ? angle : 360 - angle, middle);
        if (isDone)
            turned = DMImageTransformation(&state);
    }

    bool IsStillSeenIn(const DMViewPortPresentationState& state) const override {
        return DMImageTransformation(&state) == turned;
    }

    void AfterChange(DMFrameView& view, const DMViewPortPresentationState& state) override {
        const DMImageTransformation orientation(&state);
        const auto former = frame.GetAttributeValue(tag::Transforms);
        view.TurnImages(GetDisplaySet(), frame, [&](DMImage& image) { image.SetOrientation(orientation); });
        if (&state != &view.GetState()) // undone after the viewport has left the image
            StoreOrientation(frame, former, view.GetLumedraDocument());
    }

    const bool mirrors;
    const float angle;
    PointF middle;                // about which it was turned
    DMImageTransformation turned; // how the image lay then
};

} // namespace

const platform::CommandMap& GeometryCommands::GetCommandMap() const {
    using Commands = GeometryCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::FitToWindow, &Commands::OnFit, &Commands::OnUpdateShown},
            {{command::ZoomOneToOne, command::ZoomOut}, &Commands::OnZoom, &Commands::OnUpdateShown},
            {command::RotateRight, &Commands::OnTurn<90>, &Commands::OnUpdateShown},
            {command::RotateLeft, &Commands::OnTurn<270>, &Commands::OnUpdateShown},
            {command::Mirror, &Commands::OnTurn<0, true>, &Commands::OnUpdateShown},
            {command::Flip, &Commands::OnTurn<180, true>, &Commands::OnUpdateShown},
            {command::ResetView, &Commands::OnResetView, &Commands::OnUpdateShown},
            {command::SaveOrientationInArchive, &Commands::OnSaveOrientation, &Commands::OnUpdateSaveOrientation},
        });
    return map;
}

void GeometryCommands::OnUpdateShown(platform::CommandState& state) {
    state.enabled = view.GetState().GetFrame().IsValid();
}

void GeometryCommands::OnFit() {
    view.Fit();
}

void GeometryCommands::OnZoom(unsigned id) {
    const float zoom = view.GetState().GetZoomFactor();
    view.SetZoom(id == command::ZoomOneToOne ? 1 : id == command::ZoomIn ? zoom * zoomStep : zoom / zoomStep);
}

template <int angle, bool mirrors>
void GeometryCommands::OnTurn(unsigned id) {
    CCommandHistory::Instance().Execute(std::make_unique<TurnCommand>(view, id, mirrors, angle));
}

void GeometryCommands::OnResetView() {
    view.ResetLook();
}

void GeometryCommands::OnFrameChanged() {
    const DMImage* const image = view.GetCurrentImage();
    storedOrientation = image ? image->GetAttributeValue(tag::Transforms) : std::nullopt;
}

void GeometryCommands::OnLeavingFrame() {
    const DMFrame& frame = view.GetState().GetFrame();
    if (frame.GetAttributeValue(tag::Transforms) != storedOrientation)
        StoreOrientation(frame, storedOrientation, view.GetLumedraDocument());
}

void GeometryCommands::OnSaveOrientation() {
    WriteNumber(Setting::SaveOrientation, IsOrientationSaved() ? 0 : 1);
}

void GeometryCommands::OnUpdateSaveOrientation(platform::CommandState& state) {
    state.checked = IsOrientationSaved();
}
