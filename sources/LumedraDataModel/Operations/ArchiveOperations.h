#pragma once

#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Operations/OperationReports.h"

#include <deque>

// What archives have not confirmed at the end of the program, a line for each
struct UnfinishedWriting {
    std::vector<std::string> postponed; // the next session goes on with it
    std::vector<std::string> lost;
};

// All archive operations that the user has started. What they tell goes to the document, whatever windows there are.
class ArchiveOperations {
public:
    using Observer = std::shared_ptr<DMLumedraDocObserver>;

    explicit ArchiveOperations(DMLumedraDoc& document) : reports(document) {}

    Observer CreateObserver();
    Observer GetLastObserver() const;         // null when there is none
    std::vector<Observer> GetRunning() const; // the newest first
    // Queries that run for the root of a tree or for an element in it.
    std::vector<Observer> GetQueries(const DMDicomTreeElement& root) const;
    bool HasUntoldAnswer(const DMDicomTreeElement& root) const;   // to such a query: the document hears of it next
    Observer FindLastQuery(const DMDicomTreeElement& root) const; // for any of these; null when there was none

    bool IsLoadingImages() const; // so more may come to the monitors

    void CancelAllOperations(); // but those that change archives; what the others have reported is not wanted any more
    // The way for all changes of attributes, which nobody waits for.
    AttributeWriter& GetAttributeWriter() { return attributeWriter; }

    // For the end of the program: lets the archives finish what they are to store, copy or delete, at most that long.
    // The user may give it up. Changes of attributes wait for the next session much sooner.
    UnfinishedWriting FinishWriting(std::chrono::milliseconds limit);

private:
    std::vector<std::string> DescribeWriting() const;

    OperationReports reports;
    std::deque<Observer> observers; // the newest first
    AttributeWriter attributeWriter{reports};
};
