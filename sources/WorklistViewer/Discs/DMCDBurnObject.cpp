#include "WorklistViewer/Discs/DMCDBurnObject.h"

#include "Disctor/Disctor.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Images/Corrections.h"
#include "StudyDataModel/Images/DMImage.h"
#include "WorklistViewer/Discs/DiscContent.h"
#include "WorklistViewer/Discs/DiscDialogs.h"
#include "WorklistViewer/Discs/DiscFiller.h"
#include "WorklistViewer/Discs/DiscViewer.h"
#include "WorklistViewer/Discs/StoredMarks.h"

namespace {

constexpr unsigned wantsMoreImages = 4082;

constexpr int diagnosticQuality = 0; // of an archive location's images
constexpr int reviewQuality = 2;

// "111 of 151 images of Doe, John (4711), study of 24-12-2026", a line for each study
std::string CountMissing(const std::set<std::string>& missing, const std::map<std::string, std::string>& studies) {
    std::map<std::string, std::pair<int, int>> counts;
    for (const auto& [uid, study] : studies) {
        auto& [lost, all] = counts[study];
        lost += missing.contains(uid) ? 1 : 0;
        ++all;
    }
    std::string text;
    for (const auto& [study, count] : counts)
        if (count.first > 0)
            text += std::to_string(count.first) + " of " + std::to_string(count.second) + " images of " + study + "\n";
    return text;
}

// Others will diagnose from the disc. What is not loaded yet comes in full quality; the rest is as the user has it.
bool IsQualitySufficient(const DMLumedraWorkflow::Elements& images, const DMPACSProfile& profile) {
    const auto isLoaded = [](const DMDicomTreeElement* element) {
        const auto* const image = dynamic_cast<const DMImage*>(element);
        return image && image->GetDataset();
    };
    const DMArchiveLocation* const location = profile.GetArchiveLocation();
    return !location || location->GetImageQuality() != reviewQuality || std::ranges::none_of(images, isLoaded) ||
           Ask("Some of the images have been loaded in review quality, which is not meant for diagnosis.\n"
               "After a refresh of the work list they can be copied in full quality.\nCopy them as they are?",
               true);
}

// Whoever makes a disc for a patient may have forgotten that another's waits for more images.
bool WantsSameDisc(const std::string& disc, const DiscPatients& others) {
    return Ask(disc + " waits for more images.\nShall the images of " + GetNames(others) + " go on the same CD?", true);
}

// None when the user gives it up.
std::optional<DiscContent> ReadContent(const DiscSession& disc) {
    std::optional<DiscContent> content;
    const auto read = [&](const std::stop_token& stop) {
        content.emplace(disc, stop);
        return !stop.stop_requested();
    };
    if (!LetUserWaitFor([] { return "Reading what the CD holds..."; }, read))
        content.reset();
    return content;
}

// Whoever does not want the disc as it is begins another one, which is to have all of it.
std::string AskForAllStudies(const DiscContent& content) {
    std::string studies;
    for (const DMDicomTreeElement* const study : content.GetWorkList().GetStudies())
        studies += "\n" + DescribeStudy(*study);
    return "copy all studies of this CD again:" + studies;
}

// Whoever opens the disc would take a part of the study for all of it.
bool WantsMixedPatients(const DiscContent& content) {
    const auto patients = content.FindMixedPatients();
    if (patients.empty())
        return true;
    return Ask(
        "Images of one study name several patients: " + GetNames(patients) +
            "\nOthers will see two studies. If it is one person, give all of them his name, with Quality Control "
            "> Edit > Patient or in the archive itself, and " +
            AskForAllStudies(content) + "\n\nWrite the CD all the same?",
        true);
}

// Whoever hands the CD out reads whose images are on it.
bool BurnDisc(const DiscSession& disc, const std::string& description) {
    const bool isBurned = LetUserWaitFor([] { return "Writing the CD..."; },
                                         [&](const std::stop_token&) { return BurnCDNow(disc.GetNumber(), 1) != 0; });
    if (isBurned)
        ShowWritten(description);
    else
        ShowFailure();
    return isBurned;
}

// So that neighbouring slices are on one disc when a study needs several.
void SortByNumbers(std::vector<DMImage*>& images) {
    std::map<const DMDicomTreeElement*, std::size_t> studies; // in their order
    for (const auto* const image : images)
        studies.try_emplace(image->GetAncestor(level::Study), studies.size());
    const auto getNumber = [](const DMDicomTreeElement& element, std::uint32_t tag) {
        return LeadingInteger(element.GetAttributeValue(tag).value_or(""));
    };
    std::ranges::stable_sort(images, {}, [&](const DMImage* image) {
        const DMDicomTreeElement& series = *image->GetParent();
        return std::tuple(studies.at(series.GetParent()), getNumber(series, tag::SeriesNumber),
                          series.GetAttributeValue(tag::SeriesInstanceUID), getNumber(*image, tag::InstanceNumber));
    });
}

} // namespace

