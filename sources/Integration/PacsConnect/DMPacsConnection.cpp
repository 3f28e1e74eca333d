#include "Integration/PacsConnect/DMPacsConnection.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Hanging/MatchingProtocols.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/Searches/DMSelectionFilter.h"
#include "StudyDataModel/Sorting/HasNumber.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <QTimer>

#include <algorithm>

namespace {

namespace text {
constexpr unsigned AccessionNumberFilter = 4014;
constexpr unsigned AccessionNumber = 4015;
constexpr unsigned NotFound = 4019;
constexpr unsigned PatientIdsDiffer = 4020;
constexpr unsigned PatientId = 4021;
constexpr unsigned PatientFilter = 4022;
constexpr unsigned PatientIdInPacs = 4023;
constexpr unsigned PatientIdInRis = 4024;
constexpr unsigned AlreadyDisplayed = 4025;
constexpr unsigned NotInWorkList = 29010;
} // namespace text

using platform::LoadString;

void ClearImages() {
    for (const unsigned id : {command::CancelAllOperations, command::ClearImageDisplay})
        platform::RunApplicationCommand(id);
}

// Whose a study is, and from when
constexpr std::uint32_t identityTags[] = {tag::PatientID,  tag::PatientName, tag::PatientBirthDate,
                                          tag::PatientSex, tag::StudyDate,   tag::StudyTime};

std::string GetUid(const DMDicomTreeElement& element, std::uint32_t tag) {
    return element.GetAttributeValue(tag, Relatives::None, ValueForm::Stored).value_or("");
}

void TakeIdentity(DMDicomTreeElement& study, const DMDicomTreeElement& archived) {
    for (const auto tag : identityTags) {
        const DMDicomAttribute attribute(tag, archived.GetAttributeValue(tag, {}, ValueForm::Stored).value_or(""));
        study.SetAttribute(attribute);
        if (tag != tag::StudyDate && tag != tag::StudyTime)
            study.GetParent()->SetAttribute(attribute);
        for (const int level : {level::Series, level::Image})
            for (auto* const element : study.GetDescendants(level))
                element->RemoveAttribute(tag);
    }
}

} // namespace

DMErrorCode DMPacsConnection::Execute() {
    result = DMErrorCodePacsConnect::OK;
    if (!Validate())
        return result;
    if (!accessionNumbers.empty())
        OpenByAccessionNumbers();
    else if (!patientId.empty())
        OpenByPatientId();
    else
        return DMErrorCodePacsConnect::NoPatientIDNorAccessionNumbers;
    return result;
}

bool DMPacsConnection::Validate() {
    if (patientId.empty() && mostRecentStudy)
        result = DMErrorCodePacsConnect::NoPatientIDWithMostRecentStudy;
    if (!patientId.empty() && addToOpenStudies && !PatientIdMatchesWorkList())
        result = DMErrorCodePacsConnect::PatientIDWithAddToMulti;
    return result == DMErrorCodePacsConnect::OK;
}

void DMPacsConnection::OpenByAccessionNumbers() {
    const bool isAnyOpen = !document.GetCurrentWorkList().GetStudies().empty();
    if (addToOpenStudies && isAnyOpen)
        AddToOpenStudies();
    else
        OpenStudies();
}

// Numbers are mistyped: the patient who is being read stays until another one is found. Not so without warnings, where
// nothing but black viewports tells that his images are not those that were wanted.
bool DMPacsConnection::MayReplaceImages(std::uint32_t tag, const std::vector<std::string>& numbers) {
    return silent || !document.AreImagesShownOrComing() ||
           std::ranges::any_of(numbers, [&](const auto& number) { return IsInArchive(tag, number); });
}

bool DMPacsConnection::IsInArchive(std::uint32_t tag, const std::string& number) {
    const DMDicomAttribute key(tag, number);
    bool isFound = false;
    AwaitAnswer([&] {
        const auto found = document.GetQueries().LookFor(DMSearchFilter("", {key}, false));
        isFound = std::ranges::any_of(
            found->GetStudies(), [&](const auto* study) { return tag == tag::PatientID || HasNumber(*study, key); });
    });
    return isFound;
}

// The studies of one patient: the archive is asked for the first number that it knows, and tells his other studies,
// too.
void DMPacsConnection::OpenStudies() {
    auto wanted = accessionNumbers;
    if (takesBeginnings)
        std::ranges::transform(accessionNumbers, std::back_inserter(wanted),
                               [](const auto& number) { return number + '*'; });
    if (!MayReplaceImages(tag::AccessionNumber, wanted))
        return TellMissing(text::AccessionNumber, accessionNumbers, text::NotFound);
    ClearImages();
    if (showWorkList)
        platform::RunApplicationCommand(command::RaiseWorkList);
    const auto isKnown = [this](const auto& number) { return QueryByAccessionNumber(number); };
    if (std::ranges::none_of(accessionNumbers, isKnown) && takesBeginnings) {
        for (auto& number : accessionNumbers)
            number += '*';
        std::ranges::any_of(accessionNumbers, isKnown);
    }
    RemoveMissingAccessionNumbers(text::NotFound);
    if (!accessionNumbers.empty())
        ShowResult();
}

