#include "StudyDataModel/Workflows/StudyNews.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/ExaminationRecord.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

#include <algorithm>
#include <condition_variable>
#include <thread>

using namespace std::chrono_literals;

namespace {

using Uids = std::set<std::string>;

constexpr std::uint32_t ownerTags[] = {tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::PatientSex};
constexpr std::uint32_t sideTags[] = {tag::PatientOrientation, tag::ImageLaterality, tag::Laterality};

bool HasPictures(const std::string& modality) {
    return modality != "SR" && modality != "KO" && modality != "PR";
}

std::string GetValue(const DMDicomTreeElement& element, std::uint32_t tag, Relatives relatives = Relatives::None) {
    return element.GetAttributeValue(tag, relatives, ValueForm::Stored).value_or("");
}

std::string GetValue(const DMDataset& answer, std::uint32_t tag) {
    return ReadAnswer(answer, tag).value_or("");
}

template <class Source, class... Relatives>
StudyOwner ReadOwner(const Source& source, Relatives... relatives) {
    const auto get = [&](std::uint32_t tag) { return GetValue(source, tag, relatives...); };
    return {get(tag::PatientID), get(tag::PatientName), get(tag::PatientBirthDate), get(tag::PatientSex)};
}

bool IsSame(const StudyOwner& one, const StudyOwner& other) {
    return one.id == other.id && (one.name.empty() || other.name.empty() || DoNamesAgree(one.name, other.name));
}

// Stops the questions when the user does, or the time is over.
class TimeToAsk {
public:
    TimeToAsk(const std::stop_token& user, std::chrono::seconds limit)
        : cancel(user, [this] { stop.request_stop(); }), clock([this, limit](const std::stop_token& end) {
              std::mutex mutex;
              std::unique_lock lock(mutex);
              std::condition_variable_any().wait_for(lock, end, limit, [] { return false; });
              if (!end.stop_requested())
                  stop.request_stop();
          }) {}

    std::stop_token GetStop() const { return stop.get_token(); }

private:
    std::stop_source stop;
    std::stop_callback<std::function<void()>> cancel;
    std::jthread clock;
};

class Question {
public:
    Question(const ListedStudy& listed, const DMArchiveLocation& location, const std::stop_token& stop)
        : listed(listed), location(location) {
        archive.SetStopToken(stop);
    }

    StudyNews Ask() {
        StudyNews news{.isTold = true};
        auto present = AskForSeries();
        news.isGone = present.empty();
        if (news.isGone)
            return news;
        news.newOwner = FindNewOwner(present);
        owner = news.newOwner ? news.newOwner->id : listed.owner.id;
        hasSeveralOwners =
            std::erase_if(present, [this](const auto& series) { return IsOfAnotherPatient(*series); }) > 0;
        Uids presentSeries;
        for (const auto& series : present)
            if (HasPictures(GetValue(*series, tag::Modality))) {
                presentSeries.insert(GetValue(*series, tag::SeriesInstanceUID));
                Compare(*series, news);
            }
        for (const auto& [uid, series] : listed.series)
            if (!presentSeries.contains(uid))
                for (const auto& image : series.images)
                    news.goneImages.insert(image.first);
        return news;
    }

private:
    bool IsOfAnotherPatient(const DMDataset& answer) const {
        const std::string other = GetValue(answer, tag::PatientID);
        return !other.empty() && other != owner;
    }

    DMDicomCommand::Datasets Send(const char* level, const std::vector<std::uint32_t>& wanted,
                                  const std::string& series = {}) {
        DMDataset question;
        question.SetValue(tag::QueryRetrieveLevel, level);
        question.SetValue(tag::StudyInstanceUID, listed.uid);
        if (!series.empty())
            question.SetValue(tag::SeriesInstanceUID, series);
        for (const auto tag : wanted)
            question.SetValue(tag, "");
        ConnectToArchive(archive, location, DicomCommandKind::Query);
        auto answers = archive.Query(question);
        if (!listed.missingCharacterSet.empty())
            for (const auto& answer : answers)
                answer->DeclareCharacterSet(listed.missingCharacterSet);
        return answers;
    }

    // With most archives, they also tell whose they are.
    DMDicomCommand::Datasets AskForSeries() {
        const std::vector tags{tag::SeriesInstanceUID, tag::Modality, tag::SeriesDescription,
                               tag::NumberOfSeriesRelatedInstances};
        auto withOwner = tags;
        withOwner.insert(withOwner.end(), std::begin(ownerTags), std::end(ownerTags));
        try { // he belongs to studies, so an archive may refuse that
            return Send("SERIES", withOwner);
        } catch (const DMException& exception) {
            if (exception.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED)
                throw;
            return Send("SERIES", tags);
        }
    }

