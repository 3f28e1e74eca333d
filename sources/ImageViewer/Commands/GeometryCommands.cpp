#include "ImageViewer/Commands/GeometryCommands.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/LookCommand.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Images/DMImageTransformation.h"

#include <map>

namespace {

// Turns and mirrors: how far the picture is turned, clockwise, after it may have been mirrored left to right.
struct Turn {
    bool mirrors;
    float angle;
};

const std::map<unsigned, Turn> turns = {{command::RotateRight, {false, 90}},
                                        {command::RotateLeft, {false, 270}},
                                        {command::Mirror, {true, 0}},
                                        {command::Flip, {true, 180}}};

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
    TurnCommand(DMFrameView& view, unsigned command) : LookCommand(view, command), turn(turns.at(command)) {}

private:
    void Change(DMViewPortPresentationState& state, bool isDone) override {
        if (isDone)
            middle = state.GetMiddleOfPicture();
        if (turn.mirrors)
            state.Mirror(middle);
        if (turn.angle != 0)
            state.Turn(isDone ? turn.angle : 360 - turn.angle, middle);
    }

    void AfterChange(DMFrameView& view, const DMViewPortPresentationState& state) override {
        const DMImageTransformation orientation(&state);
        const auto former = frame.GetAttributeValue(tag::Transforms);
        view.TurnImages(GetDisplaySet(), frame, [&](DMImage& image) { image.SetOrientation(orientation); });
        if (&state != &view.GetState()) // undone after the viewport has left the image
            StoreOrientation(frame, former, view.GetLumedraDocument());
    }

    const Turn turn;
    PointF middle; // about which it was turned
};

} // namespace

const platform::CommandMap& GeometryCommands::GetCommandMap() const {
    using Commands = GeometryCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::FitToWindow, &Commands::OnFit, &Commands::OnUpdateShown},
            {{command::ZoomOneToOne, command::ZoomOut}, &Commands::OnZoom, &Commands::OnUpdateShown},
            {{command::RotateRight, command::Flip}, &Commands::OnTurn, &Commands::OnUpdateShown},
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

void GeometryCommands::OnTurn(unsigned id) {
    CCommandHistory::Instance().Execute(std::make_unique<TurnCommand>(view, id));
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
