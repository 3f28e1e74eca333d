#include "LumedraDataModel/Operations/LateImages.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"

#include <QGuiApplication>

#include <utility>

using namespace std::chrono_literals;

namespace {

std::string GetUid(const DMDicomTreeElement& study) {
    return study.GetAttributeValue(tag::StudyInstanceUID).value_or("");
}

std::string GetImageUid(const DMDicomTreeElement& image) {
    return image.GetAttributeValue(tag::SOPInstanceUID).value_or("");
}

std::set<std::string> GetImages(const DMDicomTreeElement& study) {
    std::set<std::string> uids;
    for (const auto& series : study.GetChildren())
        for (const auto& image : series->GetChildren())
            uids.insert(GetImageUid(*image));
    return uids;
}

template <class Result>
bool IsReady(const std::future<Result>& result) {
    return result.wait_for(0s) == std::future_status::ready;
}

DealtImages FindUnseen(const DMDisplaySetManager& displaySets, const DMDicomTreeElement& study,
                       const std::set<std::string>& known, const std::set<const DMImage*>& shown) {
    const auto isShown = [&](const auto& frame) { return shown.contains(frame->GetImage()); };
    for (auto* const set : displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Excluded)) {
        if (set->GetSeries()->GetParent() != &study || HasExaminationRecord(*set->GetSeries()))
            continue;
        const auto& frames = set->GetFrameList();
        const bool isStack = frames.GetFirstFrame()->IsStackModality();
        if (isStack && std::ranges::any_of(frames, isShown))
            continue;
        const auto unseen = std::ranges::find_if(frames, [&](const auto& frame) {
            return !known.contains(GetImageUid(*frame->GetImage())) && !isShown(frame);
        });
        if (unseen != frames.end())
            return {set, isStack ? nullptr : &**unseen};
    }
    return {};
}

std::ptrdiff_t CountUnknown(const std::set<std::string>& images, const std::set<std::string>& known) {
    return std::ranges::count_if(images, [&](const auto& uid) { return !known.contains(uid); });
}

// Since the study was marked; empty when all is as it was.
std::string DescribeNews(const ImageChanges& changes, const ImageChanges& known) {
    std::string news;
    if (const auto count = CountUnknown(changes.added, known.added); count > 0) {
        news = "\nImages that have come since you marked it as diagnosed: " + std::to_string(count);
        for (const std::string& series : changes.extendedSeries)
            news += "\nSeries: " + series;
    }
    if (const auto count = CountUnknown(changes.removed, known.removed); count > 0)
        news += "\nImages that are gone since you marked it as diagnosed: " + std::to_string(count);
    return news;
}

bool IsAnyLeft(const std::set<std::string>& listed, const ImageChanges& changes) {
    return !changes.added.empty() || changes.removed.size() + changes.removedDocuments.size() < listed.size();
}

void TellWhereAllAre(const std::string& study, const std::string& news, const std::optional<PatientChange>& patient) {
    platform::ShowMessageBox(study + "\n" + news + "\n\n" +
                             (patient ? "They are in a study of " + patient->present + " now."
                                      : "The archive has no others of this study."));
}

