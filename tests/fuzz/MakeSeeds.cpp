// Writes the first examples for the fuzzers into a folder for each below the folder given.
#include "DicomDataModel/Codecs/DMJpeg2000.h"
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomOutput.h"

#include <dcmtk/dcmdata/dcostrmb.h>
#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmsr/dsrdoctr.h>

#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

void Fill(DMDataset& dataset) {
    dataset.SetValue(tag::SOPClassUID, UID_CTImageStorage);
    dataset.SetValue(tag::SOPInstanceUID, "1.2.3");
    dataset.SetValue(tag::PatientName, "Müller^Jürgen");
    dataset.SetValue(tag::PixelSpacing, "0.5\\0.5");
    dataset.SetValue(tag::GraphAttribute, "N");
    dataset.SetValue(0x00189087, "1000");
    dataset.PutPrivateCreators();
    DMDataset item, inner;
    inner.SetValue(tag::CodeMeaning, "Schädel");
    item.AddSequenceItem(tag::ConceptNameCodeSequence, inner);
    dataset.AddSequenceItem(tag::ContentSequence, item);
    dataset.AddSequenceItem(tag::ContentSequence, inner);
    dataset.SetUint16(tag::Rows, 2);
    const Uint16 pixels[] = {1, 2, 3, 4};
    dataset.GetDcmDataset()->putAndInsertUint16Array(DCM_PixelData, pixels, 4);
}

std::string Encode(DcmDataset& dataset, E_TransferSyntax transferSyntax, E_EncodingType lengths) {
    std::string bytes(10000, '\0');
    DcmOutputBufferStream stream(bytes.data(), static_cast<offile_off_t>(bytes.size()));
    dataset.transferInit();
    dataset.write(stream, transferSyntax, lengths, nullptr);
    dataset.transferEnd();
    stream.flush();
    void* begin = nullptr;
    offile_off_t length = 0;
    stream.flushBuffer(begin, length);
    bytes.resize(static_cast<std::size_t>(length));
    return bytes;
}

std::string BigEndian(std::size_t number, int bytes) {
    std::string text;
    while (bytes-- > 0)
        text += static_cast<char>(number >> 8 * bytes);
    return text;
}

void PutTable(DMDataset& dataset, std::uint32_t sequenceTag) {
    constexpr Uint16 descriptor[] = {4, 1, 16}, entries[] = {0, 100, 200, 4095};
    DMDataset item;
    item.GetDcmDataset()->putAndInsertUint16Array(DCM_LUTDescriptor, descriptor, std::size(descriptor));
    item.GetDcmDataset()->putAndInsertUint16Array(DCM_LUTData, entries, std::size(entries));
    dataset.AddSequenceItem(sequenceTag, item);
}

// An image of 8 x 4 pixels with everything that changes how it looks, but for the pixels
void FillPicture(DMDataset& image, const char* colours, Uint16 samplesPerPixel) {
    image.SetValue(tag::Modality, "MG");
    image.SetValue(tag::PhotometricInterpretation, colours);
    image.SetValue(tag::WindowCenter, "40");
    image.SetValue(tag::WindowWidth, "400");
    image.SetValue(tag::RescaleSlope, "1");
    image.SetValue(tag::RescaleIntercept, "-1024");
    for (const std::uint32_t table : {tag::ModalityLUTSequence, tag::VOILUTSequence, tag::PresentationLUTSequence})
        PutTable(image, table);
    image.SetValue(tag::ShutterShape, "CIRCULAR\\RECTANGULAR");
    image.SetValue(tag::RadiusOfCircularShutter, "7");
    image.SetValue(tag::CenterOfCircularShutter, "2\\4");
    for (const std::uint32_t edge : {tag::ShutterLeftVerticalEdge, tag::ShutterUpperHorizontalEdge})
        image.SetValue(edge, "0");
    for (const std::uint32_t edge : {tag::ShutterRightVerticalEdge, tag::ShutterLowerHorizontalEdge})
        image.SetValue(edge, "7");
    for (const auto& [number, value] : {std::pair{tag::SamplesPerPixel, samplesPerPixel},
                                        {tag::PlanarConfiguration, 0},
                                        {tag::Rows, 4},
                                        {tag::Columns, 8},
                                        {tag::BitsAllocated, 16},
                                        {tag::BitsStored, 12},
                                        {tag::HighBit, 11},
                                        {tag::PixelRepresentation, 0},
                                        {0x60000102, 0},
                                        {0x60020102, 12},
                                        {0x50000005, 2},
                                        {0x50000010, 2},
                                        {0x50000103, 0}})
        image.SetUint16(number, value);
    const std::vector<Uint16> words(96, 0x0F0F);
    DcmDataset& dataset = *image.GetDcmDataset();
    constexpr Uint16 descriptor[] = {8, 0, 16}, segments[] = {0, 2, 100, 500, 1, 4, 900, 2, 1, 0, 0};
    dataset.putAndInsertUint16Array(DCM_RedPaletteColorLookupTableDescriptor, descriptor, std::size(descriptor));
    dataset.putAndInsertUint16Array(DCM_SegmentedRedPaletteColorLookupTableData, segments, std::size(segments));
    dataset.putAndInsertUint16Array(DcmTagKey(0x6000, 0x3000), words.data(), 2);
    dataset.putAndInsertUint16Array(DcmTagKey(0x5000, 0x3000), words.data(), 4);
}

