#pragma once

#include "LumedraInfrastructure/Errors/DMPerformanceTracker.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <functional>
#include <string>
#include <vector>

class ArchiveOperations;
class DMLumedraDoc;
class DMLumedraDocObserver;
class DMPACSProfile;
class DMSelectionFilter;
class DocumentSettings;

// The part of the document that fills the work list, and does what follows from that. See DMLumedraDoc.
class WorkListQueries {
public:
    using Elements = std::vector<DMDicomTreeElement*>;

    WorkListQueries(DMLumedraDoc& document, DocumentSettings& settings, ArchiveOperations& operations);

    void LoadSelectedPatient();
    void SaveSelectedPatient();

    DMWorkList& GetWorkList() { return workList; }
    DMWorkList& GetCurrentWorkList() { return IsWorkListBeingFilled() ? emptyWorkList : workList; }
    bool IsIdle() const;
    std::string DescribeEmptyWorkList() const;

    void ActivatePACSProfile(DMPACSProfile* profile);
    void QueryWithAdHocProfile(const DMSearchFilter& searchFilter, const DMSelectionFilter& selectionFilter,
                               bool showWorkListViewer);
    bool ExpandTreeElement(DMDicomTreeElement* element, bool expand);
    bool ExpandTreeElements(const Elements& toExpand, const Elements& toCollapse);
    void OnWorkListDataLoaded(DMDicomTreeElement& element);
    void OnQueryFailed(const DMLumedraDocObserver& query);
    void ShowLoadedElements(int level);
    void OpenStudiesFromXml(const std::string& text, const std::function<void(DMWorkList&)>& confirm);
    void ClearSelection();
    int ReleaseUnselectedImages();

    bool showsImagesAfterQuery = false;

private:
    bool IsWorkListBeingFilled() const;
    bool IsSearchByNumber() const;
    bool IsPatientUncertain() const; // of those found by a number
    void QueryElement(DMDicomTreeElement& element);
    void TraceWorkListLoading(int level, const std::string& step);
    DMPACSProfile& PrepareAdHocProfile(bool showWorkListViewer);

    DMLumedraDoc& document;
    DocumentSettings& settings;
    ArchiveOperations& operations;
    DMWorkList workList;
    DMWorkList emptyWorkList;
    DMSearchFilter adHocSearchFilter;
    DMPerformanceTracker loadingTime{"Worklist loading performance measurement:\n"};
};
