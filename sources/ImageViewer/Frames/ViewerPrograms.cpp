#include "ImageViewer/Frames/ViewerPrograms.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "Integration/Volumes/DMGenericSCP.h"
#include "Integration/Volumes/DMVoxar.h"
#include "Integration/Volumes/Review.h"
#include "Integration/Volumes/StartTerarecon.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSelected3DViewerSetting.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

namespace {

bool Contains(const std::string& text, std::string_view part) {
    return text.find(part) != text.npos;
}

std::string GetSelected3DViewer() {
    std::string name;
    DMSelected3DViewerSetting(name).Load();
    return name;
}

void StartVoxar(const std::vector<DMImage*>& images) {
    try {
        DMVoxar().ShowImages(images);
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
            return;
        LogException(LogLevel::Error, exception);
        platform::ShowMessageBox("Something unexpected occured while trying to start 3D-viewing with Voxar.\n"
                                 "Catching a DMException in DMImageViewerFrameWnd::StartSelected3DViewer(...):\n" +
                                     exception.GetDescription(),
                                 platform::MessageBoxIcon::Error);
    }
}

bool AskWhetherToLeaveGaps() {
    return platform::ShowMessageBox({.text = "Some images of this series are still being loaded, or could not be "
                                             "loaded. The volume will have gaps.\nShow it without them?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Warning,
                                     .defaultIsNo = true}) == platform::IDYES;
}

// An image may have several frames.
std::vector<DMImage*> GetEachOnce(const std::vector<DMImage*>& images) {
    std::vector<DMImage*> each;
    for (DMImage* const image : images)
        if (std::ranges::find(each, image) == each.end())
            each.push_back(image);
    return each;
}

std::vector<DMImage*> GetImages(const DMDisplaySet& set) {
    std::vector<DMImage*> images;
    for (std::size_t index = 0; index < set.GetFrameCount(); ++index)
        images.push_back(set.GetImage(index));
    return images;
}

} // namespace

const platform::CommandMap& ViewerPrograms::GetCommandMap() const {
    using Programs = ViewerPrograms;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::Start3DViewing, &Programs::StartSelected3DViewer, &Programs::OnUpdateStartSelected3DViewer},
            {command::Review, &Programs::OnReview, &Programs::OnUpdateReview},
        });
    return map;
}

DMFrameViewBase* ViewerPrograms::FindActiveView() const {
    auto* const view = dynamic_cast<DMFrameViewBase*>(frame.GetActiveView());
    return view && view->GetCurrentImage() && view->GetDisplaySet() ? view : nullptr;
}

// Those that the user has marked together, else the series as the viewport has it.
std::vector<DMImage*> ViewerPrograms::ChooseImages() const {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    if (document.GetFrameSelection().GetCount() > 1)
        return IsSelectionComplete(document) ? GetEachOnce(document.GetFrameSelection().GetSelectedImages())
                                             : std::vector<DMImage*>();
    const DMFrameViewBase* view = FindActiveView();
    if (view && !document.GetDisplaySets().HasAllImages(*view->GetDisplaySet()->GetSeries()))
        view = AskWhetherToLeaveGaps() ? FindActiveView() : nullptr; // it may show something else by now
    return view ? GetEachOnce(GetImages(*view->GetDisplaySet())) : std::vector<DMImage*>();
}

void ViewerPrograms::StartSelected3DViewer() {
    const std::string viewer = GetSelected3DViewer();
    const bool hasServer = Contains(viewer, "Terarecon"); // which has the images
    const auto images = hasServer ? std::vector{FindActiveView()->GetCurrentImage()} : ChooseImages();
    if (images.empty())
        return;
    if (hasServer)
        StartTerarecon(*images.front());
    else if (Contains(viewer, "Voxar"))
        StartVoxar(images);
    else
        GetGenericSCP().ShowImages(images, frame.GetLumedraDocument().GetOperations().CreateObserver());
}

void ViewerPrograms::OnUpdateStartSelected3DViewer(platform::CommandState& state) {
    const std::string viewer = GetSelected3DViewer();
    const bool isChosen = std::ranges::any_of(std::initializer_list<const char*>{"Terarecon", "Voxar", "SCP"},
                                              [&](const char* name) { return Contains(viewer, name); });
    state.enabled = isChosen && FindActiveView();
}

void ViewerPrograms::OnReview() {
    // The work list may have gone on to others.
    LaunchReview(frame.GetLumedraDocument().GetDisplaySets().GetStudies());
}

void ViewerPrograms::OnUpdateReview(platform::CommandState& state) {
    state.enabled = IsReviewEnabled();
}