    // Reports may have stayed with the former one, and what a scanner has sent since may still name him.
    std::optional<StudyOwner> FindNewOwner(const DMDicomCommand::Datasets& presentSeries) {
        std::vector<StudyOwner> owners;
        for (const auto& series : presentSeries)
            if (listed.series.contains(GetValue(*series, tag::SeriesInstanceUID)))
                owners.push_back(ReadOwner(*series));
        const auto isUntold = [](const StudyOwner& owner) { return owner.id.empty(); };
        std::erase_if(owners, isUntold);
        if (owners.empty())
            for (const auto& study : Send("STUDY", {std::begin(ownerTags), std::end(ownerTags)}))
                owners.push_back(ReadOwner(*study));
        std::erase_if(owners, isUntold);
        const auto isSame = [this](const StudyOwner& owner) { return IsSame(owner, listed.owner); };
        return owners.empty() || std::ranges::any_of(owners, isSame) ? std::nullopt : std::optional(owners.front());
    }

    // Many archives look into each file for what they tell of images: they are asked about radiographs, which are few,
    // and not about slices whose number is the same.
    void Compare(const DMDataset& series, StudyNews& news) {
        const std::string uid = GetValue(series, tag::SeriesInstanceUID);
        const auto found = listed.series.find(uid);
        const bool isNew = found == listed.series.end();
        const auto known = isNew ? ListedStudy::Series{GetValue(series, tag::Modality), {}} : found->second;
        const bool isOpened = isNew || !known.images.empty();
        const auto count = ReadAnswer(series, tag::NumberOfSeriesRelatedInstances);
        if (!isOpened || (IsStackModality(known.modality) && count == std::to_string(known.images.size())))
            return;
        std::vector wanted{tag::SOPInstanceUID, tag::SOPClassUID};
        if (!IsStackModality(known.modality))
            wanted.insert(wanted.end(), std::begin(sideTags), std::end(sideTags));
        if (hasSeveralOwners)
            wanted.push_back(tag::PatientID);
        const bool isLarge = LeadingInteger(count.value_or("")) > static_cast<int>(mostPages);
        Uids present;
        for (const auto& image : Send("IMAGE", wanted, uid)) {
            if (IsOfAnotherPatient(*image))
                continue;
            const std::string imageUid = GetValue(*image, tag::SOPInstanceUID);
            present.insert(imageUid);
            if (const auto same = known.images.find(imageUid); same != known.images.end()) {
                if (HasOtherSide(*image, same->second))
                    news.imagesWithOtherSide.insert(imageUid);
            } else if (!IsScreenCapture(GetValue(*image, tag::SOPClassUID)) ||
                       isLarge) { // such as pages about the dose
                news.newImages.insert(imageUid);
            }
        }
        for (const auto& image : known.images)
            if (!present.contains(image.first))
                news.goneImages.insert(image.first);
    }

    static bool HasOtherSide(const DMDataset& image, const ListedStudy::Series::Sides& known) {
        return std::ranges::any_of(known, [&](const auto& side) {
            const std::string present = GetValue(image, side.first);
            return !present.empty() && present != side.second && !side.second.starts_with(present + '\\');
        });
    }

    const ListedStudy& listed;
    const DMArchiveLocation& location;
    DMDicomCommandFacade archive;
    std::string owner;             // his ID
    bool hasSeveralOwners = false; // as archives have a study that its device has sent once more for another patient
};

} // namespace

std::string StudyOwner::Describe() const {
    return FormatPatient(name, id);
}

ListedStudy::ListedStudy(const DMDicomTreeElement& study)
    : uid(GetValue(study, tag::StudyInstanceUID)),
      missingCharacterSet(study.FindMissingCharacterSet()),
      owner(ReadOwner(study, Relatives::Ancestors)) {
    for (const auto& each : study.GetChildren()) {
        const std::string modality = GetValue(*each, tag::Modality);
        if (!HasPictures(modality))
            continue;
        auto& known = series[GetValue(*each, tag::SeriesInstanceUID)];
        known.modality = modality;
        for (const auto& image : each->GetChildren()) {
            auto& sides = known.images[GetValue(*image, tag::SOPInstanceUID)];
            if (!IsStackModality(modality))
                for (const auto tag : sideTags)
                    if (const auto side = image->GetAttributeValue(tag, Relatives::None, ValueForm::Stored))
                        sides[tag] = *side;
        }
    }
}

StudyNews AskForNews(const ListedStudy& study, const DMArchiveLocation* archive) {
    StudyNews news;
    if (!archive || archive->GetLocationType() != ArchiveLocationType::Archive)
        return news;
    platform::RunInBackground("Looking for changes of this study...", [&](const std::stop_token& user) {
        const TimeToAsk time(user, 5s);
        try {
            news = Question(study, *archive, time.GetStop()).Ask();
        } catch (const DMException& exception) {
            if (user.stop_requested())
                throw;
            LogException(LogLevel::Warn, exception);
        }
    });
    return news;
}