void WritePicture(const std::filesystem::path& file, const char* colours, Uint16 samplesPerPixel) {
    DMDataset image;
    FillPicture(image, colours, samplesPerPixel);
    const std::vector<Uint16> pixels(32ul * samplesPerPixel, 0x0F0F);
    image.GetDcmDataset()->putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
    std::ofstream(file, std::ios::binary)
        << '\0' << Encode(*image.GetDcmDataset(), EXS_LittleEndianExplicit, EET_ExplicitLength);
}

std::string Compress(const DMPixelModule& pixels) {
    std::string codeStream;
    std::vector<std::uint8_t> frame(pixels.FrameSize());
    for (std::size_t index = 0; index < frame.size(); ++index)
        frame[index] = static_cast<std::uint8_t>(index * index / 50);
    DMJpeg2000::Encode(
        [&frame, isRead = false](std::span<std::uint8_t> buffer) mutable {
            std::ranges::copy(frame, buffer.begin());
            return std::exchange(isRead, true) ? 0 : frame.size();
        },
        [&codeStream](std::span<const std::uint8_t> bytes) {
            codeStream.append(bytes.begin(), bytes.end());
            return bytes.size();
        },
        pixels);
    return codeStream;
}

// The pixels are described as Jpeg2000Fuzzer reads the first byte.
void WriteCodeStream(const std::filesystem::path& file, char description, DMPixelModule pixels) {
    pixels.columns = 40;
    pixels.rows = 30;
    std::ofstream(file, std::ios::binary) << description << Compress(pixels);
}

// Two frames, each in a fragment of its own
void WriteCompressedPicture(const std::filesystem::path& file) {
    DMDataset image;
    FillPicture(image, "MONOCHROME2", 1);
    image.SetValue(tag::NumberOfFrames, "2");
    std::string frame =
        Compress({.columns = 8, .rows = 4, .samplesPerPixel = 1, .bitsAllocated = 16, .bitsStored = 12});
    frame.resize((frame.size() + 1) / 2 * 2);
    const auto item = [](const std::string& content) {
        const std::string length = BigEndian(content.size(), 4);
        return "\xFE\xFF" + std::string("\x00\xE0", 2) + std::string(length.rbegin(), length.rend()) + content;
    };
    std::ofstream(file, std::ios::binary)
        << '\1' << Encode(*image.GetDcmDataset(), EXS_LittleEndianExplicit, EET_ExplicitLength)
        << std::string("\xE0\x7F\x10\x00OB\x00\x00\xFF\xFF\xFF\xFF", 12) << item("") << item(frame) << item(frame)
        << std::string("\xFE\xFF\xDD\xE0\x00\x00\x00\x00", 8);
}

