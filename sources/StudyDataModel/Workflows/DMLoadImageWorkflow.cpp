#include "StudyDataModel/Workflows/DMLoadImageWorkflow.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DMDicomObserver.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/DMException.h"
#include "Platform/Memory.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"
#include "StudyDataModel/DMImage.h"
#include "StudyDataModel/Workflows/DMCMoveWorkflow.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <chrono>
#include <tuple>

namespace {

constexpr std::uint64_t memoryForImage = 260 * 1024 * 1024; // of the largest ones, and for showing it

constexpr int qualityForReview = 2;

void CheckMemory(DMDicomObserver& observer) {
    if (platform::GetAvailableMemory() >= memoryForImage)
        return;
    observer.AppendText(platform::LoadString(text::NotEnoughMemory));
    throw DMException(DMBasicErrorCode::NO_MEMORY, "Cannot load image because there is not enough memory\n");
}

// Archives that do not hand out images of a class on request. To be refused costs an association for each image, so
// they are asked again only after a while, or when the user has changed the location.
class ServiceRefusals {
public:
    bool Contains(const DMArchiveLocation& location, const std::string& sopClassUid) {
        const std::lock_guard guard(lock);
        const auto refusal = times.find(MakeKey(location, sopClassUid));
        return refusal != times.end() && Clock::now() - refusal->second < validity;
    }
    void Add(const DMArchiveLocation& location, const std::string& sopClassUid) {
        const std::lock_guard guard(lock);
        times[MakeKey(location, sopClassUid)] = Clock::now();
    }

private:
    using Clock = std::chrono::steady_clock;
    using Key = std::tuple<std::string, std::string, int, std::string>;
    static constexpr std::chrono::minutes validity{5};

    static Key MakeKey(const DMArchiveLocation& location, const std::string& sopClassUid) {
        return {location.GetConnectionString(), location.GetAETitle(), location.GetImageQuality(), sopClassUid};
    }

    std::mutex lock;
    std::map<Key, Clock::time_point> times;
};

} // namespace

void DMLoadImageWorkflow::ReadElement(const DMDicomTreeElement& element) {
    const DMImage& source = ToImage(element, "LoadImageWorkflow");
    isLoaded = source.GetDataset() != nullptr;
    image = ImageIdentifiers(source);
    fileName = source.GetAttributeValue(tag::FileName).value_or("");
    diskNumber = source.GetAttributeValue(tag::DiskNumber).value_or("");
}

void DMLoadImageWorkflow::DoWork(DMDicomMessenger&) {
    CheckMemory(GetObserver());
    if (isLoaded)
        return;
    image.CheckSopInstanceUid();
    if (ConnectToGetImages()) {
        dataset = GetImage();
    } else {
        Connect(DicomCommandKind::Move);
        dataset = DMCMoveWorkflow::RetrieveImage(facade, image, GetStopToken());
    }
}

void DMLoadImageWorkflow::UpdateElement(DMDicomTreeElement& element) {
    if (!isLoaded)
        dynamic_cast<DMImage&>(element).SetDataset(std::move(dataset));
}

void DMLoadImageWorkflow::MarkAsFailed(DMDicomTreeElement& element, const DMException& reason) {
    dynamic_cast<DMImage&>(element).SetLoadFailure(reason.GetDescription());
}

// False when the archive does not offer this service.
bool DMLoadImageWorkflow::ConnectToGetImages() {
    static ServiceRefusals refusals;
    const DMArchiveLocation& location = *profile.GetArchiveLocation();
    if (refusals.Contains(location, image.sopClassUid))
        return false;
    try {
        Connect(DicomCommandKind::GetImage, image.sopClassUid);
        return true;
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT)
            throw;
        refusals.Add(location, image.sopClassUid);
        return false;
    }
}

std::unique_ptr<DMDataset> DMLoadImageWorkflow::GetImage() {
    std::unique_ptr<DMDataset> response;
    try {
        response = facade.NAction(image.sopInstanceUid, MakeRequest().get());
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() == DMDicomErrorCode::IMAGE_OFFLINE) {
            GetObserver().AppendText(platform::LoadString(text::ImagesOffline));
            GetObserver().AppendText("\n[" + diskNumber + "]");
        } else {
            if (!IsCancelled())
                GetObserver().AppendText(exception.GetDescription());
            throw;
        }
    }
    if (!response)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Cannot retrieve image, check archive location");
    return response;
}

std::unique_ptr<DMDataset> DMLoadImageWorkflow::MakeRequest() const {
    const bool wantsBestQuality = profile.GetArchiveLocation()->GetImageQuality() == qualityForReview &&
                                  image.sopClassUid != UID_BasicTextSRStorage;
    if (fileName.empty() && !wantsBestQuality)
        return nullptr;
    auto request = std::make_unique<DMDataset>();
    if (!fileName.empty())
        request->SetValue(tag::FileName, fileName);
    if (wantsBestQuality)
        request->SetValue(tag::LossyImageCompressionRatio, "1.0");
    return request;
}
