#pragma once

#include <chrono>
#include <memory>
#include <string>

class DMArchiveLocation;
class DMDicomTreeElement;
class DMWorkList;

// What is chosen in a work list, as its archive has it by now.
struct ChosenAnew {
    std::unique_ptr<DMWorkList> workList; // of its own, all of it selected; null: the archive has not told it in time
    std::string missing; // "Doe, John (4711), study of 24-12-2026, belongs to Roe, Jane (4712) now.", a line for each
};

// The user waits no longer than the limit. Images that have come since are there, too, but where he has chosen
// among series or images, or an information system has.
ChosenAnew ListAnew(const DMWorkList& workList, const DMArchiveLocation& archive,
                    std::chrono::seconds limit = std::chrono::seconds(5));

bool IsChosenWhole(const DMDicomTreeElement& study);                               // in its work list
DMDicomTreeElement* FindStudy(const DMWorkList& workList, const std::string& uid); // null when it is not there