void DMCDBurnObject::CopyToCD(const std::vector<DMDicomTreeElement*>& elements, const DMPACSProfile& profile) {
    // They may go while the user answers questions.
    const std::vector<platform::WeakPointer<DMDicomTreeElement>> references(elements.begin(), elements.end());
    const DiscPatients patients = FindPatients(elements);
    Studies studies;
    for (const DMDicomTreeElement* const image : elements)
        studies[GetUids(*image)] = DescribeStudy(*image, document.GetDisplaySets());
    if (!IsQualitySufficient(elements, profile))
        return;
    const auto getImages = [&] {
        DMLumedraWorkflow::Elements images;
        for (const auto& reference : references)
            if (DMDicomTreeElement* const image = reference.Get())
                images.push_back(image);
        return images;
    };
    const auto getOthers = [&] {
        auto others = getImages();
        std::erase_if(others, [&](const auto* image) { return copied.contains(GetUids(*image)); });
        return others;
    };
    const auto marks = FindStoredMarks(getImages(), *profile.GetArchiveLocation(), document);
    if (!marks)
        return;
    if (disc) {
        auto content = ReadContent(*disc);
        if (!content)
            return;
        content->ExpectAnew(getImages());
        if (!content->HasAll(patients) && !WantsSameDisc(content->Describe(), patients))
            disc.reset();
        // What is chosen again is copied again, but for the part of a study that the disc before this one has.
        std::erase_if(copied, [&](const std::string& uids) {
            return content->GetFiles().contains(uids) || !content->HasAnyOf(GetStudyUid(uids));
        });
    }
    if (!disc) {
        wholeStudies.Clear();
        copied.clear();
        if (!OfferEarlierDiscs(profile) || getOthers().empty() || !BeginDisc())
            return;
        if (!AddViewer(*disc))
            return LeaveDisc();
    }
    wholeStudies.Add(getImages(), profile);

    if (!Fill(getOthers(), studies, *marks, profile))
        return;
    const int answer = platform::ShowMessageBox({.text = platform::LoadString(wantsMoreImages),
                                                 .buttons = platform::MessageBoxButtons::YesNoCancel,
                                                 .icon = platform::MessageBoxIcon::Information});
    if (answer == platform::IDYES ||
        (answer == platform::IDNO &&
         !WantsNoLaterImages(wholeStudies, "If not, it waits: copy the study to the CD again to add them.")))
        return;
    if (answer == platform::IDNO)
        if (const auto content = ReadContent(*disc);
            content && WantsMixedPatients(*content) && BurnDisc(*disc, content->Describe()))
            TellLaterImages(wholeStudies);
    disc.reset();
}

