#include "DicomDataModel/DicomXml.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/DMLumedraWorkflow.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/CCommandHistory.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/CommandTarget.h"
#include "Platform/Memory.h"
#include "Platform/MessageBox.h"
#include "Platform/StringTable.h"

// How the work list is filled, and what follows from that.

namespace {

// An image has nothing below it, whatever the text says.
void ReadXmlTree(DMDicomTreeElement& element, std::string_view text) {
    element.ReadXml(text);
    if (element.GetLevel() == level::Image)
        return;
    const int childLevel = element.GetLevel() - 1;
    const auto name = "SubDataSet" + DMDicomTreeElement::GetLevelName(childLevel);
    DMDicomTreeElement::Children children;
    std::string_view content;
    for (std::size_t position = 0; (position = ExtractXmlBlock(text, name, content, position)) != XmlNotFound;) {
        if (content.empty())
            continue;
        if (childLevel == level::Image)
            children.push_back(std::make_unique<DMImage>());
        else
            children.push_back(std::make_unique<DMDicomTreeElement>(childLevel));
        ReadXmlTree(*children.back(), content);
    }
    if (!children.empty())
        element.SetChildren(std::move(children));
}

bool HasLoadedImages(const DMDicomTreeElement& element) {
    const auto* const image = dynamic_cast<const DMImage*>(&element);
    return (image && image->IsLoaded()) ||
           std::ranges::any_of(element.GetChildren(), [](const auto& child) { return HasLoadedImages(*child); });
}

} // namespace

void DMLumedraDoc::ActivatePACSProfile(DMPACSProfile* profile) {
    if (!profile)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Passed PACS Profile is 0.\n");
    if (!profile->GetArchiveLocation()) {
        platform::ShowMessageBox(platform::LoadString(4092));
        return;
    }
    if (!profileManager.Contains(profile))
        return;
    CancelAllOperations(); // they are about elements that will go
    profileManager.SelectProfile(profile);
    showsImagesAfterQuery = !profile->ShowsWorkListViewer();
    profileFolders.SaveSelectedPACSProfile();
    candidateProtocols.clear();
    QueryElement(workList);
    UpdateTitle();
}

void DMLumedraDoc::QueryElement(DMDicomTreeElement& element) {
    loadingTime.Clear();
    loadingTime.Start();
    DMLumedraWorkflow(CreateObserver()).QueryElement(element, *profileManager.GetSelectedProfile());
}

// The default profile, turned to the master archive.
DMPACSProfile& DMLumedraDoc::PrepareAdHocProfile(bool showWorkListViewer) {
    auto* master = archiveLocations.GetMasterArchiveLocation();
    if (!master)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Master archive location is invalid.\n");
    auto& profile = *profileManager.GetDefaultProfile();
    profile.SetArchiveLocation(master);
    profile.SetSearchFilter(&adHocSearchFilter);
    profile.SetShowWorkListViewer(showWorkListViewer);
    profile.SetReadOnly(true);
    return profile;
}

void DMLumedraDoc::QueryWithAdHocProfile(const DMSearchFilter& searchFilter, const DMSelectionFilter& selectionFilter,
                                         bool showWorkListViewer) {
    auto& profile = PrepareAdHocProfile(showWorkListViewer);
    adHocSearchFilter = searchFilter;
    profile.SetSelectionFilter(selectionFilter);
    ActivatePACSProfile(&profile);
    if (const auto observer = GetLastObserver())
        observer->WaitWhileRunning();
}

bool DMLumedraDoc::ExpandTreeElement(DMDicomTreeElement* element, bool expand) {
    if (!element)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer to tree element is invalid.\n");
    if (expand && !element->IsSelected() && DMLumedraWorkflow::NeedsQuery(*element)) {
        QueryElement(*element);
        return true;
    }
    profileManager.GetSelectedProfile()->GetSelectionFilter().ApplySelection(*element, expand);
    return false;
}

bool DMLumedraDoc::ExpandTreeElements(const Elements& toExpand, const Elements& toCollapse) {
    if (IsWorkListBeingFilled()) // the elements will go
        return false;
    for (const auto& query : operations.GetQueries(workList)) // only the user's last choice counts
        query->Cancel();
    for (auto* element : toCollapse)
        ExpandTreeElement(element, false);
    bool isAnyQueried = false;
    for (auto* element : toExpand)
        isAnyQueried |= ExpandTreeElement(element, true);
    return isAnyQueried;
}