bool DMPacsConnection::QueryByAccessionNumber(const std::string& number) {
    std::vector<DMDicomAttribute> keys;
    for (const auto& wanted : accessionNumbers)
        keys.emplace_back(tag::AccessionNumber, wanted);
    RunQuery(DMSearchFilter(LoadString(text::AccessionNumberFilter), {DMDicomAttribute(tag::AccessionNumber, number)},
                            false),
             DMSelectionFilter(
                 relevantPriors ? SelectionType::MatchingStudiesWithPriors : SelectionType::MatchingStudies, keys));
    if (FindStudies(number).empty())
        return false;
    SelectNamedPatient();
    return true;
}

// The first one has been selected, whoever it is.
void DMPacsConnection::SelectNamedPatient() {
    const auto patients = FindPatients();
    if (patients.size() == 1 && !patients.front()->IsSelected() &&
        document.GetQueries().ExpandTreeElements(patients, {}))
        AwaitAnswer([&] { document.GetOperations().GetLastObserver()->WaitWhileRunning(); });
}

void DMPacsConnection::OpenByPatientId() {
    if (!MayReplaceImages(tag::PatientID, {patientId}))
        return TellMissing(text::PatientId, {patientId}, text::NotFound);
    ClearImages();
    if (showWorkList)
        platform::RunApplicationCommand(command::RaiseWorkList);
    const auto selection = !mostRecentStudy ? SelectionType::Patient
                           : relevantPriors ? SelectionType::MostRecentStudyWithPriors
                                            : SelectionType::MostRecentStudy;
    const DMDicomAttribute key(tag::PatientID, patientId);
    RunQuery(DMSearchFilter(LoadString(text::PatientFilter), {key}, false), DMSelectionFilter(selection, {key}));
    if (document.GetCurrentWorkList().GetStudies().empty())
        TellMissing(text::PatientId, {patientId}, text::NotFound);
    else
        ShowResult();
}

void DMPacsConnection::RunQuery(const DMSearchFilter& searchFilter, const DMSelectionFilter& selectionFilter) {
    AwaitAnswer([&] { document.GetQueries().QueryWithAdHocProfile(searchFilter, selectionFilter, showWorkList); });
}

// What usually follows from a query, such as viewing the images, is done here, where it is known what was wanted.
void DMPacsConnection::AwaitAnswer(const std::function<void()>& runQuery) {
    bool isTooLate = false;
    QTimer end;
    end.callOnTimeout([&] {
        isTooLate |= document.GetOperations().GetLastObserver()->IsRunning();
        document.GetOperations().GetLastObserver()->Cancel();
    });
    end.start(std::chrono::ceil<std::chrono::milliseconds>(std::max(deadline - Clock::now(), Clock::duration())));
    runQuery();

    const auto query = document.GetOperations().GetLastObserver();
    const bool isCancelled = query->IsCancelled();
    const auto failures = query->GetFailures();
    query->Cancel(); // also what it has reported but nobody has looked at
    platform::RunApplicationCommand(command::ProgressEnd);
    const auto& workList = document.GetWorkList();
    for (const auto& reference : query->GetElements())
        if (const auto* const element = reference.Get();
            element && (element == &workList || element->IsDescendantOf(workList)))
            document.GetQueries().ShowLoadedElements(element->GetLevel());
    if (isTooLate || isCancelled)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          isTooLate ? "The archive has not answered in time.\n" : "The search was cancelled.\n");
    if (!failures.empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, failures.front().reason);
}

// Whose images come must be certain. Else the user sees in the work list what there is, and chooses himself.
void DMPacsConnection::ShowResult() {
    const bool isOnlyPatient = FindPatients().size() == 1;
    if (isOnlyPatient && CheckPatientId())
        return ShowImages();
    platform::RunApplicationCommand(command::RaiseWorkList);
    if (!isOnlyPatient)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE,
                          "Several patients have this number. Choose the right one in the work list.\n");
}

void DMPacsConnection::ShowImages() {
    if (showWorkList)
        return;
    platform::RunApplicationCommand(command::ViewImages);
    if (!document.AreImagesShownOrComing())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The study has no images that can be shown.\n");
}

