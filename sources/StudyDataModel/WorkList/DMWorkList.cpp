#include "StudyDataModel/WorkList/DMWorkList.h"

#include "DicomDataModel/DataSets/Person.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Sorting/DMSortedDicomTreeElementVector.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <unordered_map>

namespace {

using Elements = std::vector<DMDicomTreeElement*>;

Elements ChildrenOf(const Elements& parents) {
    Elements elements;
    for (const auto* parent : parents)
        std::ranges::transform(parent->GetChildren(), std::back_inserter(elements),
                               &std::unique_ptr<DMDicomTreeElement>::get);
    return elements;
}

std::string ValueOf(const DMDicomTreeElement& element, std::uint32_t tag, Relatives relatives = Relatives::None) {
    return element.GetAttributeValue(tag, relatives).value_or("");
}

std::string StoredValueOf(const DMDicomTreeElement& element, std::uint32_t tag) {
    return element.GetAttributeValue(tag, Relatives::None, ValueForm::Stored).value_or("");
}

// Nobody has asked for them, or the archive was cut off before it could tell.
bool AreImagesUnknown(const DMDicomTreeElement* series) {
    return series->GetChildren().empty() && ValueOf(*series, tag::NumberOfSeriesRelatedInstances) != "0";
}

} // namespace

DMWorkList::DMWorkList(Children patients) : DMDicomTreeElement(level::WorkList, nullptr, std::move(patients), true) {}

void DMWorkList::BeforeRemoval(const DMDicomTreeElement& ancestor) {
    if (&ancestor == this)
        RememberPatient();
    if (removalHandler)
        removalHandler(ancestor);
    if (&ancestor == this)
        patientOrder.clear(); // the handler may have asked for it
}

Elements DMWorkList::GetPatients() const {
    Elements patients;
    std::ranges::transform(GetChildren(), std::back_inserter(patients), &std::unique_ptr<DMDicomTreeElement>::get);
    return patients;
}

Elements DMWorkList::GetStudies() const {
    return ChildrenOf(GetPatients());
}

Elements DMWorkList::GetSeries() const {
    return ChildrenOf(GetStudies());
}

Elements DMWorkList::GetImages() const {
    return ChildrenOf(GetSeries());
}

Elements DMWorkList::GetElementsOfLevel(int elementLevel) const {
    switch (elementLevel) {
    case level::Image:
        return GetImages();
    case level::Series:
        return GetSeries();
    case level::Study:
        return GetStudies();
    default:
        return GetPatients();
    }
}

Elements DMWorkList::FindElements(int elementLevel, std::uint32_t tag, const std::string& pattern,
                                  bool searchRelatives) const {
    auto elements = GetElementsOfLevel(elementLevel);
    std::erase_if(elements,
                  [&](const auto* element) { return !element->MatchAttribute(tag, pattern, searchRelatives); });
    return elements;
}

Elements DMWorkList::GetSelectedElementsOfLevel(int elementLevel) const {
    auto elements = GetElementsOfLevel(elementLevel);
    std::erase_if(elements, [](const auto* element) { return !element->IsSelected(); });
    return elements;
}

Elements DMWorkList::GetSelectedStudies() const {
    return GetSelectedElementsOfLevel(level::Study);
}

Elements DMWorkList::GetSelectedSeries() const {
    return GetSelectedElementsOfLevel(level::Series);
}

Elements DMWorkList::GetSelectedImageElements() const {
    return GetSelectedElementsOfLevel(level::Image);
}

std::vector<DMImage*> DMWorkList::GetSelectedImages() const {
    std::vector<DMImage*> images;
    for (auto* element : GetSelectedImageElements()) {
        images.push_back(dynamic_cast<DMImage*>(element));
        if (!images.back())
            throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Tree element is not an image.");
    }
    return images;
}

bool DMWorkList::HasSelectedImages() const {
    if (!HasSelectedPatient())
        return false;
    bool hasImages = false;
    for (const auto* study : GetSelectedPatient()->GetSelectedChildren()) {
        const auto series = study->GetSelectedChildren();
        if (series.empty() || std::ranges::any_of(series, AreImagesUnknown)) // the selection is incomplete
            return false;
        hasImages |= std::ranges::any_of(series, &DMDicomTreeElement::HasSelectedChild);
    }
    return hasImages;
}

