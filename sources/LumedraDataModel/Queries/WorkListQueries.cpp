#include "LumedraDataModel/Queries/WorkListQueries.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/ListAnew.h"
#include "LumedraDataModel/Queries/MarkedStudies.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

namespace {

constexpr const char* workListKey = "WorklistSettings";
constexpr const char* selectedPatientValue = "Selected Patient";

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

std::string GetUid(const DMDicomTreeElement& study) {
    return study.GetAttributeValue(tag::StudyInstanceUID).value_or("");
}

std::string DescribePatient(const DMDicomTreeElement& element) {
    const auto getValue = [&](auto tag) { return element.GetAttributeValue(tag, Relatives::Ancestors).value_or(""); };
    return FormatPatient(getValue(tag::PatientName), getValue(tag::PatientID));
}

void TakeOver(DMDicomTreeElement& source, DMDicomTreeElement& study) {
    for (const auto& [tag, attribute] : source.GetAttributes())
        study.SetAttribute(attribute);
    study.RemoveAllChildren();
    while (!source.GetChildren().empty())
        study.AddChild(source.ReleaseChild(*source.GetChildren().front()));
    study.SetSelected(true, true, true);
}

DMDicomTreeElement* GetPatient(DMDicomTreeElement& element) {
    return element.GetLevel() == level::Patient ? &element : element.GetAncestor(level::Patient);
}

// One whose study the archive still owed is selected without it, and his name would stand above the other's images.
void DeselectOtherPatients(const DMWorkList& workList, DMDicomTreeElement& element) {
    const auto* const patient = GetPatient(element);
    for (auto* const other : workList.GetPatients())
        if (other != patient && other->IsSelected())
            other->SetSelected(false, true, true);
}

} // namespace

WorkListQueries::WorkListQueries(DMLumedraDoc& document, DocumentSettings& settings, ArchiveOperations& operations,
                                 ImageHanging& hanging, DMWorkList& workList)
    : document(document), settings(settings), operations(operations), hanging(hanging), workList(workList) {
    userIsBusy.setSingleShot(true);
    userIsBusy.setInterval(100);
    userIsBusy.callOnTimeout([this] { ShowImagesAfterQuery(); });
}

void WorkListQueries::LoadSelectedPatient() {
    std::string patientId;
    if (!DMEasyPersist::ReadString(workListKey, selectedPatientValue, patientId, true))
        return;
    DMDicomTreeElement patient(level::Patient);
    patient.SetAttributeValue(tag::PatientID, patientId);
    workList.SetSelectedPatientId(patient);
}

void WorkListQueries::SaveSelectedPatient() {
    const DMWorkList& list = document.GetCurrentWorkList();
    if (const auto* patient = list.FindCurrentPatient())
        DMEasyPersist::WriteString(workListKey, selectedPatientValue,
                                   patient->GetAttributeValue(tag::PatientID).value_or(""), true);
}

bool WorkListQueries::IsIdle() const {
    return operations.GetQueries(workList).empty() && !operations.HasUntoldAnswer(workList);
}

bool WorkListQueries::IsAskingFor(const DMDicomTreeElement& element) const {
    return std::ranges::any_of(operations.GetQueries(workList),
                               [&](const auto& query) { return query->IsAbout(element); });
}

bool WorkListQueries::IsSelectionKnown() const {
    return IsIdle() && !FindUnknownPatient() && workList.HasSelectedImages();
}

DMDicomTreeElement* WorkListQueries::FindUnknownPatient() const {
    if (!workList.HasSelectedPatient())
        return nullptr;
    auto* const patient = workList.GetSelectedPatient();
    const bool isUnknown = patient->GetCompleteness() == Completeness::Unknown;
    return isUnknown && patient != patientAskedForAgain.Get() ? patient : nullptr;
}

