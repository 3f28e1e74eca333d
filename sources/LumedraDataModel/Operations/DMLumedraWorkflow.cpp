#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/NativePath.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

void ShowError(unsigned stringId, const std::string& detail = {}) {
    platform::ShowMessageBox(platform::LoadString(stringId) + detail, platform::MessageBoxIcon::Error);
}

// Once, not for each measurement.
void TellThatAnnotationsAreNotSaved(const DMArchiveLocation& medium) {
    static std::set<std::string> told;
    if (told.insert(medium.GetConnectionString()).second)
        ShowError(text::DicomdirAnnotationsNotSaved);
}

DMQueryProfile MakeQueryProfile(const DMPACSProfile& profile) {
    return {profile.GetArchiveLocation(), &profile.GetQueryFilter(), profile.GetSelectionFilter(),
            profile.ShowsQueryResultsOnly()};
}

DMQueryProfile MakeQueryProfile(const DMArchiveLocation& location, const DMSearchFilter* filter = nullptr) {
    return {&location, filter, DMSelectionFilter(SelectionType::MostRecentStudy)};
}

DMImage& ToImage(DMDicomTreeElement& element) {
    if (auto* image = dynamic_cast<DMImage*>(&element))
        return *image;
    throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image is invalid.\n");
}

struct CopiedImage {
    std::string uid;
    std::unique_ptr<DMDataset> dataset; // null: the image has none, or has gone
};

// Windows go on reading the image while its copy is written.
CopiedImage CopyForFile(const platform::WeakPointer<DMImage>& source) {
    const DMImage* const image = source.Get();
    if (!image)
        return {};
    CopiedImage copy{.uid = image->GetAttributeValue(tag::SOPInstanceUID).value_or("")};
    if (image->GetDataset())
        copy.dataset = std::make_unique<DMDataset>(std::make_unique<DcmDataset>(*image->GetDataset()->GetDcmDataset()));
    return copy;
}

// Answers what the user is to be told; nothing when the file is there.
std::string SaveToFile(const CopiedImage& image, const std::filesystem::path& file) {
    if (!image.dataset)
        return platform::LoadString(text::NoDataset) + image.uid;
    try {
        image.dataset->SaveToFile(file);
        return {};
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        return platform::LoadString(text::CannotCopyImage) + image.uid;
    }
}

} // namespace

bool DMLumedraWorkflow::IsOperationAllowed(const DMPACSProfile& profile, OperationType type, int level) {
    const auto* location = profile.GetArchiveLocation();
    if (!location)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Profile does not have a valid archive location.\n");
    if (location->GetLocationType() != ArchiveLocationType::DicomDir)
        return location->GetLocationType() == ArchiveLocationType::Archive;
    switch (type) {
    case OperationType::Query:
    case OperationType::LoadImages:
    case OperationType::Delete:
        return true;
    case OperationType::CopyTo:
        ShowError(text::DicomdirCopyOnly);
        return false;
    case OperationType::SetAttributes:
        if (level == level::Image)
            TellThatAnnotationsAreNotSaved(*location);
        else
            ShowError(text::DicomdirWorkListNotSaved);
        return false;
    default:
        return false;
    }
}

void DMLumedraWorkflow::StartQuery(DMDicomTreeElement& element, const std::function<void()>& post) {
    for (;;) {
        observer->StartOperation(OperationType::Query, {&element});
        try {
            return post();
        } catch (const std::exception&) {
            observer->Cancel();
            const int answer = platform::ShowMessageBox({.text = platform::LoadString(text::ArchiveDoesNotAnswer),
                                                         .buttons = platform::MessageBoxButtons::RetryCancel,
                                                         .icon = platform::MessageBoxIcon::Error});
            if (answer != platform::IDRETRY)
                throw;
        }
    }
}

void DMLumedraWorkflow::QueryElement(DMDicomTreeElement& element, const DMPACSProfile& profile) {
    if (!IsOperationAllowed(profile, OperationType::Query, element.GetLevel()))
        return;
    observer->EnablePosting(true);
    StartQuery(element, [&] { DMPACSWorkflowProxy::Query(element, observer, MakeQueryProfile(profile)); });
}

void DMLumedraWorkflow::FlatQuery(DMDicomTreeElement& element, const std::vector<std::uint32_t>& returnKeys,
                                  const DMArchiveLocation& location, const DMSearchFilter* filter) {
    observer->EnablePosting(false);
    StartQuery(element, [&] {
        DMPACSWorkflowProxy::FlatQuery(element, observer, returnKeys, MakeQueryProfile(location, filter));
    });
}

void DMLumedraWorkflow::StartForEach(OperationType type, const std::string& text, const Elements& elements,
                                     const std::function<void(DMImage&)>& post) {
    std::vector<DMImage*> images;
    for (auto* element : elements) {
        if (!element)
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image is invalid.\n");
        images.push_back(&ToImage(*element));
    }
    observer->StartOperation(type, elements);
    observer->SetProgressRange(static_cast<int>(images.size()));
    observer->SetText(text);
    observer->ProgressStart();
    try {
        for (auto* image : images)
            post(*image);
    } catch (const DMException&) {
        observer->Cancel();
        throw;
    }
    if (!observer->IsPending()) // nothing was queued that would end it
        observer->SetIdle();
}

