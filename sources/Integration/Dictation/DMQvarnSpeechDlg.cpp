#include "Integration/Dictation/DMQvarnSpeechDlg.h"

#include "Integration/Dictation/DictationTextIds.h"
#include "Platform/Texts/StringTable.h"

namespace {

std::string GetDiagnosedText(const DMSpeechStudy& study) {
    switch (study.diagnosedStatus.empty() ? '\0' : study.diagnosedStatus.front()) {
    case 'R':
        return platform::LoadString(text::ReportAuthorized);
    case 'i':
        return platform::LoadString(text::ReportInProgress);
    case 'r':
        return platform::LoadString(text::ReportUnauthorized);
    default:
        return platform::LoadString(text::ReportUnknown);
    }
}

} // namespace

DMQvarnSpeechDlg::DMQvarnSpeechDlg(const DMSpeechPatient& patient, QWidget* parent)
    : CSpeechDlg(patient,
                 {{text::StudyStatusId, [](const auto& study) { return study.studyStatusId; }},
                  {text::Diagnosed, GetDiagnosedText}},
                 parent) {}
