#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/Workflows/DMModifyWorkflow.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>

// The part of the document-level workflow that changes what an archive holds.

namespace {

using Attributes = DMDicomAttributesContainer;

// Kinds of changes, by the archive's numbers.
enum class Modification : std::uint16_t {
    Study = 0,
    ImagesIntoNewStudy = 7,
    ImagesIntoStudy = 8,
    Images = 9,
};

std::string GetValue(const Attributes& attributes, std::uint32_t tag) {
    const auto* attribute = attributes.FindAttribute(tag);
    return attribute ? attribute->GetValue() : "";
}

template <class Condition>
Attributes Select(const Attributes& attributes, Condition isWanted) {
    Attributes selected;
    for (const auto& [tag, attribute] : attributes.GetAttributes())
        if (isWanted(tag))
            selected.AddAttribute(attribute);
    return selected;
}

bool IsPatientTag(std::uint32_t tag) {
    static const auto tags = DMPACSMetaModel::GetInstance().GetTags(level::Patient);
    return tag == tag::OtherPatientIDs ||
           (!DMPACSMetaModel::DiffersByStudy(tag) && std::ranges::find(tags, tag) != tags.end());
}

bool NamesImagesOrStudy(std::uint32_t tag) {
    return tag == tag::SOPInstanceUID || tag == tag::StudyInstanceUID;
}

void CheckSOPInstanceUIDs(const Attributes& attributes) {
    constexpr std::size_t longestValue = 65535;
    const auto fail = [](const char* reason) { throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, reason); };
    const auto uids = GetValue(attributes, tag::SOPInstanceUID);
    if (!attributes.HasAttribute(tag::SOPInstanceUID))
        fail("The SOP instance UID attribute is not available.\n");
    if (uids.empty())
        fail("The SOP instance UID is empty so cannot determine which images to modify.\n");
    if (uids.size() > longestValue)
        fail("Too many images are specified.\n");
}

void CheckStudyInstanceUID(const Attributes& attributes) {
    if (GetValue(attributes, tag::StudyInstanceUID).empty())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "The study UID is empty.\n");
}

// A new number is not the other hospital's. Archives that heed the issuer would tell two patients apart.
void RemoveFormerIssuers(DcmDataset& dataset, const Attributes& attributes) {
    if (attributes.HasAttribute(tag::PatientID))
        for (const auto& issuer : {DCM_IssuerOfPatientID, DCM_IssuerOfPatientIDQualifiersSequence})
            dataset.findAndDeleteElement(issuer);
    if (attributes.HasAttribute(tag::AccessionNumber))
        dataset.findAndDeleteElement(DCM_IssuerOfAccessionNumberSequence);
}

void SetPatientAttributes(const Attributes& attributes, const std::string& patientId,
                          const DMArchiveLocation& location) {
    DMDataset request(attributes);
    request.SetValue(tag::QueryRetrieveLevel, "PAT_IS");
    DMModifyWorkflow(location).NAction(DicomCommandKind::SetAttributes, patientId, request);
}

// Patients are no part of the archive's transactions. Their attributes are set first, then a new ID takes the place of
// the old one, which the attributes hold among the other patient IDs. Allergies come with it: they are for the studies
// that get the new ID, not for others that have it already.
void ChangePatientData(const Attributes& attributes, const DMArchiveLocation& location) {
    const auto patientId = GetValue(attributes, tag::PatientID);
    const bool hasNewId = attributes.HasAttribute(tag::OtherPatientIDs);
    if (!attributes.HasAttribute(tag::PatientID))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Patient ID missing from dataset\n");
    if (hasNewId && GetValue(attributes, tag::OtherPatientIDs) == patientId)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Old and new patient ID are equal.\n");

    const auto comesWithId = [](auto tag) { return tag == tag::OtherPatientIDs || tag == tag::Allergies; };
    const auto isOfPatient = [&](auto tag) {
        return !(hasNewId && comesWithId(tag)) && tag != tag::SOPInstanceUID && !DMPACSMetaModel::DiffersByStudy(tag);
    };
    SetPatientAttributes(Select(attributes, isOfPatient), patientId, location);
    if (hasNewId)
        SetPatientAttributes(Select(attributes, [&](auto tag) { return comesWithId(tag) || tag == tag::PatientID; }),
                             patientId, location);
}

int Modify(Modification type, Attributes attributes, const DMArchiveLocation& location, std::string& response,
           std::unique_ptr<DMDataset>& answer) {
    const bool movesImages = type == Modification::ImagesIntoNewStudy || type == Modification::ImagesIntoStudy;
    const auto patientAttributes =
        Select(attributes, [](auto tag) { return IsPatientTag(tag) && tag != tag::OtherPatientIDs; });
    const bool changesPatient = !movesImages && !patientAttributes.GetAttributes().empty();
    if (changesPatient) {
        ChangePatientData(attributes, location);
        attributes = Select(attributes, [](auto tag) { return !IsPatientTag(tag); });
    }
    const bool isDone = std::ranges::all_of(attributes.GetAttributes(),
                                            [](const auto& entry) { return NamesImagesOrStudy(entry.first); });
    if (isDone && !changesPatient)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Nothing left to modify.\n");
    if (isDone) {
        response = DMLumedraWorkflow::changedPatientResponse;
        return 0;
    }
    DMDataset request(attributes);
    return DMPACSWorkflowProxy::Modify(static_cast<std::uint16_t>(type), &request, response, location, answer);
}

} // namespace

