#include "LumedraDataModel/Operations/LateImages.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/NotedArchive.h"
#include "LumedraDataModel/Operations/NotedCorrection.h"
#include "LumedraDataModel/Operations/NotedStudy.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/FindByName.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/Corrections.h"

#include <QGuiApplication>

#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr const char* noteSubject = "Late Images";

namespace field {
constexpr const char* description = "Description";
constexpr const char* marked = "Marked";
constexpr const char* known = "Known";
constexpr const char* newPlace = "New Place"; // of images that the user has moved; else he has marked the study
constexpr const char* moved = "Moved";        // there, and may be sent again
constexpr const char* unasked = "Unasked";    // the archive did not tell what had changed before the study was marked
constexpr const char* furtherPatient = "Further Patient"; // of whom the user knows
constexpr const char* given = "Given ";                   // and a tag: what the user has corrected of moved images
} // namespace field

constexpr auto timeToDecide = 15min;
constexpr auto timeOfScanners = 6h;      // after which none sends any more
constexpr auto timeOfReaders = 24h * 30; // who may be away, or not want to see an image

constexpr const char* adviceToMove =
    "\n\nIf the new ones belong there, too, move them with Quality Control > Move. \"Study\" takes along all that is "
    "still here, \"Series\" all of a series, and \"Selected Images\" only what you have selected. Set the level "
    "\"Study\" there, and select the one that has the others. If none has them any more, select the patient. Where "
    "\"Move\" is grey, \"Change Patient/Study Values\" brings them there.";

constexpr const char* adviceToCorrect = "\n\nIf so, select it where it is now, and correct it again with Quality "
                                        "Control > Edit.";

std::string GetUid(const DMDicomTreeElement& study) { // also of an image's
    return study.GetAttributeValue(tag::StudyInstanceUID, Relatives::Ancestors).value_or("");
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

void AddImages(DiskNote::Fields& fields, const char* name, const std::set<std::string>& images) {
    for (const std::string& uid : images)
        fields[name] += uid + '\\';
}

std::set<std::string> GetImages(const DiskNote& note, const char* name) {
    const auto images = note.GetFields().find(name);
    const auto uids = SplitString(images != note.GetFields().end() ? images->second : "", '\\');
    return {uids.begin(), uids.end() - 1}; // after the last backslash nothing comes
}

template <class Result>
bool IsReady(const std::future<Result>& result) {
    return result.wait_for(0s) == std::future_status::ready;
}

// Nothing takes the place of a stack that has grown itself: he would not see the slices that have come there.
DealtImages FindUnseen(const DMDisplaySetManager& displaySets, const DMDicomTreeElement& study,
                       const std::set<std::string>& known, const std::set<const DMImage*>& shown) {
    const auto isShown = [&](const auto& frame) { return shown.contains(frame->GetImage()); };
    const auto isKnown = [&](const auto& frame) { return known.contains(GetImageUid(*frame->GetImage())); };
    const auto isUnseen = [&](const auto& frame) { return !isKnown(frame) && !isShown(frame); };
    DealtImages first;
    for (auto* const set : displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Excluded)) {
        if (set->GetSeries()->GetParent() != &study || HasExaminationRecord(*set->GetSeries()))
            continue;
        const auto& frames = set->GetFrameList();
        const auto unseen = std::ranges::find_if(frames, isUnseen);
        if (unseen == frames.end())
            continue;
        const bool isStack = frames.GetFirstFrame()->IsStackModality();
        const bool isStackShown = isStack && std::ranges::any_of(frames, isShown);
        if (isStackShown && std::ranges::any_of(frames, isKnown))
            return {};
        if (!isStackShown && !first.displaySet)
            first = {set, isStack ? nullptr : &**unseen};
    }
    return first;
}

std::set<std::string> FindUnknown(const std::set<std::string>& images, const std::set<std::string>& known) {
    std::set<std::string> unknown;
    std::ranges::set_difference(images, known, std::inserter(unknown, unknown.end()));
    return unknown;
}

bool IsFormer(const DiskNote& study) {
    return study.GetFields().contains(field::newPlace);
}

