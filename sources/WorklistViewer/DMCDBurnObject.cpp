#include "WorklistViewer/DMCDBurnObject.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Network/DicomOutput.h"
#include "Disctor/DirectoryRecords.h"
#include "Disctor/DiscSession.h"
#include "Disctor/DiscWriter.h"
#include "Disctor/Disctor.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Operations/FormerPatients.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/FileDialog.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/NativePath.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/DMImage.h"
#include "WorklistViewer/DiscContent.h"

#include <QCoreApplication>
#include <dcmtk/dcmdata/dcdatset.h>

#include <future>

using namespace std::chrono_literals;

namespace {

namespace fs = std::filesystem;

constexpr unsigned addingFailed = 4001;
constexpr unsigned burningFailed = 4010;
constexpr unsigned cannotDelete = 4012;
constexpr unsigned wantsViewer = 4066;
constexpr unsigned wantsNoViewer = 4071;
constexpr unsigned findViewerFile = 4074;
constexpr unsigned wantsMoreImages = 4082;

constexpr int diagnosticQuality = 0; // of an archive location's images
constexpr int reviewQuality = 2;

constexpr const char* viewerFiles[] = {"view-images", "Lumedra", "libQorLogMgr.so", "libDisctor.so"};

bool Ask(const std::string& question, bool defaultIsNo = false) {
    return platform::ShowMessageBox({.text = question,
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Information,
                                     .defaultIsNo = defaultIsNo}) == platform::IDYES;
}

void Show(const std::string& text) {
    platform::ShowMessageBox(text, platform::MessageBoxIcon::None);
}

// Does the work on a thread of its own. False when it fails, or when the user gives it up.
bool LetUserWaitFor(const std::function<std::string()>& getText,
                    const std::function<bool(const std::stop_token&)>& work) {
    std::stop_source stop;
    auto end = std::async(std::launch::async, std::cref(work), stop.get_token());
    const auto isOver = [&] {
        if (stop.stop_requested())
            StopWritingDisc(); // again and again: it may only begin now
        return end.wait_for(0s) == std::future_status::ready;
    };
    if (!platform::LetUserWait({.isOver = isOver, .getText = getText})) {
        stop.request_stop();
        if (!platform::LetUserWait({.isOver = isOver, .getText = [] { return "Stopping..."; }}))
            platform::WaitUntil(isOver);
    }
    return end.get();
}

// The archive's own name for it where discs can have that: at most 8 capital letters, digits and underscores.
std::string GetNameOnDisc(const DMImage& image, std::size_t number) {
    const std::string stem = fs::path(image.GetAttributeValue(tag::FileName).value_or("")).stem().string();
    const std::string name = ToDicomFileId(stem);
    if (!name.empty() && name.size() == stem.size() && name.size() <= 8 && name.find('\\') == std::string::npos)
        return name;
    const std::string digits = std::to_string(number);
    return "IM" + std::string(digits.size() < 6 ? 6 - digits.size() : 0, '0') + digits;
}

// Discs for everybody have pixels that are not compressed, and explicit types of values. What no codec could unpack
// stays as it is.
void SaveForDiscs(DcmDataset& image, const fs::path& path) {
    const bool isPlain = image.canWriteXfer(EXS_LittleEndianExplicit);
    ThrowDicomConditionError(WriteDicomFile(image, path, isPlain ? EXS_LittleEndianExplicit : image.getCurrentXfer()),
                             path.string());
}

// What the image takes on a disc, where its pixels are not compressed.
std::uintmax_t EstimateSize(const DMDataset& image) {
    DcmDataset& dataset = *image.GetDcmDataset();
    const DcmXfer syntax(dataset.getCurrentXfer());
    const std::uintmax_t size = dataset.calcElementLength(syntax.getXfer(), EET_ExplicitLength);
    if (!syntax.isEncapsulated())
        return size;
    std::uint16_t rows = 0, columns = 0, samples = 1, bits = 16;
    std::int32_t frames = 1;
    image.FindUint16(tag::Rows, rows);
    image.FindUint16(tag::Columns, columns);
    image.FindUint16(tag::SamplesPerPixel, samples);
    image.FindUint16(tag::BitsAllocated, bits);
    image.FindSint32(tag::NumberOfFrames, frames);
    return size + std::uintmax_t{rows} * columns * samples * (bits > 8 ? 2 : 1) * std::max(frames, 1);
}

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

// Beside the image of this CD may lie another patient's.
std::string DescribeWritten(const std::string& disc) {
    const fs::path image = GetWrittenImage();
    return disc + " has been written" + (image.empty() ? "" : " to " + image.string()) + ".";
}

std::string DescribeFailure() {
    return platform::LoadString(burningFailed) + ".\nIts images are kept: the next \"Copy to CD\" offers them again.";
}

// Whoever hands the CD out reads whose images are on it.
bool BurnDisc(std::int32_t session, const std::string& description) {
    const bool isBurned = LetUserWaitFor([] { return "Writing the CD..."; },
                                         [&](const std::stop_token&) { return BurnCDNow(session, 1) != 0; });
    Show(isBurned ? DescribeWritten(description) : DescribeFailure());
    return isBurned;
}

// Scanners may have sent more while the disc was filled, or waited. False when it is not to be written without them.
bool WantsNoLaterImages(const WholeStudies& studies, const std::string& otherwise) {
    try {
        const std::string later = studies.DescribeLaterImages();
        return later.empty() ||
               Ask("Meanwhile the archive has got more images:\n" + later + "\nWrite the CD without them? " + otherwise,
                   true);
    } catch (const DMException& exception) { // the user does not wait for the answer
        LogException(LogLevel::Warn, exception);
        return false;
    }
}

} // namespace

