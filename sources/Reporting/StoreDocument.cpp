#include "Reporting/StoreDocument.h"

#include "DicomDataModel/DataSets/CharacterSet.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/FormerPatients.h"
#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraDataModel/Operations/WithOpenArchive.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserWait.h"
#include "Reporting/ImageDocument.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <set>

using namespace std::chrono_literals;

namespace {

constexpr std::array patientTags = {tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::PatientSex};

constexpr const char* subject = "Documents";
constexpr const char* description = "Text";

struct Answers {
    DMDicomCommand::Datasets images;
    DMDicomCommand::Datasets studies; // as long as the image is there
};

// Where a device has sent the images once more for another patient, an earlier report may have stayed with the former
// one.
void RemoveThoseWithoutImage(DMDicomCommand::Datasets& studies, DMDataset& image, DMDicomCommandFacade& archive) {
    const auto getPatient = [](const auto& answer) { return answer->FindValue(tag::PatientID).value_or(""); };
    image.SetValue(tag::PatientID, "");
    std::set<std::string> owners;
    try { // he belongs to studies, so an archive may refuse that
        for (const auto& answer : archive.Query(image))
            owners.insert(getPatient(answer));
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED)
            throw;
    }
    const auto hasNoImage = [&](const auto& study) { return !owners.contains(getPatient(study)); };
    if (!std::ranges::all_of(studies, hasNoImage)) // else the archive tells the patient of studies only
        std::erase_if(studies, hasNoImage);
}

Answers AskForImageAndStudy(const ImageDocument& imageDocument, const DMArchiveLocation& location) {
    DMDataset image(imageDocument.GetImageKeys());
    image.SetValue(tag::QueryRetrieveLevel, "IMAGE");
    if (imageDocument.GetCalibration())
        image.SetValue(tag::PixPm, "");
    DMDataset study;
    study.SetValue(tag::QueryRetrieveLevel, "STUDY");
    study.SetValue(tag::StudyInstanceUID, imageDocument.FindValue(tag::StudyInstanceUID).value_or(""));
    for (const auto tag : patientTags)
        study.SetValue(tag, "");
    study.SetValue(tag::Diagnosed, "");

    Answers answers;
    platform::RunInBackground("Storing in the archive...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        facade.Connect(location.GetConnectionString(), DicomConnectionType::Archive, DicomCommandKind::Query,
                       location.GetAETitle(), 0);
        facade.LimitSilence(20s);
        answers.images = facade.Query(image);
        if (!answers.images.empty())
            answers.studies = facade.Query(study);
        if (answers.studies.size() > 1)
            RemoveThoseWithoutImage(answers.studies, image, facade);
    });
    return answers;
}

std::string DescribeOwner(const ImageDocument& imageDocument, const DMArchiveLocation& location) {
    const auto& keys = imageDocument.GetImageKeys();
    const auto getUid = [&](std::uint32_t tag) { return keys.FindAttribute(tag)->GetValue(); };
    const StudiesOfImages image{{getUid(tag::SOPInstanceUID), getUid(tag::StudyInstanceUID)}};
    return DescribeOwners(image, FindStudiesOfImages(image, location, 20s), location, 20s);
}

// By another reader: what the user himself has entered may still be on its way.
bool IsCalibratedAnew(const DMDataset& image, const ImageDocument& imageDocument, DMLumedraDoc& document) {
    const std::string present = image.FindValue(tag::PixPm).value_or("");
    if (!imageDocument.GetCalibration() || present.empty() || present == imageDocument.GetCalibration())
        return false;
    DMDicomTreeElement key(level::Image);
    key.SetAttribute(*imageDocument.GetImageKeys().FindAttribute(tag::SOPInstanceUID));
    return !document.GetOperations().GetAttributeWriter().IsStoring(key, tag::PixPm);
}

std::string DescribePatient(const DMDataset& dataset) {
    return FormatPatient(dataset.FindValue(tag::PatientName).value_or(""),
                         dataset.FindValue(tag::PatientID).value_or(""));
}

// "Doe, John (4711), study of 24-12-2026:", and what it says
std::string Describe(const ImageDocument& imageDocument) {
    return DescribePatient(imageDocument) + ", study of " +
           FormatDicomDate(imageDocument.FindValue(tag::StudyDate).value_or("")) + ":\n" +
           imageDocument.DescribeContent();
}

bool IsLeftOf(const std::string& name, std::string_view letters) {
    for (const char letter : name)
        if (letters.starts_with(letter) || letters.starts_with('?'))
            letters.remove_prefix(1);
    return letters.empty();
}

