#include "StudyDataModel/Workflows/ImageChanges.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

#include <map>

namespace {

using Uids = std::set<std::string>;

bool HasPictures(const std::optional<std::string>& modality) {
    return modality != "SR" && modality != "KO" && modality != "PR";
}

std::string GetValue(const DMDicomTreeElement& element, std::uint32_t tag, Relatives relatives = Relatives::None) {
    return element.GetAttributeValue(tag, relatives, ValueForm::Stored).value_or("");
}

// The images of each series, by UIDs. One that nobody wanted to see has none.
std::map<std::string, Uids> GetKnownSeries(const DMDicomTreeElement& study) {
    std::map<std::string, Uids> known;
    for (const auto& series : study.GetChildren()) {
        if (!HasPictures(GetValue(*series, tag::Modality)))
            continue;
        Uids& images = known[GetValue(*series, tag::SeriesInstanceUID)];
        for (const auto& image : series->GetChildren())
            images.insert(GetValue(*image, tag::SOPInstanceUID));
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
          missingCharacterSet(study.FindMissingCharacterSet()),
          patient(study),
          series(GetKnownSeries(study)) {}

    const std::string uid;
    const std::string missingCharacterSet;
    const Patient patient;
    const std::map<std::string, Uids> series;
};

class StudyInArchive {
public:
    StudyInArchive(const KnownStudy& known, const DMArchiveLocation& location, std::chrono::seconds longestSilence,
                   DMDicomCommandFacade& archive)
        : known(known), location(location), longestSilence(longestSilence), archive(archive) {}

    // They also tell what a profile searches for and, with most archives, whose they are.
    DMDicomCommand::Datasets AskForSeries(const QueryCriteria& search) const {
        std::vector tags{tag::SeriesInstanceUID, tag::Modality, tag::NumberOfSeriesRelatedInstances};
        for (const auto& key : search)
            if (DMPACSMetaModel::GetInstance().FindLevelOfTag(key.GetTag()) == level::Series)
                tags.push_back(key.GetTag());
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

    DMDicomCommand::Datasets AskForPatient() const { return Ask("STUDY", {tag::PatientID, tag::PatientName}); }

    Uids AskForImages(const std::string& seriesUid) const {
        Uids uids;
        for (const auto& image :
             Ask("IMAGE", {tag::SOPInstanceUID}, {DMDicomAttribute(tag::SeriesInstanceUID, seriesUid)}))
            uids.insert(ReadAnswer(*image, tag::SOPInstanceUID).value_or(""));
        return uids;
    }

private:
    DMDicomCommand::Datasets Ask(const char* queryLevel, const std::vector<std::uint32_t>& wanted,
                                 QueryCriteria question = {}) const {
        question.emplace_back(tag::QueryRetrieveLevel, queryLevel);
        question.emplace_back(tag::StudyInstanceUID, known.uid);
        for (const auto tag : wanted)
            question.emplace_back(tag);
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

std::optional<PatientChange> FindNewPatient(const Patient& known, const DMDicomCommand::Datasets& presentSeries,
                                            const StudyInArchive& study) {
    const auto isKnown = [&](const auto& answer) { return Patient(*answer).IsSameAs(known); };
    if (presentSeries.empty() || std::ranges::any_of(presentSeries, isKnown))
        return std::nullopt;
    const auto studies = study.AskForPatient();
    if (studies.empty() || std::ranges::any_of(studies, isKnown))
        return std::nullopt;
    const Patient present(*studies.front());
    return PatientChange{FormatPatient(known.name, known.id), FormatPatient(present.name, present.id)};
}

Uids FindOthers(const Uids& images, const Uids& known) {
    Uids others;
    std::ranges::set_difference(images, known, std::inserter(others, others.end()));
    return others;
}

ImageChanges Compare(std::map<std::string, Uids> knownSeries, const DMDicomCommand::Datasets& presentSeries,
                     const StudyInArchive& study) {
    ImageChanges changes;
    for (const auto& series : presentSeries) {
        const std::string uid = ReadAnswer(*series, tag::SeriesInstanceUID).value_or("");
        const auto known = knownSeries.extract(uid);
        const bool isSame =
            known && (known.mapped().empty() || ReadAnswer(*series, tag::NumberOfSeriesRelatedInstances) ==
                                                    std::to_string(known.mapped().size()));
        if (isSame || !HasPictures(ReadAnswer(*series, tag::Modality)))
            continue;
        const Uids former = known ? known.mapped() : Uids(), present = study.AskForImages(uid);
        changes.added += FindOthers(present, former).size();
        changes.removed.merge(FindOthers(former, present));
    }
    for (auto& [uid, images] : knownSeries)
        changes.removed.merge(images);
    return changes;
}

} // namespace

ImageChanges FindImageChanges(const DMDicomTreeElement& study, const DMQueryProfile& profile,
                              std::chrono::seconds longestSilence) {
    const KnownStudy known(study);
    ImageChanges changes;
    platform::RunInBackground("Looking for changes of this study...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade archive;
        archive.SetStopToken(stop);
        const StudyInArchive present(known, *profile.GetArchiveLocation(), longestSilence, archive);
        const auto search = profile.GetSearchAttributes(false);
        auto presentSeries = present.AskForSeries(search);
        const auto newPatient = FindNewPatient(known.patient, presentSeries, present);
        RemoveUnwantedSeries(presentSeries, search);
        changes = Compare(known.series, presentSeries, present);
        changes.patient = newPatient;
    });
    return changes;
}