void DMCDBurnObject::CopyToCD(const std::vector<DMDicomTreeElement*>& elements, const DMPACSProfile& profile) {
    // They may go while the user answers questions.
    const std::vector<platform::WeakPointer<DMDicomTreeElement>> references(elements.begin(), elements.end());
    const DiscPatients patients = FindPatients(elements);
    Studies studies;
    for (const DMDicomTreeElement* const image : elements)
        studies[GetUids(*image)] = DescribeStudy(*image, document.GetDisplaySets());
    if (!BelongToTheirPatients({elements.begin(), elements.end()}, profile) || !IsQualitySufficient(elements, profile))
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
    if (session) {
        const auto content = ReadContent(DiscSession(*session));
        if (!content)
            return;
        if ((!content->HasAll(patients) && !WantsSameDisc(content->Describe(), patients)) ||
            !IsUpToDate(*content, profile))
            session.reset();
    }
    if (!session) {
        wholeStudies.Clear();
        copied.clear();
        if (!OfferEarlierDiscs(profile) || getOthers().empty() || !BeginDisc())
            return;
        if (!AddViewer())
            return LeaveDisc();
    }
    wholeStudies.Add(getImages(), profile);

    if (!Fill(getOthers(), studies, profile))
        return;
    const int answer = platform::ShowMessageBox({.text = platform::LoadString(wantsMoreImages),
                                                 .buttons = platform::MessageBoxButtons::YesNoCancel,
                                                 .icon = platform::MessageBoxIcon::Information});
    if (answer == platform::IDYES ||
        (answer == platform::IDNO &&
         !WantsNoLaterImages(wholeStudies, "If not, it waits: copy the study to the CD again to add them.")))
        return;
    if (answer == platform::IDNO)
        if (const auto content = ReadContent(DiscSession(*session)))
            BurnDisc(*session, content->Describe());
    session.reset();
}

