#pragma once

#include "LumedraInfrastructure/Errors/DMPerformanceTracker.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <QTimer>

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class ArchiveOperations;
class DMArchiveLocation;
class DMDicomTreeElement;
class DMLumedraDoc;
class DMLumedraDocObserver;
class DMPACSProfile;
class DMSelectionFilter;
class DocumentSettings;
class ImageHanging;

// The part of the document that fills its work list, and does what follows from that. Results of queries come to
// OnWorkListDataLoaded.
class WorkListQueries {
public:
    using Elements = std::vector<DMDicomTreeElement*>;

    WorkListQueries(DMLumedraDoc& document, DocumentSettings& settings, ArchiveOperations& operations,
                    ImageHanging& hanging, DMWorkList& workList);

    void LoadSelectedPatient();
    void SaveSelectedPatient();

    bool IsIdle() const; // the work list has what it was asked for
    bool IsAskingFor(const DMDicomTreeElement& element) const;
    bool IsSelectionKnown() const; // all of it; what the archive refuses to tell twice is done without
    bool IsWorkListBeingFilled() const;
    // For lists that have nothing to show: because there is nothing, or because nobody knows.
    std::string DescribeEmptyWorkList() const;

    // His images are shown as soon as the archive has told them.
    void GoToPatient(DMDicomTreeElement& patient);
    bool IsListedLately() const; // what is selected
    // What is selected gets all that its archive has by now, also the marks of colleagues; where the archive is silent,
    // it stays as it is. False when nothing of it is there any more, which the user has been told.
    bool ListSelectionAnew();
    void ActivatePACSProfile(DMPACSProfile* profile);
    // Asks the master archive, and returns when the work list is filled. The user sees that he waits for it, and may
    // cancel it.
    void QueryWithAdHocProfile(const DMSearchFilter& searchFilter, const DMSelectionFilter& selectionFilter,
                               bool showWorkListViewer);
    // What the master archive finds, for whoever wants to know it before the present patient goes. Waits likewise.
    std::unique_ptr<DMWorkList> LookFor(const DMSearchFilter& searchFilter);
    // When they have got new values, among them the number by which the user has searched: they are searched for
    // instead, whosever they are now.
    void FollowStudies(const std::vector<DMDicomAttribute>& studyUids, const DMDicomAttributesContainer& newValues);
    void SetShowsImagesAfterQuery(bool show) { showsImagesAfterQuery = show; }
    // Asks the archive for what is below the element, if that is not known yet (true); else selects or deselects. What
    // is asked for later takes the place of what is still under way.
    bool ExpandTreeElement(DMDicomTreeElement* element, bool expand);
    bool ExpandTreeElements(const Elements& toExpand, const Elements& toCollapse);
    void GoOnWithCutOffQuery();                             // where the archive has not told all of what is selected
    void ReopenStudy(DMDicomTreeElement& study);            // and show what has come to the archive since
    void OnWorkListDataLoaded(DMDicomTreeElement& element); // by a query of this element
    void OnQueryFailed(const DMLumedraDocObserver& query);  // of which the user has been told
    void ShowLoadedElements(int level); // tells the views what the work list has now, and what is selected
    // As an information system sends them. Before anything of them is shown they have to be confirmed; where that
    // throws, none stays.
    void OpenStudiesFromXml(const std::string& text, const std::function<void(DMWorkList&)>& confirm);
    void ClearSelection();
    int ReleaseUnselectedImages(); // the number of images that were deleted

private:
    bool IsSearchByNumber() const;
    bool IsPatientUncertain() const; // of those found by a number
    void QueryElement(DMDicomTreeElement& element);
    DMDicomTreeElement* FindUnknownPatient() const; // who is selected, and to be asked for once more
    void OfferNoHangingProtocols();
    void ShowImagesAfterQuery();
    void TraceWorkListLoading(int level, const std::string& step);
    DMPACSProfile& PrepareAdHocProfile(bool showWorkListViewer);

    DMLumedraDoc& document;
    DocumentSettings& settings;
    ArchiveOperations& operations;
    ImageHanging& hanging;
    DMWorkList& workList;
    bool showsImagesAfterQuery = false;
    bool isNumberNew = false; // the user has typed it, and not only changed or refreshed what it had found
    platform::WeakPointer<DMDicomTreeElement> patientAskedForAgain;
    QTimer userIsBusy; // with a dialog, while images wait to be shown
    std::chrono::steady_clock::time_point listed;
    DMSearchFilter adHocSearchFilter;
    DMPerformanceTracker loadingTime{"Worklist loading performance measurement:\n"};
};
