#include "StudyDataModel/Workflows/ImageChanges.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/Corrections.h"
#include "StudyDataModel/Images/ExaminationRecord.h"
#include "StudyDataModel/WorkList/StudiesOfOneDay.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"
#include "StudyDataModel/Workflows/StudySearch.h"

#include <future>
#include <map>
#include <thread>

using namespace std::chrono_literals;

namespace {

using Uids = std::set<std::string>;
using Corrections = std::set<std::string>;

// Also a comment
bool IsReport(const std::string& modality) {
    return modality == "SR" || modality == "KO";
}

bool HasPictures(const std::string& modality) {
    return !IsReport(modality) && modality != "PR";
}

// Of mammograms and the like a single one is repeated, and the bad one deleted. Slices come anew all together.
bool AreImagesReplacedOneByOne(const std::string& modality) {
    const Uids slices{"CT", "MR", "PT"};
    return HasPictures(modality) && !slices.contains(modality);
}

std::string GetValue(const DMDicomTreeElement& element, std::uint32_t tag, Relatives relatives = Relatives::None) {
    return element.GetAttributeValue(tag, relatives, ValueForm::Stored).value_or("");
}

struct Series {
    std::string modality;
    Uids images; // none when nobody wanted to see it
};
using SeriesByUid = std::map<std::string, Series>;

SeriesByUid GetKnownSeries(const DMDicomTreeElement& study) {
    SeriesByUid known;
    for (const auto& series : study.GetChildren()) {
        auto& [modality, images] = known[GetValue(*series, tag::SeriesInstanceUID)];
        modality = GetValue(*series, tag::Modality);
        for (const auto& image : series->GetChildren())
            images.insert(GetValue(*image, tag::SOPInstanceUID));
    }
    return known;
}

using ValuesByUid = std::map<std::string, std::map<std::uint32_t, std::string>>;

ValuesByUid GetKnownValues(const DMDicomTreeElement& study) {
    ValuesByUid known{{GetValue(study, tag::StudyInstanceUID), GetCorrectableValues(study)}};
    for (const auto& series : study.GetChildren()) {
        known[GetValue(*series, tag::SeriesInstanceUID)] = GetCorrectableValues(*series);
        for (const auto& image : series->GetChildren())
            if (auto values = GetCorrectableValues(*image); !values.empty())
                known[GetValue(*image, tag::SOPInstanceUID)] = std::move(values);
    }
    return known;
}

struct Patient {
    explicit Patient(const DMDicomTreeElement& study)
        : id(GetValue(study, tag::PatientID, Relatives::Ancestors)),
          name(GetValue(study, tag::PatientName, Relatives::Ancestors)) {}
    explicit Patient(const DMDataset& answer)
        : id(ReadAnswer(answer, tag::PatientID).value_or("")),
          name(ReadAnswer(answer, tag::PatientName).value_or("")) {}

    bool IsSameAs(const Patient& other) const {
        return id == other.id && (name.empty() || other.name.empty() || DoNamesAgree(name, other.name));
    }

    std::string id;
    std::string name;
};

struct KnownStudy {
    explicit KnownStudy(const DMDicomTreeElement& study)
        : uid(GetValue(study, tag::StudyInstanceUID)),
          begin{GetValue(study, tag::StudyDate), GetValue(study, tag::StudyTime)},
          missingCharacterSet(study.FindMissingCharacterSet()),
          patient(study),
          person(patient.id, patient.name, GetValue(study, tag::PatientBirthDate, Relatives::Ancestors)),
          series(GetKnownSeries(study)),
          values(GetKnownValues(study)),
          otherPatients(study.GetOtherPatients()),
          areAllStudiesTold(study.GetParent()->GetCompleteness() == Completeness::Complete) {
        for (const auto& each : study.GetParent()->GetChildren()) {
            const std::string other = GetValue(*each, tag::StudyInstanceUID);
            studiesOfPatient.insert(other);
            if (other != uid && AreOfOneDay({GetValue(*each, tag::StudyDate), GetValue(*each, tag::StudyTime)}, begin))
                othersOfDay.insert(other);
        }
    }

