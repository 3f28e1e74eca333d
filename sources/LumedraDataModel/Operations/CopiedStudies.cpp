#include "LumedraDataModel/Operations/CopiedStudies.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"

using namespace std::chrono_literals;

namespace {

constexpr const char* subject = "Copies";
constexpr const char* description = "Copy";

std::map<std::string, std::string> DescribeStudies(const std::vector<DMDicomTreeElement*>& images) {
    std::set<const DMDicomTreeElement*> found;
    std::map<std::string, std::string> studies;
    for (const auto* const image : images)
        if (const auto* const study = image->GetAncestor(level::Study); study && found.insert(study).second)
            studies[study->GetAttributeValue(tag::StudyInstanceUID).value_or("")] = DescribeStudy(*study);
    return studies;
}

std::string Join(const std::set<std::string>& patients) {
    std::string text;
    for (const auto& patient : patients)
        text += (text.empty() ? "" : "; ") + patient;
    return text;
}

} // namespace

CopiedStudies::CopiedStudies(const std::vector<DMDicomTreeElement*>& images, const DMArchiveLocation& source,
                             const std::string& destination)
    : source(source),
      destination(destination),
      studies(DescribeStudies(images)),
      patients(FindPatients()),
      note(subject, {{description, "from " + source.GetName() + " to " + destination + "\n" + Describe()}}) {}

std::string CopiedStudies::Describe() const {
    std::string lines;
    for (const auto& [uid, study] : studies)
        lines += study + "\n";
    return lines;
}

// None when the archive does not tell.
CopiedStudies::Patients CopiedStudies::FindPatients() const {
    std::set<StudyKey> keys;
    for (const auto& [uid, study] : studies)
        keys.emplace(tag::StudyInstanceUID, uid);
    Patients found;
    try {
        for (const OwnedStudy& study : FindOwnedStudies(keys, source, 5s))
            found[study.uid].insert(study.patient.Describe());
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
            throw;
        LogException(LogLevel::Warn, exception);
    }
    return found;
}

std::string CopiedStudies::DescribeCorrections() const {
    Patients now;
    try {
        now = FindPatients();
    } catch (const DMException&) { // the user does not wait for it
        return "";
    }
    std::set<std::string> corrections;
    for (const auto& [uid, present] : now)
        if (const auto former = patients.find(uid); former != patients.end() && former->second != present)
            corrections.insert("\nThen: " + Join(former->second) + "\nNow: " + Join(present));
    std::string text;
    for (const auto& correction : corrections)
        text += correction;
    return text.empty()
               ? ""
               : "\n\nThe patient was corrected in " + source.GetName() + " while this was copied. " + destination +
                     " may have some images with the former data, and some with the new ones:" + text +
                     "\nHave the study deleted from " + destination + ", and copy it again.";
}

void TellUnfinishedCopies() {
    DiskNote::TellLeft(subject,
                       "Your last session ended while studies were being copied to another archive, where some of "
                       "their images may be missing. To complete them, copy them again:",
                       description);
}
