#pragma once

#include "LumedraInfrastructure/Undo/DMReversableCommand.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <initializer_list>
#include <map>

// A change of what an archive holds, made by quality control. The wizard asks whether the user may do it, has the user
// complete and confirm it, and carries it out transaction by transaction. Lives for one command only, and is never
// undone.
//
// Queries may delete its images at any time: it holds them by reference, and whatever needs one that has gone throws.
class DMQCAction : public DMReversableCommand {
public:
    using Images = std::vector<DMImage*>;
    // For people, of each study by its UID: "Doe, John, 2004-01-15, M, ID A1"
    using Owners = std::map<std::string, std::string>;

    // Carries out the next transaction and writes to the audit log what was asked for. When the archive does not do it,
    // or does not tell, this throws a text for the user, and nothing more is sent: the transactions that are left, this
    // one included, count as failed. An action that is not valid throws without that.
    void Execute() final;
    void Unexecute() final {}

    virtual bool IsAllowed(bool expertUser) const { return expertUser || !needsExpert; }
    virtual bool IsValid() const { return valid; }
    void EnsureValid() const;                    // throws the hint
    virtual int GetTransactionCount() const = 0; // that are left
    int GetFailedTransactionCount() const { return failedTransactionCount; }
    const std::string& GetRefusal() const {
        return refusal;
    } // what the archive has said to the last of these, if it has

    // What the last transaction has led to: the archive's status, and the transaction of the archive that goes on, or
    // one of the responses that DMLumedraWorkflow knows. Empty when there is nothing to ask the archive about.
    int GetRequestStatus() const { return requestStatus; }
    const std::string& GetTransactionId() const { return transactionId; }

    // What the action is going to do, or why it cannot be done. It depends on where the images go.
    const std::string& GetHint() const { return hint; }
    virtual void SetHint(int targetLevel, bool newPatient) = 0;

    int GetLevel() const { return actionLevel; }
    bool NeedsExpert() const { return needsExpert; }
    const DMArchiveLocation& GetArchiveLocation() const { return location; }
    Images GetSources() const;
    DMImage& GetFirstSource() const;
    // All images that the action is about, to be asked for once, before the user decides. The archive may have more of
    // a patient, study or series than the work list knows. Throws when it does not tell.
    virtual Images PrepareImageList();
    // Whom the archive has as the patients of the studies that the action reaches: others may change that at any time,
    // and several people may have got one patient ID. None when the work list shows them as they were before such a
    // change. Throws when the archive does not tell.
    Owners FindOwners() const;
    virtual bool AreSourcesArchived() const { return true; }
    virtual bool MovesImages() const { return true; } // into another study, or away

    static std::string DescribePatient(const DMDicomAttributesContainer& study); // "Doe, John, 17-04-1961, M, ID 12"

    // Goes to the audit log at once, as what became of a transaction after it was sent.
    void LogOutcome(const std::string& text);
    void LogFailure(const std::string& text); // of one that the archive had accepted: it counts as failed, too

protected:
    // On all images of the patient, study or series that the image belongs to. At patient level the image alone stands
    // for the patient.
    DMQCAction(const std::string& description, const DMArchiveLocation& location, DMImage& image, int level);
    DMQCAction(const std::string& description, const DMArchiveLocation& location, const Images& images);

    // All that the archive has of the study, or at patient level of the patient. Throws when it does not tell.
    void FindArchivedImages(DMWorkList& found) const;

    virtual void RunTransaction() = 0;
    virtual void DropTransactions() = 0; // all that are left

    // What the archive tells by these keys: of studies, unless the conditions name another level.
    std::vector<DMDicomAttributesContainer> Find(const std::vector<DMDicomAttribute>& conditions,
                                                 const std::vector<std::uint32_t>& keys) const;
    // In the archive. It tells of their patients, too.
    std::vector<DMDicomAttributesContainer> FindStudies(std::uint32_t tag, const std::string& value) const;

    void LoadHint(unsigned stringId, std::initializer_list<std::string_view> values = {});
    void Refuse(const std::string& reason); // not valid, because of that
    // The newest lines come first.
    void AddToLog(unsigned stringId, std::initializer_list<std::string_view> values);
    void SetResult(int status, const std::string& id);

    std::vector<platform::WeakPointer<DMImage>> sources;
    std::string logText;
    bool valid = false;
    bool needsExpert = false;
    int failedTransactionCount = 0;
    std::string refusal;

private:
    void AddImagesOfArchive();
    bool IsShownAsBefore(const DMDicomAttributesContainer& study) const;
    void WriteAuditRecord();

    const DMArchiveLocation location;
    const int actionLevel;
    DMWorkList archivedImages;
    std::string hint = "(no hint available)";
    std::string transactionId;
    int requestStatus = 0;
};

// A value of the image as the archive keeps it, or of what the image belongs to. Empty when there is none.
std::string GetStoredValue(const DMDicomTreeElement& image, std::uint32_t tag);