    const std::string uid;
    const StudyBegin begin;
    const std::string missingCharacterSet;
    const Patient patient;
    const Person person; // as the work list compares them: names may change
    const SeriesByUid series;
    const ValuesByUid values; // of the study, its series and images
    const DMDicomTreeElement::PatientNames otherPatients;
    const bool areAllStudiesTold;
    Uids studiesOfPatient;
    Uids othersOfDay; // among them
};

std::string GetUid(const DMDataset& series) {
    return ReadAnswer(series, tag::SeriesInstanceUID).value_or("");
}

class StudyInArchive {
public:
    StudyInArchive(const KnownStudy& known, const DMArchiveLocation& location, std::chrono::seconds longestSilence,
                   DMDicomCommandFacade& archive)
        : known(known), location(location), longestSilence(longestSilence), archive(archive) {}

    // With most archives, they also tell whose they are.
    DMDicomCommand::Datasets AskForSeries() const {
        const std::vector tags{tag::SeriesInstanceUID, tag::Modality,         tag::SeriesNumber,
                               tag::SeriesDescription, tag::BodyPartExamined, tag::NumberOfSeriesRelatedInstances};
        auto withPatient = tags;
        withPatient.insert(withPatient.end(), {tag::PatientID, tag::PatientName});
        try { // it belongs to studies, so an archive may refuse that
            return Ask("SERIES", withPatient);
        } catch (const DMException& exception) {
            if (exception.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED)
                throw;
            return Ask("SERIES", tags);
        }
    }

    // Those that the profile searches for, and what has become of those that were there.
    void AskForOtherStudies(const QueryCriteria& search, ImageChanges& changes) const {
        Uids untold = known.othersOfDay;
        Uids listed = known.studiesOfPatient;
        const bool areEarlierListed = known.areAllStudiesTold && !HasCriterion(search, tag::StudyDate);
        for (const Patient& patient : FindOwners(changes))
            for (const auto& study : FindStudiesOfPatient(patient, search)) {
                const auto read = [&](std::uint32_t tag) { return ReadAnswer(*study, tag).value_or(""); };
                const std::string uid = read(tag::StudyInstanceUID);
                const bool isDiagnosed = read(tag::Diagnosed) == "Y";
                if (untold.erase(uid) > 0 && isDiagnosed)
                    changes.readStudies.insert(uid);
                if (!IsOfSamePerson(*study, patient) || !listed.insert(uid).second)
                    continue;
                const StudyBegin begin{read(tag::StudyDate), read(tag::StudyTime)};
                const bool isOfDay = AreOfOneDay(begin, known.begin);
                const std::string description = read(tag::StudyDescription);
                const std::string name =
                    FormatStudy(read(tag::ModalitiesInStudy), begin.date, isOfDay ? begin.time : "");
                if (isOfDay && !isDiagnosed)
                    changes.otherStudies.push_back(name);
                else if ((isOfDay || begin.date < known.begin.date) && areEarlierListed)
                    changes.earlierStudies.push_back(name + (description.empty() ? "" : " " + description));
            }
        for (const auto& uid : untold) // a list of unread studies has lost them
            if (std::ranges::all_of(Ask("STUDY", {tag::Diagnosed}, {DMDicomAttribute(tag::StudyInstanceUID, uid)}),
                                    [](const auto& study) { return ReadAnswer(*study, tag::Diagnosed) == "Y"; }))
                changes.readStudies.insert(uid);
    }

    // Under his real name, an emergency patient may have other studies.
    std::vector<Patient> FindOwners(const ImageChanges& changes) const {
        std::vector patients{known.patient};
        if (changes.patient)
            for (const auto& study : AskForStudy())
                patients.emplace_back(*study);
        std::erase_if(patients, [](const Patient& patient) { return patient.id.empty(); });
        return known.begin.date.empty() ? std::vector<Patient>() : patients;
    }

