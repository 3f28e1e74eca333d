#include "StudyDataModel/Workflows/DMQueryWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/WorkList/LettersOfNames.h"
#include "StudyDataModel/Workflows/StudySearch.h"

#include <set>
#include <unordered_set>

namespace {

using Elements = std::vector<std::unique_ptr<DMDicomTreeElement>>;

// "Retrieving Studies..." for as long as it lives.
class StudyProgress {
public:
    explicit StudyProgress(DMDicomObserver& observer) : observer(observer) {
        observer.SetProgressRange(SearchGaps::mostStudies);
        observer.SetText(platform::LoadString(text::RetrievingStudies));
        observer.ProgressStart();
    }
    ~StudyProgress() { observer.ProgressEnd(); }
    StudyProgress(const StudyProgress&) = delete;
    StudyProgress& operator=(const StudyProgress&) = delete;

    void Step() { observer.ProgressStep(); }

private:
    DMDicomObserver& observer;
};

// What is asked about each element, and kept of it.
const std::vector<std::uint32_t>& GetReturnKeys(int level) {
    static const auto keys = [] {
        std::map<int, std::vector<std::uint32_t>> tags;
        for (const int level : {level::Patient, level::Study, level::Series, level::Image})
            tags[level] = DMPACSMetaModel::GetInstance().GetTagsByQueryUsage(level, 0);
        return tags;
    }();
    return keys.at(level);
}

// The question, and what the answers are to tell.
QueryCriteria AddReturnKeys(const QueryCriteria& criteria, std::initializer_list<int> answerLevels) {
    QueryCriteria question;
    for (const int level : answerLevels)
        for (const auto tag : GetReturnKeys(level))
            if (!HasCriterion(criteria, tag))
                question.emplace_back(tag);
    std::ranges::copy(criteria, std::back_inserter(question));
    return question;
}

void TakeValue(DMDicomTreeElement& element, const DMDataset& answer, std::uint32_t tag) {
    if (auto value = ReadAnswer(answer, tag))
        element.SetAttributeValue(tag, std::move(*value));
}

std::string GetKey(const DMDicomTreeElement& element, std::uint32_t tag) {
    return element.GetAttributeValue(tag, Relatives::None, ValueForm::Stored).value_or("");
}

// Each study tells itself who was examined: people marry, and two of them may have got into one row.
constexpr std::uint32_t personTags[] = {tag::PatientName, tag::PatientBirthDate, tag::PatientSex};

std::unique_ptr<DMDicomTreeElement> CreateElement(int level, const DMDataset& answer) {
    std::unique_ptr<DMDicomTreeElement> element;
    if (level == level::Image)
        element = std::make_unique<DMImage>();
    else
        element = std::make_unique<DMDicomTreeElement>(level);
    element->SetAttributeValue(DMPACSMetaModel::GetUniqueKeyTag(level), ""); // by which others name it
    element->SetCharacterSet(ReadAnswer(answer, tag::SpecificCharacterSet).value_or(""));
    for (const auto tag : GetReturnKeys(level))
        TakeValue(*element, answer, tag);
    if (level == level::Study)
        for (const auto tag : personTags)
            TakeValue(*element, answer, tag);
    element->ReadTextsAnew(FindCharacterSet(GetKey(*element, tag::PatientName)));
    if (IsLogged(LogLevel::Debug)) {
        std::string xml;
        element->WriteXml(xml);
        LogTrace(LogLevel::Debug, xml);
    }
    return element;
}

Person ToPerson(const QueryCriteria& identity) {
    return {identity[0].GetValue(), identity[1].GetValue(), identity[2].GetValue()};
}

// What tells a patient from others: the ID, name and date of birth, or else his only study.
QueryCriteria GetIdentity(const DMDicomTreeElement& patient) {
    QueryCriteria identity;
    for (const auto tag : {tag::PatientID, tag::PatientName, tag::PatientBirthDate})
        identity.emplace_back(tag, GetKey(patient, tag));
    if (!ToPerson(identity).IsKnown())
        identity.emplace_back(tag::StudyInstanceUID, patient.GetChildren().empty()
                                                         ? ""
                                                         : GetKey(*patient.GetChildren()[0], tag::StudyInstanceUID));
    return identity;
}

// To an archive an empty key, or one with a "*" in it, means any value.
bool HasIdentity(const DMDataset& answer, const QueryCriteria& identity) {
    if (identity.empty())
        return true;
    QueryCriteria found;
    for (const auto& key : identity) {
        const auto tag = key.GetTag();
        found.emplace_back(tag, ReadAnswer(answer, tag).value_or(key.GetValue()));
    }
    const Person wanted = ToPerson(identity), person = ToPerson(found);
    const bool isSameStudy = found.back().GetValue() == identity.back().GetValue();
    return wanted.IsKnown() ? wanted.IsSameAs(person) : isSameStudy && !person.IsKnown();
}

DMWorkList& ToWorkList(DMDicomTreeElement& element) {
    if (auto* workList = dynamic_cast<DMWorkList*>(&element))
        return *workList;
    throw DMException(DMBasicErrorCode::POINTER_INVALID, "Passed worklist is invalid.\n");
}

// Not each study of a patient tells all of them.
void AddAllergies(DMDicomTreeElement& patient, const std::string& toldByOtherStudies) {
    const auto all = UniteValues(GetKey(patient, tag::Allergies), toldByOtherStudies);
    if (!all.empty())
        patient.SetAttributeValue(tag::Allergies, all);
}

// Each study comes with an element for its patient, of which the work list needs one only.
using FoundStudy = std::pair<std::unique_ptr<DMDicomTreeElement>, std::unique_ptr<DMDicomTreeElement>>;

void AddStudies(DMWorkList& workList, std::vector<FoundStudy> found) {
    // By ID, which several people may have got
    std::multimap<std::string, std::pair<Person, DMDicomTreeElement*>> patients;
    const auto remember = [&](DMDicomTreeElement& patient) {
        patients.emplace(GetKey(patient, tag::PatientID), std::pair(ToPerson(GetIdentity(patient)), &patient));
    };
    for (const auto& patient : workList.GetChildren())
        remember(*patient);
    for (auto& [patient, study] : found) {
        const Person person = ToPerson(GetIdentity(*patient));
        const auto [first, last] = patients.equal_range(GetKey(*patient, tag::PatientID));
        const auto same =
            std::find_if(first, last, [&](const auto& entry) { return entry.second.first.IsSameAs(person); });
        auto* known = same == last ? nullptr : same->second.second;
        if (!known) {
            known = patient.get();
            remember(*known);
            workList.AddChild(std::move(patient));
        } else {
            AddAllergies(*known, GetKey(*patient, tag::Allergies));
        }
        workList.AddQueriedStudyUid(GetKey(*study, tag::StudyInstanceUID));
        known->AddChild(std::move(study));
    }
}

std::vector<platform::WeakPointer<DMDicomTreeElement>> Watch(const std::vector<DMDicomTreeElement*>& elements) {
    return {elements.begin(), elements.end()};
}

// The archive had told no other study when the user chose it.
bool IsChosen(const DMDicomTreeElement& study) {
    return study.IsSelected() && !study.GetChildren().empty();
}

bool HasChosenStudy(const DMDicomTreeElement& element) {
    return element.GetLevel() == level::Patient &&
           std::ranges::any_of(element.GetChildren(), [](const auto& study) { return IsChosen(*study); });
}

std::string GetStudyUid(const DMDicomTreeElement& study) {
    return GetKey(study, tag::StudyInstanceUID);
}

std::unordered_set<std::string> GetStudyUids(const Elements& studies) {
    std::unordered_set<std::string> uids;
    for (const auto& study : studies)
        uids.insert(GetStudyUid(*study));
    return uids;
}

// Told of a study itself only when the archive has it for several patients.
std::optional<std::string> FindOnlyPatient(const DMDicomTreeElement& study) {
    return study.GetAttributeValue(tag::PatientID, Relatives::None, ValueForm::Stored);
}

// A search for other things may have found studies that an archive leaves out when it limits its answers.
void TakeStudies(DMDicomTreeElement& patient, Elements told, Completeness completeness) {
    patient.RemoveChildren([&, toldUids = GetStudyUids(told)](const DMDicomTreeElement& study) {
        const bool isLeftOut = completeness == Completeness::Limited && !toldUids.contains(GetStudyUid(study));
        return !IsChosen(study) && !isLeftOut;
    });
    const auto keptUids = GetStudyUids(patient.GetChildren());
    for (auto& study : told)
        if (!keptUids.contains(GetStudyUid(*study)))
            patient.AddChild(std::move(study));
    patient.SetCompleteness(completeness);
}

} // namespace

