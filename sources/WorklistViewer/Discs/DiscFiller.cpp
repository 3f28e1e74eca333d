#include "WorklistViewer/Discs/DiscFiller.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Network/DicomOutput.h"
#include "Disctor/DirectoryRecords.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Images/DMImage.h"
#include "WorklistViewer/Discs/DiscDialogs.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

namespace fs = std::filesystem;

constexpr unsigned addingFailed = 4001;

constexpr int diagnosticQuality = 0;      // of an archive location's images
constexpr std::size_t imagesAtATime = 16; // in memory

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

// An archive may have one image in the studies of two patients.
std::string GetUids(const DMDataset& image) {
    return image.FindValue(tag::StudyInstanceUID).value_or("") + "/" +
           image.FindValue(tag::SOPInstanceUID).value_or("");
}

// So that neighbouring slices are on one disc when a study needs several.
void SortByNumbers(std::vector<DMImage*>& images) {
    const auto getNumber = [](const DMDicomTreeElement& element, std::uint32_t tag) {
        return LeadingInteger(element.GetAttributeValue(tag).value_or(""));
    };
    std::ranges::stable_sort(images, {}, [&](const DMImage* image) {
        const DMDicomTreeElement& series = *image->GetParent();
        return std::tuple(series.GetParent()->GetAttributeValue(tag::StudyInstanceUID),
                          getNumber(series, tag::SeriesNumber), series.GetAttributeValue(tag::SeriesInstanceUID),
                          getNumber(*image, tag::InstanceNumber));
    });
}

} // namespace

DiscFiller::DiscFiller(const DiscSession& disc, ArchiveOperations& operations, const DMPACSProfile& profile,
                       std::set<std::string> wholeStudies, WriteDisc writeFullDisc)
    : disc(disc),
      observer(operations.CreateObserver()),
      location(*profile.GetArchiveLocation()),
      profile(profile),
      wholeStudies(std::move(wholeStudies)),
      writeFullDisc(std::move(writeFullDisc)) {
    observer->EnablePosting(false);
    location.SetImageQuality(diagnosticQuality);
    this->profile.SetArchiveLocation(&location);
}

bool DiscFiller::Add(std::vector<DMImage*> images) {
    SortByNumbers(images);
    total = images.size();
    std::atomic<std::size_t> count = 0;
    const auto getText = [&] {
        return "Copying image " + std::to_string(count) + " of " + std::to_string(total) + " to the CD...";
    };
    return LetUserWaitFor(getText, [&](const std::stop_token& stop) {
        const std::stop_callback cancel(stop, [this] { observer->Cancel(); });
        FindFormer();
        return AddAll(images, count, stop);
    });
}

bool DiscFiller::AddAll(Images images, std::atomic<std::size_t>& count, const std::stop_token& stop) {
    while (!images.empty()) {
        const Images next = images.first(std::min(images.size(), imagesAtATime));
        images = images.subspan(next.size());
        for (const LoadedImage& image : Load(next, stop)) {
            ++count;
            if (stop.stop_requested() || (image.dataset && !AddImage(image)))
                return false;
        }
        const auto release = [&] {
            for (DMImage* const image : next)
                image->GetParent()->RemoveChildren([&](const auto& child) { return &child == image; });
        };
        if (observer->IsCancelled() || !platform::RunOnUserInterfaceThread(release, stop))
            return false;
    }
    return true;
}

std::vector<DiscFiller::LoadedImage> DiscFiller::Load(Images images, const std::stop_token& stop) {
    std::vector<LoadedImage> loaded;
    const auto load = [&] { DMLumedraWorkflow(observer).LoadImages({images.begin(), images.end()}, profile); };
    const auto check = [&] {
        for (DMImage* const image : images)
            loaded.push_back(Check(*image));
    };
    if (platform::RunOnUserInterfaceThread(load, stop))
        observer->WaitWhileRunning();
    if (!observer->IsCancelled())
        platform::RunOnUserInterfaceThread(check, stop);
    if (const auto failures = observer->GetFailures(); failure.empty() && !failures.empty())
        failure = failures.front().reason;
    return loaded;
}

DiscFiller::LoadedImage DiscFiller::Check(DMImage& image) {
    image.ValidateDataset();
    DMDataset* const dataset = image.GetDataset();
    if (!dataset) {
        ++missing;
        return {};
    }
    dataset->PutPrivateCreators();
    if (const std::string name = image.FindNameOfOtherPatient(); !name.empty())
        otherNames.insert(FormatPatient(name, dataset->FindValue(tag::PatientID).value_or("")));
    return {GetNameOnDisc(image, ++number), dataset};
}

bool DiscFiller::AddImage(const LoadedImage& image) {
    RemoveFormer(*image.dataset);
    const fs::path path = DiscSession::GetFreePath(disc.GetDicomFolder() / image.name);
    try {
        SaveForDiscs(*image.dataset->GetDcmDataset(), path);
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        Show(platform::FormatString(addingFailed, {path.string()}) + ".\nThere may be no room in " +
             disc.GetFolder().parent_path().string() + ".");
        return false;
    }
    const auto needed = DiscSession::GetSizeOnDisc(fs::file_size(path));
    if (size + needed <= DiscSession::capacity) {
        size += needed;
        return true;
    }
    fs::remove(path);
    if (!disc.CanHave(needed)) {
        ++missing;
        failure = "One is too large for a CD.";
        return true;
    }
    if (!writeFullDisc())
        return false;
    former.clear();
    size = disc.GetSize();
    return AddImage(image);
}

// The archive may have corrected or deleted them, or have moved them to another patient.
void DiscFiller::FindFormer() {
    for (const fs::path& file : disc.GetDicomFiles()) {
        const DMDataset image(file);
        if (wholeStudies.contains(image.FindValue(tag::StudyInstanceUID).value_or("")))
            fs::remove(file);
        else
            former[GetUids(image)] = file;
    }
    number = former.size();
    size = disc.GetSize();
}

void DiscFiller::RemoveFormer(const DMDataset& image) {
    const auto same = former.extract(GetUids(image));
    if (same.empty())
        return;
    size -= DiscSession::GetSizeOnDisc(fs::file_size(same.mapped()));
    fs::remove(same.mapped());
}

std::string DiscFiller::DescribeDoubts() const {
    std::string text;
    if (missing > 0)
        text = std::to_string(missing) + " of " + std::to_string(total) + " images are missing." +
               (failure.empty() ? "" : "\n" + failure) + "\n";
    for (const auto& name : otherNames)
        text += "Images name another patient: " + name + "\n";
    return text;
}