    // The newest first
    DMDicomCommand::Datasets FindStudiesOfPatient(const Patient& patient, const QueryCriteria& search) const {
        QueryCriteria question{DMDicomAttribute(tag::QueryRetrieveLevel, "STUDY"),
                               DMDicomAttribute(tag::MaximumNumberOfMatches, "1000"),
                               DMDicomAttribute(tag::PatientID, patient.id), DMDicomAttribute(tag::StudyDate),
                               DMDicomAttribute(tag::StudyInstanceUID)};
        for (const auto& key : search)
            if (!HasCriterion(question, key.GetTag()))
                question.push_back(key);
        for (const auto tag : {tag::ModalitiesInStudy, tag::StudyTime, tag::StudyDescription, tag::PatientName,
                               tag::PatientBirthDate, tag::Diagnosed})
            if (!HasCriterion(question, tag))
                question.emplace_back(tag);
        auto studies = StudySearch([this](const auto& asked) { return Send(asked); }).Find(question);
        std::ranges::sort(studies, std::greater(),
                          [](const auto& study) { return ReadAnswer(*study, tag::StudyDate).value_or(""); });
        return studies;
    }

    // The ID may have a "*" in it, or be that of several people.
    bool IsOfSamePerson(const DMDataset& study, const Patient& patient) const {
        const auto read = [&](std::uint32_t tag) { return ReadAnswer(study, tag).value_or(""); };
        const Person person(read(tag::PatientID), read(tag::PatientName), read(tag::PatientBirthDate));
        return Patient(study).IsSameAs(patient) || person.IsSameAs(known.person);
    }

    // One for each of its patients
    DMDicomCommand::Datasets AskForStudy() const {
        auto wanted = GetCorrectableTags(level::Study, "");
        wanted.insert(wanted.end(), {tag::PatientID, tag::PatientName});
        return Ask("STUDY", wanted);
    }

    // A study that is moved gets another UID. None is found when the archive cannot look for an image alone.
    DMDicomCommand::Datasets AskForStudyOfImage(const std::string& image) const {
        try {
            for (const auto& found :
                 Ask("IMAGE", {},
                     {DMDicomAttribute(tag::StudyInstanceUID), DMDicomAttribute(tag::SOPInstanceUID, image)}))
                if (const auto study = ReadAnswer(*found, tag::StudyInstanceUID).value_or("");
                    !study.empty() && study != known.uid && ReadAnswer(*found, tag::SOPInstanceUID) == image)
                    return Ask("STUDY", {tag::PatientID, tag::PatientName},
                               {DMDicomAttribute(tag::StudyInstanceUID, study)});
        } catch (const DMException& exception) {
            if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
                throw;
            LogException(LogLevel::Warn, exception);
        }
        return {};
    }

    void AskForOtherImages(const Uids& moved, NewPlace& place) const {
        const DMDicomAttribute studyKey(tag::StudyInstanceUID, place.study);
        for (const auto& series :
             Ask("SERIES", {tag::SeriesInstanceUID, tag::Modality, tag::SeriesDescription}, {studyKey}))
            if (const auto modality = ReadAnswer(*series, tag::Modality).value_or(""); HasPictures(modality)) {
                auto& images = (place.series[GetUid(*series)] = {modality, {}}).images;
                for (const auto& image : Ask("IMAGE", {tag::SOPInstanceUID, tag::SOPClassUID},
                                             {studyKey, DMDicomAttribute(tag::SeriesInstanceUID, GetUid(*series))})) {
                    const std::string uid = ReadAnswer(*image, tag::SOPInstanceUID).value_or("");
                    images.insert(uid);
                    if (moved.contains(uid))
                        ++place.movedImages;
                    else if (!IsExaminationRecord(ReadAnswer(*image, tag::SOPClassUID).value_or(""),
                                                  ReadAnswer(*series, tag::SeriesDescription).value_or("")))
                        place.others.insert(uid);
                }
            }
    }

    bool HasImage(const std::string& series, const std::string& image) const {
        return !Ask("IMAGE", {},
                    {DMDicomAttribute(tag::SeriesInstanceUID, series), DMDicomAttribute(tag::SOPInstanceUID, image)})
                    .empty();
    }

