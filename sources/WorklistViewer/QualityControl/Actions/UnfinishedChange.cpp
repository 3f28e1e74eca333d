#include "WorklistViewer/QualityControl/Actions/UnfinishedChange.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"
#include "WorklistViewer/QualityControl/Dialogs/DescribeImages.h"

namespace {

constexpr const char* subject = "Quality Control";
constexpr const char* description = "Change";

std::string DescribeNewId(const DMQCAction& action) {
    const auto* const edit = dynamic_cast<const DMQCActionEdit*>(&action);
    const auto* const id = edit ? edit->GetModifiedAttributes().FindAttribute(tag::PatientID) : nullptr;
    return id ? " New patient ID: " + id->GetValue() : "";
}

std::string Describe(const DMQCAction& action) {
    const auto images = action.GetSources();
    const auto get = [&](std::uint32_t tag) {
        return images.front()->GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    };
    const bool isAboutPatient = action.GetLevel() == level::Patient;
    const std::string study = isAboutPatient ? "" : "study of " + get(tag::StudyDate) + ", ";
    // One image may stand for all that the archive has of the patient.
    const bool areKnown = !isAboutPatient || images.size() > 1;
    return get(tag::PatientName) + ", ID " + get(tag::PatientID) + ", " + study +
           (areKnown ? DescribeImages({images.begin(), images.end()}) : "all studies") + " (archive " +
           action.GetArchiveLocation().GetName() + ")\n" + action.GetHint() + DescribeNewId(action);
}

} // namespace

DiskNote NoteChange(const DMQCAction& action) {
    return {subject, {{description, Describe(action)}}};
}

void TellUnfinishedChanges() {
    DiskNote::TellLeft(subject,
                       "Your last session was cut off while quality control changed the archive. What looks whole "
                       "there may be half changed or half deleted. Look at it, and do the rest:",
                       description);
}
