#include "StudyDataModel/Workflows/StudySearch.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Requests/LimitedAnswers.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <QString>

#include <set>

namespace {

constexpr auto anyDate = "18000101-21000101"; // so the filter "All Archive" has it, and leaves out what has no date

// The attribute of its series that tells the same; 0 for none.
std::uint32_t ToSeriesTag(std::uint32_t tag) {
    const bool isOfSeries = DMPACSMetaModel::GetInstance().FindLevelOfTag(tag) == level::Series;
    return tag == tag::ModalitiesInStudy ? tag::Modality : isOfSeries ? tag : 0;
}

bool IsAboutStudy(const DMDicomAttribute& key) {
    return IsCondition(key) && DMPACSMetaModel::GetInstance().FindLevelOfTag(key.GetTag()) != level::Patient;
}

// By these some archives find nothing where others search by them.
bool IsDoubtful(const DMDicomAttribute& condition) {
    const bool isPrivate = (condition.GetTag() >> 16) % 2 == 1;
    const bool hasAlternatives = condition.GetValue().find('\\') != std::string::npos;
    return isPrivate || hasAlternatives || ToSeriesTag(condition.GetTag()) != 0;
}

bool IsName(const DMDicomAttribute& key) {
    return IsCondition(key) && DMDicomDictionary::FindValueRepresentation(key.GetTag()) == DMValueRepresentation::PN;
}

// A physician has sent many patients.
QueryCriteria::const_iterator FindMostTellingName(const QueryCriteria& question) {
    const auto name = std::ranges::find_if(
        question, [](const auto& key) { return key.HasTag(tag::PatientName) && IsCondition(key); });
    return name == question.end() ? std::ranges::find_if(question, IsName) : name;
}

// An archive may have one study for several patients.
void AddNew(StudySearch::Datasets found, StudySearch::Datasets& studies) {
    const auto getKey = [](const auto& study) {
        return std::pair(ReadAnswer(*study, tag::StudyInstanceUID), ReadAnswer(*study, tag::PatientID));
    };
    std::set<decltype(getKey(studies.front()))> known;
    std::ranges::transform(studies, std::inserter(known, known.end()), getKey);
    std::erase_if(found, [&](const auto& study) { return known.contains(getKey(study)); });
    std::ranges::move(found, std::back_inserter(studies));
}

// The last hours may have begun in the middle of a day, of which archives have told all studies.
void RemoveOlder(StudySearch::Datasets& studies, const DMDicomAttribute& studyDate) {
    std::string date = studyDate.GetValue(), time;
    if (!ExpandRelativeDate(date, time))
        return;
    const std::string begin = date.substr(0, date.find('-')) + time.substr(0, time.find('-'));
    std::erase_if(studies, [&](const auto& study) {
        const auto moment =
            ReadAnswer(*study, tag::StudyDate).value_or("") + ReadAnswer(*study, tag::StudyTime).value_or("");
        return moment < begin.substr(0, moment.size()); // it may be known by its day only
    });
}

void KeepNewest(StudySearch::Datasets& studies, std::size_t count) {
    const auto getDate = [](const auto& study) { return ReadAnswer(*study, tag::StudyDate).value_or(""); };
    std::ranges::stable_sort(studies, std::greater(), getDate);
    studies.resize(std::min(studies.size(), count));
}

} // namespace

DMDicomCommand::Datasets StudySearch::Find(QueryCriteria question) {
    bool isUnreadWanted = false;
    for (auto& key : question) // studies have the modalities of all their series, which are written in capitals
        if (key.HasTag(tag::Modality) || key.HasTag(tag::ModalitiesInStudy))
            key = DMDicomAttribute(tag::ModalitiesInStudy, platform::ToUpper(key.GetValue()));
        else if (key.HasTag(tag::StudyDate) && key.GetValue() == anyDate)
            key.SetValue("");
        else if (key.HasTag(tag::Diagnosed)) { // with one letter, whoever writes "No"
            const std::string mark = platform::ToUpper(key.GetValue()).substr(0, 1);
            isUnreadWanted = mark == "N";
            key.SetValue(isUnreadWanted ? "" : mark); // most of them were never marked at all
        }
    isForCertainStudies = isUnreadWanted || std::ranges::any_of(question, IsAboutStudy);
    auto studies = AskForStudies(question);
    gaps.isCutOff = studies.size() == SearchGaps::mostStudies; // an archive that knows no such limit sends more
    try {
        AskInOtherWays(question, studies);
    } catch (const DMException& refusal) {
        if (studies.empty() || refusal.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED)
            throw;
        LogException(LogLevel::Warn, refusal);
        gaps.limitOfArchive = studies.size();
    }
    for (const auto& key : question)
        if (IsCondition(key))
            Apply(key, studies);
    if (isUnreadWanted)
        RemoveDiagnosed(studies);
    return studies;
}

// A part of the studies is better than none, as long as the user is told so.
DMDicomCommand::Datasets StudySearch::AskUpToLimit(const QueryCriteria& question) {
    try {
        return ask(question);
    } catch (const LimitedAnswers& limited) {
        if (limited.answers->empty())
            throw;
        gaps.limitOfArchive = limited.answers->size();
        return std::move(*limited.answers);
    }
}

