#include "archive/tests/TestObjects.h"

#include "Support/Sandbox.h"

#include <atomic>

namespace {

void RegisterPrivateTags() {
    static const bool registered = [] {
        auto& dictionary = dcmDataDict.wrlock();
        const auto add = [&](Uint16 group, Uint16 element, DcmEVR representation) {
            dictionary.addEntry(
                new DcmDictEntry(group, element, DcmVR(representation), "Private", 1, 1, "TEST", OFTrue, nullptr));
        };
        add(0x2E15, 0x1039, EVR_US);
        for (const Uint16 text : {0x1061, 0x1062, 0x1069, 0x106A, 0x106B, 0x106D, 0x106E})
            add(0x2E15, text, EVR_ST);
        add(0x2E15, 0x106C, EVR_US);
        add(0x2E15, 0x1083, EVR_SQ);
        add(0x2E15, 0x1084, EVR_CS);
        add(0x2E15, 0x1086, EVR_US);
        add(0x2E15, 0x10A2, EVR_LT);
        add(0x2E15, 0x10A3, EVR_LT);
        add(0x2E17, 0x1062, EVR_DA);
        dcmDataDict.wrunlock();
        return true;
    }();
    static_cast<void>(registered);
}

} // namespace

std::unique_ptr<DcmDataset> MakeDataset(const Attributes& attributes) {
    RegisterPrivateTags();
    auto data = std::make_unique<DcmDataset>();
    for (const auto& [tag, value] : attributes) {
        data->putAndInsertString(tag, value.c_str());
        if (const auto group = tag.getGroup(); group % 2 == 1)
            data->putAndInsertString(DcmTag(group, 0x0010, EVR_LO), group == 0x2E15 ? "VELTO01" : "VELTO02", OFFalse);
    }
    return data;
}

std::string ValueOf(DcmItem& item, const DcmTagKey& tag) {
    OFString value;
    item.findAndGetOFStringArray(tag, value);
    return value.c_str();
}

std::vector<Uint16> ImagePixels() {
    std::vector<Uint16> pixels(imageRows * imageColumns);
    for (std::size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<Uint16>(static_cast<int>(i * 2) - 2048); // nearly all that 12 bits can hold
    return pixels;
}

std::filesystem::path WriteImage(const std::filesystem::path& folder, const std::string& uid,
                                 const Attributes& attributes, const std::vector<Uint16>& pixels) {
    Attributes all = attributes;
    all.merge(Attributes{{DCM_SOPClassUID, UID_SecondaryCaptureImageStorage},
                         {DCM_SOPInstanceUID, uid},
                         {DCM_SeriesInstanceUID, uid.substr(0, uid.rfind('.'))},
                         {DCM_StudyInstanceUID, uid.substr(0, uid.find('.'))},
                         {DCM_StudyDate, "20240229"},
                         {DCM_PatientID, "P1"},
                         {DCM_PatientName, "Doe^John"},
                         {DCM_Modality, "OT"},
                         {DCM_SamplesPerPixel, "1"},
                         {DCM_PhotometricInterpretation, "MONOCHROME2"},
                         {DCM_Rows, std::to_string(imageRows)},
                         {DCM_Columns, std::to_string(imageColumns)},
                         {DCM_BitsAllocated, "16"},
                         {DCM_BitsStored, "12"},
                         {DCM_HighBit, "11"},
                         {DCM_PixelRepresentation, "1"}});
    DcmFileFormat file(MakeDataset(all).release(), OFFalse);
    if (!pixels.empty())
        file.getDataset()->putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
    const auto path = folder / (uid + ".dcm");
    if (file.saveFile(path.c_str(), EXS_LittleEndianExplicit).bad())
        throw std::runtime_error("cannot write " + path.string());
    return path;
}

std::filesystem::path NewFolder(const std::string& name) {
    static std::atomic<int> count = 0;
    const auto folder = test::SandboxFolder() / (name + std::to_string(++count));
    std::filesystem::create_directory(folder);
    return folder;
}
