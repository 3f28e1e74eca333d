#include "StudyDataModel/Workflows/ImageChanges.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

#include <map>
#include <set>

namespace {

using Uids = std::set<std::string>;

bool HasPictures(const std::optional<std::string>& modality) {
    return modality != "SR" && modality != "KO" && modality != "PR";
}

// The images of each series, by UIDs. One that nobody wanted to see has none.
std::map<std::string, Uids> GetKnownSeries(const DMDicomTreeElement& study) {
    const auto getValue = [](const DMDicomTreeElement& element, std::uint32_t tag) {
        return element.GetAttributeValue(tag, Relatives::None, ValueForm::Stored).value_or("");
    };
    std::map<std::string, Uids> known;
    for (const auto& series : study.GetChildren()) {
        if (!HasPictures(getValue(*series, tag::Modality)))
            continue;
        Uids& images = known[getValue(*series, tag::SeriesInstanceUID)];
        for (const auto& image : series->GetChildren())
            images.insert(getValue(*image, tag::SOPInstanceUID));
    }
    return known;
}

class StudyInArchive {
public:
    StudyInArchive(DMDicomCommandFacade& archive, std::string studyUid)
        : archive(archive), studyUid(std::move(studyUid)) {}

    // They also tell what a profile searches for.
    DMDicomCommand::Datasets AskForSeries(const QueryCriteria& search) const {
        std::vector tags{tag::SeriesInstanceUID, tag::Modality, tag::NumberOfSeriesRelatedInstances};
        for (const auto& key : search)
            if (DMPACSMetaModel::GetInstance().FindLevelOfTag(key.GetTag()) == level::Series)
                tags.push_back(key.GetTag());
        return Ask("SERIES", tags);
    }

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
        question.emplace_back(tag::StudyInstanceUID, studyUid);
        for (const auto tag : wanted)
            question.emplace_back(tag);
        DMDataset request;
        AddCriteriaToDataset(question, request);
        return archive.Query(request);
    }

    DMDicomCommandFacade& archive;
    const std::string studyUid;
};

std::size_t CountOthers(const Uids& images, const Uids& known) {
    return static_cast<std::size_t>(
        std::ranges::count_if(images, [&](const auto& uid) { return !known.contains(uid); }));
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
        changes.added += CountOthers(present, former);
        changes.removed += CountOthers(former, present);
    }
    for (const auto& [uid, images] : knownSeries)
        changes.removed += images.size();
    return changes;
}

} // namespace

ImageChanges FindImageChanges(const DMDicomTreeElement& study, const DMQueryProfile& profile,
                              std::chrono::seconds longestSilence) {
    const auto studyUid = study.GetAttributeValue(tag::StudyInstanceUID, Relatives::None, ValueForm::Stored);
    const auto knownSeries = GetKnownSeries(study);
    ImageChanges changes;
    platform::RunInBackground("Looking for new images of this study...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade archive;
        archive.SetStopToken(stop);
        ConnectToArchive(archive, *profile.GetArchiveLocation(), DicomCommandKind::Query);
        archive.LimitSilence(longestSilence);
        const StudyInArchive present(archive, studyUid.value_or(""));
        const auto search = profile.GetSearchAttributes(false);
        auto presentSeries = present.AskForSeries(search);
        RemoveUnwantedSeries(presentSeries, search);
        changes = Compare(knownSeries, presentSeries, present);
    });
    return changes;
}