// Somebody else may have moved on what the user has moved.
std::optional<NewPlace> FindOtherPlace(const DiskNote& formerStudy, const DMDicomTreeElement& study,
                                       const std::set<std::string>& present, const DMArchiveLocation& archive,
                                       const std::stop_token& stop) {
    const auto away = FindUnknown(GetImages(formerStudy, field::moved), present);
    auto place = away.empty() ? std::nullopt : FindNewPlace(study, archive, away, stop);
    if (!place || place->patient == formerStudy.Get(field::newPlace))
        return std::nullopt;
    place->others.clear(); // of which he need not know
    return place;
}

DiskNote::Fields NoteGivenValues(const DMDicomAttributesContainer& newValues) {
    DiskNote::Fields fields;
    for (const auto tag : GetCorrectableTags(level::Study, ""))
        if (const auto* const given = newValues.FindAttribute(tag))
            fields[field::given + XmlTagName(tag)] = given->GetValue();
    return fields;
}

// Which the device does not know
std::string DescribeGivenValues(const DiskNote& formerStudy) {
    std::string lines;
    for (const auto tag : GetCorrectableTags(level::Study, ""))
        if (const auto given = formerStudy.GetFields().find(field::given + XmlTagName(tag));
            given != formerStudy.GetFields().end())
            lines += "\nYou had given them " + NameValue(tag, given->second);
    return lines;
}

bool IsKnown(const PatientChange& furtherPatient, const DiskNote& study) {
    const auto known = study.GetFields().find(field::furtherPatient);
    return known != study.GetFields().end() && known->second == furtherPatient.present;
}

// Empty when all is as it was. A name that was corrected is news only with others, or when it had not been asked for;
// sides, descriptions and the like only then. That a device has sent the study for another patient, too, is news by
// itself: reports and comments did not go with it.
std::string DescribeChanges(const ImageChanges& changes, const std::optional<NewPlace>& newPlace,
                            const std::set<std::string>& known, const DiskNote& study) {
    const std::string since = IsFormer(study) ? "since you moved some to " + study.Get(field::newPlace) + ": "
                                              : "since you marked it as diagnosed: ";
    std::string news;
    if (const auto come = FindUnknown(changes.added, known); !come.empty()) {
        news = "\nImages that have come " + since + std::to_string(come.size());
        for (const std::string& series : changes.extendedSeries)
            news += "\nSeries: " + series;
        if (const auto others = FindUnknown(come, GetImages(study, field::moved)).size(); others < come.size())
            news +=
                "\nImages among them that you had moved, and that are back: " + std::to_string(come.size() - others) +
                DescribeGivenValues(study);
    }
    if (const auto count = FindUnknown(changes.removed, known).size(); count > 0)
        news += "\nImages that are gone " + since + std::to_string(count);
    const bool isUnasked = study.GetFields().contains(field::unasked);
    const bool isToldByPlace = newPlace && changes.patient && newPlace->patient == changes.patient->present;
    const auto& further = changes.furtherPatient;
    if (further && !isUnasked && (!news.empty() || !IsKnown(*further, study)))
        news += "\nIt has come for another patient, too, " + since + further->present +
                "\nReports and comments stay with the patient for whom they were stored.";
    else if (changes.patient && !isToldByPlace && (isUnasked || !news.empty()))
        news += std::string("\nWhen you ") + (IsFormer(study) ? "moved some" : "marked it") + ", it was listed as " +
                changes.patient->former + ". Now it belongs to " + changes.patient->present + ".";
    if (isUnasked && changes.addedReports > 0)
        news += "\nReports and comments of others that you may not have seen: " + std::to_string(changes.addedReports);
    if (isUnasked)
        for (const std::string& correction : changes.corrections)
            news += "\nCorrected since you opened it: " + correction;
    return news;
}

bool IsAnyLeft(const std::set<std::string>& listed, const ImageChanges& changes) {
    return !changes.added.empty() || changes.removed.size() + changes.removedDocuments.size() < listed.size();
}

std::string DescribeNewPlace(const NewPlace& place, const std::optional<PatientChange>& change,
                             std::size_t othersThere) {
    const std::string owner = !place.patient.empty() ? "a study of " + place.patient
                              : change               ? "another study of " + change->former
                                                     : "another study of this patient";
    return "\n\nImages of it that are in " + owner + " now: " + std::to_string(place.movedImages) +
           (othersThere > 0 ? "\nOther images in that study: " + std::to_string(othersThere) : "");
}