void WorkListQueries::GoToPatient(DMDicomTreeElement& patient) {
    workList.SetSelectedPatientId(patient); // until the archive answers
    const Elements former = workList.GetSelectedChildren();
    DMDicomHint emptied(level::Study);
    document.UpdateAllViews(nullptr, hint::WorkListEmptied, &emptied);
    ExpandTreeElements({&patient}, former);
    showsImagesAfterQuery = true;
    document.UpdateTitle(); // the former patient's name must not stand there until the archive answers
    DMDicomHint selected(level::Patient);
    document.UpdateAllViews(nullptr, hint::SelectionChanged, &selected);
}

void WorkListQueries::ActivatePACSProfile(DMPACSProfile* profile) {
    if (!profile)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Passed PACS Profile is 0.\n");
    if (!HasArchiveToAsk(document, *profile))
        return;
    if (!settings.profileManager.Contains(profile))
        return;
    operations.CancelAllOperations(); // they are about elements that will go
    settings.profileManager.SelectProfile(profile);
    isNumberNew = false;
    showsImagesAfterQuery = !profile->ShowsWorkListViewer();
    settings.profileFolders.SaveSelectedPACSProfile();
    hanging.ForgetMatchingHangingProtocols();
    workList.RemoveAllChildren(); // which another archive may have; the search may be cancelled before it begins
    listed = std::chrono::steady_clock::now();
    QueryElement(workList);
    document.UpdateTitle();
}

void WorkListQueries::QueryElement(DMDicomTreeElement& element) {
    loadingTime.Clear();
    loadingTime.Start();
    DMLumedraWorkflow(operations.CreateObserver()).QueryElement(element, *settings.profileManager.GetSelectedProfile());
}

// The default profile, turned to the master archive.
DMPACSProfile& WorkListQueries::PrepareAdHocProfile(bool showWorkListViewer) {
    auto* const archive = settings.archiveLocations.GetMasterArchiveLocation();
    if (!archive)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Master archive location is invalid.\n");
    auto& profile = *settings.profileManager.GetDefaultProfile();
    profile.SetArchiveLocation(archive);
    profile.SetSearchFilter(&adHocSearchFilter);
    profile.SetShowWorkListViewer(showWorkListViewer);
    profile.SetReadOnly(true);
    return profile;
}

void WorkListQueries::QueryWithAdHocProfile(const DMSearchFilter& searchFilter,
                                            const DMSelectionFilter& selectionFilter, bool showWorkListViewer) {
    auto& profile = PrepareAdHocProfile(showWorkListViewer);
    document.UpdateAllViews(nullptr, hint::WorkListEmptied);
    adHocSearchFilter = searchFilter;
    profile.SetSelectionFilter(selectionFilter);
    ActivatePACSProfile(&profile);
    isNumberNew = true;
    document.UpdateAllViews(nullptr, hint::WorkListOutdated);
    const auto search = operations.GetLastObserver();
    if (!search)
        return;
    search->WaitWhileRunning();
    if (search->IsCancelled()) // then no message tells of its end
        ShowLoadedElements(level::WorkList);
}

void WorkListQueries::FollowStudies(const std::vector<DMDicomAttribute>& studyUids,
                                    const DMDicomAttributesContainer& newValues) {
    const auto isNew = [&](const auto& key) { return newValues.HasAttribute(key.GetTag()); };
    if (studyUids.empty() || !IsSearchByNumber() || std::ranges::none_of(adHocSearchFilter.GetAttributes(), isNew))
        return;
    const auto stays = [&](const auto* study) {
        const std::string uid = study->GetAttributeValue(tag::StudyInstanceUID).value_or("");
        return std::ranges::find(studyUids, uid, &DMDicomAttribute::GetValue) == studyUids.end();
    };
    const bool areMoved = newValues.HasAttribute(tag::StudyInstanceUID);
    if (areMoved && std::ranges::any_of(workList.GetStudies(), stays)) // the number still finds their former patient
        return;
    std::string anyOfThem;
    for (const auto& uid : studyUids)
        anyOfThem += (anyOfThem.empty() ? "" : "\\") + uid.GetValue();
    adHocSearchFilter = DMSearchFilter("", {DMDicomAttribute(tag::StudyInstanceUID, anyOfThem)}, false);
    auto& profile = *settings.profileManager.GetDefaultProfile();
    profile.SetSelectionFilter(DMSelectionFilter(profile.GetSelectionFilter().GetType(), studyUids));
}

