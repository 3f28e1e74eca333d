// Writes the first examples for the fuzzers into a folder for each below the folder given.
#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DicomOutput.h"
#include "DicomDataModel/DicomTags.h"

#include <dcmtk/dcmdata/dcostrmb.h>
#include <dcmtk/dcmdata/dctk.h>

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

} // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) {
        std::cerr << "Usage: MakeSeeds FOLDER\n";
        return 1;
    }
    const std::filesystem::path folder = arguments[1];
    for (const char* name : {"Dataset", "File", "Text"})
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

    const char* texts[] = {"ISO_IR 100\nM\xfcller", "\\ISO 2022 IR 87\nYamada=\x1b$B;3ED\x1b(B^",
                           "\\ISO 2022 IR 149\n\x1b$)C\xfb\xf3^", "GB18030\n\xcd\xf5",
                           "<Study Selected=\"1\">\n<00080020>20040115</00080020>\n</Study>\n"};
    for (const char* text : texts)
        std::ofstream(folder / "Text" / std::to_string(++number), std::ios::binary) << text;
    return 0;
}