bool WantsToSee(const std::string& text, const std::string& question) {
    return platform::ShowMessageBox({.text = text + "\n\n" + question,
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

void LateImages::GoOnWithLastSession() {
    for (const DiskNote& note : DiskNote::FindLeft(noteSubject))
        try {
            if (const auto* const archive = FindPresent(ReadNotedArchive(note), document.GetArchiveLocations()))
                FollowNoted(note, *archive);
            else // it has been removed
                note.Done();
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception);
            note.Done();
        }
}

void LateImages::Follow(const DMDicomTreeElement& study, const ImageChanges& known) {
    const auto followed = Find(study);
    const auto earlier = followed != studies.end() ? followed->note : std::nullopt;
    Forget(followed);
    const DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    const auto* const archive = profile.GetArchiveLocation();
    const bool isKnown = !study.GetChildren().empty(); // else it is not clear what has been read
    if (!isKnown || !archive || archive->GetLocationType() != ArchiveLocationType::Archive)
        return;
    auto images = known.added;
    images.insert(known.removed.begin(), known.removed.end());
    auto fields = NoteStudy(study, profile);
    AddImages(fields, field::known, images);
    if (known.areUnknown) {
        fields[field::unasked] = "Y";
        NoteKnownValues(fields, study);
    }
    if (known.furtherPatient)
        fields[field::furtherPatient] = known.furtherPatient->present;
    if (earlier)
        KeepArchiveName(fields, *earlier);
    Follow(study, std::move(fields));
}

void LateImages::FollowFormerStudy(const std::vector<DMDicomTreeElement*>& images, const std::string& newPlace,
                                   const DMDicomAttributesContainer& newValues, bool isTold) {
    auto change = NoteGivenValues(newValues);
    change[field::newPlace] = newPlace;
    UpdateFormerStudies(images, change);
    const DMDicomTreeElement& study = *images.front()->GetAncestor(level::Study);
    const auto known = Find(study);
    const auto earlier = known != studies.end() ? known->note : std::nullopt;
    auto fields = NoteFormerStudy(images, *document.GetPACSProfileManager().GetSelectedProfile(), earlier);
    if (earlier && !IsFormer(*earlier) && StaysAny(fields))
        return; // he has marked it, and is told of all that comes
    if (!StaysAny(fields))
        Forget(Find(GetUid(study), GetArchiveName(), true)); // he is told of the images instead
    fields.merge(change);
    auto moved = earlier ? GetImages(*earlier, field::moved) : std::set<std::string>();
    for (const auto* const image : images)
        moved.insert(GetImageUid(*image));
    AddImages(fields, field::moved, moved);
    Follow(study, std::move(fields));
    if (isTold)
        studies.back().askedAgain = std::chrono::steady_clock::now() + timeToDecide;
}

// He may have moved them to somebody else first, by mistake. Moving them back is another matter.
void LateImages::UpdateFormerStudies(const std::vector<DMDicomTreeElement*>& images, const DiskNote::Fields& change) {
    for (Study& study : studies) {
        if (!study.note || !IsFormer(*study.note))
            continue;
        auto fields = study.note->GetFields();
        const auto moved = GetImages(*study.note, field::moved);
        const auto newPlace = change.find(field::newPlace);
        if ((newPlace != change.end() && newPlace->second == FormatOwner(fields)) ||
            std::ranges::none_of(images, [&](const auto* image) { return moved.contains(GetImageUid(*image)); }))
            continue;
        for (const auto& [name, value] : change)
            fields[name] = value;
        Renew(study, std::move(fields));
    }
}

void LateImages::FollowFormerPatient(const DMDicomTreeElement& patient, const DMDicomAttributesContainer& newValues) {
    for (const auto& study : patient.GetChildren()) {
        auto fields = NoteNewPatient(*study, *document.GetPACSProfileManager().GetSelectedProfile(), newValues);
        UpdateFormerStudies(study->GetDescendants(level::Image), {{field::newPlace, FormatOwner(fields)}});
        FollowCorrection(*study, std::move(fields));
    }
}

void LateImages::FollowCorrected(DMDicomTreeElement& element, const DMDicomAttributesContainer& newValues) {
    auto& study = element.GetLevel() == level::Study ? element : *element.GetAncestor(level::Study);
    auto fields = NoteCorrected(element, *document.GetPACSProfileManager().GetSelectedProfile(), newValues);
    if (fields.empty())
        return;
    if (element.GetLevel() == level::Study)
        UpdateFormerStudies(study.GetDescendants(level::Image), NoteGivenValues(newValues));
    FollowCorrection(study, std::move(fields));
}

void LateImages::FollowCorrection(const DMDicomTreeElement& study, DiskNote::Fields fields) {
    if (const auto earlier = Find(GetUid(study), GetArchiveName(), true); earlier != studies.end())
        AddEarlierCorrection(fields, *earlier->note);
    Follow(study, std::move(fields));
}

void LateImages::Follow(const DMDicomTreeElement& study, DiskNote::Fields fields) {
    fields.try_emplace(field::description, DescribeStudy(study));
    fields[field::marked] = std::to_string(Clock::now().time_since_epoch().count());
    FollowNoted(DiskNote(noteSubject, std::move(fields)),
                *document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation());
}

void LateImages::FollowNoted(DiskNote note, const DMArchiveLocation& archive) {
    const std::string uid = note.Get(XmlTagName(tag::StudyInstanceUID));
    Forget(Find(uid, archive.GetName(), IsCorrection(note))); // a program that was killed may have left two notes
    const Clock::duration marked(std::strtoll(note.Get(field::marked).c_str(), nullptr, 10));
    studies.push_back({.uid = uid,
                       .archive = archive.GetName(),
                       .listed = ReadNotedImages(note),
                       .known = GetImages(note, field::known),
                       .marked = Clock::time_point(marked),
                       .note = std::move(note)});
}

// Others have moved it, and it has kept its mark. What they move there later is in no list of unread studies.
void LateImages::FollowNewPlace(const Study& study, const NewPlace& place) {
    if (IsFormer(*study.note) || Find(place.study, study.archive) != studies.end())
        return;
    auto fields = NoteNewPlace(*study.note, place);
    if (!place.patient.empty())
        fields[field::description] = place.patient + ", formerly " + fields[field::description];
    DiskNote note(noteSubject, std::move(fields));
    studies.push_back({.uid = place.study,
                       .archive = study.archive,
                       .listed = ReadNotedImages(note),
                       .marked = study.marked,
                       .note = std::move(note)});
    for (const auto& seen : {study.listed, study.known}) // which may follow later
        AddKnown(studies.back(), FindUnknown(seen, studies.back().listed));
}

void LateImages::Forget(const DMDicomTreeElement& study) {
    Forget(Find(study));
}

void LateImages::Forget(Studies::iterator study) {
    if (study == studies.end())
        return;
    if (study->note)
        study->note->Done();
    studies.erase(study);
}

void LateImages::OnMovedOrDeleted(const std::vector<DMDicomTreeElement*>& images, const std::string& newStudy) {
    std::map<std::string, std::set<std::string>> imagesByStudy;
    for (const auto* const image : images)
        for (const std::string& study : {GetUid(*image), newStudy})
            imagesByStudy[study].insert(GetImageUid(*image));
    for (Study& study : studies)
        if (const auto changed = imagesByStudy.find(study.uid); changed != imagesByStudy.end() && study.note)
            AddKnown(study, changed->second);
}

void LateImages::AddKnown(Study& study, const std::set<std::string>& images) {
    const auto added = FindUnknown(images, study.known);
    if (added.empty())
        return;
    auto fields = study.note->GetFields();
    AddImages(fields, field::known, added);
    Renew(study, std::move(fields));
    study.known.insert(added.begin(), added.end());
}

void LateImages::Renew(Study& study, DiskNote::Fields fields) {
    std::exchange(study.note, DiskNote(noteSubject, std::move(fields)))->Done();
}

LateImages::Studies::iterator LateImages::Find(const std::string& uid, const std::string& archive, bool isCorrection) {
    const auto isIn = [&](const Study& followed) { // or in the successor of its archive
        return followed.archive == archive || (followed.note && ReadNotedArchive(*followed.note).GetName() == archive);
    };
    return std::ranges::find_if(studies, [&](const Study& followed) {
        return followed.uid == uid && isIn(followed) && (followed.note && IsCorrection(*followed.note)) == isCorrection;
    });
}

LateImages::Studies::iterator LateImages::Find(const DMDicomTreeElement& study) {
    return Find(GetUid(study), GetArchiveName());
}

LateImages::Studies::iterator LateImages::Find(const Answer& answer) {
    return std::ranges::find_if(
        studies, [&](const Study& study) { return study.marked == answer.marked && study.uid == answer.study; });
}

std::string LateImages::GetArchiveName() const {
    const auto* const archive = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    return archive ? archive->GetName() : "";
}

void LateImages::Look() {
    std::vector<Question> questions;
    for (Study& study : studies) {
        if (!study.note)
            continue;
        const DMArchiveLocation noted = ReadNotedArchive(*study.note);
        const auto* const archive = FindPresent(noted, document.GetArchiveLocations());
        if (!archive)
            continue;
        study.archive = archive->GetName(); // an administrator may have renamed it
        questions.push_back({study.marked, *study.note, *archive});
        if (const auto* const successor = FindByName(document.GetArchiveLocations(), noted.GetName());
            successor && successor != archive && successor->GetLocationType() == ArchiveLocationType::Archive)
            questions.push_back({study.marked, *study.note, *successor}); // to which scanners send by now
    }
    if (questions.empty())
        return;
    if (answers.valid()) {
        isToLookAgain = true;
        return;
    }
    answers = std::async(std::launch::async, &LateImages::Ask, std::move(questions), stop.get_token());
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
        if (study->note && IsFormer(*study->note)) { // the images do not tell that they are late: he is told of them
            AddKnown(*study, study->told);
            continue;
        }
        extendedStudy = study->uid;
        const auto known = study->listed;
        if (study->note)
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

std::vector<LateImages::Answer> LateImages::Ask(const std::vector<Question>& questions, const std::stop_token& stop) {
    std::vector<Answer> answers;
    std::set<std::string> silentArchives; // which are left alone until the next time
    for (const auto& [marked, note, archive] : questions) {
        Answer& answer = answers.emplace_back(marked, note.Get(XmlTagName(tag::StudyInstanceUID)),
                                              Clock::now() - marked, archive.GetName());
        if (silentArchives.contains(archive.GetName()))
            continue;
        try {
            const auto patient = ReadNotedStudy(note);
            const auto& study = *patient->GetChildren().front();
            const auto records = IsFormer(note) ? Records::Counted : Records::LeftOut;
            ImageChanges changes = RememberImages(study, archive, ReadWantedSeries(note), records)(stop);
            if (!archive.IsSameArchive(ReadNotedArchive(note))) { // what a new one has not got yet is not gone
                changes.removed.clear();
                changes.removedDocuments.clear();
            }
            const auto known = GetImages(note, field::known);
            if (const auto gone = FindUnknown(changes.removed, known); !gone.empty()) {
                answer.newPlace = FindNewPlace(study, archive, gone, stop);
            } else if (!changes.removed.empty() && !FindUnknown(changes.added, known).empty()) {
                answer.newPlace = FindNewPlace(study, archive, changes.removed, stop);
                if (answer.newPlace) // which he has seen, or chosen himself
                    answer.newPlace->others.clear();
            } else if (IsFormer(note) && !FindUnknown(changes.added, known).empty()) {
                answer.newPlace = FindOtherPlace(note, study, changes.added, archive, stop);
            }
            answer.changes = std::move(changes);
        } catch (const DMException& exception) {
            LogException(LogLevel::Warn, exception);
            silentArchives.insert(archive.GetName());
        }
    }
    return answers;
}

LateImages::News LateImages::Describe(const Study& study, const std::string& changes, const Answer& answer) {
    const auto& newPlace = answer.newPlace;
    const bool isAnyLeft = IsAnyLeft(study.listed, *answer.changes);
    const bool isAnyNew = !FindUnknown(answer.changes->added, study.known).empty();
    const auto othersThere = newPlace ? FindUnknown(newPlace->others, study.known).size() : 0;
    News news{.text = study.note->Get(field::description) + "\n" + changes, .isInNewPlace = othersThere > 0};
    if (newPlace)
        news.text += DescribeNewPlace(*newPlace, answer.changes->patient, othersThere);
    else if (!isAnyLeft)
        news.text += "\n\nThe archive has no others of this study.";
    if (!news.isInNewPlace && isAnyNew && (newPlace || IsFormer(*study.note)))
        news.text += adviceToMove;
    if (news.isInNewPlace)
        news.question = isAnyNew ? "Show that study now, and this one at your next step?" : "Show that study now?";
    else if (isAnyLeft)
        news.question = answer.changes->furtherPatient ? "List both patients now?" : "Show this study now?";
    return news;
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
    TellOfLostCorrections(told);
    for (const Answer& answer : told) {
        const auto found = Find(answer);
        if (found == studies.end() || std::chrono::steady_clock::now() < found->askedAgain || IsOpened(found->uid))
            continue;
        const bool isAboutImages = answer.changes && !IsCorrection(*found->note);
        const std::string changes =
            isAboutImages ? DescribeChanges(*answer.changes, answer.newPlace, found->known, *found->note) : "";
        const bool isOver = answer.age > (answer.changes && changes.empty() ? timeOfScanners : timeOfReaders);
        if (found->note->IsDone() || (changes.empty() && isOver)) {
            Forget(found);
            continue;
        }
        if (changes.empty())
            continue;
        found->askedAgain = std::chrono::steady_clock::now() + timeToDecide; // he has them still before him
        found->told = answer.changes->added;
        auto fields = found->note->GetFields();
        fields.erase(field::unasked);
        if (answer.changes->furtherPatient)
            fields[field::furtherPatient] = answer.changes->furtherPatient->present;
        if (fields != found->note->GetFields())
            Renew(*found, std::move(fields));
        const Study study = *found; // while the user is asked, others may come
        const News news = Describe(study, changes, answer);
        if (news.question.empty()) {
            platform::ShowMessageBox(news.text);
            if (answer.newPlace)
                FollowNewPlace(study, *answer.newPlace);
        } else if (WantsToSee(news.text, news.question)) {
            if (answer.newPlace)
                FollowNewPlace(study, *answer.newPlace);
            if (!news.isInNewPlace)
                return Open(study.uid, answer.archive); // once it is there, he has seen them
            if (const auto present = Find(study.uid, study.archive); present != studies.end() && present->note) {
                AddKnown(*present, answer.changes->removed);
                present->askedAgain = {};
            }
            return Open(answer.newPlace->study, answer.archive);
        } else if (!isOver) {
            continue;
        }
        Forget(Find(study.uid, study.archive));
    }
}

// A device often sends all studies of a patient again.
void LateImages::TellOfLostCorrections(const std::vector<Answer>& answers) {
    std::string lost;
    for (const Answer& answer : answers) {
        const auto found = Find(answer);
        if (found == studies.end() || !IsCorrection(*found->note) || found->note->IsDone() || !answer.changes)
            continue;
        const std::string values = DescribeLostCorrections(*found->note, *answer.changes);
        if (values.empty())
            continue;
        lost += "\n\n" + found->note->Get(field::description) + values;
        Forget(found);
    }
    if (!lost.empty())
        platform::ShowMessageBox("The archive does not have this any more as you corrected it. The device may have "
                                 "sent it once more." +
                                 lost + adviceToCorrect);
}

DMPACSProfile* LateImages::FindInterruptedList() const {
    auto& profiles = document.GetPACSProfileManager();
    return profiles.GetSelectedProfile() == profiles.GetDefaultProfile() && IsOpened(extendedStudy)
               ? interruptedList.Get()
               : nullptr;
}

void LateImages::Open(const std::string& study, const std::string& archive) {
    extendedStudy = study;
    auto& profiles = document.GetPACSProfileManager();
    if (profiles.GetSelectedProfile() != profiles.GetDefaultProfile())
        interruptedList = profiles.GetSelectedProfile();
    const DMDicomAttribute key(tag::StudyInstanceUID, study);
    platform::RunApplicationCommand(command::ClearImageDisplay);
    document.GetQueries().QueryWithAdHocProfile(
        DMSearchFilter("", {key}, false), DMSelectionFilter(SelectionType::MatchingStudies, {key}), false, archive);
}
