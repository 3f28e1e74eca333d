#include "LumedraDataModel/Settings/Viewing/DefaultDicomOverlayConfigurations.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

namespace {

constexpr COLORREF white = RGB(0xff, 0xff, 0xff);
constexpr COLORREF grey = RGB(0xc0, 0xc0, 0xc0);
constexpr LONG large = -11;
constexpr LONG small = -8;
constexpr unsigned milliseconds = 3160;

struct Item {
    std::uint32_t dicomTag;
    float x;
    float y;
    TextAlignment alignment;
    COLORREF color;
    LONG fontHeight;
    unsigned prefix = 0; // numbers of texts; 0: none
    unsigned suffix = 0;
    int digits = 1; // of decimal numbers: scanners store some like 1.9866667
};

constexpr auto left = TextAlignment::Left;
constexpr auto centered = TextAlignment::Centered;
constexpr auto right = TextAlignment::Right;

constexpr Item patientDataLeft[] = {
    {tag::PatientName, 0, 0.914787F, left, white, large, 3161},
    {tag::PatientID, 0, 0.942356F, left, white, large, 3173},
    {tag::StudyDate, 0, 0.967419F, left, white, large, 3237},
};

constexpr Item patientDataRight[] = {
    {tag::PatientName, 1, 0.914787F, right, white, large, 3161},
    {tag::PatientID, 1, 0.942356F, right, white, large, 3173},
    {tag::StudyDate, 1, 0.967419F, right, white, large, 3237},
};

constexpr Item ct[] = {
    {tag::PatientName, 0, 0.914787F, left, white, large, 3161},
    {tag::PatientID, 0, 0.942356F, left, white, large, 3173},
    {tag::PatientBirthDate, 0, 0.967419F, left, white, large, 3118},
    {tag::StudyTime, 0, 0.02005F, left, grey, small, 3244},
    {tag::StudyDate, 0, 0, left, grey, small, 3236},
    {tag::SliceLocation, 1, 0.952381F, right, grey, small, 3224},
    {tag::SliceThickness, 1, 0.974937F, right, grey, small, 3226, 0, 2},
    {tag::WindowWidth, 1, 0.02005F, right, grey, small, 3269},
    {tag::WindowCenter, 1, 0, right, grey, small, 3265},
    {tag::ManufacturerModelName, 0.495F, 0, centered, grey, small, 3153},
};

constexpr Item mr[] = {
    {tag::PatientName, 0, 0.914787F, left, white, large, 3161},
    {tag::PatientID, 0, 0.942356F, left, white, large, 3173},
    {tag::PatientBirthDate, 0, 0.967419F, left, white, large, 3118},
    {tag::InPlanePhaseEncodingDirection, 1, 0.177945F, right, grey, small, 3115},
    {tag::PatientPosition, 1, 0.157895F, right, grey, small, 3167},
    {tag::AccessionNumber, 0, 0.025063F, left, grey, small},
    {tag::StudyDate, 0, 0, left, grey, small},
    {tag::SliceLocation, 1, 0.974937F, right, grey, small, 3245},
    {tag::InstitutionName, 0.6775F, 0, centered, grey, small},
    {tag::SeriesDescription, 0.52F, 0.974937F, centered, grey, small},
    {tag::PhaseNumber, 1, 0.107769F, right, grey, small, 3187},
    {tag::SequenceName, 1, 0.085213F, right, grey, small, 3217},
    {tag::SpatialResolution, 1, 0.062657F, right, grey, small, 3231},
    {tag::EchoTrainLength, 1, 0.0401F, right, grey, small, 3123},
    {tag::EchoTime, 1, 0.02005F, right, grey, small, 3120, milliseconds},
    {tag::RepetitionTime, 1, 0, right, grey, small, 3204, milliseconds},
};

struct Configuration {
    unsigned name;
    std::span<const Item> items;
};

constexpr Configuration builtIn[] = {{text::PatientDataLeft, patientDataLeft},
                                     {text::PatientDataRight, patientDataRight},
                                     {text::CtOverlay, ct},
                                     {text::MrOverlay, mr}};

DMDicomOverlayData MakeItem(const Item& item) {
    DMDicomOverlayData data(item.dicomTag); // outlined as the user has chosen for annotations
    data.x = item.x;
    data.y = item.y;
    data.alignment = item.alignment;
    data.color = item.color;
    data.font = {.lfHeight = item.fontHeight, .lfWeight = 400, .lfPitchAndFamily = 0x22, .lfFaceName = "Verdana"};
    data.roundedOff = true;
    data.roundOffDigits = item.digits;
    if (item.prefix)
        data.SetPrefixFromResource(item.prefix);
    if (item.suffix)
        data.SetSuffixFromResource(item.suffix);
    return data;
}

} // namespace

void CreateDefaultDicomOverlayConfigurations(DMDicomOverlayConfigurationsSetting::Configurations& configurations) {
    for (const auto& [name, items] : builtIn) {
        auto configuration = std::make_unique<DMDicomOverlayConfiguration>(platform::LoadString(name), true);
        for (const auto& item : items)
            configuration->AddDicomOverlayData(MakeItem(item));
        configuration->SetReadOnly(true);
        configurations.Add(std::move(configuration));
    }
}