std::unique_ptr<DMWorkList> WorkListQueries::LookFor(const DMSearchFilter& searchFilter) {
    auto filter = searchFilter;
    const DMSelectionFilter nothing(SelectionType::MatchingStudies); // so that no series are asked for
    auto* const master = settings.archiveLocations.GetMasterArchiveLocation();
    if (!master)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Master archive location is invalid.\n");
    const DMPACSProfile profile("", master, &filter, nullptr, nothing, false, false, false);
    auto found = std::make_unique<DMWorkList>();
    const auto search = operations.CreateObserver();
    DMLumedraWorkflow(search).QueryElement(*found, profile);
    search->WaitWhileRunning();
    return found;
}

bool WorkListQueries::ExpandTreeElement(DMDicomTreeElement* element, bool expand) {
    if (!element)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer to tree element is invalid.\n");
    if (expand && !element->IsSelected() && DMLumedraWorkflow::NeedsQuery(*element)) {
        QueryElement(*element);
        return true;
    }
    settings.profileManager.GetSelectedProfile()->GetSelectionFilter().ApplySelection(*element, expand);
    return false;
}

bool WorkListQueries::ExpandTreeElements(const Elements& toExpand, const Elements& toCollapse) {
    if (IsWorkListBeingFilled()) // the elements will go
        return false;
    for (const auto& query : operations.GetQueries(workList)) // only the user's last choice counts
        query->Cancel();
    showsImagesAfterQuery =
        !settings.profileManager.GetSelectedProfile()->ShowsWorkListViewer() && !IsPatientUncertain();
    for (auto* element : toCollapse)
        ExpandTreeElement(element, false);
    if (!toExpand.empty())
        DeselectOtherPatients(workList, *toExpand.front());
    bool isAnyQueried = false;
    for (auto* element : toExpand) {
        if (!ExpandTreeElement(element, true))
            continue;
        isAnyQueried = true;
        if (element->GetLevel() < level::Patient) // the patient does not change meanwhile, nor when nobody answers
            element->GetParent()->SetSelected(true, true, false);
    }
    if (isAnyQueried)
        OfferNoHangingProtocols();
    return isAnyQueried;
}

// Those of the former selection can't be chosen while the archive is asked for another one.
void WorkListQueries::OfferNoHangingProtocols() {
    hanging.ForgetMatchingHangingProtocols();
    document.UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}

void WorkListQueries::GoOnWithCutOffQuery() {
    if (!IsIdle())
        return;
    if (auto* const patient = FindUnknownPatient()) {
        patientAskedForAgain = patient;
        QueryElement(*patient);
        return OfferNoHangingProtocols();
    }
    auto studies = workList.GetSelectedStudies();
    std::erase_if(studies, [](const auto* study) { return !DMLumedraWorkflow::NeedsQuery(*study); });
    for (auto* const study : studies)
        QueryElement(*study);
    if (!studies.empty())
        OfferNoHangingProtocols();
}

void WorkListQueries::ReopenStudy(DMDicomTreeElement& study) {
    operations.CancelAllOperations();
    platform::RunApplicationCommand(command::ClearImageDisplay);
    study.SetSelected(false, false, true);
    study.RemoveAllChildren();
    ExpandTreeElements({&study}, {});
    showsImagesAfterQuery = true;
}

bool WorkListQueries::IsWorkListBeingFilled() const {
    return std::ranges::any_of(operations.GetQueries(workList),
                               [this](const auto& query) { return query->IsAbout(workList); });
}

