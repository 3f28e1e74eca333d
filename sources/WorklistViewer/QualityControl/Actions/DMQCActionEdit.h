#pragma once

#include "DicomDataModel/DataSets/DMDicomTag.h"
#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"
#include "WorklistViewer/QualityControl/Actions/PatientImages.h"

#include <set>

class DMException;
class DMPACSProfile;
class DMSearchFilter;
class TargetPatient;

// Gives images, series, a study or a patient new attributes. The user enters all values that the dialog offers; what is
// sent is what has changed. A change that would lead into another patient's data is refused.
class DMQCActionEdit : public DMQCAction {
public:
    using Attributes = DMDicomAttributesContainer;
    using Definitions = std::vector<const DMDicomTag*>;

    DMQCActionEdit(const std::string& description, const DMArchiveLocation& location, DMImage& image, int level);
    DMQCActionEdit(const std::string& description, const DMArchiveLocation& location, const Images& images);

    Images PrepareImageList() override;
    // The answers of an archive do not have all that can be edited, the images do. The user is to see what there is.
    // Throws when he does not wait.
    void LoadValues(Images images);

    bool IsValid() const override;
    bool MovesImages() const override { return false; } // into the study that the values name
    int GetTransactionCount() const override {
        return static_cast<int>(imageLists.size() + listsByStudy.size() + newAges.size());
    }
    void SetHint(int targetLevel, bool newPatient) override;

    // The images of as many transactions, from the first one on. For actions that list their images.
    Images GetSourcesOf(int transactions) const;

    // What the user may edit, in the order of the dialog.
    const Definitions& GetEditableAttributes() const { return editableAttributes; }
    virtual void SetEditableAttributes(const Definitions& definitions) { editableAttributes = definitions; }

    // Takes the new values over and checks them, also against what the archive holds. The action is valid afterwards
    // unless the hint tells why not. Images that move go into the study whose UID is among the values.
    virtual void SetModifiedAttributes(const Attributes& values);
    const Attributes& GetModifiedAttributes() const { return modified; }
    bool IsModified(std::uint32_t tag) const { return modified.HasAttribute(tag); }
    std::uint32_t GetRefusedTag() const { return refusedTag; } // 0: it is not about a single value
    // What the archive has of the patient, study or series differs in it, whatever the first image tells.
    bool IsDisputed(std::uint32_t tag) const { return disputedTags.contains(tag); }

    bool ChangesPatient() const; // with all that the archive has of him, whatever the level is
    bool IsForAnotherPerson() const { return IsForAnotherPerson(modified); }
    bool ChangesAges() const { return !newAges.empty(); } // of a patient in his studies

    // All that the archive has of the patient, as it has told when the values were set. None when the action is about
    // less than a patient.
    std::vector<DMDicomTreeElement*> GetImagesOfPatient() const { return patientImages.GetAll(); }
    // Lines about those of them that may be somebody else's; mostly empty.
    const std::string& GetRemarks() const { return patientImages.GetRemarks(); }
    // Lines about comments and reports on the images; mostly empty.
    virtual std::string DescribeDocuments() const { return ""; }

    // What the archive lists of the study or series otherwise than the user has seen it: a colleague has corrected it
    // since.
    const Attributes& GetPresentValues() const { return presentValues; }

    // What images call the patient although the archive lists them as his: they came after he was corrected. Loaded
    // ones tell it themselves, and of all that he has the archive may.
    std::set<std::string> FindOtherNamesInImages() const;

    // A line about the order that the study gets while it stays with its patient; mostly empty. A wrong ID or a wrong
    // name alone makes nobody another person.
    std::string DescribeOrderOfAnotherPerson() const;

    // The patient, study or series that the user has chosen to take values from, with all that it belongs to. Empty
    // when there is none.
    const Attributes& GetTarget() const { return target; }
    void SetTarget(const Attributes& attributes) { target = attributes; }