// With an item of each kind that the toolkit words in its own way
void WriteReport(const std::filesystem::path& file) {
    DSRDocumentTree tree(DSRTypes::DT_ComprehensiveSR);
    const DSRCodedEntryValue finding("121071", "DCM", "Finding");
    const auto add = [&](auto relationship, auto type, auto place) -> DSRContentItem& {
        tree.addContentItem(relationship, type, place);
        tree.getCurrentContentItem().setConceptName(finding);
        return tree.getCurrentContentItem();
    };
    const auto addNext = [&](auto type) -> DSRContentItem& {
        return add(DSRTypes::RT_contains, type, DSRTypes::AM_afterCurrent);
    };
    add(DSRTypes::RT_isRoot, DSRTypes::VT_Container, DSRTypes::AM_afterCurrent);
    add(DSRTypes::RT_contains, DSRTypes::VT_Image, DSRTypes::AM_belowCurrent)
        .setImageReference({UID_CTImageStorage, "1.2.3"});
    addNext(DSRTypes::VT_Code).setCodeValue(finding);
    addNext(DSRTypes::VT_Num).setNumericValue({"1.5", {"mm", "UCUM", "millimetre"}});
    addNext(DSRTypes::VT_PName).setStringValue("Doe^John");
    addNext(DSRTypes::VT_DateTime).setStringValue("20240311101500");
    addNext(DSRTypes::VT_Text).setStringValue("Nodule");
    DSRSpatialCoordinatesValue point(DSRTypes::GT_Point);
    point.getGraphicDataList().addItem(1, 2);
    add(DSRTypes::RT_inferredFrom, DSRTypes::VT_SCoord, DSRTypes::AM_belowCurrent).setSpatialCoordinates(point);
    DcmDataset report;
    tree.write(report);
    report.putAndInsertString(DCM_SOPClassUID, UID_ComprehensiveSRStorage);
    std::ofstream(file, std::ios::binary) << Encode(report, EXS_LittleEndianExplicit, EET_UndefinedLength);
}

void WriteDicomDir(const std::filesystem::path& file) {
    struct Record {
        const char* type;
        std::uint32_t tag;
        const char* value;
    };
    DMDataset directory;
    directory.SetValue(tag::SOPClassUID, UID_MediaStorageDirectoryStorage);
    directory.SetValue(tag::SOPInstanceUID, "1.2.3");
    for (const Record& record : {Record{"PATIENT", tag::PatientID, "P1"}, Record{"STUDY", tag::StudyInstanceUID, "1.2"},
                                 Record{"SERIES", tag::SeriesInstanceUID, "1.3"},
                                 Record{"IMAGE", tag::ReferencedSOPInstanceUIDInFile, "1.4"}}) {
        DMDataset item;
        item.SetValue(tag::DirectoryRecordType, record.type);
        item.SetValue(record.tag, record.value);
        item.SetValue(tag::ReferencedFileID, "DICOMDIR");
        directory.AddSequenceItem(tag::DirectoryRecordSequence, item);
    }
    WriteDicomFile(*directory.GetDcmDataset(), file, EXS_LittleEndianExplicit);
}