// Some archives refuse a question without any condition. Most studies meet this one.
DMDicomCommand::Datasets StudySearch::AskForStudies(const QueryCriteria& question) {
    try {
        return AskUpToLimit(question);
    } catch (const DMException& refusal) {
        if (refusal.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED || std::ranges::any_of(question, IsCondition))
            throw;
        LogException(LogLevel::Warn, refusal);
        auto dated = question;
        dated.emplace_back(tag::StudyDate, anyDate);
        return AskUpToLimit(dated);
    }
}

// Without a condition a large archive would take minutes to tell all that it has.
DMDicomCommand::Datasets StudySearch::AskForNewest(QueryCriteria question) {
    if (std::ranges::any_of(question, IsCondition)) {
        auto studies = AskUpToLimit(question);
        gaps.isOnlyOfNewest |= studies.size() == SearchGaps::mostStudies;
        return studies;
    }
    question.emplace_back(tag::StudyDate);
    for (const char* const period : {"DAYS7", "DAYS100", "DAYS1000"}) {
        question.back().SetValue(period);
        auto studies = AskUpToLimit(question);
        gaps.isOnlyOfNewest = studies.size() >= SearchGaps::mostStudies;
        if (gaps.isOnlyOfNewest || gaps.limitOfArchive > 0)
            return studies;
    }
    question.pop_back();
    return AskForStudies(question);
}

// Studies may be missing due to how the archive searches: all, or those whose names are written in capitals. So it is
// asked for more, and what it tells is compared here.
void StudySearch::AskInOtherWays(const QueryCriteria& question, Datasets& studies) {
    const bool isAnyFound = !studies.empty(); // by keys that the archive knows, then
    if (isAnyFound && (gaps.isCutOff || gaps.limitOfArchive > 0))
        return;
    const auto name = FindMostTellingName(question);
    std::vector<std::string> writings{name == question.end() ? "" : name->GetValue()};
    if (const std::string capitals = platform::ToUpper(writings.front()); capitals != writings.front())
        writings.push_back(capitals);
    for (const std::string& writing : writings) {
        QueryCriteria wider, opened;
        for (auto key = question.begin(); key != question.end(); ++key) {
            const bool isDoubtful = IsName(*key) || (!isAnyFound && IsCondition(*key) && IsDoubtful(*key));
            const bool isOpened = key == name ? key->GetValue() != writing : isDoubtful;
            wider.emplace_back(key->GetTag(), !isOpened ? key->GetValue() : key == name ? writing : "");
            if (isOpened)
                opened.push_back(*key);
        }
        if (opened.empty())
            continue;
        auto found = AskForNewest(wider);
        std::erase_if(found, [&](const auto& study) { return SpeaksAgainst(*study, opened); });
        AddNew(std::move(found), studies);
    }
    if (studies.empty())
        gaps.isOnlyOfNewest = false; // the archive tells enough to be believed
}

void StudySearch::Apply(const DMDicomAttribute& condition, Datasets& studies) {
    const auto isTold = [&](const auto& study) { return Meets(*study, condition).has_value(); };
    if (ToSeriesTag(condition.GetTag()) != 0)
        ApplyToSeries(condition, studies);
    else if (!studies.empty() && std::ranges::none_of(studies, isTold))
        gaps.ignoredKeys.push_back(condition.GetTag());
    if (condition.HasTag(tag::StudyDate))
        RemoveOlder(studies, condition);
}

void StudySearch::RemoveDiagnosed(Datasets& studies) {
    const auto tellsMark = [](const auto& study) { return ReadAnswer(*study, tag::Diagnosed).has_value(); };
    if (!studies.empty() && std::ranges::none_of(studies, tellsMark))
        gaps.ignoredKeys.push_back(tag::Diagnosed);
    std::erase_if(studies, [](const auto& study) { return ReadAnswer(*study, tag::Diagnosed) == "Y"; });
}

void StudySearch::ApplyToSeries(const DMDicomAttribute& condition, Datasets& studies) {
    const auto isMet = [&](const auto& study) { return Meets(*study, condition) == true; };
    if (std::ranges::all_of(studies, isMet))
        return;
    if (studies.size() > SearchGaps::mostStudies) {
        KeepNewest(studies, SearchGaps::mostStudies);
        gaps.isOnlyOfNewest = true;
    }
    const DMDicomAttribute wanted(ToSeriesTag(condition.GetTag()), condition.GetValue());
    bool isTold = std::ranges::any_of(studies, isMet);
    std::erase_if(studies, [&](const auto& study) {
        const auto speaksAgainst = [&](const auto& series) {
            const auto meets = Meets(*series, wanted);
            isTold |= meets.has_value();
            return meets == false;
        };
        return !isMet(study) && !GetSeries(*study).empty() && std::ranges::all_of(GetSeries(*study), speaksAgainst);
    });
    if (!isTold && !studies.empty())
        gaps.ignoredKeys.push_back(condition.GetTag());
}

const StudySearch::Datasets& StudySearch::GetSeries(const DMDataset& study) {
    const auto uid = ReadAnswer(study, tag::StudyInstanceUID).value_or("");
    const auto [place, isNew] = seriesOfStudies.try_emplace(uid);
    if (isNew && !uid.empty()) {
        QueryCriteria question{DMDicomAttribute(tag::QueryRetrieveLevel, "SERIES"),
                               DMDicomAttribute(tag::StudyInstanceUID, uid)};
        for (const auto* definition : DMPACSMetaModel::GetInstance().GetTagDefinitionsByKind(level::Series, 0))
            question.emplace_back(definition->tag);
        place->second = ask(question);
    }
    return place->second;
}
