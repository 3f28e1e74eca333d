#include "LumedraDataModel/BuiltInProtocols/OpenedStudies.h"
#include "LumedraDataModel/Monitors/ReplacedMonitors.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

#include <dcmtk/dcmdata/dcpath.h>
#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

namespace {

using Headers = std::vector<std::string>; // "ViewPosition=CC", as dcmodify takes them

// Images of one series that differ in nothing but their place.
struct Images {
    int series;
    const char* name; // by which the test knows them
    int count;
    Headers headers = {};
};

struct Study {
    const char* date;
    Headers headers; // of all images
    std::vector<Images> images;
};

const std::string axial = "ImageOrientationPatient=1\\0\\0\\0\\1\\0",
                  coronal = "ImageOrientationPatient=1\\0\\0\\0\\0\\-1",
                  sagittal = "ImageOrientationPatient=0\\1\\0\\0\\0\\-1",
                  localizer = "ImageType=ORIGINAL\\PRIMARY\\LOCALIZER",
                  capture = "SOPClassUID=1.2.840.10008.5.1.4.1.1.7";

// Enhanced images have a stack in each.
const std::string enhanced = "SOPClassUID=1.2.840.10008.5.1.4.1.1.4.1", frames = "NumberOfFrames=40";

Headers Enhanced(const std::string& orientation, const char* repetitionTime, const char* echoTime) {
    const std::string shared = "SharedFunctionalGroupsSequence[0].";
    return {enhanced, frames, shared + "PlaneOrientationSequence[0]." + orientation,
            shared + "MRTimingAndRelatedParametersSequence[0].RepetitionTime=" + repetitionTime,
            "PerFrameFunctionalGroupsSequence[0].MREchoSequence[0].EffectiveEchoTime=" + std::string(echoTime)};
}

Headers View(const char* side, const char* view) {
    return {std::string("ImageLaterality=") + side, std::string("ViewPosition=") + view};
}

Headers Recombined(const char* side, const char* view) {
    Headers headers = View(side, view);
    headers.push_back("ImageType=DERIVED\\PRIMARY\\\\RECOMBINED");
    return headers;
}

// The side stands with each frame, the view is a code.
Headers Tomosynthesis(const char* side, const char* viewCode) {
    return {"SOPClassUID=1.2.840.10008.5.1.4.1.1.13.1.3", frames,
            std::string("SharedFunctionalGroupsSequence[0].FrameAnatomySequence[0].FrameLaterality=") + side,
            std::string("ViewCodeSequence[0].CodeValue=") + viewCode};
}

Headers Modified(Headers view, const char* code) {
    view.push_back(std::string("ViewCodeSequence[0].ViewModifierCodeSequence[0].CodeValue=") + code);
    return view;
}

const std::vector<Images> fourViews{{1, "LCC", 1, View("L", "CC")},
                                    {2, "RCC", 1, View("R", "CC")},
                                    {3, "LMLO", 1, View("L", "MLO")},
                                    {4, "RMLO", 1, View("R", "MLO")}};

template <class Element>
std::vector<Element> operator+(std::vector<Element> elements, const std::vector<Element>& more) {
    elements.insert(elements.end(), more.begin(), more.end());
    return elements;
}

const char *const now = "20260311", *const before = "20240110";
const Headers ct{"Modality=CT", axial}, mr{"Modality=MR", axial}, mammography{"Modality=MG", "BodyPartExamined=BREAST"},
    computedMammography{"Modality=CR", "BodyPartExamined=BREAST"}, dx{"Modality=DX"}, cr{"Modality=CR"},
    chest{"Modality=DX", "BodyPartExamined=CHEST"};

std::unique_ptr<DMDataset> MakeImage(const Study& study, const Images& images, int number) {
    auto dataset = std::make_unique<DcmDataset>();
    const std::string series = study.date + std::string(".") + std::to_string(images.series);
    Headers headers{"PatientID=1",
                    "StudyTime=101500",
                    std::string("StudyDate=") + study.date,
                    std::string("StudyInstanceUID=1.") + study.date,
                    "SeriesInstanceUID=1." + series,
                    "SOPInstanceUID=1." + series + "." + images.name + std::to_string(number),
                    "SeriesNumber=" + std::to_string(images.series),
                    "InstanceNumber=" + std::to_string(number),
                    std::string("ImageComments=") + images.name,
                    "ImagePositionPatient=0\\0\\" + std::to_string(number),
                    "Rows=1",
                    "Columns=1",
                    "BitsAllocated=16",
                    "BitsStored=12",
                    "HighBit=11"};
    headers.insert(headers.end(), study.headers.begin(), study.headers.end());
    headers.insert(headers.end(), images.headers.begin(), images.headers.end());
    DcmPathProcessor paths;
    for (const auto& header : headers)
        if (paths.applyPathWithValue(dataset.get(), header.c_str()).bad())
            throw std::runtime_error(header);
    const std::vector<Uint16> pixels(40);
    dataset->putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
    return std::make_unique<DMDataset>(std::move(dataset));
}

OpenedStudies::Datasets MakeImages(const std::vector<Study>& studies) {
    OpenedStudies::Datasets images;
    for (const auto& study : studies)
        for (const auto& group : study.images)
            for (int number = 1; number <= group.count; ++number)
                images.push_back(MakeImage(study, group, number));
    std::ranges::reverse(images); // archives answer in any order
    return images;
}

// "1 X 2: scout | stack || scout | " for two monitors with two viewports each. Without a protocol, it is chosen.
std::string Open(const std::vector<Study>& studies, std::size_t monitors, const char* protocol = nullptr,
                 const std::vector<std::uint32_t>& untoldByArchive = {}, const std::string& lost = "none") {
    OpenedStudies opened(MakeImages(studies), monitors);
    for (auto* const series : opened.GetDocument().GetWorkList().GetSelectedSeries())
        for (const auto tag : untoldByArchive)
            series->SetAttributeValue(tag, "");
    std::string shown = protocol ? protocol : opened.ChooseProtocol();
    auto& document = opened.GetDocument();
    document.GetHangingProtocolManager().SelectHangingProtocol(shown);
    shown += ":";
    for (const char* separator = " "; const auto& monitor : opened.View(lost)) {
        for (const auto& dealt : monitor) {
            shown += separator;
            separator = " | ";
            if (!dealt.displaySet)
                continue;
            const DMFrame& frame = OpenedStudies::GetFirstFrame(dealt);
            const auto getValue = [&](std::uint32_t tag) {
                return frame.GetImage()->GetAttributeValue(tag, Relatives::All, ValueForm::Stored).value_or("");
            };
            shown += (getValue(tag::StudyDate) == studies.front().date ? "" : "old ") + getValue(tag::ImageComments);
        }
        separator = " || ";
    }
    return shown;
}

} // namespace