void DMQueryWorkflow::ReadElement(const DMDicomTreeElement& element) {
    if (element.GetLevel() < level::Series || element.GetLevel() > level::WorkList)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "DICOM level is out of range.\n");
}

void DMQueryWorkflow::DoWork(DMDicomMessenger& messenger) {
    QueryTree(messenger.GetSourceElement());
}

void DMQueryWorkflow::QueryTree(const ElementPointer& pointer) {
    int level = 0;
    bool isKnown = false, isChosen = false;
    UseElement(pointer, [&](const DMDicomTreeElement& element) {
        level = element.GetLevel();
        isKnown = level <= level::Study && !element.GetChildren().empty();
        isChosen = (isKnown && element.IsSelected()) || HasChosenStudy(element);
    });
    if (level == level::Series && isKnown)
        return;
    if (!isKnown)
        QueryChildren(pointer, GetStopLevel(level));

    std::vector<ElementPointer> selected;
    UseElement(pointer, [&](DMDicomTreeElement& element) {
        if (!isChosen) // else the user may have left out some of it
            profile.GetSelectionFilter().ApplySelection(element, true);
        if (level > level::Series)
            selected = Watch(element.GetSelectedChildren());
    });
    for (const auto& child : selected)
        QueryTree(child);
}

// How far down the answers go before the selection filter chooses among them.
int DMQueryWorkflow::GetStopLevel(int level) const {
    const auto type = profile.GetSelectionFilter().GetType();
    const bool selectsPriors =
        type == SelectionType::MostRecentStudyWithPriors || type == SelectionType::MatchingStudiesWithPriors;
    if (level == level::Patient && selectsPriors)
        return level::Series;
    return level == level::WorkList ? level::Study : DMPACSMetaModel::GetChildLevel(level);
}

