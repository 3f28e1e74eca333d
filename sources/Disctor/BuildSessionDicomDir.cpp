#include "Disctor/BuildSessionDicomDir.h"

#include "DicomDataModel/DataSets/CharacterSet.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/Network/DicomInput.h"
#include "Disctor/DirectoryRecords.h"

#include <dcmtk/dcmdata/dctk.h>

namespace {

namespace fs = std::filesystem;

constexpr const char* fileSetId = "LUMEDRA";

std::string GetPathOnDisc(const fs::path& discFolder, const fs::path& file) {
    std::string path = file.lexically_relative(discFolder).string();
    std::ranges::replace(path, '/', '\\');
    return path;
}

bool IsNameAllowed(const std::string& path) {
    constexpr std::string_view allowed = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_.\\";
    constexpr int maximalComponents = 8;
    return !path.empty() && path.find_first_not_of(allowed) == std::string::npos &&
           std::ranges::count(path, '\\') < maximalComponents;
}

// As what scanners keep of their own among the images
bool IsNoPicture(DicomFile& file) {
    DcmItem& dataset = *file.content.getDataset();
    return dataset.tagExists(DCM_SOPClassUID) && !dataset.tagExists(DCM_Rows);
}

void Count(DicomFile& file, DiscListing& listing) {
    DcmItem& dataset = *file.content.getDataset();
    const std::string name = DecodeText(ValueOf(dataset, DCM_PatientName), ValueOf(dataset, DCM_SpecificCharacterSet));
    listing.patientId = ValueOf(dataset, DCM_PatientID);
    listing.patients.insert(FormatPatient(name, listing.patientId));
    listing.images += file.kind->type == ERT_Image ? 1 : 0;
}

} // namespace

bool CheckDicomFile(const fs::path& discFolder, const fs::path& path, DicomFile& file) {
    const std::string pathOnDisc = GetPathOnDisc(discFolder, path);
    if (!IsNameAllowed(pathOnDisc) || ReadDicomFile(path.string(), file.content).bad())
        return false;
    DcmItem& header = *file.content.getMetaInfo();
    file.path = path.string();
    file.id = ToDicomFileId(pathOnDisc);
    file.kind = FindRecordKind(ValueOf(header, DCM_MediaStorageSOPClassUID));
    if (!file.kind || !HasValue(header, DCM_TransferSyntaxUID))
        return false;
    DcmItem& dataset = *file.content.getDataset();
    const auto hasValue = [&](const DcmTagKey& tag) { return HasValue(dataset, tag); };
    return dataset.tagExists(DCM_PatientName) && hasValue(DCM_StudyInstanceUID) && hasValue(DCM_Modality) &&
           hasValue(DCM_SeriesInstanceUID) && std::ranges::all_of(file.kind->required, hasValue);
}

std::optional<DiscListing> ComposeDicomDir(const fs::path& discFolder, const std::vector<fs::path>& files) {
    DiscListing listing;
    const fs::path path = discFolder / "DICOMDIR";
    std::unique_ptr<DcmDicomDir> directory; // made for the first file that it can have
    std::unique_ptr<DirectoryRecords> records;
    bool isWhole = true;
    for (const fs::path& name : files) {
        DicomFile file;
        if (!CheckDicomFile(discFolder, name, file)) {
            listing.unlistedImages += IsNoPicture(file) ? 0 : 1;
            continue;
        }
        Count(file, listing);
        if (!directory) {
            fs::remove(path);
            directory = std::make_unique<DcmDicomDir>(path.c_str(), fileSetId);
            records = std::make_unique<DirectoryRecords>(directory->getRootRecord());
        }
        isWhole = isWhole && records->AppendFileRecord(file);
    }
    if (!directory)
        return std::nullopt;
    records->FillMissingPatientIds();
    isWhole = isWhole && directory->write(EXS_LittleEndianExplicit, EET_ExplicitLength, EGL_noChange).good();
    directory = nullptr; // writes what is not written yet
    DcmFileFormat written;
    if (isWhole && ReadDicomFile(path.string(), written).good())
        return listing;
    fs::remove(path);
    return std::nullopt;
}

std::optional<DiscListing> BuildSessionDicomDir(const fs::path& dicomFolder, const fs::path& discFolder) {
    std::vector<fs::path> files;
    for (const auto& entry : fs::directory_iterator(dicomFolder))
        files.push_back(entry.path());
    std::ranges::sort(files);
    return ComposeDicomDir(discFolder, files);
}
