#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Tasks/DMDicomMessenger.h"
#include "LumedraDataModel/Operations/DiskNote.h"
#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <chrono>
#include <memory>

class DMException;

// A value that an archive has to get. It is noted on disk until the archive has it, or the user knows that it has not.
class AttributeChange {
public:
    using Done = std::function<void(const DMException* failure)>; // null: the archive has it

    // For what is known see AttributeWriter.
    AttributeChange(DMDicomTreeElement& element, DMDicomAttribute attribute, const DMArchiveLocation& location,
                    std::optional<std::string> known, Done done);
    // Of an earlier session, which has left notes. Throws when nobody can make sense of this one.
    static std::vector<DiskNote> FindLeftNotes();
    explicit AttributeChange(const DiskNote& left);
    // The calibration under which the archive has these annotations, as if it had been stored here with them. Null when
    // there is none.
    std::unique_ptr<AttributeChange> MakeCalibration() const;
    AttributeChange(const AttributeChange&) = delete;
    AttributeChange& operator=(const AttributeChange&) = delete;

    DMDicomTreeElement& GetKey() { return key; } // how the archive finds the element; it also gets what was stored
    const DMDicomAttribute& GetAttribute() const { return attribute; }
    const DMArchiveLocation& GetLocation() const { return location; }
    void MoveTo(const DMArchiveLocation& newLocation);                      // where nobody has been asked yet
    bool HasMovedLately() const;                                            // perhaps in an earlier session
    std::string GetDescription(const std::string& archiveName) const;       // as it is called by now
    bool IsMark() const { return key.GetLevel() == level::Image; }          // or a calibration or turn
    bool IsPromised() const { return isDelayTold || !earlierTime.empty(); } // to the user, for later
    DMMessengerSet::Merge GetMerge() const; // null: the value is stored whatever the archive has

    bool HasSameTarget(const AttributeChange& other) const;
    bool IsFor(const DMDicomTreeElement& element) const { return GetPlace(element) == GetPlace(key); }
    using Place = std::pair<int, std::string>; // the level of an element and its unique key there
    static Place GetPlace(const DMDicomTreeElement& element);

    // This one was made when the archive had not got the older one yet, or just got it.
    void Follow(const AttributeChange& older);
    void Replace(AttributeChange& older); // which the archive has not confirmed

    void MarkAsSent() { isSent = true; } // from now on the archive may have it
    // When the archive gets the image once more. Not a calibration in whose place there is another by now.
    bool CanBeLost() const;
    void CountLook(); // at what the archive has stored, which is what may be lost from then on
    int GetLooks() const { return looks; }
    std::chrono::system_clock::duration GetTimeSinceStored() const; // also by an earlier session

    bool GivesWay() const; // to any other: it is a calibration that the archive has had already

    // Once the archive has answered:
    std::string GetStoredValue() const; // perhaps with the changes of others
    bool HasGivenWay() const;           // to what somebody else has stored since the user has seen the former value

    // For an element that has come anew, and has not got the value. End takes it back when the archive refuses it.
    void Restore(DMDicomTreeElement& target);
    void End(const DMException* failure, bool isCalibratedSince); // by the user, which is still to be stored
    void TellEnd(const DMException* failure); // alone, to those who wait for it. The elements keep the value.
    void RemoveNote() const { note->Done(); } // there is nothing more to do for the next session
    bool Keep() { return note->Keep(); }      // for it; false when the disk has no room

    std::chrono::steady_clock::duration GetAge() const { return std::chrono::steady_clock::now() - begin; }
    bool isDelayTold = false;
    int failures = 0;
    int timesMissing = 0;                           // that the archive has not found the element
    std::chrono::steady_clock::time_point pauseEnd; // before it is tried again

private:
    struct RestoredElement {
        platform::WeakPointer<DMDicomTreeElement> element;
        std::optional<std::string> former; // as the archive has told it
    };

    AttributeChange(const AttributeChange& annotations, const DMDicomAttribute& calibration);
    bool MayReplaceThatOfOthers() const;
    void WriteNote();
    void TakeBack() const;

    platform::WeakPointer<DMDicomTreeElement> element;
    DMDicomTreeElement key;
    DMDicomAttribute attribute;
    DMArchiveLocation location;
    std::string description;
    std::vector<std::string> values; // this one, after those before it that may have arrived
    std::string knownRecords;
    std::optional<std::string> former; // what the archive had before them; none: nobody has told it
    std::string earlierTime;           // when it was made, by an earlier session
    std::optional<DiskNote> note;
    std::optional<std::chrono::sys_days> moved; // to another archive
    bool isSent = false;
    int looks = 0;
    std::chrono::sys_seconds stored; // when the archive had it
    std::chrono::steady_clock::time_point begin = std::chrono::steady_clock::now();
    std::vector<Done> done; // here and below, also of older ones that this one has replaced
    std::vector<RestoredElement> restored;
};