// Discs that could not be written, or not be finished, before. False when one of them fails again or the
// user gives up.
bool DMCDBurnObject::OfferEarlierDiscs(const DMPACSProfile& profile) {
    for (const std::int32_t number : DiscSession::FindAll()) {
        const DiscSession disc(number);
        const auto content = ReadContent(disc);
        if (!content)
            return false;
        const std::string description = content->Describe();
        if (content->GetUids().empty()) {
            disc.Remove();
        } else if (Ask(description + " has not been burned yet.\nShall it be burned now?", !content->IsComplete()) &&
                   IsUpToDate(*content, profile) && HasWholeStudies(*content, profile)) {
            if (!BurnDisc(number, description))
                return false;
            copied.insert(content->GetUids().begin(), content->GetUids().end());
        } else if (Ask(description + " is not burned.\nShall it be removed from this computer?", true)) {
            disc.Remove();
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

// Quality control may have corrected or moved images since they were copied.
bool DMCDBurnObject::IsUpToDate(const DiscContent& content, const DMPACSProfile& profile) const {
    std::string changes;
    for (const DMDicomTreeElement* const study : content.GetWorkList().GetStudies()) {
        const auto found = DescribeFormerPatients({study}, FindSource(content, *study, profile));
        if (!found)
            return false;
        changes += *found;
    }
    return changes.empty() || Ask("In the archive these images of the CD belong to another patient, or are not in "
                                  "their study:\n" +
                                      changes + "\n\nGo on with this CD all the same?",
                                  true);
}

// False when the user does not want a disc without what the archive has got since an earlier session. Of a disc that
// lacks images anyway, he knows.
bool DMCDBurnObject::HasWholeStudies(const DiscContent& content, const DMPACSProfile& profile) const {
    if (!content.IsComplete())
        return true;
    WholeStudies studies;
    for (const DMDicomTreeElement* const study : content.GetWorkList().GetStudies())
        if (content.GetSource(*study).isOfWholeStudy)
            studies.Add(*study, FindSource(content, *study, profile));
    return WantsNoLaterImages(studies, "If not, have it removed, and copy the study again.");
}

bool DMCDBurnObject::BeginDisc() {
    std::int32_t number = 0;
    if (RetrieveSessionSettings(&number, 0) == 0)
        return false;
    session = number;
    return true;
}

void DMCDBurnObject::LeaveDisc() {
    if (const DiscSession disc(*session); disc.GetDicomFiles().empty())
        disc.Remove();
    session.reset();
}

// False when the user wants no disc without a viewer.
bool DMCDBurnObject::AddViewer() const {
    return !Ask(platform::LoadString(wantsViewer)) ||
           AddViewerFiles(QCoreApplication::applicationDirPath().toStdString()) ||
           Ask(platform::LoadString(wantsNoViewer));
}

bool DMCDBurnObject::AddViewerFiles(const std::string& folder) const {
    for (const char* const& name : viewerFiles)
        if (!AddViewerFile(folder, name)) {
            for (const char* const* added = viewerFiles; added != &name; ++added)
                RemoveRootFile(*session, *added);
            return false;
        }
    return true;
}

// The libraries lie in a folder beside the program's.
bool DMCDBurnObject::AddViewerFile(const std::string& folder, const std::string& name) const {
    const fs::path libraryFile = fs::path(folder).parent_path() / "lib" / name;
    for (const fs::path& file : {fs::path(folder) / name, libraryFile})
        if (AddFileToCD(*session, file.c_str(), 1) != 0)
            return true;
    Show(platform::FormatString(findViewerFile, {name}));
    const auto chosen = platform::ShowFileDialog({.title = name, .start = platform::DrivePath(libraryFile)});
    return chosen && AddFileToCD(*session, chosen->c_str(), 1) != 0;
}

// False when nothing more is to happen to the disc now. The next hospital would take a part of a study for all of it,
// so the user decides whether a disc without the rest is any good.
bool DMCDBurnObject::Fill(const std::vector<DMDicomTreeElement*>& elements, const Studies& studies,
                          const DMPACSProfile& profile) {
    const auto observer = document.GetOperations().CreateObserver();
    observer->EnablePosting(false);
    DMArchiveLocation location = *profile.GetArchiveLocation();
    location.SetImageQuality(diagnosticQuality);
    DMPACSProfile fullQuality = profile;
    fullQuality.SetArchiveLocation(&location);
    const DiscSession disc(*session);
    Images images; // which a query that is still under way may replace
    Uids unavailable;
    for (DMImage* const image : DMLumedraWorkflow(observer).LoadImagesAndWait(elements, fullQuality)) {
        images.emplace_back(GetUids(*image), image);
        if (!image->GetDataset())
            unavailable.insert(GetUids(*image));
    }
    const auto goesOnWithout = [&](const Uids& lost) {
        const auto failures = observer->GetFailures();
        const std::string text = "Not all images can be copied to the CD. Missing:\n" + CountMissing(lost, studies) +
                                 (failures.empty() ? "" : "\n" + failures.front().reason + "\n");
        if (lost.size() < images.size() || !disc.GetDicomFiles().empty())
            return Ask(text + "\nGo on without them?", true);
        platform::ShowMessageBox(text, platform::MessageBoxIcon::Error);
        return false;
    };
    const bool isGivenUp = observer->IsCancelled() || (!unavailable.empty() && !goesOnWithout(unavailable));
    if (isGivenUp) {
        if (disc.GetDicomFiles().empty())
            LeaveDisc(); // else it is as it was, and waits for other images
        return false;
    }
    NoteWanted(elements, studies, location.GetName());
    if (!AddImages(images)) {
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

// Of the studies that these images are from, also what an earlier disc has.
void DMCDBurnObject::NoteWanted(const std::vector<DMDicomTreeElement*>& images, const Studies& studies,
                                const std::string& archive) const {
    Uids begun;
    for (const DMDicomTreeElement* const image : images)
        begun.insert(GetStudyUid(GetUids(*image)));
    WantedImages wanted = ReadWantedImages(DiscSession(*session));
    for (const auto& [uids, study] : studies)
        if (const std::string uid = GetStudyUid(uids); begun.contains(uid))
            wanted[uids] = {archive, wholeStudies.Has(uid)};
    NoteWantedImages(DiscSession(*session), wanted);
}

// False when it has to stop, so that the disc is not whole. What is too large for any disc is told and left out.
bool DMCDBurnObject::AddImages(const Images& images) {
    std::map<std::string, std::uintmax_t> studySizes;
    for (const auto& [uid, image] : images)
        if (image.Get() && image.Get()->GetDataset())
            studySizes[GetStudyUid(uid)] += EstimateSize(*image.Get()->GetDataset());
    std::atomic<std::size_t> count = 0;
    const auto getText = [&] {
        return "Copying image " + std::to_string(count) + " of " + std::to_string(images.size()) + " to the CD...";
    };
    return LetUserWaitFor(getText, [&](const std::stop_token& stop) {
        for (const auto& [uid, source] : images) {
            ++count;
            if (const auto begun = studySizes.extract(GetStudyUid(uid));
                begun && !BeginStudy(begun.key(), begun.mapped()))
                return false;
            std::string name;
            std::unique_ptr<DMDataset> copy; // windows may read the image while it is written
            const auto makeCopy = [&, &source = source] {
                DMImage* const image = source.Get();
                if (!image)
                    return;
                name = GetNameOnDisc(*image, copied.size() + 1);
                image->ValidateDataset();
                if (DMDataset* const dataset = image->GetDataset()) {
                    dataset->PutPrivateCreators();
                    copy = std::make_unique<DMDataset>(std::make_unique<DcmDataset>(*dataset->GetDcmDataset()));
                }
            };
            if (stop.stop_requested() || !platform::RunOnUserInterfaceThread(makeCopy, stop))
                return false;
            if (copy && !AddImage(*copy, uid, name))
                return false;
        }
        return true;
    });
}

// The next hospital would take a part of a study for all of it. So one that has no room beside others begins on an
// empty disc, also when it needs several.
bool DMCDBurnObject::BeginStudy(const std::string& study, std::uintmax_t size) {
    return DiscSession(*session).GetDicomFiles().empty() || ProvideRoom(study, size);
}

// Writes the disc when it has no room for this of the study. False when it could not be written.
bool DMCDBurnObject::ProvideRoom(const std::string& study, std::uintmax_t size) {
    const DiscSession disc(*session);
    if (disc.HasRoomFor(size))
        return true;
    DiscContent content(disc);
    const WantedImages next = content.LeaveToNextDisc(study);
    NoteWantedImages(disc, content.GetWanted());
    const std::string description = content.GetUids().empty() ? "A CD with the viewer alone" : content.Describe();
    Show("The images need more than one CD.\n" + description + " is written now. The others go on the next one.");
    if (BurnCDNow(*session, 0) == 0) {
        Show(DescribeFailure());
        return false;
    }
    NoteWantedImages(disc, next);
    Show(DescribeWritten(description));
    return true;
}

bool DMCDBurnObject::AddImage(const DMDataset& image, const std::string& uid, const std::string& name) {
    // Not among the folders of the discs, which have names of digits, as images may have.
    const fs::path folder = DiscSession(*session).GetFolder().parent_path() / "LumedraCD";
    const fs::path path = folder / name;
    std::error_code error;
    fs::create_directories(folder, error);
    bool isAdded = false, isTooLarge = false, hasRoom = true;
    try {
        SaveForDiscs(*image.GetDcmDataset(), path);
        const std::uintmax_t size = fs::file_size(path);
        isTooLarge = size > DiscSession::capacity;
        hasRoom = isTooLarge || ProvideRoom(GetStudyUid(uid), size);
        isAdded = !isTooLarge && hasRoom && AddFileToCD(*session, path.c_str(), 0) != 0;
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
    }
    if (isAdded)
        copied.insert(uid);
    else if (hasRoom)
        Show(platform::FormatString(addingFailed, {path.string()}) +
             (isTooLarge ? ".\nIt is too large for a CD."
                         : ".\nNo CD is written. The disk of this computer may be full."));
    if (fs::remove_all(folder, error); error) // with what an earlier run may have left
        Show(platform::FormatString(cannotDelete, {path.string()}));
    return isAdded || isTooLarge;
}