// Discs that could not be written, or not be finished, before. False when one of them fails again or the
// user gives up.
bool DMCDBurnObject::OfferEarlierDiscs(const DMPACSProfile& profile) {
    for (const std::int32_t number : DiscSession::FindAll()) {
        const DiscSession earlier(number);
        const auto content = ReadContent(earlier);
        if (!content)
            return false;
        const std::string description = content->Describe();
        const WholeStudies whole = FindWholeStudies(*content, profile);
        if (content->GetFiles().empty()) {
            earlier.Remove();
        } else if (Ask(description + " has not been burned yet.\nShall it be burned now?",
                       !content->IsComplete() || !content->FindMixedPatients().empty()) &&
                   IsStillWanted(*content, whole)) {
            if (!BurnDisc(earlier, description))
                return false;
            TellLaterImages(whole);
            for (const auto& [uids, source] : content->GetWanted()) // another archive may name another patient
                if (content->GetFiles().contains(uids) && source.archive == profile.GetArchiveLocation()->GetName())
                    copied.insert(uids);
        } else if (Ask(description + " is not burned.\nShall it be removed from this computer?", true)) {
            earlier.Remove();
        }
    }
    return true;
}

// With the archive that a study of the disc is from.
DMPACSProfile DMCDBurnObject::FindSource(const DiscContent& content, const DMDicomTreeElement& study,
                                         const DMPACSProfile& profile) const {
    DMPACSProfile source = profile;
    if (auto* const location = document.GetArchiveLocations().FindArchiveLocation(content.GetSource(study).archive))
        source.SetArchiveLocation(location);
    return source;
}

// What has waited, or been filled for a while, is asked about before it is written.
bool DMCDBurnObject::IsStillWanted(const DiscContent& content, const WholeStudies& studies) {
    return WantsNoLaterImages(studies, "If not, have it removed, and " + AskForAllStudies(content)) &&
           WantsMixedPatients(content);
}

// The others go on the next one.
bool DMCDBurnObject::WriteFullDisc(const DiscContent& content, const DMPACSProfile& profile) {
    const WholeStudies studies = FindWholeStudies(content, profile);
    if (!IsStillWanted(content, studies)) {
        Show("This CD is not written, and nothing goes on the next one.\nIts images are kept: the next \"Copy to CD\" "
             "offers them again.");
        return false;
    }
    if (BurnCDNow(disc->GetNumber(), 0) == 0) {
        ShowFailure();
        return false;
    }
    ShowWritten(content.Describe());
    TellLaterImages(studies);
    if (content.IsComplete()) // else its study goes on
        for (const DMDicomTreeElement* const study : content.GetWorkList().GetStudies())
            wholeStudies.Remove(study->GetAttributeValue(tag::StudyInstanceUID).value_or(""));
    return true;
}

// Somebody may have had to fetch an empty disc first.
void DMCDBurnObject::TellLaterImages(const WholeStudies& studies) const {
    try {
        if (const std::string later = studies.DescribeLaterImages(); !later.empty() && later != knownLaterImages)
            platform::ShowMessageBox(
                "This CD is not complete. While it was being written, the archive has got more:\n" + later +
                "\nCopy the study to another CD once all are there.");
    } catch (const DMException& exception) { // the user does not wait for the answer
        LogException(LogLevel::Warn, exception);
    }
}

// Of a disc that lacks images anyway, the user knows.
WholeStudies DMCDBurnObject::FindWholeStudies(const DiscContent& content, const DMPACSProfile& profile) const {
    WholeStudies studies;
    for (const DMDicomTreeElement* const study : content.GetWorkList().GetStudies())
        if (content.IsComplete() && content.GetSource(*study).isOfWholeStudy)
            studies.Add(*study, FindSource(content, *study, profile));
    return studies;
}

// Scanners may have sent more while the disc was filled, or waited. False when it is not to be written without them.
bool DMCDBurnObject::WantsNoLaterImages(const WholeStudies& studies, const std::string& otherwise) {
    try {
        knownLaterImages = studies.DescribeLaterImages();
        return knownLaterImages.empty() || Ask("Meanwhile the archive has got more:\n" + knownLaterImages +
                                                   "\nWrite the CD without them? " + otherwise,
                                               true);
    } catch (const DMException& exception) { // the user does not wait for the answer
        LogException(LogLevel::Warn, exception);
        return false;
    }
}