bool WantsToSee(const std::string& study, const std::string& news) {
    return platform::ShowMessageBox({.text = study + "\n" + news + "\n\nShow this study now?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES; // he is reading somebody else by now
}

} // namespace

LateImages::LateImages(DMLumedraDoc& document) : document(document) {
    untilTold.setSingleShot(true);
    untilTold.setInterval(200);
    untilTold.callOnTimeout([this] { Tell(); });
}

LateImages::~LateImages() {
    stop.request_stop();
    platform::WaitUntil([this] { return !answers.valid() || IsReady(answers); });
}

void LateImages::Follow(const DMDicomTreeElement& study, const ImageChanges& known) {
    Forget(study);
    const DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    const auto* const archive = profile.GetArchiveLocation();
    const bool isKnown = !study.GetChildren().empty(); // else it is not clear what has been read
    if (isKnown && archive && archive->GetLocationType() == ArchiveLocationType::Archive)
        studies.push_back({.uid = GetUid(study),
                           .description = DescribeStudy(study),
                           .archive = archive->GetName(),
                           .listed = GetImages(study),
                           .known = known,
                           .askForChanges = DMLumedraWorkflow::RememberImages(study, profile)});
}

void LateImages::Forget(const DMDicomTreeElement& study) {
    if (const auto followed = Find(study); followed != studies.end())
        studies.erase(followed);
}

void LateImages::OnMovedOrDeleted(const std::vector<DMDicomTreeElement*>& images) {
    for (const auto* const image : images)
        for (Study& study : studies) {
            study.known.added.insert(GetImageUid(*image));
            study.known.removed.insert(GetImageUid(*image));
        }
}

std::vector<LateImages::Study>::iterator LateImages::Find(const DMDicomTreeElement& study) {
    return std::ranges::find_if(studies, [uid = GetUid(study), archive = GetArchiveName()](const Study& followed) {
        return followed.uid == uid && followed.archive == archive;
    });
}

std::string LateImages::GetArchiveName() const {
    const auto* const archive = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    return archive ? archive->GetName() : "";
}

void LateImages::Look() {
    const auto longAgo = Clock::now() - 6h; // no scanner sends so late
    std::erase_if(studies, [=](const Study& study) { return study.marked < longAgo; });
    if (studies.empty())
        return;
    if (answers.valid()) {
        isToLookAgain = true;
        return;
    }
    answers = std::async(std::launch::async, &LateImages::Ask, studies, stop.get_token());
    untilTold.start();
}

void LateImages::Await(const DMDicomTreeElement& study) {
    if (Find(study) == studies.end())
        studies.push_back({.uid = GetUid(study), .archive = GetArchiveName(), .listed = GetImages(study)});
}

// Whoever has opened a study again sees what had come by then.
DealtImages LateImages::OnImagesShown(const std::set<const DMImage*>& shown) {
    DealtImages unseen;
    for (const auto* const opened : document.GetDisplaySets().GetStudies()) {
        const auto study = Find(*opened);
        if (study == studies.end() || study->listed == GetImages(*opened))
            continue;
        extendedStudy = study->uid;
        const auto known = study->listed;
        if (study->askForChanges)
            Follow(*opened);
        else
            Forget(*opened);
        if (!unseen.displaySet)
            unseen = FindUnseen(document.GetDisplaySets(), *opened, known, shown);
    }
    return unseen;
}

bool LateImages::IsOpened(const std::string& studyUid) const {
    return std::ranges::any_of(document.GetDisplaySets().GetStudies(),
                               [&](const auto* opened) { return GetUid(*opened) == studyUid; });
}

std::vector<LateImages::Answer> LateImages::Ask(const std::vector<Study>& studies, const std::stop_token& stop) {
    std::vector<Answer> answers;
    std::set<std::string> silentArchives; // which are left alone until the next time
    for (const Study& study : studies)
        try {
            if (!study.askForChanges || silentArchives.contains(study.archive))
                continue;
            answers.push_back({study.marked, study.askForChanges(stop)});
        } catch (const DMException& exception) {
            LogException(LogLevel::Warn, exception);
            silentArchives.insert(study.archive);
        }
    return answers;
}

void LateImages::Tell() {
    if (!IsReady(answers) || !document.GetQueries().IsIdle() || platform::IsAnyHandlerWaiting() ||
        QGuiApplication::mouseButtons() != Qt::NoButton)
        return untilTold.start();
    const auto told = answers.get();
    if (std::exchange(isToLookAgain, false))
        Look();
    if (IsOpened(extendedStudy)) // he reads that one first, and is asked about the others at his next step
        return;
    for (const auto& [marked, changes] : told) {
        const auto found = std::ranges::find(studies, marked, &Study::marked);
        if (found == studies.end() || Clock::now() < found->askedAgain || IsOpened(found->uid))
            continue;
        const std::string news = DescribeNews(changes, found->known);
        if (news.empty())
            continue;
        found->askedAgain = Clock::now() + 15min; // who does not want to see them now has them still before him
        const Study study = *found;               // while the user is asked, others may come
        if (!IsAnyLeft(study.listed, changes)) {
            studies.erase(found);
            TellWhereAllAre(study.description, news, changes.patient);
        } else if (WantsToSee(study.description, news)) {
            return Open(study);
        }
    }
}

DMPACSProfile* LateImages::FindInterruptedList() const {
    auto& profiles = document.GetPACSProfileManager();
    return profiles.GetSelectedProfile() == profiles.GetDefaultProfile() && IsOpened(extendedStudy)
               ? interruptedList.Get()
               : nullptr;
}

void LateImages::Open(const Study& study) {
    extendedStudy = study.uid;
    auto& profiles = document.GetPACSProfileManager();
    if (profiles.GetSelectedProfile() != profiles.GetDefaultProfile())
        interruptedList = profiles.GetSelectedProfile();
    const DMDicomAttribute key(tag::StudyInstanceUID, study.uid);
    platform::RunApplicationCommand(command::ClearImageDisplay);
    document.GetQueries().QueryWithAdHocProfile(DMSearchFilter("", {key}, false),
                                                DMSelectionFilter(SelectionType::MatchingStudies, {key}), false,
                                                study.archive);
}
