#include "DicomMedium.h"

#include "Support/ServerProcess.h"

#include <dcmtk/dcmdata/dctk.h>

#include <stdexcept>

namespace test {

namespace {

void Check(const OFCondition& condition) {
    if (condition.bad())
        throw std::runtime_error(condition.text());
}

void PutOffset(DcmItem& item, const DcmTagKey& tag, Uint32 offset) {
    auto* element = new DcmUnsignedLongOffset(tag);
    Check(element->putUint32(offset));
    Check(item.insert(element, OFTrue));
}

void WriteImage(const std::filesystem::path& file, const MediumImage& image) {
    DcmFileFormat format;
    DcmDataset& dataset = *format.getDataset();
    const std::pair<DcmTagKey, std::string> texts[] = {
        {DCM_SOPClassUID, UID_SecondaryCaptureImageStorage},
        {DCM_SOPInstanceUID, UidOf(image.study + image.series + std::to_string(image.number))},
        {DCM_StudyInstanceUID, UidOf(image.study)},
        {DCM_SeriesInstanceUID, UidOf(image.study + image.series)},
        {DCM_PatientID, image.patientId},
        {DCM_PatientName, "Name^" + image.patientId},
        {DCM_StudyDate, "20240102"},
        {DCM_StudyTime, "101112"},
        {DCM_StudyID, image.study},
        {DCM_StudyDescription, "Study " + image.study},
        {DCM_AccessionNumber, "A" + image.study},
        {DCM_Modality, "OT"},
        {DCM_SeriesNumber, "1"},
        {DCM_InstanceNumber, std::to_string(image.number)},
        {DCM_PhotometricInterpretation, "MONOCHROME2"},
    };
    for (const auto& [tag, text] : texts)
        Check(dataset.putAndInsertString(tag, text.c_str()));
    const std::pair<DcmTagKey, int> numbers[] = {
        {DCM_SamplesPerPixel, 1},     {DCM_Rows, 12},      {DCM_Columns, 16},
        {DCM_BitsAllocated, 8},       {DCM_BitsStored, 8}, {DCM_HighBit, 7},
        {DCM_PixelRepresentation, 0},
    };
    for (const auto& [tag, number] : numbers)
        Check(dataset.putAndInsertUint16(tag, static_cast<Uint16>(number)));
    const std::vector<Uint8> pixels(12 * 16, static_cast<Uint8>(image.number));
    Check(dataset.putAndInsertUint8Array(DCM_PixelData, pixels.data(), pixels.size()));
    Check(format.saveFile(file.c_str(), EXS_LittleEndianExplicit));
}

} // namespace

std::string UidOf(const std::string& names) {
    std::string uid = "1.2.3";
    for (const char letter : names)
        uid += "." + std::to_string(int(letter));
    return uid;
}

void WriteMedium(const std::filesystem::path& folder, const std::vector<MediumImage>& images) {
    std::filesystem::create_directories(folder / "DICOM");
    std::vector<std::string> command{"dcmmkdir"};
    for (const MediumImage& image : images) {
        command.push_back("DICOM/IM" + std::to_string(command.size()));
        WriteImage(folder / command.back(), image);
    }
    ServerProcess writer(command, folder);
    if (writer.WaitForEnd() != 0)
        throw std::runtime_error(writer.Output());
}

void WriteDicomDir(const std::filesystem::path& file, const std::vector<DirectoryRecord>& records, int first) {
    DcmFileFormat format;
    DcmDataset& dataset = *format.getDataset();
    auto* sequence = new DcmSequenceOfItems(DCM_DirectoryRecordSequence);
    Check(dataset.putAndInsertString(DCM_SOPClassUID, UID_MediaStorageDirectoryStorage));
    Check(dataset.putAndInsertString(DCM_SOPInstanceUID, "1.2.3.4.5"));
    PutOffset(dataset, DCM_OffsetOfTheFirstDirectoryRecordOfTheRootDirectoryEntity, 0);
    Check(dataset.insert(sequence));
    for (const DirectoryRecord& record : records) {
        auto* item = new DcmItem;
        Check(sequence->append(item));
        PutOffset(*item, DCM_OffsetOfTheNextDirectoryRecord, 0);
        Check(item->putAndInsertUint16(DCM_RecordInUseFlag, 0xFFFF));
        PutOffset(*item, DCM_OffsetOfReferencedLowerLevelDirectoryEntity, 0);
        Check(item->putAndInsertString(DCM_DirectoryRecordType, record.type));
        for (const auto& [tag, value] : record.values)
            Check(item->putAndInsertString(tag, value.c_str()));
    }
    // Where the records stand is known once they are written.
    Check(format.saveFile(file.c_str(), EXS_LittleEndianExplicit));
    DcmFileFormat written;
    Check(written.loadFile(file.c_str()));
    DcmSequenceOfItems* places = nullptr;
    Check(written.getDataset()->findAndGetSequence(DCM_DirectoryRecordSequence, places));
    const auto offsetOf = [&](int index) {
        return index < 0 ? 0
                         : dynamic_cast<DcmDirectoryRecord&>(*places->getItem(static_cast<unsigned long>(index)))
                               .getFileOffset();
    };
    PutOffset(dataset, DCM_OffsetOfTheFirstDirectoryRecordOfTheRootDirectoryEntity, offsetOf(first));
    for (std::size_t index = 0; index < records.size(); ++index) {
        DcmItem& item = *sequence->getItem(index);
        PutOffset(item, DCM_OffsetOfTheNextDirectoryRecord, offsetOf(records[index].next));
        PutOffset(item, DCM_OffsetOfReferencedLowerLevelDirectoryEntity, offsetOf(records[index].lower));
    }
    Check(format.saveFile(file.c_str(), EXS_LittleEndianExplicit));
}

} // namespace test