    struct Images {
        Uids all;
        Uids examinationRecords; // among them
        Corrections corrections;
    };
    Images AskForImages(const DMDataset& series) const {
        const std::string description = ReadAnswer(series, tag::SeriesDescription).value_or("");
        std::vector wanted{tag::SOPInstanceUID, tag::SOPClassUID};
        const auto correctable = GetCorrectableTags(level::Image, ReadAnswer(series, tag::Modality).value_or(""));
        wanted.insert(wanted.end(), correctable.begin(), correctable.end());
        if (!known.otherPatients.empty())
            wanted.push_back(tag::PatientID);
        Images images;
        for (const auto& image : Ask("IMAGE", wanted, {DMDicomAttribute(tag::SeriesInstanceUID, GetUid(series))})) {
            if (IsOfAnyOf(*image, known.otherPatients))
                continue;
            const std::string uid = ReadAnswer(*image, tag::SOPInstanceUID).value_or("");
            images.all.insert(uid);
            if (IsExaminationRecord(ReadAnswer(*image, tag::SOPClassUID).value_or(""), description))
                images.examinationRecords.insert(uid);
            images.corrections.merge(FindCorrections(*image, uid));
        }
        return images;
    }

    Corrections FindCorrections(const DMDataset& answer, const std::string& uid) const {
        Corrections corrections;
        if (const auto values = known.values.find(uid); values != known.values.end())
            for (const auto& [tag, value] : values->second)
                if (auto correction = DescribeCorrection(tag, value, ReadAnswer(answer, tag)))
                    corrections.insert(std::move(*correction));
        return corrections;
    }

private:
    DMDicomCommand::Datasets Ask(const char* queryLevel, const std::vector<std::uint32_t>& wanted,
                                 QueryCriteria question = {}) const {
        question.emplace_back(tag::QueryRetrieveLevel, queryLevel);
        if (!HasCriterion(question, tag::StudyInstanceUID))
            question.emplace_back(tag::StudyInstanceUID, known.uid);
        for (const auto tag : wanted)
            question.emplace_back(tag);
        return Send(question);
    }

    DMDicomCommand::Datasets Send(const QueryCriteria& question) const {
        DMDataset request;
        AddCriteriaToDataset(question, request);
        ConnectToArchive(archive, location, DicomCommandKind::Query);
        archive.LimitSilence(longestSilence);
        auto answers = archive.Query(request);
        if (!known.missingCharacterSet.empty())
            for (const auto& answer : answers)
                answer->DeclareCharacterSet(known.missingCharacterSet);
        return answers;
    }