void DMQueryWorkflow::QueryChildren(const ElementPointer& pointer, int stopLevel) {
    Question question;
    UseElement(pointer, [&](DMDicomTreeElement& element) {
        question = GetDefaultKeys(element);
        if (question.level == level::Patient)
            element.SetCompleteness(Completeness::Unknown);
        if (question.level == level::Series)
            onlyPatient = FindOnlyPatient(*element.GetParent());
        missingCharacterSet = element.FindMissingCharacterSet();
    });
    if (question.level == level::WorkList)
        return QueryWorkList(pointer, question.criteria);
    if (question.level == level::Study)
        AskAboutStudy(pointer);
    if (question.level == level::Patient)
        QueryStudies(pointer, question);
    else
        BasicQuery(pointer, question);
    const int childLevel = DMPACSMetaModel::GetChildLevel(question.level);
    if (childLevel == stopLevel)
        return;
    std::vector<ElementPointer> children;
    UseElement(pointer, [&](DMDicomTreeElement& element) { children = Watch(element.GetDescendants(childLevel)); });
    for (const auto& child : children)
        QueryChildren(child, stopLevel);
}

DMQueryWorkflow::Question DMQueryWorkflow::GetDefaultKeys(const DMDicomTreeElement& element) const {
    const int level = element.GetLevel();
    Question question{level, {}, {}};
    QueryCriteria& criteria = question.criteria;
    if (level > level::Study)
        criteria = profile.GetSearchAttributes(level == level::WorkList);
    switch (level) {
    case level::WorkList:
        criteria.emplace_back(tag::MaximumNumberOfMatches, std::to_string(SearchGaps::mostStudies));
        criteria.emplace_back(tag::QueryRetrieveLevel, "STUDY");
        break;
    case level::Patient:
        criteria.emplace_back(tag::MaximumNumberOfMatches, "1000");
        criteria.emplace_back(tag::QueryRetrieveLevel, "STUDY");
        question.identity = GetIdentity(element);
        for (const DMDicomAttribute& key : question.identity) { // the ID finds the others, which are told in return
            const bool isSearchedFor = key.HasTag(tag::PatientID) || question.identity.front().GetValue().empty();
            if (isSearchedFor || !HasCriterion(criteria, key.GetTag()))
                criteria.emplace_back(key.GetTag(), isSearchedFor ? key.GetValue() : "");
        }
        for (const auto tag : {tag::PatientSex, tag::Allergies})
            if (!HasCriterion(criteria, tag))
                criteria.emplace_back(tag, "");
        break;
    case level::Study:
        for (const auto& condition : GetSeriesConditions())
            question.furtherTags.push_back(condition.GetTag());
        criteria.emplace_back(tag::MaximumNumberOfMatches, "1000");
        criteria.emplace_back(tag::QueryRetrieveLevel, "SERIES");
        AddQueryCriterion(criteria, tag::StudyInstanceUID, element);
        break;
    default:
        AddQueryCriterion(criteria, tag::StudyInstanceUID, element, Relatives::Ancestors);
        criteria.emplace_back(tag::QueryRetrieveLevel, "IMAGE");
        AddQueryCriterion(criteria, tag::SeriesInstanceUID, element);
        if (GetKey(element, tag::Modality) == "NM") // a body may be seen from two sides in one image
            question.furtherTags.push_back(tag::NumberOfFrames);
    }
    return question;
}