bool DMCDBurnObject::BeginDisc() {
    std::int32_t number = 0;
    if (RetrieveSessionSettings(&number, 0) == 0)
        return false;
    disc.emplace(number);
    return true;
}

void DMCDBurnObject::LeaveDisc() {
    if (disc->GetDicomFiles().empty())
        disc->Remove();
    disc.reset();
}

// False when nothing more is to happen to the disc now. The next hospital would take a part of a study for all of it,
// so the user decides whether a disc without the rest is any good.
bool DMCDBurnObject::Fill(const std::vector<DMDicomTreeElement*>& elements, const Studies& studies,
                          const StoredMarks& marks, const DMPACSProfile& profile) {
    const auto observer = document.GetOperations().CreateObserver();
    observer->EnablePosting(false);
    DMArchiveLocation location = *profile.GetArchiveLocation();
    location.SetImageQuality(diagnosticQuality);
    DMPACSProfile fullQuality = profile;
    fullQuality.SetArchiveLocation(&location);
    // A query that is still under way may replace the images.
    const ListedValues listed = GetListedValues(elements);
    DiscFiller::Images images;
    Uids unavailable;
    auto loaded = DMLumedraWorkflow(observer).LoadImagesAndWait(elements, fullQuality);
    SortByNumbers(loaded);
    for (DMImage* const image : loaded) {
        images.emplace_back(GetUids(*image), image);
        if (!image->GetDataset())
            unavailable.insert(GetUids(*image));
    }
    const auto goesOnWithout = [&](const Uids& lost) {
        const auto failures = observer->GetFailures();
        const std::string text = "Not all images can be copied to the CD. Missing:\n" + CountMissing(lost, studies) +
                                 (failures.empty() ? "" : "\n" + failures.front().reason + "\n");
        if (lost.size() < images.size() || !disc->GetDicomFiles().empty())
            return Ask(text + "\nGo on without them?", true);
        platform::ShowMessageBox(text, platform::MessageBoxIcon::Error);
        return false;
    };
    const bool isGivenUp = observer->IsCancelled() || (!unavailable.empty() && !goesOnWithout(unavailable));
    if (isGivenUp) {
        if (disc->GetDicomFiles().empty())
            LeaveDisc(); // else it is as it was, and waits for other images
        return false;
    }
    NoteWanted(listed, studies, location.GetName());
    const auto writeFullDisc = [&](const DiscContent& content) { return WriteFullDisc(content, profile); };
    if (!DiscFiller(*disc, marks, copied, writeFullDisc).Add(images)) {
        LeaveDisc();
        return false;
    }
    Uids lost; // of which some have come, and did not get on the disc
    for (const auto& [uid, study] : studies)
        if (!copied.contains(uid))
            lost.insert(uid);
    if (lost.size() > unavailable.size() && !goesOnWithout(lost)) {
        LeaveDisc();
        return false;
    }
    return true;
}

DMCDBurnObject::ListedValues DMCDBurnObject::GetListedValues(const std::vector<DMDicomTreeElement*>& images) {
    ListedValues listed;
    for (const DMDicomTreeElement* const image : images) {
        auto& values = listed[GetUids(*image)] = GetCorrectableValues(*image->GetAncestor(level::Study));
        values.merge(GetCorrectableValues(*image->GetAncestor(level::Series)));
    }
    return listed;
}

// Of the studies that these images are from, also what an earlier disc has.
void DMCDBurnObject::NoteWanted(const ListedValues& images, const Studies& studies, const std::string& archive) const {
    Uids begun;
    for (const auto& [uids, listed] : images)
        begun.insert(GetStudyUid(uids));
    WantedImages wanted = ReadWantedImages(*disc);
    for (const auto& [uids, study] : studies)
        if (const std::string uid = GetStudyUid(uids); begun.contains(uid)) {
            wanted[uids].archive = archive;
            wanted[uids].isOfWholeStudy = wholeStudies.Has(uid);
        }
    for (const auto& [uids, listed] : images)
        wanted[uids].listed = listed;
    NoteWantedImages(*disc, wanted);
}
