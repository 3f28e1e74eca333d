#include "StudyDataModel/Workflows/DMLoadImageWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/System/Memory.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Workflows/ArchiveExperience.h"
#include "StudyDataModel/Workflows/DMCMoveWorkflow.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

#include <dcmtk/dcmdata/dcuid.h>

namespace {

constexpr std::uint64_t memoryForImage = 260 * 1024 * 1024; // of the largest ones, and for showing it

constexpr int qualityForReview = 2;

constexpr const char* noImage = "Cannot retrieve image, check archive location";

void CheckMemory(DMDicomObserver& observer) {
    if (platform::GetAvailableMemory() >= memoryForImage)
        return;
    observer.AppendText(platform::LoadString(text::NotEnoughMemory));
    throw DMException(DMBasicErrorCode::NO_MEMORY, "Cannot load image because there is not enough memory\n");
}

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

    ArchiveExperience& experience = ArchiveExperience::Instance();
    const DMArchiveLocation& archive = *profile.GetArchiveLocation();
    const auto begun = ArchiveExperience::Clock::now();
    try {
        experience.CheckHope(archive, requested);
        dataset = Fetch();
        CheckOwner();
        experience.NoteImage(archive);
    } catch (const DMException& exception) {
        if (IsCancelled())
            throw;
        experience.NoteFailure(archive, begun, exception);
        if (exception.GetErrorCode() == DMDicomErrorCode::IMAGE_OFFLINE)
            ThrowOffline();
        GetObserver().AppendText(exception.GetDescription());
        throw;
    }
}

std::unique_ptr<DMDataset> DMLoadImageWorkflow::Fetch() {
    if (ConnectToGetImages())
        return GetImage();
    Connect(DicomCommandKind::Move);
    return DMCMoveWorkflow::RetrieveImage(facade, image, *profile.GetArchiveLocation(), GetStopToken());
}

// The image may name others than the work list because the archive has corrected them in its database alone. But when
// quality control has moved it, it would be shown as the former patient's.
void DMLoadImageWorkflow::CheckOwner() {
    const auto own = [&](std::uint32_t tag) { return ReadAnswer(*dataset, tag).value_or(""); };
    const std::string ownPatient = own(tag::PatientID), ownStudy = own(tag::StudyInstanceUID);
    const bool canChange = profile.GetArchiveLocation()->GetLocationType() == ArchiveLocationType::Archive;
    if (!canChange || (ownStudy == image.studyInstanceUid && ownPatient == image.patientId))
        return;
    const auto refuse = [](const char* reason) { throw DMException(DMDicomErrorCode::OBJECT_NOT_FOUND, reason); };
    const auto listed = FindOwners(image.studyInstanceUid, image.seriesInstanceUid);
    const auto owners = listed.find(image.sopInstanceUid);
    if (owners == listed.end() || !owners->second.contains(image.patientId))
        refuse("This image belongs to another patient or study by now. Refresh the work list.");
    if (ownPatient != image.patientId && owners->second.contains(ownPatient))
        refuse("The archive has this image for two patients, and has sent that of the other one.");
    if (ownStudy != image.studyInstanceUid &&
        FindOwners(ownStudy, own(tag::SeriesInstanceUID)).contains(image.sopInstanceUid))
        refuse("The archive has this image in two studies, and has sent that of the other one.");
}

ArchiveExperience::Owners DMLoadImageWorkflow::FindOwners(const std::string& studyUid, const std::string& seriesUid) {
    ArchiveExperience& experience = ArchiveExperience::Instance();
    const DMArchiveLocation& archive = *profile.GetArchiveLocation();
    const std::string series = studyUid + '\n' + seriesUid;
    if (auto known = experience.FindOwners(archive, series, requested))
        return *known;
    auto owners = AskForOwners(studyUid, seriesUid);
    experience.NoteOwners(archive, series, owners);
    return owners;
}

ArchiveExperience::Owners DMLoadImageWorkflow::AskForOwners(const std::string& studyUid, const std::string& seriesUid) {
    DMDataset question;
    question.SetValue(tag::QueryRetrieveLevel, "STUDY");
    question.SetValue(tag::StudyInstanceUID, studyUid);
    question.SetValue(tag::PatientID, "");
    Connect(DicomCommandKind::Query);
    std::set<std::string> patients;
    for (const auto& answer : facade.Query(question))
        patients.insert(ReadAnswer(*answer, tag::PatientID).value_or(""));
    question.SetValue(tag::QueryRetrieveLevel, "IMAGE");
    question.SetValue(tag::SeriesInstanceUID, seriesUid);
    question.SetValue(tag::SOPInstanceUID, "");
    question.RemoveTag(tag::PatientID); // not all archives tell it of images
    ArchiveExperience::Owners owners;
    for (const auto& answer : facade.Query(question))
        if (ReadAnswer(*answer, tag::StudyInstanceUID).value_or(studyUid) == studyUid) // not all look at it
            owners[ReadAnswer(*answer, tag::SOPInstanceUID).value_or("")] = patients;
    return owners;
}

void DMLoadImageWorkflow::ThrowOffline() {
    GetObserver().AppendText(platform::LoadString(text::ImagesOffline));
    GetObserver().AppendText("\n[" + diskNumber + "]");
    throw DMException(DMBasicErrorCode::FUNCTION_FAILED, noImage);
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
    ArchiveExperience& experience = ArchiveExperience::Instance();
    const DMArchiveLocation& archive = *profile.GetArchiveLocation();
    if (experience.RefusesToHandOut(archive, image.sopClassUid))
        return false;
    try {
        Connect(DicomCommandKind::GetImage, image.sopClassUid);
        return true;
    } catch (const DMException& exception) {
        // Some archives reject an association for nothing but a service that they do not know.
        if (exception.GetErrorCode() != DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT &&
            exception.GetErrorCode() != DMDicomErrorCode::ASSOCIATION_REJECTED)
            throw;
        experience.NoteRefusal(archive, image.sopClassUid);
        return false;
    }
}

std::unique_ptr<DMDataset> DMLoadImageWorkflow::GetImage() {
    auto response = facade.NAction(image.sopInstanceUid, MakeRequest().get());
    if (!response)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, noImage);
    return response;
}

std::unique_ptr<DMDataset> DMLoadImageWorkflow::MakeRequest() const {
    const bool wantsBestQuality = profile.GetArchiveLocation()->GetImageQuality() == qualityForReview &&
                                  image.sopClassUid != UID_BasicTextSRStorage;
    const bool isOnDisc = profile.GetArchiveLocation()->GetLocationType() == ArchiveLocationType::DicomDir;
    if (fileName.empty() && !wantsBestQuality && !isOnDisc)
        return nullptr;
    auto request = std::make_unique<DMDataset>();
    if (isOnDisc) {
        image.PutInto(*request);
        request->SetValue(tag::PatientID, image.patientId);
    }
    if (!fileName.empty())
        request->SetValue(tag::FileName, fileName);
    if (wantsBestQuality)
        request->SetValue(tag::LossyImageCompressionRatio, "1.0");
    return request;
}
