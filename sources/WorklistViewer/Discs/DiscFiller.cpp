#include "WorklistViewer/Discs/DiscFiller.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Network/DicomOutput.h"
#include "Disctor/DirectoryRecords.h"
#include "Disctor/Disctor.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Images/DMImage.h"
#include "WorklistViewer/Discs/DiscContent.h"
#include "WorklistViewer/Discs/DiscDialogs.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <atomic>
#include <map>

namespace {

namespace fs = std::filesystem;

constexpr unsigned addingFailed = 4001;
constexpr unsigned cannotDelete = 4012;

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

} // namespace

bool DiscFiller::Add(const Images& images) {
    std::map<std::string, std::uintmax_t> studySizes;
    std::set<std::string> present;
    for (const auto& [uid, image] : images)
        if (image.Get() && image.Get()->GetDataset()) {
            studySizes[GetStudyUid(uid)] += EstimateSize(*image.Get()->GetDataset());
            present.insert(uid);
        }
    std::atomic<std::size_t> count = 0;
    const auto getText = [&] {
        return "Copying image " + std::to_string(count) + " of " + std::to_string(images.size()) + " to the CD...";
    };
    return LetUserWaitFor(getText, [&](const std::stop_token& stop) {
        RemoveFormer(present, stop);
        for (const auto& [uid, source] : images) {
            ++count;
            if (const auto begun = studySizes.extract(GetStudyUid(uid));
                begun && !BeginStudy(begun.key(), begun.mapped()))
                return false;
            const std::size_t number = disc.GetDicomFiles().size() + 1;
            std::string name;
            std::unique_ptr<DMDataset> copy; // windows may read the image while it is written
            const auto makeCopy = [&, &uid = uid, &source = source] {
                DMImage* const image = source.Get();
                if (!image)
                    return;
                name = GetNameOnDisc(*image, number);
                copy = Copy(*image, uid);
            };
            if (stop.stop_requested() || !platform::RunOnUserInterfaceThread(makeCopy, stop))
                return false;
            if (copy && !AddImage(*copy, uid, name))
                return false;
        }
        return true;
    });
}

// The archive may have corrected them, or another one name somebody else. The user wants what he has chosen last.
void DiscFiller::RemoveFormer(const std::set<std::string>& uids, const std::stop_token& stop) {
    const DiscContent present(disc, stop);
    for (const auto& [uid, file] : present.GetFiles())
        if (!stop.stop_requested() && uids.contains(uid))
            fs::remove(file);
}

std::unique_ptr<DMDataset> DiscFiller::Copy(DMImage& image, const std::string& uid) const {
    image.ValidateDataset();
    DMDataset* const dataset = image.GetDataset();
    if (!dataset)
        return nullptr;
    dataset->PutPrivateCreators();
    auto copy = std::make_unique<DMDataset>(std::make_unique<DcmDataset>(*dataset->GetDcmDataset()));
    if (const auto stored = marks.find(uid); stored != marks.end())
        for (const auto& [tag, mark] : stored->second.GetAttributes())
            copy->PutAttribute(mark);
    copy->PutPrivateCreators();
    return copy;
}

// The next hospital would take a part of a study for all of it. So one that has no room beside others begins on an
// empty disc, also when it needs several.
bool DiscFiller::BeginStudy(const std::string& study, std::uintmax_t size) {
    return disc.GetDicomFiles().empty() || ProvideRoom(study, size);
}

// Writes the disc when it has no room for this of the study. False when it could not be written.
bool DiscFiller::ProvideRoom(const std::string& study, std::uintmax_t size) {
    if (disc.HasRoomFor(size))
        return true;
    DiscContent content(disc);
    const WantedImages next = content.LeaveToNextDisc(study);
    NoteWantedImages(disc, content.GetWanted());
    Show("The images need more than one CD.\n" + content.Describe() +
         " is written now. The others go on the next one.");
    if (!writeFullDisc(content))
        return false;
    NoteWantedImages(disc, next);
    return true;
}

bool DiscFiller::AddImage(const DMDataset& image, const std::string& uid, const std::string& name) {
    // Not among the folders of the discs, which have names of digits, as images may have.
    const fs::path folder = disc.GetFolder().parent_path() / "LumedraCD";
    const fs::path path = folder / name;
    std::error_code error;
    fs::create_directories(folder, error);
    bool isAdded = false, isTooLarge = false, hasRoom = true;
    try {
        SaveForDiscs(*image.GetDcmDataset(), path);
        const std::uintmax_t size = fs::file_size(path);
        isTooLarge = size > DiscSession::capacity;
        hasRoom = isTooLarge || ProvideRoom(GetStudyUid(uid), size);
        isAdded = !isTooLarge && hasRoom && AddFileToCD(disc.GetNumber(), path.c_str(), 0) != 0;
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
