#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Tasks/DMDicomMessenger.h"
#include "LumedraDataModel/Operations/DiskNote.h"

#include <chrono>

class DMException;

// A value that an archive has to get. It is noted on disk until the archive has it, or the user knows that it has not.
class AttributeChange {
public:
    using Done = std::function<void(const DMException* failure)>; // null: the archive has it

    // Known is the value that the archive has had as far as the user knows.
    AttributeChange(DMDicomTreeElement& element, DMDicomAttribute attribute, std::string known, std::string archive,
                    Done done);
    static std::vector<DiskNote> FindLeftNotes();
    explicit AttributeChange(const DiskNote& left); // by an earlier session. Throws when nobody can make sense of it.

    DMDicomTreeElement& GetKey() { return key; } // how the archive finds the element; it also gets what was stored
    const DMDicomAttribute& GetAttribute() const { return attribute; }
    const std::string& GetArchive() const { return archive; } // its name
    std::string Describe();
    DMMessengerSet::Merge GetMerge() const; // null: the value is stored whatever the archive has

    using Place = std::pair<int, std::string>; // the level of an element and its unique key there
    static Place GetPlace(const DMDicomTreeElement& element);
    bool IsFor(const DMDicomTreeElement& other) const { return GetPlace(other) == GetPlace(key); }
    bool HasSameTarget(const AttributeChange& other) const;
    void Replace(AttributeChange& older); // which the archive has not got

    void ShowIn(DMDicomTreeElement& target); // which has come anew, without the value
    // Once the archive has answered:
    bool HasGivenWay() const; // to what somebody else has stored since the user has seen the former value
    void UpdateElement(bool isCalibrationWaiting);
    void KeepForSession(); // of this program only, as the archive cannot store it
    void RemoveNote();

    const Done done;
    const std::chrono::steady_clock::time_point begin = std::chrono::steady_clock::now();
    bool isSent = false; // so the archive may have it
    bool isDelayTold = false;
    int failures = 0;
    int timesMissing = 0; // in the archive

private:
    void WriteNote();

    platform::WeakPointer<DMDicomTreeElement> element;
    DMDicomTreeElement key;
    DMDicomAttribute attribute;
    std::string known;
    std::string archive;
    std::string description;
    std::optional<DiskNote> note;
};