    const KnownStudy& known;
    const DMArchiveLocation& location;
    const std::chrono::seconds longestSilence;
    DMDicomCommandFacade& archive;
};

using Patients = std::vector<Patient>;

Patients GetPatients(const DMDicomCommand::Datasets& answers) {
    Patients patients;
    for (const auto& answer : answers)
        patients.emplace_back(*answer);
    return patients;
}

std::optional<PatientChange> FindNewPatient(const Patient& known, const Patients& present) {
    if (present.empty() || std::ranges::any_of(present, [&](const auto& each) { return each.IsSameAs(known); }))
        return std::nullopt;
    return PatientChange{FormatPatient(known.name, known.id), FormatPatient(present.front().name, present.front().id)};
}

// Reports may have stayed with the former patient, and what a scanner has sent since, such as the report of the dose,
// may still name him. Not all archives tell whose a series is.
std::optional<PatientChange> FindNewPatient(const KnownStudy& known, const DMDicomCommand::Datasets& presentSeries,
                                            const DMDicomCommand::Datasets& presentStudies) {
    const auto hasPictures = [](const auto& series) { return HasPictures(series.second.modality); };
    const bool hasAnyPictures = std::ranges::any_of(known.series, hasPictures);
    Patients owners;
    for (const auto& series : presentSeries) {
        const auto seen = known.series.find(GetUid(*series));
        if (known.series.empty() || (seen != known.series.end() && hasPictures(*seen) == hasAnyPictures))
            owners.emplace_back(*series);
    }
    if (owners.empty())
        return std::nullopt;
    std::erase_if(owners, [](const Patient& owner) { return owner.id.empty(); });
    return FindNewPatient(known.patient, owners.empty() ? GetPatients(presentStudies) : owners);
}

// Some archives have a study for both when its device sends it once more with another patient ID.
std::optional<PatientChange> FindFurtherPatient(const KnownStudy& known,
                                                const DMDicomCommand::Datasets& presentStudies) {
    auto patients = GetPatients(presentStudies);
    const auto others =
        std::ranges::partition(patients, [&](const auto& each) { return each.IsSameAs(known.patient); });
    const auto isNew = [&](const auto& other) { return !other.id.empty() && !known.otherPatients.contains(other.id); };
    const auto further = std::ranges::find_if(others, isNew);
    if (others.begin() == patients.begin() || further == patients.end())
        return std::nullopt;
    return PatientChange{FormatPatient(known.patient.name, known.patient.id),
                         FormatPatient(further->name, further->id)};
}

Uids FindOthers(const Uids& images, const Uids& known) {
    Uids others;
    std::ranges::set_difference(images, known, std::inserter(others, others.end()));
    return others;
}

ImageChanges Compare(SeriesByUid knownSeries, const DMDicomCommand::Datasets& presentSeries,
                     const StudyInArchive& study, Records records) {
    ImageChanges changes;
    const auto remove = [&](const Series& series, Uids images) {
        (HasPictures(series.modality) ? changes.removed : changes.removedDocuments).merge(images);
    };
    Uids presentUids;
    for (const auto& answer : presentSeries) {
        const std::string uid = GetUid(*answer);
        presentUids.insert(uid);
        changes.corrections.merge(study.FindCorrections(*answer, uid));
        const auto [found, isNew] =
            knownSeries.try_emplace(uid, Series{ReadAnswer(*answer, tag::Modality).value_or(""), {}});
        Series& known = found->second;
        const auto count = ReadAnswer(*answer, tag::NumberOfSeriesRelatedInstances);
        const bool isSame = isNew ? known.modality == "PR"
                                  : known.images.empty() || (count == std::to_string(known.images.size()) &&
                                                             !AreImagesReplacedOneByOne(known.modality) &&
                                                             study.HasImage(uid, *known.images.begin()));
        if (isSame)
            continue;
        auto [present, examinationRecords, corrections] = study.AskForImages(*answer);
        changes.corrections.merge(corrections);
        Uids added = FindOthers(present, known.images);
        if (records == Records::LeftOut)
            added = FindOthers(added, examinationRecords);
        if (IsReport(known.modality))
            changes.addedReports += added.size();
        const bool isRecordCounted = records == Records::Counted && !examinationRecords.empty();
        if ((HasPictures(known.modality) || isRecordCounted) && !added.empty()) {
            changes.added.merge(added);
            changes.extendedSeries.push_back(ReadAnswer(*answer, tag::SeriesNumber).value_or("") + " " +
                                             ReadAnswer(*answer, tag::SeriesDescription).value_or(""));
        }
        remove(known, FindOthers(known.images, present));
        known.images = std::move(present); // an archive that has it for two patients names it once for each
    }
    for (const auto& [uid, series] : knownSeries)
        if (!presentUids.contains(uid))
            remove(series, series.images);
    return changes;
}

// Of those that were known
bool IsAnyPictureLeft(const SeriesByUid& known, const ImageChanges& changes) {
    return std::ranges::any_of(known, [&](const auto& series) {
        return HasPictures(series.second.modality) && !FindOthers(series.second.images, changes.removed).empty();
    });
}

// Without what else has come for the patient
ImageChanges FindChangesOfStudy(const KnownStudy& known, const StudyInArchive& present, const Uids& wantedSeries = {},
                                Records records = Records::LeftOut) {
    auto presentSeries = present.AskForSeries();
    const auto presentStudies = present.AskForStudy();
    const auto newPatient = FindNewPatient(known, presentSeries, presentStudies);
    std::erase_if(presentSeries, [&](const auto& series) {
        const bool isWanted =
            wantedSeries.empty() || wantedSeries.contains(GetUid(*series)) || known.series.contains(GetUid(*series));
        return !isWanted || IsOfAnyOf(*series, known.otherPatients);
    });
    auto changes = Compare(known.series, presentSeries, present, records);
    changes.patient = newPatient;
    if (!newPatient && !changes.removed.empty() && !IsAnyPictureLeft(known.series, changes)) {
        const auto moved = present.AskForStudyOfImage(*changes.removed.begin());
        changes.patient = FindNewPatient(known.patient, GetPatients(moved));
    }
    for (const auto& study : presentStudies)
        if (!IsOfAnyOf(*study, known.otherPatients))
            changes.corrections.merge(present.FindCorrections(*study, known.uid));
    changes.furtherPatient = FindFurtherPatient(known, presentStudies);
    if (const auto& patient = changes.furtherPatient; patient && !newPatient)
        changes.corrections.insert("Patient: " + patient->former + ", now also " + patient->present);
    return changes;
}

// One after the other, until the archive does not tell.
std::vector<ImageChanges> AskAll(const std::vector<AskForChanges>& questions, const std::stop_token& stop) {
    std::vector<ImageChanges> answers;
    try {
        for (const auto& ask : questions)
            answers.push_back(ask(stop));
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
    }
    return answers;
}

} // namespace

