#include "Reporting/StoreDocument.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Reporting/ImageDocument.h"

namespace {

constexpr const char* subject = "Documents";
constexpr const char* description = "Text";

// "Doe, John (4711), study of 24-12-2026:", and what it says
std::string Describe(const ImageDocument& imageDocument) {
    return FormatPatient(imageDocument.FindValue(tag::PatientName).value_or(""),
                         imageDocument.FindValue(tag::PatientID).value_or("")) +
           ", study of " + FormatDicomDate(imageDocument.FindValue(tag::StudyDate).value_or("")) + ":\n" +
           imageDocument.DescribeContent();
}

bool IsFor(const StudyOwner& owner) {
    return platform::ShowMessageBox(
               {.text = "This study belongs to " + owner.Describe() + " now. Store the text there?",
                .buttons = platform::MessageBoxButtons::YesNo,
                .icon = platform::MessageBoxIcon::Question,
                .defaultIsNo = true}) == platform::IDYES;
}

} // namespace

DocumentOnItsWay::DocumentOnItsWay(const ImageDocument& imageDocument)
    : note(subject, {{description, Describe(imageDocument)}}) {}

DocumentOnItsWay::~DocumentOnItsWay() {
    note.Done();
}

bool StoreDocument(ImageDocument& imageDocument, DMLumedraDoc& document) {
    const auto* const archive = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    if (const auto& study = imageDocument.GetStudy()) {
        const StudyNews news = AskForNews(*study, archive);
        if (news.isGone ||
            news.goneImages.contains(imageDocument.GetImageKeys().FindAttribute(tag::SOPInstanceUID)->GetValue()))
            throw DMException(DMDicomErrorCode::OBJECT_NOT_FOUND, "The archive does not have this image any more.");
        if (news.newOwner) {
            if (!IsFor(*news.newOwner))
                return false;
            imageDocument.SetValue(tag::PatientID, news.newOwner->id);
            imageDocument.SetValue(tag::PatientName, news.newOwner->name);
            imageDocument.SetValue(tag::PatientBirthDate, news.newOwner->birthDate);
            imageDocument.SetValue(tag::PatientSex, news.newOwner->sex);
        }
    }
    document.StoreDatasetToArchive(imageDocument, archive);
    return true;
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