// Archives compare them in ways of their own, so that a study would be listed without the series that has found it.
QueryCriteria DMQueryWorkflow::GetSeriesConditions() const {
    auto conditions = profile.GetSearchAttributes(false);
    std::erase_if(conditions, [](const auto& key) {
        return !IsCondition(key) || DMPACSMetaModel::GetInstance().FindLevelOfTag(key.GetTag()) != level::Series;
    });
    return conditions;
}

void DMQueryWorkflow::QueryWorkList(const ElementPointer& pointer, const QueryCriteria& criteria) {
    UseElement(pointer, [this](DMDicomTreeElement& element) {
        element.RemoveAllChildren();
        ToWorkList(element).ClearQueriedStudyUids();
    });
    StudyProgress progress(GetObserver());
    std::vector<FoundStudy> found;
    StudySearch search([this](const QueryCriteria& question) { return Query(question); });
    for (const auto& answer : search.Find(AddReturnKeys(criteria, {level::Patient, level::Study}))) {
        found.emplace_back(CreateElement(level::Patient, *answer), CreateElement(level::Study, *answer));
        progress.Step();
    }
    UseElement(pointer, [&](DMDicomTreeElement& element) {
        AddStudies(ToWorkList(element), std::move(found));
        ToWorkList(element).SetSearchedForStudies(search.IsForCertainStudies());
        ToWorkList(element).SetSearchedForSeries(!GetSeriesConditions().empty());
        ToWorkList(element).SetSearchGaps(search.GetGaps());
    });
}