// A request for an association, and on it an image.
void WriteAssociation(const std::filesystem::path& file, DcmDataset& image) {
    const auto item = [](char type, const std::string& content) {
        return std::string{type, 0} + BigEndian(content.size(), 2) + content;
    };
    const auto message = [](char type, const std::string& content) {
        return std::string{type, 0} + BigEndian(content.size(), 4) + content;
    };
    const auto fragment = [&](char kind, const std::string& bytes) {
        return message(4, BigEndian(bytes.size() + 2, 4) + std::string{1, kind} + bytes);
    };
    DcmDataset command;
    command.putAndInsertString(DCM_AffectedSOPClassUID, UID_CTImageStorage);
    command.putAndInsertUint16(DCM_CommandField, 1);
    command.putAndInsertUint16(DCM_MessageID, 1);
    command.putAndInsertUint16(DCM_CommandDataSetType, 1);
    command.putAndInsertString(DCM_AffectedSOPInstanceUID, "1.2.3");
    std::ofstream(file, std::ios::binary)
        << message(1,
                   BigEndian(0x10000, 4) + "XQZAE           ARCHIVE         " + std::string(32, '\0') +
                       item(0x10, UID_StandardApplicationContext) +
                       item(0x20, BigEndian(0x01000000, 4) + item(0x30, UID_CTImageStorage) +
                                      item(0x40, UID_LittleEndianImplicitTransferSyntax)) +
                       item(0x50, item(0x51, BigEndian(16384, 4)) + item(0x52, "1.2") +
                                      item(0x54, BigEndian(3, 2) + "1.2\1\1") + item(0x56, BigEndian(3, 2) + "1.2\1") +
                                      item(0x58, BigEndian(0x0100, 2) + BigEndian(2, 2) + "me" + BigEndian(0, 2))))
        << fragment(3, Encode(command, EXS_LittleEndianImplicit, EET_ExplicitLength))
        << fragment(2, Encode(image, EXS_LittleEndianImplicit, EET_ExplicitLength));
}

} // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) {
        std::cerr << "Usage: MakeSeeds FOLDER\n";
        return 1;
    }
    const std::filesystem::path folder = arguments[1];
    for (const char* name : {"Dataset", "File", "Text", "Jpeg2000", "DicomDir", "Association", "Annotations",
                             "TemplateList", "TemplateFile", "Picture", "Painting", "Report"})
        std::filesystem::create_directories(folder / name);

    DMDataset dataset;
    Fill(dataset);
    int number = 0;
    for (const auto transferSyntax : {EXS_LittleEndianImplicit, EXS_LittleEndianExplicit, EXS_BigEndianExplicit,
                                      EXS_DeflatedLittleEndianExplicit}) {
        const std::string name = std::to_string(number);
        for (const auto lengths : {EET_ExplicitLength, EET_UndefinedLength})
            std::ofstream(folder / "Dataset" / (name + (lengths == EET_ExplicitLength ? "e" : "u")), std::ios::binary)
                << static_cast<char>(number) << Encode(*dataset.GetDcmDataset(), transferSyntax, lengths);
        WriteDicomFile(*dataset.GetDcmDataset(), folder / "File" / name, transferSyntax);
        ++number;
    }

    WriteCodeStream(folder / "Jpeg2000" / "gray", 0x10, {.samplesPerPixel = 1, .bitsAllocated = 16, .bitsStored = 16});
    WriteCodeStream(folder / "Jpeg2000" / "colour", 0x03, {.samplesPerPixel = 3, .bitsAllocated = 8, .bitsStored = 8});
    WritePicture(folder / "Picture" / "gray", "MONOCHROME2", 1);
    WritePicture(folder / "Picture" / "colour", "RGB", 3);
    WritePicture(folder / "Picture" / "palette", "PALETTE COLOR", 1);
    WriteCompressedPicture(folder / "Picture" / "compressed");
    WriteReport(folder / "Report" / "findings");
    WriteDicomDir(folder / "DicomDir" / "disc");
    WriteAssociation(folder / "Association" / "image", *dataset.GetDcmDataset());

    std::ofstream(folder / "Annotations" / "all")
        << "N\r\n@ 100 120 40 20 0.7854\r\nA 10 20 30 40\r\nB 10 20 30 40\r\nC 50 60 7\r\nD 50 60 7\r\nF 50 60 7\r\n"
           "G 10 10 90 12 10 60 90 66 50 140\r\nH 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21 22 23 24 25 26 "
           "27 "
           "28 29 30 31 32 33 34 35 36\r\nI 50 60 7\r\nJ 10 20 30 40\r\nK 10 20 30 40 50 60\r\nL 10 21 30 43\r\n"
           "M 10 20 30 40\r\nO 10 20 30 40 50 60 70 80\r\nR 10 21 31 45\r\nS 10 20 30 40\r\nT 3 5 'Text'\r\n"
           "U 10 20 30 40 50 60\r\nV 10 20 30 40 50 60 70 80\r\nW 10 20 30 40 50 60 70 80\r\nX 10 20 30 40\r\n"
           "Y 1 2 0.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0\r\nP 1\r\nZ 1 2 3";
    std::filesystem::copy_file(folder / "Annotations" / "all", folder / "Painting" / "all",
                               std::filesystem::copy_options::overwrite_existing);
    std::ofstream(folder / "TemplateList" / "hip")
        << "Version=1.0\n*\n1 - Hip/x/cemented/X200/left/ap/cup:x:52:cup52\n2 - "
           "Knee//cementless/K/right/lateral/stem:::t\n";
    std::ofstream(folder / "TemplateFile" / "cup") << "Cup\r\npolygons=2\r\nrot.x=1\r\nrot.y=2\r\n0.x=3\r\n0.y=4\r\n1."
                                                      "x=5\r\n1.y=6\r\n[point1]\r\n0.x=7\r\n0.y=8\r\n";

    const char* texts[] = {"ISO_IR 100\nM\xfcller", "\\ISO 2022 IR 87\nYamada=\x1b$B;3ED\x1b(B^",
                           "\\ISO 2022 IR 149\n\x1b$)C\xfb\xf3^", "GB18030\n\xcd\xf5",
                           "<Study Selected=\"1\">\n<00080020>20040115</00080020>\n</Study>\n"};
    for (const char* text : texts)
        std::ofstream(folder / "Text" / std::to_string(++number), std::ios::binary) << text;
    return 0;
}
