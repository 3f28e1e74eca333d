#include "samples/Header.h"

#include "samples/CharacterSet.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

namespace samples {

namespace {

void PutFormat(DcmDataset& dataset, const PixelFormat& format, int samples, int bitsAllocated) {
    const auto put = [&](const DcmTagKey& tag, int value) {
        Check(dataset.putAndInsertUint16(tag, static_cast<Uint16>(value)));
    };
    put(DCM_SamplesPerPixel, samples);
    put(DCM_Rows, format.rows);
    put(DCM_Columns, format.columns);
    put(DCM_BitsAllocated, bitsAllocated);
    put(DCM_BitsStored, format.bitsStored);
    put(DCM_HighBit, format.bitsStored - 1);
    put(DCM_PixelRepresentation, 0);
    if (samples > 1)
        put(DCM_PlanarConfiguration, 0);
    Put(dataset, {{DCM_PhotometricInterpretation, format.photometric}});
}

} // namespace

void Check(const OFCondition& result) {
    if (result.bad())
        throw std::runtime_error(result.text());
}

void Put(DcmItem& item, std::initializer_list<Element> elements) {
    for (const auto& [tag, value] : elements)
        Check(item.putAndInsertString(tag, value.c_str()));
}

void PutCode(DcmItem& item, const DcmTagKey& sequence, const char* value, const char* scheme, const char* meaning) {
    DcmItem* code = nullptr;
    Check(item.findOrCreateSequenceItem(sequence, code, -2));
    Put(*code, {{DCM_CodeValue, value}, {DCM_CodingSchemeDesignator, scheme}, {DCM_CodeMeaning, meaning}});
}

std::string Decimal(double value) {
    char text[32];
    std::snprintf(text, sizeof text, "%.8g", value);
    return text;
}

std::string Decimals(std::initializer_list<double> values) {
    std::string text;
    for (const double value : values)
        text += (text.empty() ? "" : "\\") + Decimal(value);
    return text;
}

std::string Uid(const std::string& name) {
    // 2.25. is the root for UIDs made of any 128 bits; these are the name's hash (FNV-1a).
    using Number = unsigned __int128;
    Number hash = static_cast<Number>(0x6c62272e07bb0142) << 64 | 0x62b821756295c58d;
    for (const char letter : name)
        hash = (hash ^ static_cast<unsigned char>(letter)) * (static_cast<Number>(0x1000000) << 64 | 0x13b);
    std::string digits;
    for (; hash != 0; hash /= 10)
        digits.push_back(static_cast<char>('0' + static_cast<int>(hash % 10)));
    std::reverse(digits.begin(), digits.end());
    return "2.25." + digits;
}

std::string FrameOfReference(const Examination& examination) {
    return Uid(examination.patient.id + "/" + std::to_string(examination.number) + "/frame of reference");
}

std::unique_ptr<DcmDataset> MakeDataset(const Examination& examination, const Series& series, int instance) {
    const Patient& patient = examination.patient;
    const std::string study = patient.id + "/" + std::to_string(examination.number);
    const std::string seriesName = study + "/" + std::to_string(series.number);
    const int minutes = series.number * 2;
    char seriesTime[8];
    std::snprintf(seriesTime, sizeof seriesTime, "%06d", std::stoi(examination.time) + minutes * 100);

    auto dataset = std::make_unique<DcmDataset>();
    Put(*dataset, {
                      {DCM_SpecificCharacterSet, patient.characterSet},
                      {DCM_SOPClassUID, series.storageClass},
                      {DCM_SOPInstanceUID, Uid(seriesName + "/" + std::to_string(instance))},
                      {DCM_StudyInstanceUID, Uid(study)},
                      {DCM_SeriesInstanceUID, Uid(seriesName)},
                      {DCM_StudyDate, examination.date},
                      {DCM_SeriesDate, examination.date},
                      {DCM_AcquisitionDate, examination.date},
                      {DCM_ContentDate, examination.date},
                      {DCM_StudyTime, examination.time},
                      {DCM_SeriesTime, seriesTime},
                      {DCM_AcquisitionTime, seriesTime},
                      {DCM_ContentTime, seriesTime},
                      {DCM_AccessionNumber, patient.id.substr(patient.id.size() - 2) + examination.date.substr(2) +
                                                std::to_string(examination.number)},
                      {DCM_Modality, series.modality},
                      {DCM_SeriesDescription, series.description},
                      {DCM_Manufacturer, "Sample studies"},
                      {DCM_ManufacturerModelName, "Phantom"},
                      {DCM_DeviceSerialNumber, "1"},
                      {DCM_SoftwareVersions, "1"},
                      {DCM_InstitutionName, "Sample Hospital"},
                      {DCM_StationName, series.station},
                      {DCM_ReferringPhysicianName, "Referrer^Robin"},
                      {DCM_PatientName, EncodedName(patient.name, patient.characterSet)},
                      {DCM_PatientID, patient.id},
                      {DCM_PatientBirthDate, patient.birthDate},
                      {DCM_PatientSex, patient.sex},
                      {DCM_StudyID, std::to_string(examination.number)},
                      {DCM_SeriesNumber, std::to_string(series.number)},
                      {DCM_AcquisitionNumber, "1"},
                      {DCM_InstanceNumber, std::to_string(instance)},
                  });
    return dataset;
}

void PutPixels(DcmDataset& dataset, const PixelFormat& format, std::span<const std::uint16_t> pixels) {
    PutFormat(dataset, format, 1, 16);
    Check(dataset.putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size()));
}

void PutPixels(DcmDataset& dataset, const PixelFormat& format, std::span<const std::uint8_t> pixels) {
    PutFormat(dataset, format, std::string_view(format.photometric) == "RGB" ? 3 : 1, 8);
    Check(dataset.putAndInsertUint8Array(DCM_PixelData, pixels.data(), pixels.size()));
}

} // namespace samples