TEST(ScannerHeaders, LeadEachImageToItsPlace) {
    struct Case {
        const char* what;
        std::vector<Study> studies; // the newest first
        const char* onOneMonitor;
        const char* onTwoMonitors;
    };
    const Case cases[] = {
        {"CT of a head: two tilted stacks, a scout, the scanner's summary",
         {{now,
           ct,
           {{100, "scout", 1, {localizer, sagittal}},
            {201, "upper", 5},
            {301, "lower", 5},
            {401, "summary", 2, {capture, sagittal}},
            {401, "dose", 3, {capture}}}}},
         "ScoutLines 1x2 (CT) (S): scout | upper",
         "ScoutLines (CT): scout || upper"},
        {"CT with bolus tracking",
         {{now,
           ct,
           {{1, "topogram", 2, {localizer, coronal}},
            {2, "premonitoring", 1},
            {3, "monitoring", 12, {"ImagePositionPatient=0\\0\\7"}},
            {4, "thorax", 9},
            {501, "protocol", 1, {capture}}}}},
         "ScoutLines 1x2 (CT) (S): topogram | thorax",
         "ScoutLines (CT): topogram || thorax"},
        {"CT with reformatted images",
         {{now,
           ct,
           {{1, "scout", 1, {localizer, coronal}},
            {2, "axial", 9},
            {3, "coronal", 9, {coronal}},
            {4, "sagittal", 9, {sagittal}}}}},
         "ScoutLines 1x2 (CT) (S): coronal | axial",
         "ScoutLines (CT): coronal || axial"},
        {"CT without a date",
         {{"", ct, {{1, "scout", 1, {localizer, coronal}}, {2, "thorax", 9}}}},
         "ScoutLines 1x2 (CT) (S): scout | thorax",
         "ScoutLines (CT): scout || thorax"},
        {"CT with an earlier one",
         {{now, ct, {{1, "scout", 1, {localizer, coronal}}, {2, "thorax", 9}}},
          {before, ct, {{1, "scout", 1, {localizer, coronal}}, {2, "thorax", 9}}}},
         "1 X 2: thorax | old thorax",
         "1 X 1: thorax || old thorax"},
        {"CT with an earlier one, several series in both",
         {{now, ct, {{1, "thorax", 9}, {2, "abdomen", 9}, {3, "lungs", 9}}},
          {before, ct, {{1, "thorax", 9}, {2, "abdomen", 9}}}},
         "2 X 2: thorax | abdomen | lungs | old thorax",
         "2 X 2: thorax | abdomen | lungs | old thorax || old abdomen |  |  | "},
        {"CT with as many series as there are places, an earlier one",
         {{now,
           ct,
           {{1, "1", 9}, {2, "2", 9}, {3, "3", 9}, {4, "4", 9}, {5, "5", 9}, {6, "6", 9}, {7, "7", 9}, {8, "8", 9}}},
          {before, ct, {{1, "thorax", 9}}}},
         "2 X 2: 1 | 2 | 3 | old thorax",
         "2 X 2: 1 | 2 | 3 | 4 || 5 | 6 | 7 | old thorax"},
        {"CT, coronal only",
         {{now, {"Modality=CT", coronal}, {{1, "sinuses", 9}, {2, "bone", 9}}}},
         "ScoutLines 1x2 (CT) (S): sinuses | bone",
         "ScoutLines (CT): sinuses || bone"},
        {"scintigrams that have a series each",
         {{now, {"Modality=NM"}, {{1, "front", 1}, {2, "behind", 1}, {3, "left", 1}}}},
         "1 X 1: front",
         "1 X 1: front || behind"},
        {"MR after a localizer in three planes",
         {{now,
           mr,
           {{1, "localizer sag", 3, {sagittal}},
            {1, "localizer ax", 3},
            {1, "localizer cor", 3, {coronal}},
            {2, "T1 sag", 9, {sagittal, "RepetitionTime=500", "EchoTime=12"}},
            {3, "T2 ax", 9, {"RepetitionTime=4500", "EchoTime=102"}},
            {4, "FLAIR ax", 9, {"RepetitionTime=9000", "EchoTime=120"}}}}},
         "ScoutLines 1x3 (MR) (S): localizer cor | T2 ax | T1 sag",
         "ScoutLines (MR): localizer cor | T1 sag || T2 ax"},
        {"MR of the spine",
         {{now,
           mr,
           {{1, "survey", 3, {sagittal}},
            {1, "survey ", 3, {coronal}},
            {2, "T2 sag", 9, {sagittal}},
            {3, "T1 sag", 9, {sagittal}},
            {10, "T2 ax", 9}}}},
         "ScoutLines 1x3 (MR) (S): survey | T2 ax | T2 sag",
         "ScoutLines (MR): survey | T2 sag || T2 ax"},
        {"enhanced MR of a head",
         {{now,
           {"Modality=MR"},
           {{5, "T1", 1, Enhanced(sagittal, "1800", "2.41")},
            {7, "function", 20, Enhanced(axial, "1000", "30")},
            {9, "phase", 1, Enhanced(axial, "600", "12.46")},
            {10, "diffusion", 21, Enhanced(axial, "3516", "68")},
            {11, "ADC", 1, Enhanced(axial, "3516", "68")}}}},
         "ScoutLines 1x3 (MR) (S): phase | function | T1",
         "ScoutLines (MR): phase | T1 || function"},
        {"mammography",
         {{now, mammography, fourViews}},
         "MAMMO 2X2 (MG) (S): RCC | LCC | RMLO | LMLO",
         "MAMMO 2X2 (MG) (S): RCC | LCC | RMLO | LMLO"},
        {"mammography, earlier ones too",
         {{now, mammography, fourViews}, {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"mammography, a magnification and further ones earlier",
         {{now, mammography, fourViews},
          {"20250110", mammography, {{5, "spot", 1, Modified(View("L", "CC"), "R-102D7")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"one breast", {{now, mammography, {fourViews[0]}}}, "1 X 1: LCC", "1 X 1: LCC || "},
        {"one breast, both earlier",
         {{now, mammography, {fourViews[0]}}, {before, mammography, fourViews}},
         "1 X 2: LCC | old LCC",
         "1 X 1: LCC || old LCC"},
        {"one breast in two views, both earlier",
         {{now, mammography, {fourViews[0], fourViews[2]}}, {before, mammography, fourViews}},
         "2 X 2: LCC | LMLO | old LCC | old LMLO",
         "1 X 2: LCC | LMLO || old LCC | old LMLO"},
        {"a view is missing, earlier ones too",
         {{now, mammography, {fourViews[0], fourViews[1], fourViews[2]}}, {before, mammography, fourViews}},
         "2 X 2: RCC | LCC |  | LMLO",
         "2 X 2: RCC | LCC |  | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"a view is missing and another one repeated, earlier ones too",
         {{now, mammography, {fourViews[0], fourViews[1], fourViews[3], {5, "LCC again", 1, View("L", "CC")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LCC again",
         "2 X 2: RCC | LCC | RMLO | LCC again || old RCC | old LCC | old RMLO | old LMLO"},
        {"a view that was rejected and taken again, earlier ones too",
         {{now,
           mammography,
           {fourViews[0],
            fourViews[1],
            {3, "rejected", 1, View("L", "MLO") + Headers{"SeriesDate=20260311", "SeriesTime=101500"}},
            fourViews[3],
            {5, "LMLO again", 1,
             View("L", "MLO") +
                 Headers{"SeriesDate=20260311", "SeriesTime=101800", "SeriesDescription=Additional Views"}}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO again",
         "2 X 2: RCC | LCC | RMLO | LMLO again || old RCC | old LCC | old RMLO | old LMLO"},
        {"additional views after a screening",
         {{now, mammography, {{1, "LML", 1, View("L", "ML")}, {2, "LXCCL", 1, View("L", "XCCL")}}},
          {before, mammography, fourViews}},
         "2 X 2: LML | LXCCL | old LMLO | old LCC",
         "1 X 2: LML | LXCCL || old LMLO | old LCC"},
        {"one additional view after a screening",
         {{now, mammography, {{1, "LML", 1, View("L", "ML")}}}, {before, mammography, fourViews}},
         "1 X 2: LML | old LMLO",
         "1 X 1: LML || old LMLO"},
        {"a standard view and an additional one after a screening",
         {{now, mammography, {{1, "LCC", 1, View("L", "CC")}, {2, "LML", 1, View("L", "ML")}}},
          {before, mammography, fourViews}},
         "2 X 2: LCC | LML | old LCC | old LMLO",
         "1 X 2: LCC | LML || old LCC | old LMLO"},
        {"three additional views after a screening",
         {{now,
           mammography,
           {{1, "LML", 1, View("L", "ML")}, {2, "LXCCL", 1, View("L", "XCCL")}, {3, "LLM", 1, View("L", "LM")}}},
          {before, mammography, fourViews}},
         "2 X 2: LLM | LXCCL |  | LML",
         "2 X 2: LLM | LXCCL |  | LML || old RCC | old LCC | old RMLO | old LMLO"},
        {"a repeated view and additional ones after a screening",
         {{now,
           mammography,
           {{1, "RCC", 1, View("R", "CC")}, {2, "RML", 1, View("R", "ML")}, {3, "LML", 1, View("L", "ML")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC |  | RML | LML",
         "2 X 2: RCC |  | RML | LML || old RCC | old LCC | old RMLO | old LMLO"},
        {"oblique views and a magnified one after a screening",
         {{now, mammography, {{1, "spot", 1, Modified(View("L", "CC"), "R-102D7")}, fourViews[2], fourViews[3]}},
          {before, mammography, fourViews}},
         "2 X 2:  | spot | RMLO | LMLO",
         "2 X 2:  | spot | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"one view and its magnification",
         {{now, mammography, {fourViews[1], {5, "spot", 1, Modified(View("R", "CC"), "R-102D7")}}}},
         "MAMMO 2X2 (MG) (S): RCC |  | spot | ",
         "MAMMO 2X2 (MG) (S): RCC |  | spot | "},
        {"five views of one breast",
         {{now,
           mammography,
           {{1, "RCC", 1, View("R", "CC")},
            {2, "RMLO", 1, View("R", "MLO")},
            {3, "RML", 1, View("R", "ML")},
            {4, "RXCCL", 1, View("R", "XCCL")},
            {5, "RCC again", 1, View("R", "CC")}}}},
         "2 X 2: RCC | RML | RMLO | RXCCL",
         "2 X 2: RCC | RML | RMLO | RXCCL || RCC again |  |  | "},
        {"five views of one breast in one series, two of them repeated",
         {{now,
           mammography,
           {{1, "LCC", 2, View("L", "CC")}, {1, "LMLO", 2, View("L", "MLO")}, {1, "LML", 1, View("L", "ML")}}}},
         "2 X 2: LML | LCC | LCC | LMLO",
         "2 X 2: LML | LCC | LCC | LMLO ||  |  |  | LMLO"},
        {"a repeated view and a missing one",
         {{now, mammography, {{1, "RCC", 2, View("R", "CC")}, fourViews[0], fourViews[2]}}},
         "MAMMO 2X2 (MG) (S): RCC | LCC | RCC | LMLO",
         "MAMMO 2X2 (MG) (S): RCC | LCC | RCC | LMLO"},
        {"different views of both breasts after a screening",
         {{now, mammography, {{1, "LCC", 1, View("L", "CC")}, {2, "RML", 1, View("R", "ML")}}},
          {before, mammography, fourViews}},
         "2 X 2: RML | LCC | old RMLO | old LCC",
         "1 X 2: RML | LCC || old RMLO | old LCC"},
        {"five views, earlier ones too",
         {{now, mammography, fourViews + std::vector<Images>{{5, "RXCCL", 1, View("R", "XCCL")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"a magnified left breast, earlier ones too",
         {{now, mammography, fourViews + std::vector<Images>{{5, "spot", 1, Modified(View("L", "CC"), "R-102D7")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"additional views of both breasts, earlier ones too",
         {{now, mammography,
           fourViews + std::vector<Images>{{5, "L spot", 1, Modified(View("L", "CC"), "R-102D7")},
                                           {6, "RMLO again", 1, View("R", "MLO")},
                                           {7, "LXCCL", 1, View("L", "XCCL")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"a magnification, an exaggerated and a repeated view",
         {{now, mammography,
           std::vector<Images>{{1, "magnified", 1, Modified(View("L", "MLO"), "R-102D6")},
                               {1, "exaggerated", 1, View("L", "XCCL")}} +
               std::vector<Images>{{2, "RCC", 1, View("R", "CC")},
                                   {2, "LCC", 1, View("L", "CC")},
                                   {2, "RMLO", 1, View("R", "MLO")},
                                   {2, "LMLO", 1, View("L", "MLO")},
                                   {3, "repeated", 1, View("R", "MLO")}}}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO ||  | exaggerated | repeated | magnified"},
        {"implants, displaced in four more",
         {{now, mammography,
           std::vector<Images>{{1, "RCC ID", 1, Modified(View("R", "CC"), "R-102D5")},
                               {2, "LMLO ID", 1, Modified(View("L", "MLO"), "R-102D5")}} +
               fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || RCC ID |  |  | LMLO ID"},
        {"contrast mammography, earlier ones too",
         {{now, mammography,
           fourViews + std::vector<Images>{{5, "LMLO contrast", 1, Recombined("L", "MLO")},
                                           {6, "LCC contrast", 1, Recombined("L", "CC")},
                                           {7, "RCC contrast", 1, Recombined("R", "CC")},
                                           {8, "RMLO contrast", 1, Recombined("R", "MLO")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || RCC contrast | LCC contrast | RMLO contrast | LMLO contrast"},
        {"contrast mammography, one view without the agent is missing",
         {{now,
           mammography,
           {{1, "RCC", 1, View("R", "CC")},
            {2, "LCC", 1, View("L", "CC")},
            {3, "LMLO", 1, View("L", "MLO")},
            {4, "RCC contrast", 1, Recombined("R", "CC")},
            {5, "LCC contrast", 1, Recombined("L", "CC")},
            {6, "RMLO contrast", 1, Recombined("R", "MLO")},
            {7, "LMLO contrast", 1, Recombined("L", "MLO")}}}},
         "2 X 2: RCC | LCC |  | LMLO",
         "2 X 2: RCC | LCC |  | LMLO || RCC contrast | LCC contrast | RMLO contrast | LMLO contrast"},
        {"tomosynthesis",
         {{now,
           mammography,
           {{1, "L CC", 1, Tomosynthesis("L", "399162004")},
            {1, "R CC", 1, Tomosynthesis("R", "399162004")},
            {1, "L MLO", 1, Tomosynthesis("L", "399368009")},
            {1, "R MLO", 1, Tomosynthesis("R", "399368009")}}}},
         "MAMMO 2X2 (MG) (S): R CC | L CC | R MLO | L MLO",
         "MAMMO 2X2 (MG) (S): R CC | L CC | R MLO | L MLO"},
        {"tomosynthesis and plain images",
         {{now, mammography,
           std::vector<Images>{{1, "L CC", 1, Tomosynthesis("L", "R-10242")},
                               {1, "R CC", 1, Tomosynthesis("R", "R-10242")}} +
               fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || R CC | L CC |  | "},
        {"tomosynthesis of all views, and mammography two years ago",
         {{now, mammography,
           fourViews + std::vector<Images>{{5, "slices", 1, Tomosynthesis("L", "R-10242")},
                                           {6, "slices", 1, Tomosynthesis("R", "R-10242")},
                                           {7, "slices", 1, Tomosynthesis("L", "R-10226")},
                                           {8, "slices", 1, Tomosynthesis("R", "R-10226")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"tomosynthesis of a magnified and an additional view after a screening",
         {{now,
           mammography,
           {{1, "spot", 1, Modified(Tomosynthesis("R", "R-10242"), "R-102D7")},
            {2, "RML", 1, Tomosynthesis("R", "R-10224")}}},
          {before, mammography, fourViews}},
         "2 X 2: spot | RML | old RCC | old RMLO",
         "1 X 2: spot | RML || old RCC | old RMLO"},
        {"mammography by a detector that names side and view together",
         {{now,
           mammography,
           {{1, "RCC", 1, {"ViewPosition=RCC"}},
            {2, "LCC", 1, {"ViewPosition=LCC"}},
            {3, "RMLO", 1, {"ViewPosition=RMLO"}},
            {4, "LMLO", 1, {"ViewPosition=LMLO"}}}}},
         "MAMMO 2X2 (MG) (S): RCC | LCC | RMLO | LMLO",
         "MAMMO 2X2 (MG) (S): RCC | LCC | RMLO | LMLO"},
        {"computed mammography",
         {{now, computedMammography, fourViews}},
         "MAMMO 2X2 (CR) (S): RCC | LCC | RMLO | LMLO",
         "MAMMO CC+OBL 1X4 (CR): RCC | RMLO || LCC | LMLO"},
        {"computed mammography of one breast",
         {{now, computedMammography, {fourViews[0], fourViews[2]}}},
         "MAMMO 2X2 (CR) (S):  | LCC |  | LMLO",
         "MAMMO CC+OBL 1X4 (CR):  |  || LCC | LMLO"},
        {"computed mammography, earlier ones too",
         {{now, computedMammography, fourViews}, {before, computedMammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"computed mammography that tells nothing of its views",
         {{now, computedMammography, {{1, "a", 1}, {2, "b", 1}, {3, "c", 1}, {4, "d", 1}}}},
         "MAMMO 2X2 (CR) (S):  |  |  | ",
         "MAMMO CC+OBL 1X4 (CR):  |  ||  | "},
        {"two views of a chest",
         {{now, dx, {{1, "PA", 1, {"ViewPosition=PA"}}, {2, "LL", 1, {"ViewPosition=LL"}}}}},
         "AP-LAT 1x2 (DX)(S): PA | LL",
         "AP-LAT (DX): PA || LL"},
        {"a chest, the page that its machine writes about the dose",
         {{now, chest, {{1, "PA", 1}, {99, "dose", 1, {capture, "SeriesDescription=Dosisbericht"}}}}},
         "1 X 1: PA",
         "1 X 1: PA || dose"},
        {"the page about the dose of a CT alone",
         {{now, ct, {{99, "dose", 1, {capture, "SeriesDescription=Dose Report"}}}}},
         "1 X 1: dose",
         "1 X 1: dose || "},
        {"two views of a chest, earlier ones too",
         {{now, cr, {{1, "PA", 1, {"ViewPosition=PA"}}, {1, "LL", 1, {"ViewPosition=LL"}}}},
          {before, cr, {{1, "PA", 1, {"ViewPosition=PA"}}, {1, "LL", 1, {"ViewPosition=LL"}}}}},
         "OLD-NEW PA&LAT 2X2 (CR)(S): old PA | old LL | PA | LL",
         "OLD-NEW-NEW-OLD (CR): old PA | PA || LL | old LL"},
        {"a chest, the last one by another detector, an older one",
         {{now, dx, {{1, "PA", 1, {"ViewPosition=PA"}}, {2, "LL", 1, {"ViewPosition=LL"}}}},
          {before, cr, {{1, "PA", 1, {"ViewPosition=PA"}}, {2, "LL", 1, {"ViewPosition=LL"}}}},
          {"20230110", dx, {{1, "older PA", 1, {"ViewPosition=PA"}}, {2, "older LL", 1, {"ViewPosition=LL"}}}}},
         "2 X 2: PA | LL | old PA | old LL",
         "1 X 2: PA | LL || old PA | old LL"},
        {"a chest, a knee by another detector, an earlier chest",
         {{now, chest, {{1, "PA", 1, {"ViewPosition=PA"}}, {2, "LL", 1, {"ViewPosition=LL"}}}},
          {before, {"Modality=CR", "BodyPartExamined=KNEE"}, {{1, "knee", 1}}},
          {"20230110", chest, {{1, "PA", 1, {"ViewPosition=PA"}}, {2, "LL", 1, {"ViewPosition=LL"}}}}},
         "OLD-NEW PA&LAT 2X2 (DX)(S): old PA | old LL | PA | LL",
         "OLD-NEW-NEW-OLD (DX): old PA | PA || LL | old LL"},
        {"a chest, mammograms by the same detector, an earlier chest",
         {{now, cr, {{1, "PA", 1, {"ViewPosition=PA"}}, {2, "LL", 1, {"ViewPosition=LL"}}}},
          {before, computedMammography, fourViews},
          {"20230110", cr, {{1, "PA", 1, {"ViewPosition=PA"}}, {2, "LL", 1, {"ViewPosition=LL"}}}}},
         "2 X 2: PA | LL | old PA | old LL",
         "1 X 2: PA | LL || old PA | old LL"},
        {"two shoulders",
         {{now, dx, {{1, "right", 1, {"ViewPosition=AP"}}, {2, "left", 1, {"ViewPosition=AP"}}}}},
         "AP-LAT 1x2 (DX)(S): right | left",
         "AP-LAT (DX): right || left"},
        {"a radiograph that does not tell its view", {{now, dx, {{1, "hand", 1}}}}, "1 X 1: hand", "1 X 1: hand || "},
        {"CT in one series", {{now, ct, {{1, "thorax", 9}}}}, "1 X 1: thorax", "1 X 1: thorax || "},
        {"seven views of a foot",
         {{now, dx, {{1, "foot", 7, {"ViewPosition=AP"}}}}},
         "2 X 2: foot | foot | foot | foot",
         "2 X 2: foot | foot | foot | foot || foot | foot | foot | "},
        {"bedside chest, an earlier one",
         {{now, dx, {{1, "AP", 1, {"ViewPosition=AP"}}}}, {before, dx, {{1, "AP", 1, {"ViewPosition=AP"}}}}},
         "1 X 2: AP | old AP",
         "1 X 1: AP || old AP"},
        {"two bedside chests of one day",
         {{now,
           dx,
           {{1, "morning", 1, {"StudyInstanceUID=1.2", "StudyTime=091200"}}, {2, "night", 1, {"StudyTime=020000"}}}}},
         "1 X 2: morning | night",
         "1 X 1: morning || night"},
        {"a right breast with a magnification, computed, both earlier",
         {{now,
           computedMammography,
           {{1, "spot", 1, Modified(View("R", "CC"), "R-102D7")}, fourViews[1], fourViews[3]}},
          {before, computedMammography, fourViews}},
         "2 X 2: RCC | spot | RMLO | ",
         "2 X 2: RCC | spot | RMLO |  || old RCC | old LCC | old RMLO | old LMLO"},
        {"chest of today, CT of last year",
         {{now, dx, {{1, "PA", 1, {"ViewPosition=PA"}}, {1, "LL", 1, {"ViewPosition=LL"}}}},
          {before, ct, {{1, "thorax", 9}}}},
         "AP-LAT 1x2 (DX)(S): PA | LL",
         "AP-LAT (DX): PA || LL"},
        {"mammograms, further ones of the left breast after them",
         {{now,
           mammography + Headers{"StudyTime=140000", "StudyInstanceUID=1.2"},
           {{5, "new LCC", 1, View("L", "CC")}, {6, "new LMLO", 1, View("L", "MLO")}}},
          {now, mammography, fourViews}},
         "2 X 2: RCC | new LCC | RMLO | new LMLO",
         "2 X 2: RCC | new LCC | RMLO | new LMLO ||  | LCC |  | LMLO"},
        {"mammograms, additional ones of the left breast among further ones after them",
         {{now,
           mammography + Headers{"StudyTime=140000", "StudyInstanceUID=1.2"},
           {{5, "spot", 1, Modified(View("L", "CC"), "R-102D7")},
            {6, "new LCC", 1, View("L", "CC")},
            {7, "LML", 1, View("L", "ML")}}},
          {now, mammography, fourViews}},
         "2 X 2: RCC | new LCC | RMLO | LMLO",
         "2 X 2: RCC | new LCC | RMLO | LMLO ||  | spot |  | LML"},
        {"mammograms, additional ones of the right breast after them",
         {{now,
           mammography + Headers{"StudyTime=140000", "StudyInstanceUID=1.2"},
           {{5, "RML", 1, View("R", "ML")}, {6, "RXCCL", 1, View("R", "XCCL")}}},
          {now, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || RXCCL |  | RML | "},
        {"mammograms, a magnification after them",
         {{now,
           mammography + Headers{"StudyTime=140000", "StudyInstanceUID=1.2"},
           {{5, "spot", 1, Modified(View("L", "CC"), "R-102D7")}}},
          {now, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO ||  | spot |  | "},
        {"mammograms, earlier ones with a further one after them",
         {{now, mammography, fourViews},
          {before,
           mammography + Headers{"StudyTime=140000", "StudyInstanceUID=1.2"},
           {{5, "further LCC", 1, View("L", "CC")}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old further LCC | old RMLO | old LMLO"},
        {"mammograms, further ones of both breasts after them, earlier ones",
         {{now,
           mammography + Headers{"StudyTime=140000", "StudyInstanceUID=1.2"},
           {{5, "new RCC", 1, View("R", "CC")}, {6, "new LMLO", 1, View("L", "MLO")}}},
          {now, mammography, fourViews},
          {before, mammography, fourViews}},
         "2 X 2: new RCC | LCC | RMLO | new LMLO",
         "2 X 2: new RCC | LCC | RMLO | new LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"mammograms, an ultrasound after them, an earlier one",
         {{now, mammography, fourViews},
          {now, {"Modality=US", "StudyTime=113000", "StudyInstanceUID=1.2", "SeriesInstanceUID=1.2.1"}, {{5, "US", 9}}},
          {before, {"Modality=US"}, {{1, "US", 9}}}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || US | old US |  | "},
        {"mammograms, an ultrasound after them, earlier mammograms",
         {{now, mammography, fourViews},
          {now, {"Modality=US", "StudyTime=113000", "StudyInstanceUID=1.2", "SeriesInstanceUID=1.2.1"}, {{5, "US", 9}}},
          {before, mammography, fourViews}},
         "2 X 2: RCC | LCC | RMLO | LMLO",
         "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"one breast, an ultrasound in two series after it, earlier mammograms",
         {{now, mammography, {fourViews[0], fourViews[2]}},
          {now, {"Modality=US", "StudyTime=113000", "StudyInstanceUID=1.2"}, {{5, "US", 9}, {6, "armpit", 9}}},
          {before, mammography, fourViews},
          {"20230110", mammography, fourViews}},
         "2 X 2: US | LCC | armpit | LMLO",
         "2 X 2: US | LCC | armpit | LMLO || old RCC | old LCC | old RMLO | old LMLO"},
        {"ultrasound", {{now, {"Modality=US"}, {{1, "liver", 9}}}}, "1 X 1: liver", "1 X 1: liver || "},
        {"angiography in several runs",
         {{now, {"Modality=XA"}, {{1, "left", 1, {frames}}, {2, "right", 1, {frames}}}}},
         "1 X 1: left",
         "1 X 1: left || right"},
        {"CT with outlines that a program has drawn",
         {{now, {axial}, {{2, "CT", 9, {"Modality=CT"}}, {3, "outlines", 1, {"Modality=SEG"}}}}},
         "1 X 1: CT",
         "1 X 1: CT || outlines"},
        {"PET and CT",
         {{now, {axial}, {{2, "CT", 9, {"Modality=CT"}}, {3, "PET", 9, {"Modality=PT"}}}}},
         "ScoutLines 1x2 (CT) (S): PET | CT",
         "ScoutLines (CT): PET || CT"},
    };
    for (const auto& [what, studies, onOneMonitor, onTwoMonitors] : cases) {
        {
            const ReplacedMonitors monitors{{1600, 1200}};
            EXPECT_EQ(Open(studies, 1), onOneMonitor) << what;
        }
        const ReplacedMonitors monitors{{1600, 1200}, {1600, 1200}};
        EXPECT_EQ(Open(studies, 2), onTwoMonitors) << what;
    }
}

TEST(ScannerHeaders, GiveOldAndNewMammogramsAMonitorEachAlsoBesideAThird) {
    const ReplacedMonitors monitors{{2048, 2560}, {2048, 2560}, {1280, 1024}};
    EXPECT_EQ(Open({{now, mammography, fourViews}, {before, mammography, fourViews}}, 3),
              "2 X 2: RCC | LCC | RMLO | LMLO || old RCC | old LCC | old RMLO | old LMLO ||  |  |  | ");
}

TEST(ScannerHeaders, KeepThePlacesOfMammogramsThatAreMissing) {
    const Images spot{5, "spot", 1, Modified(View("L", "CC"), "R-102D7")}, again{6, "LCC again", 1, View("L", "CC")};
    const std::vector<Study> studies{{now, mammography, fourViews + std::vector{spot}},
                                     {before, mammography, fourViews}},
        leftBreastAndRightOne{{now, mammography, {fourViews[0], fourViews[1], spot, again}}, studies[1]},
        ultrasound{{now, {"Modality=US"}, {{1, "US", 9}}}, studies[1]};
    const Headers finished{"SOPClassUID=1.2.840.10008.5.1.4.1.1.1.2"},
        raw{"SOPClassUID=1.2.840.10008.5.1.4.1.1.1.2.1", "PresentationIntentType=FOR PROCESSING"};
    const std::vector<Study> leftBreastAndItsRawPixels{{now,
                                                        mammography,
                                                        {{1, "LCC", 1, View("L", "CC") + finished},
                                                         {2, "LMLO", 1, View("L", "MLO") + finished},
                                                         {3, "raw", 1, View("L", "CC") + raw},
                                                         {4, "raw", 1, View("L", "MLO") + raw}}},
                                                       studies[1]};
    struct Case {
        std::vector<Study> studies;
        std::string lost;
        std::size_t monitors;
        const char* shown;
    };
    const Case cases[] = {
        {studies, "1.20260311", 1, "2 X 2:  |  | old RCC | old LCC"},
        {studies, "1.20260311", 2, "2 X 2:  |  |  |  || old RCC | old LCC | old RMLO | old LMLO"},
        {studies, "1.20240110", 2, "2 X 2: RCC | LCC | RMLO | LMLO ||  |  |  | "},
        {leftBreastAndRightOne, "1.20260311.2", 2,
         "2 X 2:  | LCC |  | spot || old RCC | old LCC | old RMLO | old LMLO"},
        {leftBreastAndItsRawPixels, "none", 1, "2 X 2: LCC | LMLO | old LCC | old LMLO"},
        {ultrasound, "none", 1, "2 X 2: US |  | old RCC | old LCC"},
        {ultrasound, "none", 2, "2 X 2: US |  |  |  || old RCC | old LCC | old RMLO | old LMLO"},
    };
    for (const auto& [opened, lost, monitors, shown] : cases)
        EXPECT_EQ(Open(opened, monitors, "2 X 2", {}, lost), shown);
}

TEST(ScannerHeaders, NeverLeadAnImageToThePlaceOfAnother) {
    const std::vector<Study> leftBreast{{now, mammography, {fourViews[0], fourViews[2]}},
                                        {before, mammography, fourViews}};
    const std::vector<Study> sequences{{now,
                                        {"Modality=MR"},
                                        {{1, "loc", 3, {axial, "RepetitionTime=8"}},
                                         {2, "PD", 1, Enhanced(axial, "2500", "20")},
                                         {3, "T2", 1, Enhanced(axial, "4500", "102")},
                                         {4, "T1", 1, Enhanced(axial, "600", "12")},
                                         {5, "untold", 9, {axial}}}}};
    const std::pair<std::vector<Study>, const char*> cases[] = {
        {leftBreast, "MAMMO OLD-NEW RIGHT CC (MG) (S): old RCC | "},
        {leftBreast, "MAMMO OLD-NEW LEFT CC (MG) (S): old LCC | LCC"},
        {leftBreast, "MAMMO OBLIQUE (MG) (S):  | LMLO"},
        {{leftBreast[0]}, "MAMMO OLD-NEW LEFT CC (MG) (S):  | LCC"},
        {{{now, mammography, {fourViews[1]}}, leftBreast[1]}, "2 X 2: RCC |  | old RCC | old RMLO"},
        {sequences, "T1-T2-PROTON 1X3 (S): T1 | T2 | PD"},
    };
    for (const auto& [studies, shown] : cases) {
        const std::string protocol(shown, std::string_view(shown).find(':'));
        EXPECT_EQ(Open(studies, 1, protocol.c_str()), shown);
    }
}

TEST(ScannerHeaders, LeadMammogramsThatDoNotTellTheirSideToNoPlaceForTheOtherBreast) {
    const Headers craniocaudal{"ViewPosition=CC", "ProtocolName=Mammo CC", "PatientOrientation=A\\R"};
    const std::vector<Images> images{{1, "LCC", 1, craniocaudal}, {2, "RCC", 1, craniocaudal}};
    const std::vector<Study> both{{now, computedMammography, images}, {before, computedMammography, images}};
    const std::pair<std::vector<Study>, const char*> cases[] = {
        {both, "MAMMO OLD-NEW RIGHT CC (CR) (S):  | "},
        {both, "MAMMO CRAN CAU (CR) (S):  | "},
        {{{now, computedMammography, {images[0]}}}, "MAMMO OLD-NEW LEFT CC (CR) (S):  | "},
    };
    const ReplacedMonitors monitors{{1600, 1200}};
    for (const auto& [studies, shown] : cases)
        EXPECT_EQ(Open(studies, 1, std::string(shown, std::string_view(shown).find(':')).c_str()), shown);
}

TEST(ScannerHeaders, CompareMammogramsOfOneDayWithThoseOfAnEarlierOne) {
    const Study screening{now, mammography, fourViews}, earlier{before, mammography, fourViews},
        recall{now,
               mammography + Headers{"StudyTime=140000", "StudyInstanceUID=1.2"},
               {{5, "new LCC", 1, View("L", "CC")}, {6, "LML", 1, View("L", "ML")}}},
        magnified{
            now, mammography, {{5, "spot", 1, Modified(View("L", "CC"), "R-102D7")}, {6, "LML", 1, View("L", "ML")}}},
        laterRecall{"20250110", mammography, {{5, "spot", 1, Modified(View("L", "CC"), "R-102D7")}}};
    const ReplacedMonitors monitors{{1600, 1200}};
    const std::pair<std::vector<Study>, const char*> cases[] = {
        {{recall, screening, earlier}, "MAMMO OLD-NEW LEFT CC (MG) (S): old LCC | new LCC"},
        {{recall, screening, earlier}, "MAMMO OLD-NEW RIGHT CC (MG) (S): old RCC | RCC"},
        {{recall, screening}, "MAMMO OLD-NEW LEFT CC (MG) (S): LCC | new LCC"},
        {{magnified}, "MAMMO 2X2 (MG) (S):  | spot |  | LML"},
        {{magnified, earlier}, "MAMMO OLD-NEW LEFT CC (MG) (S): old LCC | spot"},
        {{magnified, earlier}, "MAMMO OLD-NEW LEFT OBLIQUE (MG) (S): old LMLO | LML"},
        {{screening, laterRecall, earlier}, "MAMMO OLD-NEW LEFT CC (MG) (S): old LCC | LCC"},
        {{screening, laterRecall, earlier}, "MAMMO OLD-NEW RIGHT CC (MG) (S): old RCC | RCC"},
        {{screening, laterRecall}, "MAMMO OLD-NEW LEFT CC (MG) (S): old spot | LCC"},
    };
    for (const auto& [studies, shown] : cases)
        EXPECT_EQ(Open(studies, 1, std::string(shown, std::string_view(shown).find(':')).c_str()), shown);
}

TEST(ScannerHeaders, CompareMammogramsWithTheLatestEarlierOnesOfAnyKindOfDetector) {
    const auto withName = [](const char* name) {
        auto images = fourViews;
        for (auto& image : images)
            image.headers.push_back(std::string("ImageComments=") + name + " " + image.name);
        return images;
    };
    const Study direct{now, mammography, fourViews}, computed{now, computedMammography, fourViews},
        laterDirect{"20250110", mammography, withName("later")},
        laterComputed{"20250110", computedMammography, withName("later")},
        earlierDirect{before, mammography, fourViews}, earlierComputed{before, computedMammography, fourViews},
        chestToday{now, cr + Headers{"BodyPartExamined=CHEST"}, {{1, "chest", 1}}},
        earlierChest{before, cr + Headers{"BodyPartExamined=CHEST"}, {{1, "chest", 1}}};
    const std::pair<std::vector<Study>, const char*> cases[] = {
        {{direct, laterComputed, earlierDirect}, "MAMMO OLD-NEW LEFT CC (MG) (S): old later LCC | LCC"},
        {{direct, laterComputed, earlierDirect}, "MAMMO OLD-NEW RIGHT OBLIQUE (MG) (S): old later RMLO | RMLO"},
        {{computed, laterDirect, earlierComputed}, "MAMMO OLD-NEW LEFT CC (CR) (S): old later LCC | LCC"},
        {{direct, laterComputed}, "MAMMO CRAN CAU (CR) (S): RCC | LCC"},
        {{chestToday, laterDirect, earlierChest}, "OLD-NEW LAT (CR)(S): old chest | chest"},
    };
    const ReplacedMonitors monitors{{1600, 1200}};
    for (const auto& [studies, shown] : cases)
        EXPECT_EQ(Open(studies, 1, std::string(shown, std::string_view(shown).find(':')).c_str()), shown);
}

TEST(ScannerHeaders, LeadTheLatestOfRepeatedRadiographsToThePlaceOfNewAndOldOnes) {
    const auto takenAt = [](const char* time) {
        return Headers{"ViewPosition=AP", "AcquisitionDate=20260311", std::string("AcquisitionTime=") + time};
    };
    const std::vector<Images> repeated{{1, "first", 1, takenAt("003000")}, {2, "last", 1, takenAt("011000")}},
        atOneGo{{1, "right", 1, takenAt("003000")}, {2, "left", 1, takenAt("003130")}};
    const ReplacedMonitors monitors{{1600, 1200}};
    EXPECT_EQ(Open({{now, dx, repeated}, {before, dx, repeated}}, 1, "OLD-NEW AP (DX)(S)"),
              "OLD-NEW AP (DX)(S): old last | last");
    const std::vector<Images> inOneSeries{{1, "first", 1, takenAt("003000")},
                                          {1, "last", 1, takenAt("011000") + Headers{"InstanceNumber=2"}}};
    EXPECT_EQ(Open({{now, dx, inOneSeries}}, 1, "AP-LAT 1x2 (DX)(S)"), "AP-LAT 1x2 (DX)(S): last | first");
    EXPECT_EQ(Open({{now, dx, repeated}}, 1, "1 X 2"), "1 X 2: last | first");
    EXPECT_EQ(Open({{now, dx, atOneGo}}, 1), "AP-LAT 1x2 (DX)(S): right | left");

    const Headers leftFromAbove = View("L", "CC");
    const std::vector<Images> mammograms{
        {1, "first", 1, takenAt("080300") + leftFromAbove},
        {2, "repeated", 1, takenAt("080530") + leftFromAbove},
        {3, "magnified", 1, takenAt("082000") + Modified(leftFromAbove, "R-102D6")},
        {4, "recombined", 1, takenAt("083000") + Recombined("L", "CC")},
        {5, "magnified, without a code", 1,
         takenAt("084000") + leftFromAbove + Headers{"EstimatedRadiographicMagnificationFactor=1.8"}},
        {6, "half", 1, takenAt("085000") + leftFromAbove + Headers{"PartialView=YES"}}};
    EXPECT_EQ(
        Open({{now, mammography, mammograms}, {before, mammography, fourViews}}, 1, "MAMMO OLD-NEW LEFT CC (MG) (S)"),
        "MAMMO OLD-NEW LEFT CC (MG) (S): old LCC | repeated");
}

TEST(ScannerHeaders, PairBreastsAlsoWhereTheArchiveDoesNotNameTheBodyPart) {
    EXPECT_EQ(Open({{now, computedMammography, fourViews}}, 1, "2 X 2", {tag::BodyPartExamined}),
              "2 X 2: RCC | LCC | RMLO | LMLO");
}

// Its second monitor has been taken away: what would lie there is not seen.
TEST(ScannerHeaders, LeadNoImageToAMonitorThatIsMissing) {
    const std::vector<Images> additional{
        {1, "LCC", 1, View("L", "CC")}, {2, "LML", 1, View("L", "ML")}, {3, "LXCCL", 1, View("L", "XCCL")}};
    const ReplacedMonitors monitors{{1600, 1200}};
    EXPECT_EQ(Open({{now, mammography, additional}, {before, mammography, fourViews}}, 2, "2 X 2"),
              "2 X 2: LXCCL | LCC |  | LML");
}