bool DMLumedraDoc::IsWorkListBeingFilled() const {
    return std::ranges::any_of(operations.GetQueries(workList),
                               [this](const auto& query) { return query->IsAbout(workList); });
}

std::string DMLumedraDoc::DescribeEmptyWorkList() const {
    constexpr unsigned nothingFound = 29001, searching = 29003, notAnswered = 29004, cancelled = 29005;
    const auto search = operations.FindLastQuery(workList);
    const auto getText = [&] {
        if (!search)
            return nothingFound;
        if (search->IsRunning())
            return searching;
        return search->IsCancelled() ? cancelled : search->GetErrorCount() > 0 ? notAnswered : nothingFound;
    };
    return platform::LoadString(getText());
}

void DMLumedraDoc::OnWorkListDataLoaded(DMDicomTreeElement& element) {
    if (!IsIdle())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The worklist can not be accessed.");
    const int elementLevel = element.GetLevel();
    TraceWorkListLoading(elementLevel, "PACS-access done.\n");
    loadingTime.Start();
    ShowLoadedElements(elementLevel);
    TraceWorkListLoading(elementLevel, "Handling loaded worklist data done.\n");

    if (!element.IsSelected() && !element.GetChildren().empty())
        return; // the user has changed his mind meanwhile
    if (!GetCurrentWorkList().HasSelectedImages())
        platform::ShowMessageBox(platform::LoadString(4089));
    else if (showsImagesAfterQuery && !candidateProtocols.empty())
        platform::RunApplicationCommand(command::ViewImages);
}

// The views show again what is selected, and what has come before the failure.
void DMLumedraDoc::OnQueryFailed(const DMLumedraDocObserver& query) {
    if (!IsIdle())
        return;
    for (const auto& reference : query.GetElements())
        if (const auto* const element = reference.Get())
            ShowLoadedElements(element->GetLevel());
}

void DMLumedraDoc::ShowLoadedElements(int level) {
    FindMatchingHangingProtocols(true);
    if (level >= level::Patient && workList.HasSelectedPatient())
        workList.SetSelectedPatientId(*workList.GetSelectedPatient());
    UpdateTitle();
    DMDicomHint hint(level);
    UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
}

// Tells how long this step took, and begins with the next one.
void DMLumedraDoc::TraceWorkListLoading(int level, const std::string& step) {
    loadingTime.Stop();
    LogTrace(LogLevel::Debug, "\n" + step + loadingTime.GetReport() + "DicomLevel: " + std::to_string(level));
    loadingTime.Clear();
}

void DMLumedraDoc::OpenStudiesFromXml(const std::string& text) {
    auto& profile = PrepareAdHocProfile(false);
    std::string_view protocolName;
    if (GetXmlElementValue(text, "HangingProtocol", protocolName))
        SelectHangingProtocol(*hangingProtocolManager.GetHangingProtocolByName(protocolName));
    profileManager.SelectProfile(&profile);
    CancelAllOperations();
    candidateProtocols.clear();
    workList.RemoveAllChildren();
    ReadXmlTree(workList, text);
    platform::RunApplicationCommand(command::ViewImages);
}

void DMLumedraDoc::ClearSelection() {
    if (!IsIdle())
        return;
    workList.SetSelected(false, true, true);
    UpdateTitle();
}

void DMLumedraDoc::UpdateTitle() {
    const auto& current = GetCurrentWorkList();
    SetTitle(current.HasSelectedPatient()
                 ? current.GetSelectedPatient()->GetAttributeValue(tag::PatientName).value_or("")
                 : "");
}

int DMLumedraDoc::ReleaseUnselectedImages() {
    std::size_t count = 0;
    for (auto* series : workList.GetSeries()) {
        const auto* study = series->GetParent();
        if (series->IsSelected() || study->IsSelected() || study->GetParent()->IsSelected())
            continue;
        count += series->GetChildren().size();
        series->RemoveAllChildren();
    }
    if (count > 0)
        platform::ReturnFreeMemory();
    return static_cast<int>(count);
}

// Whoever points to the elements, or to their frames, has to let go.
void DMLumedraDoc::BeforeRemoval(const DMDicomTreeElement& ancestor) {
    if (HasLoadedImages(ancestor)) // commands may point to them
        CCommandHistory::Instance().Clear();
    DMRemovalHint hint(ancestor);
    UpdateAllViews(nullptr, hint::ElementsRemoved, &hint);
    frameSelection.ReleaseElementsBelow(ancestor);
    displaySets.ReleaseElementsBelow(ancestor);
}