void DMPacsConnection::AddToOpenStudies() {
    if (!CheckPatientId())
        return;
    RemoveMissingAccessionNumbers(text::NotInWorkList); // the archive is not asked again
    std::vector<DMDicomTreeElement*> studies;
    for (const auto& number : accessionNumbers)
        std::ranges::copy(FindStudies(number), std::back_inserter(studies));
    const auto& workList = document.GetCurrentWorkList();
    const auto* const patient = workList.HasSelectedPatient() ? workList.GetSelectedPatient() : nullptr;
    const auto isOfAnother = [&](const auto* study) {
        return study->GetParent() != (patient ? patient : studies.front()->GetParent());
    };
    if (std::ranges::any_of(studies, isOfAnother)) {
        result = DMErrorCodePacsConnect::PatientIDWithAddToMulti;
        return;
    }
    bool isAnyAdded = false;
    for (auto* const study : studies)
        isAnyAdded |= AddStudy(*study);
    if (isAnyAdded)
        SelectProtocolForAll();
    if (isAnyAdded || (!studies.empty() && !document.AreImagesShownOrComing()))
        ShowImages();
}

// Protocols for the newest study have no place for one of another kind.
void DMPacsConnection::SelectProtocolForAll() {
    if (AreStudiesOfOneKind(document.GetWorkList()))
        return;
    if (const auto* const grid = ChooseGrid(document.GetHanging().FindMatchingHangingProtocols(true),
                                            document.GetWorkList(), document.GetMonitorManager()))
        document.GetHangingProtocolManager().SelectHangingProtocol(grid->GetName());
}

bool DMPacsConnection::AddStudy(DMDicomTreeElement& study) {
    if (study.IsSelected()) {
        if (document.AreImagesShownOrComing())
            platform::ShowMessageBox(LoadString(text::AlreadyDisplayed) +
                                     study.GetAttributeValue(tag::AccessionNumber).value_or(""));
        return false;
    }
    if (document.GetQueries().ExpandTreeElement(&study, true))
        AwaitAnswer([&] { document.GetOperations().GetLastObserver()->WaitWhileRunning(); });
    if (study.GetChildren().empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "A work-list query for this study must be done.\n");
    DMDicomHint hint(level::Study);
    document.UpdateAllViews(nullptr, hint::SelectionChanged, &hint);
    return true;
}

void DMPacsConnection::OpenWorkListFromXml(const std::string& text) {
    document.UpdateAllViews(nullptr, hint::WorkListEmptied);
    platform::RunApplicationCommand(command::CloseImages);
    document.GetQueries().OpenStudiesFromXml(text, [this](const DMWorkList& workList) {
        for (auto* const study : workList.GetStudies())
            ConfirmStudy(*study);
        RemoveStrangeImages(workList);
    });
    if (document.GetCurrentWorkList().GetSelectedElementsOfLevel(level::Patient).size() > 1) {
        platform::RunApplicationCommand(command::CloseImages);
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "The work list selects images of several patients.\n");
    }
    if (!document.AreImagesShownOrComing())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The work list names no images that can be shown.\n");
}

// The archive knows whose images it has, and from when. What a command says of that is never shown.
void DMPacsConnection::ConfirmStudy(DMDicomTreeElement& study) {
    const auto uid = study.GetAttributeValue(tag::StudyInstanceUID).value_or("");
    DMDicomTreeElement found(level::WorkList);
    if (!uid.empty())
        AwaitAnswer([&] {
            const DMSearchFilter filter(LoadString(text::PatientFilter), {DMDicomAttribute(tag::StudyInstanceUID, uid)},
                                        false);
            DMLumedraWorkflow(document.GetOperations().CreateObserver())
                .FlatQuery(found, {std::begin(identityTags), std::end(identityTags)},
                           *document.GetArchiveLocations().GetMasterArchiveLocation(), &filter);
            document.GetOperations().GetLastObserver()->WaitWhileRunning();
        });
    if (found.GetChildren().empty())
        throw DMException(DMErrorCodePacsConnect::NoStudiesFound, "Study " + uid + LoadString(text::NotFound));

    const auto& archived = *found.GetChildren().front();
    const auto told = study.GetAttributeValue(tag::PatientID, Relatives::Ancestors).value_or("");
    const auto patientId = archived.GetAttributeValue(tag::PatientID).value_or("");
    if (!told.empty() && told != patientId)
        throw DMException(DMErrorCodePacsConnect::DatabasesNotInSync, DescribeMismatch(told, patientId));
    TakeIdentity(study, archived);
}

