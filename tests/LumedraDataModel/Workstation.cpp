#include "LumedraDataModel/Workstation.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMPipelineMediator.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"
#include "StudyDataModel/Looks/DMPresentationState.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Waiting.h"

#include <QPainter>

Workstation::Workstation()
    : formerApplication(platform::SetApplicationTarget(this)), formerPresenter(platform::SetMessageBoxPresenter(this)) {
    Start();
}

void Workstation::Start() {
    document = std::make_unique<DMLumedraDoc>();
    if (!document->OnNewDocument())
        throw std::runtime_error("The document does not start.");
}

Workstation::~Workstation() {
    Close();
    platform::SetMessageBoxPresenter(formerPresenter);
    platform::SetApplicationTarget(formerApplication);
}

void Workstation::Close() {
    if (!document)
        return;
    document->OnCloseDocument();
    document.reset();
    DMDicomTasking::DestroyInstance();
}

void Workstation::UseArchive(const DMArchiveLocation& location) {
    document->GetArchiveLocations().UpdateArchiveLocation(*document->GetArchiveLocations()[0], location);
}

bool Workstation::QueryProfile(const std::string& name) {
    document->GetQueries().ActivatePACSProfile(document->GetPACSProfileManager().GetProfileByName(name));
    return WaitForQuery();
}

// The one that has just been started. Its result and its end are posted in one go.
bool Workstation::WaitForQuery() {
    const auto query = document->GetOperations().GetLastObserver();
    const bool hasEnded = test::ProcessEventsUntil([&] { return !query->IsRunning(); });
    platform::RunPostedWork();
    return hasEnded && errors.empty();
}

bool Workstation::ExpandPatient(const std::string& patientId) {
    const auto patients = document->GetCurrentWorkList().FindElements(level::Patient, tag::PatientID, patientId, false);
    if (patients.empty())
        return false;
    document->GetQueries().ClearSelection();
    return document->GetQueries().ExpandTreeElements({patients.front()}, {}) && WaitForQuery();
}

bool Workstation::ViewImages(const std::string& hangingProtocol) {
    document->GetHangingProtocolManager().SelectHangingProtocol(hangingProtocol);
    StartViewing();
    const auto& displaySets = document->GetDisplaySets();
    return test::ProcessEventsUntil([&] { return displaySets.AreSelectedImagesLoaded() || !errors.empty(); }) &&
           errors.empty();
}

void Workstation::StartViewing() {
    document->GetOperations().CancelAllOperations();
    if (!document->GetHanging().BuildDisplaySets())
        return;
    document->GetQueries().ReleaseUnselectedImages();
    std::vector<DMDicomTreeElement*> missing;
    for (auto* element : document->GetHanging().GetImageLoadOrder()) {
        auto& image = dynamic_cast<DMImage&>(*element);
        if (image.IsLoaded())
            document->GetHanging().OnImageLoaded(image);
        else
            missing.push_back(element);
    }
    DMLumedraWorkflow(document->GetOperations().CreateObserver())
        .LoadImages(missing, *document->GetPACSProfileManager().GetSelectedProfile());
}

int Workstation::Show(const platform::MessageBoxRequest& request) {
    errors.push_back(request.text);
    return platform::IDCANCEL;
}

bool Workstation::OnCmdMsg(unsigned id, int, const std::any&) {
    if (id != command::ProgressStep)
        commands.push_back(id);
    if (id != command::ViewImages)
        return false;
    StartViewing();
    return true;
}

namespace {

// The frame in the middle, unless the viewport begins with another, whole, and in its own window unless the viewport
// has one.
QImage DrawViewPort(const DealtImages& images, DMViewPortPresentationState state) {
    DMNavigatableFrameList frames;
    frames.SetSortMethod(state.GetImageSortingData().CreateSortMethod());
    frames.AddFrames(images.displaySet->GetFrameList());
    const auto& frame = images.firstFrame ? *images.firstFrame : *frames.GetFrame(frames.GetFrameCount() / 2);
    const SIZE size = frame.GetImageSize();
    state.SetDisplayedImageArea({0, 0, size.cx, size.cy});
    if (state.GetWindowLevel().GetWidth() == DMWindowLevel::NoWindow)
        state.SetWindowLevel(frame.GetImagePresentationState()->GetWindowLevel());
    DMGdiplusBitmap bitmap;
    DMPipelineMediator(frame).Render(state, bitmap);
    return bitmap.GetGdiplusBitmap().convertToFormat(QImage::Format_RGB32);
}

} // namespace

Deal Workstation::GetDeal() const {
    return DealDisplaySets(document->GetDisplaySets(), ImagesToCome::None);
}

std::vector<std::size_t> Workstation::CountShownFrames() {
    std::vector<std::size_t> counts;
    for (const auto& monitor : GetDeal())
        for (const auto& images : monitor)
            counts.push_back(images.displaySet ? images.displaySet->GetFrameCount() : 0);
    return counts;
}

std::vector<QImage> Workstation::DrawMonitors() {
    constexpr int size = 512; // of a viewport
    std::vector<QImage> pictures;
    const auto deal = GetDeal();
    for (std::size_t number = 0;
         const auto& monitor : document->GetHangingProtocolManager().GetSelectedHangingProtocol()->GetMonitors()) {
        const auto& dealt = deal[number++];
        if (!monitor.mbEnabled)
            continue;
        QImage picture(monitor.mColumns * size, monitor.mRows * size, QImage::Format_RGB32);
        picture.fill(Qt::black);
        QPainter painter(&picture);
        for (int index = 0; const auto& viewPort : monitor.GetViewPorts()) {
            const QPoint corner(index % monitor.mColumns * size, index / monitor.mColumns * size);
            const auto& images = dealt[static_cast<std::size_t>(index++)];
            if (images.displaySet)
                painter.drawImage(corner, DrawViewPort(images, viewPort.mViewPortPresentationState)
                                              .scaled(size, size, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        }
        painter.end();
        pictures.push_back(picture);
    }
    return pictures;
}