std::string WorkListQueries::DescribeEmptyWorkList() const {
    constexpr unsigned nothingFound = text::EmptyList, searching = 29003, notAnswered = 29004, cancelled = 29005;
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

void WorkListQueries::OnWorkListDataLoaded(DMDicomTreeElement& element) {
    constexpr unsigned hasGoneMeanwhile = 29009;
    if (!IsIdle())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The worklist can not be accessed.");
    const int elementLevel = element.GetLevel();
    TraceWorkListLoading(elementLevel, "PACS-access done.\n");
    loadingTime.Start();
    const bool isStudyGone = elementLevel == level::Study && element.IsSelected() && element.GetChildren().empty();
    if (isStudyGone && workList.GetSelectedStudies().size() > 1) // the others can be read
        element.SetSelected(false, true, true);
    listed = std::chrono::steady_clock::now();
    if (elementLevel == level::WorkList)
        document.GetMarkedStudies().Look();
    ShowLoadedElements(elementLevel);
    TraceWorkListLoading(elementLevel, "Handling loaded worklist data done.\n");

    const bool isNothingChosen = !element.IsSelected() && !element.GetChildren().empty();
    if (isNothingChosen) { // the user has changed his mind meanwhile, or nobody is certain to be who was wanted
        if (elementLevel == level::WorkList && showsImagesAfterQuery)
            platform::RunApplicationCommand(command::RaiseWorkList);
        return;
    }
    const bool areImagesChosen = element.IsSelected() && !element.GetSelectedDescendants(level::Image).empty();
    if (!areImagesChosen && elementLevel == level::WorkList && IsSearchByNumber() && !isNumberNew)
        platform::RunApplicationCommand(command::RaiseWorkList); // which shows what is left
    else if (!areImagesChosen) {
        if (elementLevel == level::WorkList)
            platform::ShowMessageBox(platform::LoadString(text::NothingFound) + "\nArchive: " +
                                     settings.profileManager.GetSelectedProfile()->GetArchiveLocation()->GetName());
        else
            platform::ShowMessageBox(platform::FormatString(hasGoneMeanwhile, {DescribePatient(element)}));
        ShowImagesAfterQuery();
    } else if (elementLevel == level::WorkList && !isNumberNew && IsPatientUncertain())
        platform::RunApplicationCommand(command::RaiseWorkList);
    else
        ShowImagesAfterQuery();
}

// Whoever is writing a comment on an image has its viewport below him: that must not go before he has finished.
void WorkListQueries::ShowImagesAfterQuery() {
    if (!showsImagesAfterQuery || !IsIdle() || hanging.FindMatchingHangingProtocols(false).empty())
        return;
    if (platform::IsAnyHandlerWaiting())
        return userIsBusy.start();
    platform::RunApplicationCommand(command::ViewImages);
}

bool WorkListQueries::IsSearchByNumber() const {
    auto& profiles = settings.profileManager;
    return profiles.GetSelectedProfile() == profiles.GetDefaultProfile();
}

// The beginning of a number may be that of others, too, and a number that nobody has that of somebody else's.
bool WorkListQueries::IsPatientUncertain() const {
    if (!IsSearchByNumber())
        return false;
    const auto patients = workList.GetPatients();
    return patients.size() != 1 || std::ranges::any_of(adHocSearchFilter.GetAttributes(), [&](const auto& key) {
               return key.GetTag() == tag::PatientID &&
                      patients.front()->GetAttributeValue(key.GetTag()) != key.GetValue();
           });
}

// The views show again what is selected, and what has come before the failure. Today's study can be read without the
// patient's others.
void WorkListQueries::OnQueryFailed(const DMLumedraDocObserver& query) {
    if (!IsIdle())
        return;
    for (const auto& reference : query.GetElements())
        if (const auto* const element = reference.Get())
            ShowLoadedElements(element->GetLevel());
    const auto* const patient = patientAskedForAgain.Get();
    if (!patient || !query.IsAbout(*patient))
        return;
    GoOnWithCutOffQuery();
    ShowImagesAfterQuery();
}

void WorkListQueries::ShowLoadedElements(int level) {
    if (const auto* const location = settings.profileManager.GetSelectedProfile()->GetArchiveLocation())
        operations.GetAttributeWriter().Restore(workList, *location);
    hanging.FindMatchingHangingProtocols(true);
    hanging.SelectMatchingHangingProtocol();
    if (level >= level::Patient && workList.HasSelectedPatient())
        workList.SetSelectedPatientId(*workList.GetSelectedPatient());
    document.UpdateTitle();
    DMDicomHint hint(level);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
}

// Tells how long this step took, and begins with the next one.
void WorkListQueries::TraceWorkListLoading(int level, const std::string& step) {
    loadingTime.Stop();
    LogTrace(LogLevel::Debug, "\n" + step + loadingTime.GetReport() + "DicomLevel: " + std::to_string(level));
    loadingTime.Clear();
}

void WorkListQueries::OpenStudiesFromXml(const std::string& text, const std::function<void(DMWorkList&)>& confirm) {
    auto& profile = PrepareAdHocProfile(false);
    std::string_view protocolName;
    auto& protocols = settings.hangingProtocolManager;
    if (GetXmlElementValue(text, "HangingProtocol", protocolName))
        protocols.SelectHangingProtocol(protocols.GetHangingProtocolByName(protocolName)->GetName());
    settings.profileManager.SelectProfile(&profile);
    operations.CancelAllOperations();
    hanging.ForgetMatchingHangingProtocols();
    workList.RemoveAllChildren();
    workList.ClearQueriedStudyUids();
    listed = std::chrono::steady_clock::now();
    document.UpdateAllViews(nullptr, hint::WorkListOutdated);
    ReadXmlTree(workList, text);
    try {
        confirm(workList);
    } catch (const std::exception&) {
        workList.RemoveAllChildren();
        ShowLoadedElements(level::WorkList);
        throw;
    }
    hanging.FindMatchingHangingProtocols(true);
    if (protocolName.empty())
        hanging.SelectMatchingHangingProtocol();
    document.UpdateTitle();
    DMDicomHint hint(level::WorkList);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
    platform::RunApplicationCommand(command::ViewImages);
}

void WorkListQueries::ClearSelection() {
    if (!IsIdle())
        return;
    workList.SetSelected(false, true, true);
    document.UpdateTitle();
}

bool WorkListQueries::IsListedLately() const {
    return std::chrono::steady_clock::now() - listed < std::chrono::minutes(1);
}

bool WorkListQueries::ListSelectionAnew() {
    const auto* const archive = settings.profileManager.GetSelectedProfile()->GetArchiveLocation();
    if (!archive || archive->GetLocationType() != ArchiveLocationType::Archive)
        return true;
    const ChosenAnew present = ListAnew(workList, *archive);
    if (!present.workList)
        return true;
    for (auto* const study : workList.GetSelectedStudies())
        if (auto* const anew = FindStudy(*present.workList, GetUid(*study)); !anew)
            study->SetSelected(false, true, true);
        else if (IsChosenWhole(*study))
            TakeOver(*anew, *study);
    listed = std::chrono::steady_clock::now();
    operations.GetAttributeWriter().Restore(workList, *archive);
    hanging.FollowSelection();
    document.UpdateTitle();
    DMDicomHint hint(level::Study);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
    if (!present.missing.empty())
        platform::ShowMessageBox(present.missing + "Refresh the list.");
    return workList.HasSelectedImages();
}

int WorkListQueries::ReleaseUnselectedImages() {
    std::size_t count = 0;
    for (auto* series : workList.GetSeries()) {
        const auto* study = series->GetParent();
        if (series->IsSelected() || study->IsSelected() || study->GetParent()->IsSelected())
            continue;
        count += series->GetChildren().size();
        series->RemoveAllChildren();
    }
    return static_cast<int>(count);
}