// Many an archive hands out an image whatever study it is asked for in: it would bear the name of another patient.
void DMPacsConnection::RemoveStrangeImages(const DMWorkList& workList) {
    std::size_t strangeImages = 0;
    for (auto* const series : workList.GetSeries()) {
        const auto count = series->GetChildren().size();
        const auto archived = count > 0 ? FindImages(*series) : std::set<std::string>();
        series->RemoveChildren(
            [&](const auto& image) { return !archived.contains(GetUid(image, tag::SOPInstanceUID)); });
        strangeImages += count - series->GetChildren().size();
    }
    if (strangeImages == 0)
        return;
    const std::string text = "The archive does not have " + std::to_string(strangeImages) +
                             " of the images in the study that the command names.\n";
    if (workList.GetImages().empty())
        throw DMException(DMErrorCodePacsConnect::DatabasesNotInSync, text);
    Warn(text);
}

// That the archive has in this series of this study.
std::set<std::string> DMPacsConnection::FindImages(const DMDicomTreeElement& series) {
    DMDicomTreeElement study(level::Study);
    study.SetAttributeValue(tag::StudyInstanceUID, GetUid(*series.GetParent(), tag::StudyInstanceUID));
    study.AddChild(std::make_unique<DMDicomTreeElement>(level::Series));
    auto& archived = *study.GetChildren().front();
    archived.SetAttributeValue(tag::SeriesInstanceUID, GetUid(series, tag::SeriesInstanceUID));
    AwaitAnswer([&] {
        DMLumedraWorkflow(document.GetOperations().CreateObserver())
            .QueryElement(archived, *document.GetPACSProfileManager().GetSelectedProfile());
        document.GetOperations().GetLastObserver()->WaitWhileRunning();
    });
    std::set<std::string> uids;
    for (const auto& image : archived.GetChildren())
        uids.insert(GetUid(*image, tag::SOPInstanceUID));
    return uids;
}

// What the work list says about the wanted studies

void DMPacsConnection::RemoveMissingAccessionNumbers(unsigned reason) {
    std::vector<std::string> missing;
    std::erase_if(accessionNumbers, [&](const auto& number) {
        if (!FindStudies(number).empty())
            return false;
        missing.push_back(number);
        return true;
    });
    if (!missing.empty())
        TellMissing(text::AccessionNumber, missing, reason);
}

void DMPacsConnection::TellMissing(unsigned kind, const std::vector<std::string>& numbers, unsigned reason) {
    result = DMErrorCodePacsConnect::NoStudiesFound;
    std::string all;
    for (const auto& number : numbers)
        all += (all.empty() ? "" : ", ") + number;
    Warn(LoadString(kind) + all + LoadString(reason));
}

bool DMPacsConnection::CheckPatientId() {
    if (patientId.empty() || PatientIdMatchesWorkList())
        return true;
    result = DMErrorCodePacsConnect::DatabasesNotInSync;
    Warn(DescribeMismatch(patientId, GetWorkListPatientId().value_or("")));
    return false;
}

std::string DMPacsConnection::DescribeMismatch(const std::string& told, const std::string& archived) {
    return LoadString(text::PatientIdsDiffer) + "\n" + LoadString(text::PatientIdInRis) + told + "\n" +
           LoadString(text::PatientIdInPacs) + archived;
}

bool DMPacsConnection::PatientIdMatchesWorkList() const {
    return GetWorkListPatientId() == patientId;
}

std::optional<std::string> DMPacsConnection::GetWorkListPatientId() const {
    const auto& workList = document.GetCurrentWorkList();
    const auto patients = workList.GetPatients();
    if (workList.HasSelectedPatient())
        return workList.GetSelectedPatient()->GetAttributeValue(tag::PatientID);
    return patients.size() == 1 ? patients.front()->GetAttributeValue(tag::PatientID) : std::nullopt;
}

// One order may have led to several.
std::vector<DMDicomTreeElement*> DMPacsConnection::FindStudies(const std::string& accessionNumber) const {
    auto studies = document.GetCurrentWorkList().GetStudies();
    const DMDicomAttribute key(tag::AccessionNumber, accessionNumber);
    std::erase_if(studies, [&](const auto* study) { return !HasNumber(*study, key); });
    return PreferNamedPatient(std::move(studies));
}

std::vector<DMDicomTreeElement*> DMPacsConnection::FindPatients() const {
    return PreferNamedPatient(document.GetCurrentWorkList().GetPatients());
}

std::vector<DMDicomTreeElement*> DMPacsConnection::PreferNamedPatient(std::vector<DMDicomTreeElement*> elements) const {
    const auto isOfAnother = [this](const auto* element) {
        return element->GetAttributeValue(tag::PatientID, Relatives::Ancestors) != patientId;
    };
    if (!patientId.empty() && !std::ranges::all_of(elements, isOfAnother))
        std::erase_if(elements, isOfAnother);
    return elements;
}

void DMPacsConnection::Warn(const std::string& text) const {
    if (!silent)
        platform::ShowMessageBox(text);
}
