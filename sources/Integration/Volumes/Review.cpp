#include "Integration/Volumes/Review.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/System/Process.h"

#include <QCoreApplication>

namespace {

// Beside this program, or along the search path.
std::string FindReviewProgram() {
    const std::string name = "Review.exe";
    const std::string besideThis = QCoreApplication::applicationDirPath().toStdString() + "/" + name;
    return platform::HasProgram(besideThis) ? besideThis : name;
}

bool ReadIsEnabled() {
    const std::string value = ReadText(Setting::ShowReview);
    return value == "Y" || value == "y";
}

} // namespace

bool IsReviewEnabled() {
    static const bool isEnabled = ReadIsEnabled();
    return isEnabled;
}

void LaunchReview(const std::vector<DMDicomTreeElement*>& studies) {
    for (const DMDicomTreeElement* const study : studies) {
        const auto getValue = [&](std::uint32_t tag) {
            return study->GetAttributeValue(tag, Relatives::All).value_or("");
        };
        if (!platform::StartProcess(FindReviewProgram(),
                                    {"/SCHEDULE", "/accessionNumber:" + getValue(tag::AccessionNumber),
                                     "/studyuid:" + getValue(tag::StudyInstanceUID),
                                     "/patientName:" + getValue(tag::PatientName),
                                     "/description:" + getValue(tag::StudyDescription)}))
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The review program could not be started.\n");
    }
}
