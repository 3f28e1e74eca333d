#pragma once

#include "Integration/Dictation/DMSpeechPatient.h"
#include "Platform/Dialogs/Dialog.h"

class QTreeWidget;

// Lets the user choose the study that he is going to dictate.
class CSpeechDlg : public platform::Dialog {
public:
    explicit CSpeechDlg(const DMSpeechPatient& patient, QWidget* parent = nullptr);

    const DMSpeechStudy& GetChosenStudy() const { return chosenStudy; }

protected:
    struct StudyColumn {
        unsigned caption;
        std::string (*getText)(const DMSpeechStudy& study);
    };
    CSpeechDlg(const DMSpeechPatient& patient, const std::vector<StudyColumn>& furtherColumns, QWidget* parent);

private:
    void AddStudies(const std::vector<StudyColumn>& columns);
    void OnOK() override;

    const std::vector<DMSpeechStudy> studies;
    QTreeWidget* const list;
    DMSpeechStudy chosenStudy;
};