DMDicomTreeElement* DMWorkList::GetSelectedPatient() const {
    const auto selected = GetSelectedChildren();
    if (selected.empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Expected to have a selected patient.\n");
    return selected.front();
}

void DMWorkList::CheckSelectedImagesBelongToSelectedPatient() const {
    const auto images = GetSelectedImageElements();
    if (images.empty())
        return;
    const auto patientId = ValueOf(*GetSelectedPatient(), tag::PatientID);
    for (const auto* image : images)
        if (ValueOf(*image, tag::PatientID, Relatives::Ancestors) != patientId)
            throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                              "Not all selected images belong to the selected patient.");
}

void DMWorkList::SetPatientSortKey(std::uint32_t tag, bool ascending) {
    patientSortTag = tag;
    patientSortAscending = ascending;
    patientOrder.clear();
}

// Commands ask for it whenever their state may have changed.
const Elements& DMWorkList::GetSortedPatients() const {
    if (patientOrder.size() != GetChildren().size())
        patientOrder = DMSortedDicomTreeElementVector::Sort(patientSortTag, GetPatients(), patientSortAscending);
    return patientOrder;
}

// Where the archive has not told what the selected patient has, the way goes on from him nevertheless.
int DMWorkList::GetSelectedPatientIndex(const Elements& sortedPatients) const {
    const DMDicomTreeElement* const current = FindCurrentPatient();
    if (!current)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "No patient selection in the worklist.\n");
    if (sortedPatients.size() != GetChildren().size())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Worklist and sorted patient list are unequal in size.\n");
    const auto found = std::ranges::find(sortedPatients, current);
    if (found == sortedPatients.end())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Sorted patient not found.\n");
    return static_cast<int>(found - sortedPatients.begin());
}

bool DMWorkList::CanNavigatePatients(PatientDirection direction) const {
    const bool needsAnother = direction == PatientDirection::Previous || direction == PatientDirection::Next;
    return GetChildren().size() >= (needsAnother ? 2 : 1);
}

DMDicomTreeElement* DMWorkList::GetPatientInDirection(PatientDirection direction) const {
    if (!CanNavigatePatients(direction))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Patient selection is not possible\n");
    const auto patients = GetSortedPatients();
    const auto current = [&] { return static_cast<std::size_t>(GetSelectedPatientIndex(patients)); };
    switch (direction) {
    case PatientDirection::Previous:
        return patients[(current() + patients.size() - 1) % patients.size()];
    case PatientDirection::Next:
        return patients[(current() + 1) % patients.size()];
    case PatientDirection::First:
        return patients.front();
    case PatientDirection::Last:
        return patients.back();
    }
    throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Unknown direction.\n");
}

void DMWorkList::SetSelectedPatientId(const DMDicomTreeElement& patient) {
    if (patient.GetLevel() != level::Patient)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Passed tree element is not a patient.\n");
    remembered = {.patientId = StoredValueOf(patient, tag::PatientID),
                  .name = StoredValueOf(patient, tag::PatientName),
                  .birthDate = StoredValueOf(patient, tag::PatientBirthDate)};
    for (const auto& study : patient.GetChildren())
        (study->IsSelected() ? remembered.studies : remembered.otherStudies)
            .insert(StoredValueOf(*study, tag::StudyInstanceUID));
    remembered.wasSearchedFor =
        std::ranges::any_of(patient.GetSelectedChildren(), [this](const auto* study) { return IsSearchedFor(*study); });
}

bool DMWorkList::SelectStudiesAgain(const DMDicomTreeElement& patient) const {
    Elements studies;
    for (const auto& study : patient.GetChildren()) {
        const std::string uid = StoredValueOf(*study, tag::StudyInstanceUID);
        if (remembered.studies.contains(uid))
            studies.push_back(study.get());
        else if (!remembered.otherStudies.contains(uid))
            return false;
    }
    const bool haveLeftList =
        remembered.wasSearchedFor && searchedForStudies &&
        std::ranges::none_of(studies, [this](const auto* study) { return IsSearchedFor(*study); });
    if (haveLeftList)
        return false;
    for (auto* const study : studies)
        study->SetSelected(true, true, true);
    return !studies.empty();
}

