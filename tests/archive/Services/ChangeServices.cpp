#include "archive/Archive.h"
#include "archive/Objects/AttributeChange.h"
#include "archive/Objects/PrivateAttributes.h"
#include "archive/Services/Exchange.h"

namespace archive {

namespace {

// The statuses of changes that the workstation knows.
enum ChangeStatus : Uint16 {
    Finished = 0,
    StudyNotFound = 513,
    CopyFailed = 514,
    ModificationFailed = 515,
    Pending = 525,
};

enum ChangeType : Uint16 { EditStudy = 0, MoveToNewStudy = 7, MoveToStudy = 8, EditImages = 9 };

// The list ends in a separator.
std::vector<std::string> NamedImages(const Record& request) {
    std::vector<std::string> uids;
    std::istringstream list(request.Value(DCM_SOPInstanceUID));
    for (std::string uid; std::getline(list, uid, '\\');)
        if (!uid.empty())
            uids.push_back(uid);
    return uids;
}

ObjectStore::Change MoveInto(const std::string& study, const Record& changes, Transactions& transactions) {
    return [study, changes, &transactions](DcmDataset& data) {
        OFString oldStudy;
        OFString series;
        data.findAndGetOFString(DCM_StudyInstanceUID, oldStudy);
        data.findAndGetOFString(DCM_SeriesInstanceUID, series);
        if (!Apply(changes, data))
            return false;
        if (study == oldStudy.c_str())
            return true;
        data.putAndInsertString(DCM_StudyInstanceUID, study.c_str());
        data.putAndInsertString(DCM_SeriesInstanceUID, transactions.SeriesInStudy(series.c_str(), study).c_str());
        return true;
    };
}

} // namespace

void StartChange(Archive& archive, Exchange& exchange) {
    const auto& request = exchange.Attributes();
    const auto type = exchange.GetRequest().action;
    const auto study = type == MoveToNewStudy ? MakeUid() : request.Value(DCM_StudyInstanceUID);
    const auto imagesOfStudy = archive.objects.FindAll(DCM_StudyInstanceUID, study);
    const auto images = type == EditStudy ? imagesOfStudy : NamedImages(request);
    if ((type == EditStudy || type == MoveToStudy) && imagesOfStudy.empty())
        return exchange.Answer(StudyNotFound);
    if (images.empty() ||
        !std::ranges::all_of(images, [&](const auto& uid) { return archive.objects.Find(uid) != nullptr; }))
        return exchange.Answer(CopyFailed);

    auto changes = ChangesIn(request);
    ObjectStore::Change change = [changes](DcmDataset& data) { return Apply(changes, data); };
    if (type == MoveToStudy || type == MoveToNewStudy) {
        // What the images of one study have in common comes from the study, but for what the request says.
        if (type == MoveToStudy) {
            const auto image = archive.objects.Find(imagesOfStudy[0]);
            changes.values.merge(PatientPart(image->attributes).values);
            changes.values.merge(StudyPart(image->attributes).values);
        }
        change = MoveInto(study, changes, archive.transactions);
    }
    exchange.SetInstance(archive.transactions.Start(images, change));
    const Record newStudy{.values = {{DCM_StudyInstanceUID, study}}};
    exchange.Answer(Pending, type == MoveToNewStudy ? MakeDataset(newStudy).get() : nullptr);
}

void AnswerProgress(Archive& archive, Exchange& exchange) {
    const auto progress = archive.transactions.Ask(exchange.GetRequest().instance);
    if (!progress)
        return exchange.Answer(STATUS_N_NoSuchSOPInstance);
    const int heldBack = exchange.FindFault(Fault::Pending).value_or(0);
    const int mostPercent = progress->questions <= heldBack ? 100 * progress->questions / (heldBack + 1) : 100;
    const auto percentOf = [&](ChangeStep step) {
        const auto percent = progress->percents.find(step);
        return std::min(mostPercent, percent == progress->percents.end() ? 0 : percent->second);
    };
    // The workstation knows more steps than there are here: an image is replaced at one go.
    constexpr std::pair<const char*, ChangeStep> steps[] = {
        {"COPY", ChangeStep::Modify},         {"MODIFY", ChangeStep::Modify},
        {"VERIFY", ChangeStep::Verify},       {"DELETERECORDS", ChangeStep::Replace},
        {"STOREIMAGES", ChangeStep::Replace}, {"DELETEORIGINALS", ChangeStep::Replace}};
    Record answer;
    for (const auto& [name, step] : steps)
        answer.sequences[attribute::Feedback].push_back(
            {.values = {{attribute::FeedbackStep, name},
                        {attribute::FeedbackPercent, std::to_string(percentOf(step))}}});
    const bool isPending = !progress->finished || mostPercent < 100;
    exchange.Answer(isPending ? Pending : progress->failed ? ModificationFailed : Finished, MakeDataset(answer).get());
}

} // namespace archive