ImageChanges FindImageChanges(const DMDicomTreeElement& study, const DMQueryProfile& profile,
                              std::chrono::seconds longestSilence, const std::vector<AskForChanges>& questionsBeside) {
    const KnownStudy known(study);
    ImageChanges changes;
    platform::RunInBackground("Looking for changes of this study...", [&](const std::stop_token& stop) {
        std::packaged_task askBeside([&](std::stop_token enough) { return AskAll(questionsBeside, enough); });
        auto beside = askBeside.get_future();
        std::jthread asking(std::ref(askBeside));
        DMDicomCommandFacade archive;
        archive.SetStopToken(stop);
        const StudyInArchive present(known, *profile.GetArchiveLocation(), longestSilence, archive);
        changes = FindChangesOfStudy(known, present);
        try {
            present.AskForOtherStudies(profile.GetSearchAttributes(false), changes);
        } catch (const DMException& exception) { // what has become of this study is more important
            if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
                throw;
            LogException(LogLevel::Warn, exception);
        }
        if (beside.wait_for(1s) != std::future_status::ready)
            asking.request_stop();
        changes.beside = beside.get();
    });
    return changes;
}

AskForChanges RememberImages(const DMDicomTreeElement& study, const DMArchiveLocation& archive,
                             std::set<std::string> wantedSeries, Records records) {
    return [known = std::make_shared<const KnownStudy>(study), archive, wantedSeries = std::move(wantedSeries),
            records](const std::stop_token& stop) {
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        const StudyInArchive present(*known, archive, 5s, facade);
        return FindChangesOfStudy(*known, present, wantedSeries, records);
    };
}

std::optional<NewPlace> FindNewPlace(const DMDicomTreeElement& formerStudy, const DMArchiveLocation& archive,
                                     const std::set<std::string>& images, const std::stop_token& stop) {
    const KnownStudy known(formerStudy);
    DMDicomCommandFacade facade;
    facade.SetStopToken(stop);
    const StudyInArchive present(known, archive, 5s, facade);
    const auto found = present.AskForStudyOfImage(*images.begin());
    if (found.empty())
        return std::nullopt;
    const auto patient = FindNewPatient(known.patient, GetPatients(found));
    const Patient owner = patient ? Patient(*found.front()) : known.patient;
    NewPlace place{.study = ReadAnswer(*found.front(), tag::StudyInstanceUID).value_or(""),
                   .patient = patient ? patient->present : "",
                   .patientId = owner.id,
                   .patientName = owner.name};
    present.AskForOtherImages(images, place);
    return place;
}
