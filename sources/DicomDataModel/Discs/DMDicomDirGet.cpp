#include "DicomDataModel/Discs/DMDicomDirGet.h"

#include "DicomDataModel/Codecs/DMPixelData.h"
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

[[noreturn]] void RefuseAddress(const char* logText, const char* reason) {
    LogTrace(LogLevel::Error, logText);
    throw DMException(DMBasicErrorCode::OBJECT_INVALID, std::string("Invalid DicomDir object;") + reason);
}

// A folder on a drive, or one of this system; no place in the network.
void CheckAddress(const std::string& address) {
    LogTrace(LogLevel::Debug, address);
    if (address.size() < 2)
        RefuseAddress("ConnectionString null", "connection string empty");
    if (address[1] != ':' && address[0] != '/')
        RefuseAddress("ConnectionString invalid", "connection string invalid");
}

DicomDirectory::ImageKeys ReadKeys(const std::string& sopInstanceUid, const DMDataset* request) {
    const auto read = [&](std::uint32_t tag) { return request ? request->FindValue(tag).value_or("") : ""; };
    return {sopInstanceUid, read(tag::SeriesInstanceUID), read(tag::StudyInstanceUID), read(tag::PatientID)};
}

std::filesystem::path FindImageFile(const DMDicomDirFile& medium, const DicomDirectory::ImageKeys& wanted) {
    CheckAddress(medium.GetAddress());
    const std::string* fileId = medium.GetDicomDir()->FindImage(wanted);
    return fileId ? medium.FindFile(*fileId) : std::filesystem::path();
}

// Null when the file holds another image: many media have files of the same names.
std::unique_ptr<DMDataset> LoadImage(const std::filesystem::path& file, const std::string& sopInstanceUid) {
    auto image = std::make_unique<DMDataset>(file.string());
    std::string uid;
    image->FindString(tag::SOPInstanceUID, uid);
    if (uid != sopInstanceUid)
        return nullptr;
    // The medium may be gone when the pixels are needed.
    ThrowDicomConditionError(image->GetDcmDataset()->loadAllDataIntoMemory(), "Loading file " + file.string());
    DecodePixelData(*image->GetDcmDataset());
    return image;
}

} // namespace

std::unique_ptr<DMDataset> DMDicomDirGet::NAction(const std::string& sopInstanceUid, DMDataset* request) {
    DMDicomDirFile& medium = DMDicomDirFile::From(connection);
    const DicomDirectory::ImageKeys wanted = ReadKeys(sopInstanceUid, request);
    std::unique_ptr<DMDataset> image;
    try {
        const std::filesystem::path file = FindImageFile(medium, wanted);
        if (!file.empty())
            image = LoadImage(file, sopInstanceUid);
    } catch (const DMException&) {
        throw;
    } catch (const std::exception&) {
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Unknown exception");
    }
    // Another medium may have an image with the same UID, too.
    const bool isAsListed = image && (wanted.studyInstanceUid.empty() ||
                                      image->FindValue(tag::StudyInstanceUID) == wanted.studyInstanceUid);
    if (!isAsListed && !medium.ValidateMedia()) {
        medium.Fail();
        throw DMException(DMDicomErrorCode::DICOMDIR_MOVED, "DicomDir media has changed, refresh worklist");
    }
    return image;
}
