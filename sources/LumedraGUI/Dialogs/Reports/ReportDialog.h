#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "Platform/Windows/WeakPointer.h"
#include "Reporting/StoreDocument.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class DMDicomTreeElement;
class DMImage;
class DMLumedraDoc;
class DMSRDataset;

// A report on an image that the user fills in. Ends with OK when the archive has it; then it is in the work list, too.
// Until then nothing that was entered is lost, unless the user confirms it. The image may go while he writes. The
// dialog opens where it was last.
class ReportDialog : public platform::Dialog {
public:
    ~ReportDialog() override;

protected:
    struct Kind {
        std::string caption;
        unsigned seriesDescription; // the number of the text by which workstations know such reports
        unsigned refusal;           // the number of the text for the user when the archive did not take it
        std::string settingsKey;    // of the dialog's place
        std::string placeName;
    };

    // Without a data set for the report it can only be read.
    ReportDialog(Kind kind, DMLumedraDoc& document, const DMImage& image, std::unique_ptr<DMSRDataset> report,
                 QWidget* parent);

    QWidget* NewSubject();                              // the patient and study, which other windows may hide
    QWidget* NewValue(int id, const std::string& text); // that the user cannot change
    // They begin with what has to be known of lengths that are measured like this.
    QWidget* NewComments(int id, const DMCalibrationInfo& calibration = {});
    std::string GetComments(int id) const; // as reports have them

    bool OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void OnInterrupted() override;

    // Tells the user what is missing. All controls have been read.
    virtual bool IsComplete() { return true; }
    virtual std::vector<std::string> GetContent() const = 0; // the texts of the report

private:
    bool HasNewContent();
    bool Store(); // false when the user refuses
    void SavePlace() const;

    const Kind kind;
    std::vector<std::string> offered; // the texts before the user has entered any
    DMLumedraDoc& document;
    const platform::WeakPointer<DMDicomTreeElement> study;
    std::unique_ptr<DMSRDataset> report;
    std::vector<std::string> content; // of the report as it was last sent
    std::optional<DocumentOnItsWay> sent;
};

// Escape may have been meant for something else, such as a list that was open or the full screen.
bool ConfirmsDiscardingText();