    // Of the new values those that the user has typed or taken over, also where the images have the same already. To be
    // set before the values.
    void SetChosenTags(const std::set<std::uint32_t>& tags) { chosenTags = tags; }

    // Whether the images may belong to the patient and study that the values name: the hint tells where they go, or why
    // they may not. Completes the values by the study's UID for actions that move images.
    virtual void CheckTarget(Attributes& values);
    bool HasValidTarget() const { return valid; } // whatever else is missing

    // These search an archive while the user waits. They throw when the search has failed or was given up: what was
    // found until then tells nothing.
    static void QueryElementAndWait(DMDicomTreeElement& element, const DMPACSProfile& profile);
    static void FlatQueryAndWait(DMDicomTreeElement& element, const std::vector<std::uint32_t>& returnKeys,
                                 const DMArchiveLocation& location, const DMSearchFilter& filter);

protected:
    virtual bool NeedsTargetCheck() const;
    virtual bool MayBeForAnotherPerson() const { return false; } // else it corrects who somebody is
    virtual void RemoveUnchangedAttributes();

    virtual void ListTransactions(); // all, also after some have failed
    void RunTransaction() override;
    void DropTransactions() override;

    std::string GetSourceValue(std::uint32_t tag) const; // of the first source
    bool HasNoPatientId() const;                         // as emergencies and discs of others
    std::string GetNewValue(std::uint32_t tag) const;    // the modified one, else that of the first source
    std::string GetNewValue(const Attributes& values, std::uint32_t tag) const;
    bool IsChosen(std::uint32_t tag) const {
        return chosenTags.contains(tag) || GetNewValue(tag) != GetSourceValue(tag);
    }
    void RefuseUnknown(const DMException& searchFailure);
    DMDicomAttribute ComputeAge(const std::string& studyDate) const;
    Attributes MakeRequest() const; // the modified attributes with what the archive needs besides
    void LogPatient();

    Attributes modified;
    // SOP Instance UIDs, each followed by a backslash: one list is one transaction, the last one first.
    std::vector<std::string> imageLists;

private:
    void ReadSource();
    bool IsKnown(const DMDicomAttribute& value) const;
    bool HasWildcard(const DMDicomAttribute& value) const;
    bool IsNew(const Attributes& values, std::uint32_t tag) const; // not what the images have
    bool IsForAnotherPerson(const Attributes& values) const;
    bool IsAbsent(std::uint32_t tag) const;
    Attributes FindPersonalData(const TargetPatient& patient, const Attributes& values) const;
    const Attributes* ChooseStudy(const TargetPatient& patient, const Attributes& values) const;
    // Who else has a study with the accession number
    std::optional<std::string> FindOtherOwner(const std::string& accessionNumber, const std::string& patientId) const;
    std::vector<Attributes> FindStudiesOfPatient() const;
    void AddImagesOfPatient(const std::string& study);
    void ListImagesBeyondId();
    void FindDisputedTags();
    void FindValuesOfOthers();
    void RefuseValue(std::uint32_t tag, const std::string& reason);
    void CheckDates();
    void CheckStudiesOfPatient();
    void ModifyStudy(const std::string& study, const Attributes& attributes);
    void ModifyImages();
    void MoveIntoOwnStudy();

    Definitions editableAttributes;
    Attributes target;
    std::set<std::uint32_t> chosenTags;
    Attributes source; // what requests need to know of the first source, which may be deleted while they run
    Attributes presentValues;
    std::set<std::uint32_t> disputedTags;       // of which his studies, or the images, tell something else
    bool hasImagesOfOthers = false;             // by what these tell: all that tells who he is gets written
    bool targetPatientExists = false;           // in the archive
    Attributes newPersonalData;                 // of the other person whom the images go to
    std::map<std::string, std::string> newAges; // by the studies of a patient who was born on another day
    PatientImages patientImages;
    std::uint32_t refusedTag = 0;
    // Of the patient's images those that a change of his ID does not reach: the study, and a list as above
    std::vector<std::pair<std::string, std::string>> listsByStudy;
};