bool DMLumedraWorkflow::Authenticate(const std::string& userName, const std::string& password,
                                     const DMArchiveLocation& location) {
    if (userName.empty() || password.empty())
        return false;
    DMDataset request; // never to be logged
    request.SetValue(tag::ActionParameter1, userName);
    request.SetValue(tag::ActionParameter2, password);
    try {
        DMModifyWorkflow(location).NAction(DicomCommandKind::ActionWithParameters, "", request);
        return true;
    } catch (const DMException& exception) {
        const DMErrorCode& code = exception.GetErrorCode();
        if (code != DMBasicErrorCode::FUNCTION_FAILED && code != DMDicomErrorCode::IMAGE_OFFLINE)
            throw; // nobody has looked at the password
        LogException(LogLevel::Warn, exception);
        return false;
    }
}

PolicyAnswer DMLumedraWorkflow::GetQualityControlPolicy(QualityControlPolicy policy,
                                                        const DMArchiveLocation& location) {
    constexpr const char* names[] = {"Modify Images", "Delete Images", "Expert"};
    const auto index = static_cast<std::size_t>(policy);
    if (index >= std::size(names))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Unknown quality control policy\n");
    DMDataset request;
    request.SetValue(tag::ActionParameter1, names[index]);
    const auto response = DMModifyWorkflow(location).NAction(DicomCommandKind::QualityControl, "", request);
    std::string answer;
    if (!response || response->FindString(tag::ActionParameter1, answer) != DMBasicErrorCode::SUCCESS)
        return PolicyAnswer::NotAnswered;
    return answer == "Y" ? PolicyAnswer::Granted : PolicyAnswer::Refused;
}

bool DMLumedraWorkflow::IsExpertUser(const DMArchiveLocation& location) {
    const auto isGranted = [&](QualityControlPolicy policy) {
        return GetQualityControlPolicy(policy, location) == PolicyAnswer::Granted;
    };
    const auto answer = GetQualityControlPolicy(QualityControlPolicy::Expert, location);
    if (answer != PolicyAnswer::NotAnswered)
        return answer == PolicyAnswer::Granted;
    return isGranted(QualityControlPolicy::ModifyImages) && isGranted(QualityControlPolicy::DeleteImages);
}

int DMLumedraWorkflow::ModifyStudy(const Attributes& attributes, const DMArchiveLocation& location,
                                   std::string& response) {
    if (!attributes.HasAttribute(tag::StudyInstanceUID))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "The study UID attribute is not available.\n");
    CheckStudyInstanceUID(attributes);
    std::unique_ptr<DMDataset> answer;
    return Modify(Modification::Study, attributes, location, response, answer);
}

int DMLumedraWorkflow::ModifyImages(const Attributes& attributes, const DMArchiveLocation& location,
                                    std::string& response) {
    CheckSOPInstanceUIDs(attributes);
    std::unique_ptr<DMDataset> answer;
    return Modify(Modification::Images, attributes, location, response, answer);
}

int DMLumedraWorkflow::MoveImages(const Attributes& attributes, const DMArchiveLocation& location,
                                  std::string& response, std::string& studyInstanceUid) {
    CheckSOPInstanceUIDs(attributes);
    const bool hasStudy = attributes.HasAttribute(tag::StudyInstanceUID);
    if (hasStudy)
        CheckStudyInstanceUID(attributes);
    std::unique_ptr<DMDataset> answer;
    const int status = Modify(hasStudy ? Modification::ImagesIntoStudy : Modification::ImagesIntoNewStudy, attributes,
                              location, response, answer);
    if (answer)
        answer->FindString(tag::StudyInstanceUID, studyInstanceUid);
    return status;
}

int DMLumedraWorkflow::QCDeleteImage(DMDicomTreeElement& image, const DMArchiveLocation& location,
                                     std::string& response) {
    DMArchiveLocation ownLocation(location);
    const DMPACSProfile profile("", &ownLocation, nullptr, nullptr, DMSelectionFilter(SelectionType::MostRecentStudy),
                                false, true, false);
    DeleteImages({&image}, profile, false);
    response = deletedImageResponse;
    return 0;
}

int DMLumedraWorkflow::QCStoreImage(const DMImage& image, const Attributes& attributes,
                                    const DMArchiveLocation& location, std::string& response) {
    if (!image.GetDataset())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Dataset is invalid.\n");
    DMDataset copy(std::make_unique<DcmDataset>(*image.GetDataset()->GetDcmDataset()));
    for (const auto& [tag, attribute] : attributes.GetAttributes())
        if (copy.PutAttribute(attribute) != DMBasicErrorCode::SUCCESS)
            throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Attribute could not be set.\n");
    RemoveFormerIssuers(*copy.GetDcmDataset(), attributes);
    copy.RemoveTag(tag::Diagnosed); // elsewhere: here nobody has read it
    std::string sopClassUid;
    if (copy.FindString(tag::SOPClassUID, sopClassUid) != DMBasicErrorCode::SUCCESS)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "SOPClassUID could not be retrieved.\n");
    StoreDataset(copy, location, sopClassUid, false);
    response = storedImageResponse;
    return 0;
}

int DMLumedraWorkflow::CallSynchronous(const std::string& transactionUid, const DMArchiveLocation& location,
                                       std::unique_ptr<DMDataset>& answer) {
    return DMPACSWorkflowProxy::ModifyProgress(transactionUid, location, answer);
}
