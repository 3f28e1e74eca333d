#include "Integration/Volumes/DMGenericSCP.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Integration/Volumes/AwaitReceiver.h"
#include "Integration/Volumes/FindProgram.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/System/NativePath.h"
#include "Platform/System/Process.h"
#include "StudyDataModel/Images/DMImage.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

std::unique_ptr<DMGenericSCP> genericSCP;

// Null pointers and images that are not there yet are refused before anything has been sent.
DMGenericSCP::Images ChoosePictures(const DMGenericSCP::Images& images) {
    DMGenericSCP::Images pictures;
    for (DMImage* const image : images) {
        if (!image)
            throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Image is invalid.\n");
        if (image->IsStructuredReport() || image->IsKeyObject())
            continue;
        if (!image->GetDataset())
            throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Data set is invalid.\n");
        pictures.push_back(image);
    }
    return pictures;
}

int GetInstanceNumber(const DMImage* image) {
    return std::atoi(image->GetAttributeValue(tag::InstanceNumber, Relatives::All).value_or("").c_str());
}

// Those with the same number go in the reverse order.
void SortByIntegerKey(DMGenericSCP::Images& images) {
    std::ranges::reverse(images);
    std::ranges::stable_sort(images, {}, GetInstanceNumber);
}

std::string GetClass(const DMImage& image) {
    return image.GetAttributeValue(tag::SOPClassUID).value_or("");
}

} // namespace

DMGenericSCP::~DMGenericSCP() = default;

void DMGenericSCP::ShowImages(const Images& images, const Observer& observer) {
    if (images.empty())
        return BlankOut3DViewer(observer);
    const Images pictures = ChoosePictures(images);
    ReadSettings();
    StartProgram();
    if (!pictures.empty())
        TransferImages(pictures, observer);
}

void DMGenericSCP::ReadSettings() {
    const auto check = [](const std::string& value, const char* message) {
        if (value.empty())
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED, message);
    };
    configuration = {};
    DMGenericScpSetting(configuration).Load();
    check(configuration.executable, "The Generic SCP executable is not found.\nPlease configure its location.\n");
    check(configuration.port, "The Generic SCP portnumber is not found.\nPlease configure it.\n");
    check(configuration.aeTitle, "The Generic SCP application entity title is not found.\nPlease configure it.\n");
}

// It works in its own folder.
void DMGenericSCP::StartProgram() const {
    const auto program = FindProgram(configuration.executable);
    if (!program)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "The 3D Viewer is not found where it is configured to be.\n");
    const auto path = platform::NativePath(*program);
    if (!platform::StartProcess(path, {"-scp" + configuration.port}, path.parent_path()))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The 3D Viewer could not be started.\n");
}

DMArchiveLocation DMGenericSCP::GetReceiver() const {
    return {"",
            "127.0.0.1",
            configuration.aeTitle,
            std::atoi(configuration.port.c_str()),
            ArchiveLocationType::Archive,
            "",
            false,
            0};
}

void DMGenericSCP::TransferImages(const Images& pictures, const Observer& observer) {
    Images images = pictures;
    SortByIntegerKey(images);
    firstImage = std::make_unique<DMImage>();
    firstImage->SetDataset(
        std::make_unique<DMDataset>(std::make_unique<DcmDataset>(*images.front()->GetDataset()->GetDcmDataset())));

    observer->StartOperation(OperationType::StoreToReceiver, {images.begin(), images.end()});
    observer->SetProgressRange(static_cast<int>(images.size()));
    observer->SetText("Transfering Images...");
    for (const DMImage* const image : images) // for the report, when the user has gone on to others
        observer->AppendText(DescribeStudy(*image));
    observer->ProgressStart();
    const DMArchiveLocation receiver = GetReceiver();
    AwaitReceiver::Post(receiver, observer);
    DMLumedraWorkflow workflow(observer);
    for (std::size_t index = 0; index < images.size(); ++index) {
        // Some programs serve one association at a time, and each is for one class.
        const bool isLast = index + 1 == images.size() || GetClass(*images[index]) != GetClass(*images[index + 1]);
        workflow.StoreLoadedImage(*images[index], receiver, isLast);
    }
}

// Nobody is told when the program has been closed. Who looks through the work list does this again and again: the last
// time is enough.
void DMGenericSCP::BlankOut3DViewer(const Observer& observer) {
    if (!firstImage)
        return LogTrace(LogLevel::Error, "BlankOut3DViewer skipped, no image at all");
    if (blankOut)
        blankOut->Cancel();
    blankOut = observer;
    observer->EnablePosting(false);
    observer->StartOperation(OperationType::StoreToReceiver, {firstImage.get()});
    DMLumedraWorkflow(observer).StoreImageAndRelease(GetReceiver(), *firstImage);
}

DMGenericSCP& GetGenericSCP() {
    if (!genericSCP)
        genericSCP = std::make_unique<DMGenericSCP>();
    return *genericSCP;
}

bool GenericSCPExists() {
    return genericSCP != nullptr;
}

void DeleteGenericSCP() {
    genericSCP.reset();
}
