#pragma once

#include "Integration/PacsConnect/DMErrorCodePacsConnect.h"

#include <chrono>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

class DMDicomTreeElement;
class DMLumedraDoc;
class DMSearchFilter;
class DMSelectionFilter;
class DMWorkList;

// Opens the studies that an information system or a barcode names: by accession numbers, or those of a patient. What is
// not exactly what was named does not come to the screen.
class DMPacsConnection {
public:
    using Clock = std::chrono::steady_clock;

    explicit DMPacsConnection(DMLumedraDoc& document) : document(document) {}

    // What is wanted.
    std::vector<std::string> accessionNumbers;
    std::string patientId;        // with accession numbers: whose they have to be
    bool takesBeginnings = false; // of accession numbers, where none is exactly like these
    bool addToOpenStudies = false;
    bool mostRecentStudy = false; // of the patient
    bool relevantPriors = false;
    bool showWorkList = false; // in place of the images
    bool silent = false;       // without warnings
    Clock::time_point deadline = Clock::now() + std::chrono::hours(1);

    DMErrorCode Execute();                             // throws when something fails on the way
    void OpenWorkListFromXml(const std::string& text); // likewise

private:
    bool Validate();
    void OpenByAccessionNumbers();
    void OpenStudies();
    bool MayReplaceImages(std::uint32_t tag, const std::vector<std::string>& numbers);
    bool IsInArchive(std::uint32_t tag, const std::string& number);
    bool QueryByAccessionNumber(const std::string& number);
    void SelectNamedPatient();
    void OpenByPatientId();
    void RunQuery(const DMSearchFilter& searchFilter, const DMSelectionFilter& selectionFilter);
    void ConfirmStudy(DMDicomTreeElement& study);         // throws unless it is the patient's to whom it was told
    void RemoveStrangeImages(const DMWorkList& workList); // and warns; throws when no others are left
    std::set<std::string> FindImages(const DMDicomTreeElement& series);
    void AwaitAnswer(const std::function<void()>& runQuery); // throws when there is none, or none in time
    void AddToOpenStudies();
    void SelectProtocolForAll();
    bool AddStudy(DMDicomTreeElement& study); // false: it was there
    void ShowResult();
    void ShowImages();

    void RemoveMissingAccessionNumbers(unsigned reason); // and warns, with the text of this number
    void TellMissing(unsigned kind, const std::vector<std::string>& numbers, unsigned reason);
    bool CheckPatientId();
    bool PatientIdMatchesWorkList() const;
    std::optional<std::string> GetWorkListPatientId() const; // of the selected patient, or the only one
    static std::string DescribeMismatch(const std::string& told, const std::string& archived);
    std::vector<DMDicomTreeElement*> FindStudies(const std::string& accessionNumber) const;
    std::vector<DMDicomTreeElement*> FindPatients() const;
    // Several patients may have one number. Those of others go when some are his whom the order names.
    std::vector<DMDicomTreeElement*> PreferNamedPatient(std::vector<DMDicomTreeElement*> elements) const;

    void Warn(const std::string& text) const; // unless silent

    DMLumedraDoc& document;
    DMErrorCode result = DMErrorCodePacsConnect::OK;
};