// Archives that file images by patient and study name one study for each of its patients, and tell the series of all of
// them when they are asked for those of one. The patient may have got his right name since the study was listed.
void DMQueryWorkflow::AskAboutStudy(const ElementPointer& study) {
    QueryCriteria question{DMDicomAttribute(tag::QueryRetrieveLevel, "STUDY"), DMDicomAttribute(tag::PatientID)};
    for (const auto tag : personTags)
        question.emplace_back(tag);
    std::string patientId;
    UseElement(study, [&](const DMDicomTreeElement& element) {
        AddQueryCriterion(question, tag::StudyInstanceUID, element);
        patientId = GetKey(*element.GetParent(), tag::PatientID);
    });
    std::set<std::string> patientIds;
    for (const auto& answer : Query(question)) {
        const auto id = ReadAnswer(*answer, tag::PatientID).value_or("");
        patientIds.insert(id);
        if (id == patientId)
            UseElement(study, [&](DMDicomTreeElement& element) {
                for (const auto tag : personTags)
                    if (auto value = ReadAnswer(*answer, tag); value && !value->empty())
                        element.SetAttributeValue(tag, std::move(*value));
            });
    }
    UseElement(study, [&](DMDicomTreeElement& element) {
        if (patientIds.size() > 1 && patientIds.contains(patientId)) // else he has got another ID since
            element.SetAttributeValue(tag::PatientID, patientId);
        else
            element.RemoveAttribute(tag::PatientID);
        onlyPatient = FindOnlyPatient(element);
    });
}

void DMQueryWorkflow::BasicQuery(const ElementPointer& pointer, const Question& question) {
    auto children = FindChildren(question);
    UseElement(pointer, [&](DMDicomTreeElement& element) {
        if (question.level == level::Series && children.empty())
            element.SetAttributeValue(tag::NumberOfSeriesRelatedInstances, "0");
        element.SetChildren(std::move(children));
    });
}

void DMQueryWorkflow::QueryStudies(const ElementPointer& patient, const Question& question) {
    const StudyProgress progress(GetObserver());
    allergies.clear();
    auto studies = FindChildren(question);
    UseElement(patient, [&](DMDicomTreeElement& element) {
        TakeStudies(element, std::move(studies), completeness);
        AddAllergies(element, allergies);
    });
}

Elements DMQueryWorkflow::FindChildren(const Question& question) {
    const int childLevel = DMPACSMetaModel::GetChildLevel(question.level);
    const auto keyTag = DMPACSMetaModel::GetUniqueKeyTag(childLevel);
    const auto conditions = childLevel == level::Series ? GetSeriesConditions() : QueryCriteria();
    Elements children;
    std::unordered_set<std::string> keys;
    for (const auto& answer : AskForChildren(question, childLevel)) {
        const bool isNew = keys.insert(ReadAnswer(*answer, keyTag).value_or("")).second;
        if (!isNew || !HasIdentity(*answer, question.identity) || SpeaksAgainst(*answer, conditions))
            continue;
        if (childLevel == level::Study)
            allergies = UniteValues(allergies, ReadAnswer(*answer, tag::Allergies).value_or(""));
        children.push_back(CreateElement(childLevel, *answer));
        for (const auto tag : question.furtherTags)
            TakeValue(*children.back(), *answer, tag);
    }
    return children;
}

DMDicomCommand::Datasets DMQueryWorkflow::AskForChildren(const Question& question, int childLevel) {
    auto keys = AddReturnKeys(question.criteria, {childLevel});
    if (childLevel == level::Study)
        return FindStudies(keys);
    for (const auto tag : question.furtherTags)
        keys.emplace_back(tag);
    if (!onlyPatient)
        return Query(keys);
    keys.emplace_back(tag::PatientID);
    auto answers = Query(keys);
    std::erase_if(answers, [this](const auto& answer) {
        const auto id = ReadAnswer(*answer, tag::PatientID).value_or("");
        return !id.empty() && id != *onlyPatient;
    });
    return answers;
}

DMDicomCommand::Datasets DMQueryWorkflow::FindStudies(const QueryCriteria& criteria) {
    StudySearch search([this](const QueryCriteria& asked) { return Query(asked); });
    auto studies = search.Find(criteria);
    completeness = search.GetGaps().limitOfArchive > 0 ? Completeness::Limited : Completeness::Complete;
    return studies;
}

DMDicomCommand::Datasets DMQueryWorkflow::Query(const QueryCriteria& question) {
    Connect(DicomCommandKind::Query);
    DMDataset request;
    AddCriteriaToDataset(question, request);
    auto answers = facade.Query(request);
    if (!missingCharacterSet.empty())
        for (const auto& answer : answers)
            answer->DeclareCharacterSet(missingCharacterSet);
    return answers;
}