void DMWorkList::RememberPatient() {
    if (!HasSelectedPatient())
        return;
    const auto* const selected = GetSelectedPatient();
    SetSelectedPatientId(*selected);
    for (const auto* const patient : GetSortedPatients()) {
        if (patient == selected)
            break;
        for (const auto& study : patient->GetChildren())
            remembered.studiesBefore.insert(StoredValueOf(*study, tag::StudyInstanceUID));
    }
}

DMDicomTreeElement* DMWorkList::FindFollower() const {
    const auto stoodBefore = [this](const auto* patient) {
        return std::ranges::any_of(patient->GetChildren(), [this](const auto& study) {
            return remembered.studiesBefore.contains(StoredValueOf(*study, tag::StudyInstanceUID));
        });
    };
    const auto& patients = GetSortedPatients();
    const auto follower = std::ranges::find_if_not(patients, stoodBefore);
    return follower == patients.end() ? nullptr : *follower;
}

DMDicomTreeElement* DMWorkList::FindCurrentPatient() const {
    return HasSelectedPatient() ? GetSelectedPatient() : FindSelectedPatient();
}

DMDicomTreeElement* DMWorkList::FindSelectedPatient() const {
    if (auto* const patient = FindSelectedPerson())
        return patient;
    const auto& known = remembered.studies.empty() ? remembered.otherStudies : remembered.studies;
    const auto hasKnownStudy = [&](const auto* patient) {
        return std::ranges::any_of(patient->GetChildren(), [&](const auto& study) {
            return known.contains(StoredValueOf(*study, tag::StudyInstanceUID));
        });
    };
    auto patients = GetPatients();
    std::erase_if(patients, std::not_fn(hasKnownStudy)); // he has no ID, or it has been corrected, or his name
    const auto hasId = [this](const auto* patient) {
        return StoredValueOf(*patient, tag::PatientID) == remembered.patientId;
    };
    const auto found = std::ranges::find_if(patients, hasId); // an archive may have one study for two patients
    return found != patients.end() ? *found : patients.empty() ? nullptr : patients.front();
}

// Several people may have got one patient ID, or none.
DMDicomTreeElement* DMWorkList::FindSelectedPerson() const {
    if (remembered.patientId.empty())
        return nullptr;
    auto patients = GetPatients();
    std::erase_if(patients,
                  [this](const auto* p) { return StoredValueOf(*p, tag::PatientID) != remembered.patientId; });
    if (remembered.name.empty()) // only the ID is known
        return patients.size() == 1 ? patients.front() : nullptr;
    const Person person(remembered.patientId, remembered.name, remembered.birthDate);
    const auto found = std::ranges::find_if(patients, [&](const auto* patient) {
        return person.IsSameAs({remembered.patientId, StoredValueOf(*patient, tag::PatientName),
                                StoredValueOf(*patient, tag::PatientBirthDate)});
    });
    return found == patients.end() ? nullptr : *found;
}

void DMWorkList::ClearQueriedStudyUids() {
    queriedStudyUids.clear();
    searchedForStudies = searchedForSeries = false;
    searchGaps = {};
}

bool DMWorkList::IsSearchedFor(const DMDicomTreeElement& study) const {
    return searchedForStudies &&
           std::ranges::find(queriedStudyUids, ValueOf(study, tag::StudyInstanceUID)) != queriedStudyUids.end();
}

Elements DMWorkList::GetQueriedStudies() const {
    std::unordered_map<std::string, DMDicomTreeElement*> studies;
    for (auto* study : GetStudies())
        studies.emplace(ValueOf(*study, tag::StudyInstanceUID), study); // the first one counts
    Elements queried;
    for (const auto& uid : queriedStudyUids)
        if (const auto found = studies.find(uid); found != studies.end())
            queried.push_back(found->second);
    return queried;
}
