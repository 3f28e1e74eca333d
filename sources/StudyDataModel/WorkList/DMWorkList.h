#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Searches/SearchGaps.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

class DMImage;

enum class PatientDirection { Previous = 0, Next = 1, First = 2, Last = 3 };

// The root of the tree of query results: patients, their studies, series and images, in the order in which they came.
// It also knows the order in which patients are listed, which patient is to be selected again after the next query, and
// which studies the last query returned.
//
// Lists of elements are in the order of the tree; the elements stay owned by it.
class DMWorkList : public DMDicomTreeElement {
public:
    explicit DMWorkList(Children patients = {});

    // Told before elements are deleted, with their common ancestor, which stays: whoever points to an element below it
    // has to let go now. Called on the thread that deletes; not called when the work list itself goes.
    using RemovalHandler = std::function<void(const DMDicomTreeElement& ancestor)>;
    void SetRemovalHandler(RemovalHandler handler) { removalHandler = std::move(handler); }

    std::vector<DMDicomTreeElement*> GetPatients() const;
    std::vector<DMDicomTreeElement*> GetStudies() const;
    std::vector<DMDicomTreeElement*> GetSeries() const;
    std::vector<DMDicomTreeElement*> GetImages() const;
    std::vector<DMDicomTreeElement*> GetElementsOfLevel(int elementLevel) const;
    std::vector<DMDicomTreeElement*> FindElements(int elementLevel, std::uint32_t tag, const std::string& pattern,
                                                  bool searchRelatives) const;

    std::vector<DMDicomTreeElement*> GetSelectedElementsOfLevel(int elementLevel) const;
    std::vector<DMDicomTreeElement*> GetSelectedStudies() const;
    std::vector<DMDicomTreeElement*> GetSelectedSeries() const;
    std::vector<DMDicomTreeElement*> GetSelectedImageElements() const;
    std::vector<DMImage*> GetSelectedImages() const;
    bool HasSelectedImages() const; // and knows all of what is selected
    bool HasSelectedPatient() const { return HasSelectedChild(); }
    DMDicomTreeElement* GetSelectedPatient() const;          // the first one; throws when there is none
    void CheckSelectedImagesBelongToSelectedPatient() const; // throws

    void SetPatientSortKey(std::uint32_t tag, bool ascending);
    // As a list shows them. It counts as long as these are the patients that there are, then the sort key.
    void SetPatientOrder(std::vector<DMDicomTreeElement*> patients) { patientOrder = std::move(patients); }
    const std::vector<DMDicomTreeElement*>& GetSortedPatients() const;
    int GetSelectedPatientIndex(const std::vector<DMDicomTreeElement*>& sortedPatients) const;
    bool CanNavigatePatients(PatientDirection direction) const;
    // Previous and next go round in a circle.
    DMDicomTreeElement* GetPatientInDirection(PatientDirection direction) const;

    // The patient whom a later query finds again, also when his ID or name was corrected: by his selected studies.
    void SetSelectedPatientId(const DMDicomTreeElement& patient);
    DMDicomTreeElement* FindSelectedPatient() const; // null when there is none
    DMDicomTreeElement* FindCurrentPatient() const;  // selected, or to be as soon as the archive answers
    bool HadSelectedPatient() const {                // since the program began
        return !remembered.studies.empty() || !remembered.otherStudies.empty();
    }
    // When he is no longer in the list himself: the first who did not stand before him, however it is sorted by now.
    // Null for nobody.
    DMDicomTreeElement* FindFollower() const;
    // The studies that were selected before. Not (false) when a new one has come, for which the user may be waiting,
    // nor when they have left a list of unread ones, say, which has another one of the patient.
    bool SelectStudiesAgain(const DMDicomTreeElement& patient) const;

    // Studies of the last query, in the order of its answers.
    void ClearQueriedStudyUids();
    void AddQueriedStudyUid(std::string uid) { queriedStudyUids.push_back(std::move(uid)); }
    std::vector<DMDicomTreeElement*> GetQueriedStudies() const;
    // As an information system has chosen images, or the last query was for certain series alone.
    bool HasPartsOfStudies() const { return searchedForSeries || GetQueriedStudies().empty(); }
    void SetSearchedForSeries(bool searched) { searchedForSeries = searched; }

    // The last query was for certain studies, by their date or modality, say, and not for all that its patients have.
    void SetSearchedForStudies(bool searched) { searchedForStudies = searched; }
    bool IsForCertainStudies() const { return searchedForStudies; }
    bool IsSearchedFor(const DMDicomTreeElement& study) const; // by such a query, which has found it

    void SetSearchGaps(SearchGaps newGaps) { searchGaps = std::move(newGaps); }
    const SearchGaps& GetSearchGaps() const { return searchGaps; }

private:
    struct RememberedPatient {
        std::string patientId, name, birthDate; // as stored
        std::set<std::string> studies;          // that were selected
        std::set<std::string> otherStudies;
        std::set<std::string> studiesBefore; // of those who stood before him in the list
        bool wasSearchedFor = false;         // by any of the selected studies
    };

    void BeforeRemoval(const DMDicomTreeElement& ancestor) override;
    void RememberPatient();
    DMDicomTreeElement* FindSelectedPerson() const;

    RemovalHandler removalHandler;
    std::vector<std::string> queriedStudyUids;
    bool searchedForStudies = false;
    bool searchedForSeries = false;
    SearchGaps searchGaps;
    std::uint32_t patientSortTag = tag::PatientName;
    bool patientSortAscending = true;
    mutable std::vector<DMDicomTreeElement*> patientOrder; // found out when it is asked for, unless a list has told it
    RememberedPatient remembered;
};
