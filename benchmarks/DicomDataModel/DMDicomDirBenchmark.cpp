#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "DicomDataModel/Discs/DMDicomDirFind.h"

#include <dcmtk/dcmdata/dctk.h>

#include <benchmark/benchmark.h>

// Queries on a disc with 10,000 images of 20 studies.

namespace {

constexpr int studies = 20, imagesPerStudy = 500;

void AddRecord(DcmSequenceOfItems& records, const char* type,
               std::initializer_list<std::pair<DcmTagKey, std::string>> values) {
    auto* item = new DcmItem;
    item->putAndInsertUint16(DCM_RecordInUseFlag, 0xFFFF);
    item->putAndInsertString(DCM_DirectoryRecordType, type);
    for (const auto& [tag, value] : values)
        item->putAndInsertString(tag, value.c_str());
    records.append(item);
}

std::string MakeMedium() {
    const auto folder = std::filesystem::temp_directory_path() / "lumedra-benchmark-disc";
    std::filesystem::create_directories(folder);
    DcmFileFormat file;
    auto* records = new DcmSequenceOfItems(DCM_DirectoryRecordSequence);
    file.getDataset()->insert(records);
    file.getDataset()->putAndInsertString(DCM_SOPClassUID, UID_MediaStorageDirectoryStorage);
    file.getDataset()->putAndInsertString(DCM_SOPInstanceUID, "1.2.3");
    for (int study = 0; study < studies; ++study) {
        const std::string uid = "1.2.3." + std::to_string(study);
        AddRecord(*records, "PATIENT", {{DCM_PatientID, "P" + std::to_string(study)}, {DCM_PatientName, "Name^Given"}});
        AddRecord(*records, "STUDY",
                  {{DCM_StudyInstanceUID, uid}, {DCM_StudyDate, "20240102"}, {DCM_StudyDescription, "Thorax"}});
        AddRecord(*records, "SERIES", {{DCM_SeriesInstanceUID, uid + ".1"}, {DCM_Modality, "CT"}});
        for (int image = 0; image < imagesPerStudy; ++image) {
            const std::string number = std::to_string(image);
            AddRecord(*records, "IMAGE",
                      {{DCM_ReferencedFileID, "DICOM\\S" + std::to_string(study) + "\\IM" + number},
                       {DCM_ReferencedSOPClassUIDInFile, UID_CTImageStorage},
                       {DCM_ReferencedSOPInstanceUIDInFile, uid + ".1." + number},
                       {DCM_InstanceNumber, number}});
        }
    }
    file.saveFile((folder / "DICOMDIR").c_str(), EXS_LittleEndianExplicit);
    return folder.string() + "\\";
}

std::size_t Find(DMDicomDirFile& medium, const char* level, std::uint32_t keyTag, const char* key) {
    DMDataset request;
    for (const std::uint32_t tag : {tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::StudyInstanceUID,
                                    tag::StudyDate, tag::StudyDescription, tag::Modality, tag::SeriesInstanceUID,
                                    tag::SOPClassUID, tag::SOPInstanceUID, tag::InstanceNumber})
        request.SetValue(tag, "");
    request.SetValue(tag::QueryRetrieveLevel, level);
    request.SetValue(keyTag, key);
    return DMDicomDirFind(medium, DicomCommandKind::Query).Query(request).size();
}

void OpenAndFindStudies(benchmark::State& state) {
    const std::string address = MakeMedium();
    for (auto _ : state) {
        DMDicomDirFile medium(address, DicomService::DicomDir, "");
        medium.Connect();
        if (Find(medium, "STUDY", tag::PatientID, "") != studies)
            state.SkipWithError("studies are missing");
    }
}

void FindImages(benchmark::State& state) {
    DMDicomDirFile medium(MakeMedium(), DicomService::DicomDir, "");
    medium.Connect();
    for (auto _ : state)
        if (Find(medium, "IMAGE", tag::SeriesInstanceUID, "1.2.3.19.1") != imagesPerStudy)
            state.SkipWithError("images are missing");
}

BENCHMARK(OpenAndFindStudies)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(FindImages)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