void DMLumedraWorkflow::LoadImages(const Elements& images, const DMPACSProfile& profile) {
    if (!IsOperationAllowed(profile, OperationType::LoadImages, level::Image))
        return;
    StartForEach(OperationType::LoadImages, platform::LoadString(text::LoadingImages), images, [&](DMImage& image) {
        if (image.GetDataset())
            observer->OnResult(&image);
        else
            DMPACSWorkflowProxy::Query(image, observer, MakeQueryProfile(profile));
    });
}

std::vector<DMImage*> DMLumedraWorkflow::LoadImagesAndWait(const Elements& images, const DMPACSProfile& profile) {
    Elements missing;
    std::vector<DMImage*> loaded;
    for (auto* element : images) {
        if (!element)
            throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Image is invalid.\n");
        loaded.push_back(&ToImage(*element));
        if (!loaded.back()->IsLoaded())
            missing.push_back(element);
    }
    if (!missing.empty()) {
        LoadImages(missing, profile);
        observer->WaitWhileRunning();
    }
    return loaded;
}

bool DMLumedraWorkflow::CopyTo(const Elements& images, const DMPACSProfile& profile,
                               const DMArchiveLocation& destination) {
    if (!IsOperationAllowed(profile, OperationType::CopyTo, level::Image))
        return false;
    StartForEach(OperationType::CopyTo, platform::FormatString(text::CopyTo, {destination.GetName()}), images,
                 [&](DMImage& image) {
                     DMPACSWorkflowProxy::Move(image, MakeQueryProfile(profile), destination.GetAETitle(), observer);
                 });
    for (const auto* const image : images) // whose they are, for the end: the user may have gone on by then
        observer->AppendText(DescribeStudy(*image) + "\n");
    return true;
}

void DMLumedraWorkflow::DeleteImages(const Elements& images, const DMPACSProfile& profile, bool postResults) {
    if (!IsOperationAllowed(profile, OperationType::Delete, level::Image))
        return;
    observer->EnablePosting(postResults);
    StartForEach(OperationType::Delete, "Deleting Images...", images,
                 [&](DMImage& image) { DMPACSWorkflowProxy::Delete(image, observer, MakeQueryProfile(profile)); });
}

void DMLumedraWorkflow::StoreImage(DMImage& image, const DMArchiveLocation& location, bool releaseAfterwards) {
    DMPACSWorkflowProxy::Store(image, releaseAfterwards, observer, MakeQueryProfile(location));
}

void DMLumedraWorkflow::StoreLoadedImage(DMImage& image, const DMArchiveLocation& location, bool releaseAfterwards) {
    if (!image.GetDataset())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Data set is invalid.\n");
    StoreImage(image, location, releaseAfterwards);
}

void DMLumedraWorkflow::StoreImageAndRelease(const DMArchiveLocation& location, DMImage& image) {
    StoreImage(image, location, true);
}

void DMLumedraWorkflow::StoreDataset(DMDataset& dataset, const DMArchiveLocation& location,
                                     const std::string& sopClassUid, bool releaseAfterwards) {
    if (location.GetConnectionString().empty())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The archive location has no connection information.\n");
    if (location.GetAETitle().empty())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The archive location has no Entity Title.\n");
    platform::RunInBackground("Storing in the archive...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        facade.Connect(location.GetConnectionString(), DicomConnectionType::Archive, DicomCommandKind::Store,
                       location.GetAETitle(), 0, sopClassUid);
        facade.CStore(dataset, releaseAfterwards);
    });
}

bool DMLumedraWorkflow::CopyImagesToDirectory(const Elements& images, const std::string& folder) {
    const auto path = platform::NativePath(folder);
    std::vector<platform::WeakPointer<DMImage>> sources;
    for (auto* const element : images)
        if (auto* const image = dynamic_cast<DMImage*>(element))
            sources.emplace_back(image);
    std::atomic<std::size_t> count = 0;
    std::string failure;
    const auto getText = [&] {
        return "Copying image " + std::to_string(count) + " of " + std::to_string(sources.size()) + "...";
    };
    platform::RunInBackground(getText, [&](const std::stop_token& stop) {
        for (const auto& source : sources) {
            const auto file = path / GetFileName(count++);
            CopiedImage image;
            if (!platform::RunOnUserInterfaceThread([&] { image = CopyForFile(source); }, stop))
                throw DMException(DMDicomErrorCode::USER_CANCELLED, "");
            failure = SaveToFile(image, file);
            if (!failure.empty()) // on a full disk the next would fail, too
                return;
        }
    });
    if (!failure.empty())
        platform::ShowMessageBox(failure, platform::MessageBoxIcon::Error);
    return failure.empty();
}

bool DMLumedraWorkflow::NeedsQuery(const DMDicomTreeElement& element) {
    switch (element.GetLevel()) {
    case level::WorkList:
    case level::Patient:
        return true;
    case level::Study: // a query may have ended half-way
        return element.GetChildren().empty() || std::ranges::any_of(element.GetChildren(), [](const auto& series) {
                   return series->GetChildren().empty();
               });
    case level::Series:
    case level::Image:
        return false;
    default:
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "DICOM level for query is unknown.\n");
    }
}
