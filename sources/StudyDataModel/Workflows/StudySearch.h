#pragma once

#include "DicomDataModel/Requests/DMDicomCommand.h"
#include "StudyDataModel/Searches/SearchGaps.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

#include <functional>
#include <map>

// Searches for studies by all that a filter may ask for. Archives have to know a few keys only: by others some find
// nothing, and some everything. What an archive does not search by is compared with what it tells of the studies or,
// where that belongs to series, of their series.
class StudySearch {
public:
    using Datasets = DMDicomCommand::Datasets;
    // Sends a question to the archive. A key without a value is one that the answers are to tell.
    using Ask = std::function<Datasets(const QueryCriteria&)>;

    explicit StudySearch(Ask ask) : ask(std::move(ask)) {}

    Datasets Find(QueryCriteria question);
    const SearchGaps& GetGaps() const { return gaps; }
    bool IsForCertainStudies() const { return isForCertainStudies; } // else for all that its patients have

private:
    Datasets AskUpToLimit(const QueryCriteria& question);
    Datasets AskForStudies(const QueryCriteria& question);
    void AskInOtherWays(const QueryCriteria& question, Datasets& studies);
    Datasets AskForNewest(QueryCriteria question);
    void Apply(const DMDicomAttribute& condition, Datasets& studies);
    void RemoveDiagnosed(Datasets& studies);
    void ApplyToSeries(const DMDicomAttribute& condition, Datasets& studies);
    const Datasets& GetSeries(const DMDataset& study);

    const Ask ask;
    SearchGaps gaps;
    bool isForCertainStudies = false;
    std::map<std::string, Datasets> seriesOfStudies; // by their UIDs, as far as they had to be looked into
};