// Many archives leave out the letters that their character set lacks, or put question marks for them. Others do not
// tell the set.
bool IsNameKnownTo(const DMDataset& answer, const std::string& name) {
    const std::string characterSet = answer.FindValue(tag::SpecificCharacterSet).value_or("");
    return EncodeText(name, characterSet) ||
           (!characterSet.empty() && !IsLeftOf(name, answer.FindValue(tag::PatientName).value_or("")));
}

bool IsSamePatient(const DMDataset& study, const ImageDocument& imageDocument) {
    return study.FindValue(tag::PatientID).value_or("") == imageDocument.FindValue(tag::PatientID).value_or("") &&
           (DescribePatient(study) == DescribePatient(imageDocument) ||
            !IsNameKnownTo(study, imageDocument.FindValue(tag::PatientName).value_or("")));
}

// By somebody else, who does not know of the document.
bool IsMarkedMeanwhile(const DMDicomCommand::Datasets& present, const ImageDocument& imageDocument,
                       DMLumedraDoc& document) {
    const auto isMarked = [](const auto& study) { return study->FindValue(tag::Diagnosed) == "Y"; };
    const auto uid = imageDocument.FindValue(tag::StudyInstanceUID);
    const auto isKnown = [&](const auto* study) {
        return study->GetAttributeValue(tag::StudyInstanceUID) == uid &&
               study->GetAttributeValue(tag::Diagnosed) == "Y";
    };
    return std::ranges::any_of(present, isMarked) && std::ranges::none_of(document.GetWorkList().GetStudies(), isKnown);
}

// False when the user does not want that, or has to measure again.
bool FollowOthers(const Answers& present, ImageDocument& imageDocument, const DMArchiveLocation& location,
                  DMLumedraDoc& document) {
    const auto& [images, studies] = present;
    if (studies.empty()) {
        const std::string owner = DescribeOwner(imageDocument, location);
        throw DMException(DMDicomErrorCode::OBJECT_NOT_FOUND,
                          "The archive does not have the image in this study any more. " +
                              (owner.empty() ? "Quality control may have moved it to another patient, or deleted it."
                                             : "It is in a study of " + owner + " now.") +
                              " Copy what you have written, and open the study again.");
    }
    if (IsCalibratedAnew(*images.front(), imageDocument, document)) {
        platform::ShowMessageBox("Another reader has calibrated this image since you opened it, so the lengths in this "
                                 "report are wrong. Copy what you have written, and open the study again.");
        return false;
    }
    if (std::ranges::any_of(studies, [&](const auto& study) { return IsSamePatient(*study, imageDocument); }))
        return true;
    DMDataset& study = *studies.front();
    study.DeclareCharacterSet(imageDocument.FindValue(tag::SpecificCharacterSet).value_or(""));
    const PatientChange change{DescribePatient(imageDocument), DescribePatient(study)};
    if (!ConfirmsNewPatient(change, "Store this for " + change.present + "?"))
        return false;
    for (const auto tag : patientTags)
        if (const auto value = study.FindValue(tag))
            imageDocument.SetValue(tag, *value);
    return true;
}

bool StoreIn(const DMArchiveLocation* location, ImageDocument& imageDocument, DMLumedraDoc& document) {
    Answers present;
    if (location && location->GetLocationType() == ArchiveLocationType::Archive) {
        present = AskForImageAndStudy(imageDocument, *location);
        if (!FollowOthers(present, imageDocument, *location, document))
            return false;
    }
    document.StoreDatasetToArchive(imageDocument, location);
    if (IsMarkedMeanwhile(present.studies, imageDocument, document))
        platform::ShowMessageBox("This is stored. But somebody has marked the study as diagnosed since you opened it, "
                                 "and may not see it any more. Tell who reads these images.");
    return true;
}

} // namespace

DocumentOnItsWay::DocumentOnItsWay(const ImageDocument& imageDocument)
    : note(subject, {{description, Describe(imageDocument)}}) {}

DocumentOnItsWay::~DocumentOnItsWay() {
    note.Done();
}

bool StoreDocument(ImageDocument& imageDocument, DMLumedraDoc& document) {
    bool isStored = false;
    WithOpenArchive(document, [&](const DMPACSProfile& profile) {
        isStored = StoreIn(profile.GetArchiveLocation(), imageDocument, document);
    });
    return isStored;
}

void KeepUnstoredText(const ImageDocument& imageDocument) {
    const bool wasSent = imageDocument.FindValue(tag::SOPInstanceUID).has_value();
    KeepMissedMessages({(wasSent ? "This text was on its way to the archive, and may not be stored there. Look at the "
                                   "images:\n"
                                 : "This text was not finished, and is not stored with the images:\n") +
                        Describe(imageDocument)});
}

void TellUnconfirmedDocuments() {
    DiskNote::TellLeft(subject,
                       "Your last session was cut off while this text was on its way to the archive. It may not be "
                       "stored there. Look at the images:",
                       description);
}
