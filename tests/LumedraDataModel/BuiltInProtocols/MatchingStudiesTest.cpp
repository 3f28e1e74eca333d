#include "LumedraDataModel/BuiltInProtocols/OpenedStudies.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Monitors/ReplacedMonitors.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

namespace {

using Names = std::vector<std::string>;
using Values = std::vector<std::pair<std::uint32_t, std::string>>;

struct Study {
    std::function<samples::Images(const samples::Examination&)> make;
    int year;
    const char* time = "101500";
    Values changes = {}; // of its images; without a value the attribute is taken out
};
using Studies = std::vector<Study>;

OpenedStudies::Datasets MakeImages(const Studies& studies) {
    OpenedStudies::Datasets images;
    int number = 0;
    for (const auto& study : studies) {
        const samples::Examination examination{.number = ++number,
                                               .date = std::to_string(study.year) + "0311",
                                               .time = study.time,
                                               .matrix = 32,
                                               .images = 2};
        for (const auto& makeImage : study.make(examination)) {
            images.push_back(std::make_unique<DMDataset>(makeImage()));
            for (const auto& [tag, value] : study.changes) {
                if (value.empty())
                    images.back()->RemoveTag(tag);
                else
                    images.back()->SetValue(tag, value);
            }
        }
    }
    return images;
}

// Samples of one patient, in the order in which the work list has them.
class OpenedSamples : public OpenedStudies {
public:
    explicit OpenedSamples(const Studies& studies, std::size_t monitorsWithGrids = 1)
        : OpenedStudies(MakeImages(studies), monitorsWithGrids) {}

    Names FindProtocols() {
        Names names;
        for (const auto& protocol : GetDocument().GetHanging().FindMatchingHangingProtocols(true))
            names.push_back(protocol.GetName());
        return names;
    }
    Names GetAllProtocols() {
        Names names;
        for (const auto& protocol : GetDocument().GetHangingProtocolManager().GetHangingProtocols())
            names.push_back(protocol->GetName());
        return names;
    }

    void PutFirst(const std::string& protocol) {
        const auto names = GetAllProtocols();
        const auto index = static_cast<std::size_t>(std::ranges::find(names, protocol) - names.begin());
        GetDocument().GetHangingProtocolManager().SwapHangingProtocols(0, index);
    }

    // What each viewport shows: the year, and the view or the series, and of limbs the side.
    Names Show(std::string_view protocolName) {
        GetDocument().GetHangingProtocolManager().SelectHangingProtocol(protocolName);
        Names shown;
        for (const auto& monitor : View())
            for (const auto& images : monitor)
                shown.push_back(images.displaySet ? Describe(GetFirstFrame(images)) : "");
        return shown;
    }

    Names ShowWithName(const std::string& protocol) {
        Names shown = Show(protocol);
        shown.insert(shown.begin(), protocol);
        return shown;
    }

private:
    static std::string Describe(const DMFrame& frame) {
        const auto getValue = [&](std::uint32_t tag) {
            return frame.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
        };
        const auto date = getValue(tag::StudyDate), view = getValue(tag::ViewPosition);
        if (view.empty() || getValue(tag::Modality) == "MG")
            return date.substr(0, 4) + " " + getValue(tag::SeriesDescription);
        const auto side = getValue(tag::ImageLaterality);
        return date.substr(0, 4) + " " + view + (side.empty() || side == "U" ? "" : " " + side);
    }
};

using Views = std::vector<std::pair<const char*, const char*>>; // and their sides

// Each image in a series of its own, as machines send them
auto MakeKnees(const Views& views) {
    return [views](const samples::Examination& examination) {
        samples::Images images;
        for (const auto& [view, side] : views)
            images.push_back([=, number = images.size(), make = samples::DxThorax(examination).front()] {
                auto image = make();
                const auto series = std::to_string(number + 1);
                image->putAndInsertString(DCM_SeriesInstanceUID,
                                          ("1." + examination.date + examination.time + "." + series).c_str());
                image->putAndInsertString(DCM_SeriesNumber, series.c_str());
                image->putAndInsertString(DCM_BodyPartExamined, "KNEE");
                image->putAndInsertString(DCM_ViewPosition, view);
                image->putAndInsertString(DCM_ImageLaterality, side);
                return image;
            });
        return images;
    };
}

} // namespace

TEST(BuiltInProtocolsForStudies, AreThoseOfTheirModalityAndBodyPart) {
    const std::pair<Studies, Names> cases[] = {
        {{{samples::CtThorax, 2024}},
         {"ScoutLines (CT)", "THORAX-MEDIASTINUM", "ScoutLines 1x2 (CT) (S)", "THORAX-MEDIASTINUM 1X2 (S)"}},
        {{{samples::CrThorax, 2024}},
         {"AP-LAT (CR)", "CR", "THORAX PA-LAT (S)", "THORAX LAT-PA (S)", "AP-LAT 1x2 (CR)(S)"}},
        {{{samples::DxThorax, 2024}, {samples::DxThorax, 2023}},
         {"AP-LAT (DX)", "OLD-NEW LAT (DX)", "OLD-NEW-NEW-OLD (DX)", "OLD-OLD-NEW-NEW (DX)", "AP-LAT 1x2 (DX)(S)",
          "OLD-NEW AP (DX)(S)", "OLD-NEW LAT (DX)(S)", "OLD-NEW PA&LAT 2X2 (DX)(S)"}},
        {{{samples::Mammography, 2024}}, {"MAMMO 2X2 (MG) (S)", "MAMMO CRAN CAU (MG) (S)", "MAMMO OBLIQUE (MG) (S)"}},
        {{{samples::Ultrasound, 2024}}, {}},
    };
    for (auto [studies, names] : cases) {
        names.insert(names.end(), {"1 X 1", "2 X 2", "1 X 2", "2 X 1"});
        EXPECT_EQ(OpenedSamples(studies).FindProtocols(), names);
    }
}

TEST(BuiltInProtocolsForStudies, ShowAnEarlierStudyBesideTheNewestWhereItIsWanted) {
    const std::pair<Studies, Names> cases[] = {
        {{{samples::CrThorax, 2024}, {samples::CrThorax, 2023}},
         {"OLD-NEW-NEW-OLD (CR)", "2023 PA", "2024 PA", "2024 LL", "2023 LL"}},
        {{{samples::CtThorax, 2024}, {samples::CtThorax, 2023}},
         {"2 X 2", "2024 Localizer", "2024 Thorax venous, soft tissue", "2023 Localizer",
          "2023 Thorax venous, soft tissue"}},
        {{{samples::Mammography, 2024}, {samples::Mammography, 2023}},
         {"2 X 2", "2024 RCC", "2024 LCC", "2024 RMLO", "2024 LMLO"}},
        {{{samples::Ultrasound, 2024}, {samples::Ultrasound, 2023}},
         {"1 X 2", "2024 Liver and right kidney", "2023 Liver and right kidney"}},
        {{{samples::CrThorax, 2024}}, {"AP-LAT (CR)", "2024 PA", "2024 LL"}},
    };
    for (const auto& [studies, shown] : cases) {
        OpenedSamples opened(studies);
        EXPECT_EQ(opened.ShowWithName(opened.ChooseProtocol()), shown);
    }
}

TEST(BuiltInProtocolsForStudies, LeaveRoomForMammogramsOfTodayBesideAnEarlierUltrasound) {
    OpenedSamples opened(
        {{samples::Mammography, 2024, "080000"}, {samples::Ultrasound, 2024, "093000"}, {samples::Ultrasound, 2023}});
    EXPECT_EQ(opened.ChooseProtocol(), "2 X 2");
}

TEST(BuiltInProtocolsForStudies, BeginWithTheOneForTheNewestStudy) {
    const std::pair<Studies, const char*> cases[] = {
        {{{samples::CrThorax, 2024, "080000"}, {samples::CtThorax, 2024, "093000"}}, "2 X 2"},
        {{{samples::CtThorax, 2023}, {samples::CrThorax, 2024}}, "AP-LAT (CR)"},
        {{{samples::Ultrasound, 2024}, {samples::MrBrain, 2023}}, "1 X 1"},
        {{{samples::Mammography, 2024, "080000"}, {samples::Ultrasound, 2024, "093000"}}, "2 X 2"},
        {{{samples::Mammography, 2023}, {samples::Ultrasound, 2024}}, "1 X 1"},
        {{{samples::Ultrasound, 2024}, {samples::Ultrasound, 2023}}, "1 X 2"},
    };
    for (const auto& [studies, protocol] : cases)
        EXPECT_EQ(OpenedSamples(studies).ChooseProtocol(), protocol);
}

TEST(BuiltInProtocolsForStudies, GiveASingleImageAllTheRoomAndHideNone) {
    const ReplacedMonitors single{{1600, 1200}};
    const auto makeSlices = [](const samples::Examination& examination) {
        return samples::Images{samples::CtThorax(examination).back()};
    };
    const auto makeFrontal = [](const samples::Examination& examination) {
        return samples::Images{samples::DxThorax(examination).front()};
    };
    const auto makeTwoFrontal = [](const samples::Examination& examination) {
        return samples::Images(2, samples::DxThorax(examination).front());
    };
    const auto makeThree = [](const samples::Examination& examination) {
        auto images = samples::DxThorax(examination);
        images.push_back(images.back());
        return images;
    };
    const auto makeRequestAndLateral = [](const samples::Examination& examination) {
        auto images = samples::DxThorax(examination);
        images.front() = [makeFrontal = images.front()] {
            auto request = makeFrontal();
            request->putAndInsertString(DCM_Modality, "OT");
            request->putAndInsertString(DCM_SeriesInstanceUID, "1.2.3");
            request->putAndInsertString(DCM_SeriesNumber, "0");
            return request;
        };
        return images;
    };
    const Study mammogramsOnPlates{samples::Mammography, 2023, "101500", {{tag::Modality, "CR"}}};
    const std::pair<Studies, Names> cases[] = {
        {{{makeSlices, 2024}}, {"1 X 1", "2024 Thorax venous, soft tissue"}},
        {{{makeFrontal, 2024}}, {"1 X 1", "2024 PA"}},
        {{{makeTwoFrontal, 2024}}, {"AP-LAT 1x2 (DX)(S)", "2024 PA", "2024 PA"}},
        {{{makeThree, 2024}}, {"2 X 2", "2024 PA", "2024 LL", "2024 LL", ""}},
        {{{makeFrontal, 2024}, {samples::DxThorax, 2023}}, {"1 X 2", "2024 PA", "2023 PA"}},
        {{{makeThree, 2024}, {makeFrontal, 2023}}, {"2 X 2", "2024 PA", "2024 LL", "2024 LL", "2023 PA"}},
        {{{makeFrontal, 2024}, {samples::CrThorax, 2023}}, {"1 X 2", "2024 PA", "2023 PA"}},
        {{{makeRequestAndLateral, 2024}, {makeFrontal, 2023}},
         {"OLD-NEW PA&LAT 2X2 (DX)(S)", "2023 PA", "", "2024 PA", "2024 LL"}},
        {{{makeFrontal, 2024}, {samples::CrThorax, 2023}, {samples::CrThorax, 2022}}, {"1 X 2", "2024 PA", "2023 PA"}},
        {{{makeFrontal, 2024}, {samples::Mammography, 2023}}, {"1 X 1", "2024 PA"}},
        {{{samples::DxThorax, 2024}, mammogramsOnPlates}, {"AP-LAT 1x2 (DX)(S)", "2024 PA", "2024 LL"}},
        {{{samples::DxThorax, 2024}, {samples::CrThorax, 2023}, {samples::Mammography, 2022}},
         {"2 X 2", "2024 PA", "2024 LL", "2023 PA", "2023 LL"}},
    };
    for (const auto& [studies, shown] : cases) {
        OpenedSamples opened(studies);
        EXPECT_EQ(opened.ShowWithName(opened.ChooseProtocol()), shown);
    }
}

TEST(BuiltInProtocolsForStudies, ShowEarlierLimbsBesideThoseOfTheSameSide) {
    struct Case {
        const char* what;
        Views today, before;
        const char* protocol;
        Names shown;
    };
    const Views right{{"AP", "R"}, {"LAT", "R"}}, left{{"AP", "L"}, {"LAT", "L"}},
        leftFirst{{"AP", "L"}, {"LAT", "L"}, {"AP", "R"}, {"LAT", "R"}};
    const Case cases[] = {
        {"one today", right, leftFirst, "OLD-NEW-NEW-OLD (DX)", {"2023 AP R", "2024 AP R", "2024 LAT R", "2023 LAT R"}},
        {"one view of each",
         {{"AP", "R"}, {"AP", "L"}},
         {{"AP", "L"}, {"AP", "R"}},
         "OLD-NEW-NEW-OLD (DX)",
         {"2023 AP R", "2024 AP R", "2024 AP L", "2023 AP L"}},
        {"one view of each, only one of them before",
         {{"AP", "R"}, {"AP", "L"}},
         left,
         "OLD-NEW-NEW-OLD (DX)",
         {"2023 AP L", "2024 AP L", "2024 AP R", "2023 LAT L"}},
        {"one of them from the side, too",
         {{"AP", "R"}, {"AP", "L"}, {"LAT", "L"}},
         {{"AP", "R"}, {"AP", "L"}, {"LAT", "R"}, {"LAT", "L"}},
         "OLD-NEW LAT (DX)",
         {"2023 LAT L", "2024 LAT L"}},
        {"both on one film before",
         right,
         {{"AP", "L"}, {"AP", "B"}, {"LAT", "L"}},
         "OLD-NEW-NEW-OLD (DX)",
         {"2023 AP B", "2024 AP R", "2024 LAT R", "2023 LAT L"}},
        {"the other one before", right, left, "OLD-NEW LAT (DX)", {"2023 LAT L", "2024 LAT R"}},
        {"no side today",
         {{"AP", ""}, {"LAT", ""}},
         leftFirst,
         "OLD-NEW-NEW-OLD (DX)",
         {"2023 AP L", "2024 AP", "2024 LAT", "2023 LAT L"}},
        {"a grid", {{"AP", "R"}}, leftFirst, "2 X 2", {"2024 AP R", "2023 AP R", "2023 LAT R", "2023 AP L"}},
    };
    for (const auto& [what, today, before, protocol, shown] : cases)
        EXPECT_EQ(OpenedSamples({{MakeKnees(today), 2024}, {MakeKnees(before), 2023}}).Show(protocol), shown) << what;

    const Study todays{MakeKnees(right), 2024}, ofOther{MakeKnees(left), 2023, "140000"},
        hand{MakeKnees(right), 2023, "130000", {{tag::BodyPartExamined, "HAND"}}};
    for (const Study& ofSame : {Study{MakeKnees(right), 2023, "080000"}, Study{MakeKnees(right), 2022}}) {
        const std::string year = std::to_string(ofSame.year);
        EXPECT_EQ(OpenedSamples({todays, ofOther, hand, ofSame}).Show("OLD-NEW-NEW-OLD (DX)"),
                  (Names{year + " AP R", "2024 AP R", "2024 LAT R", year + " LAT R"}));
    }
    for (const char* const bodyPart : {"", "Knee"}) { // as other devices write it
        const Study latest{MakeKnees(right), 2023, "130000", {{tag::BodyPartExamined, bodyPart}}};
        EXPECT_EQ(OpenedSamples({todays, latest, {MakeKnees(right), 2022}}).Show("OLD-NEW-NEW-OLD (DX)"),
                  (Names{"2023 AP R", "2024 AP R", "2024 LAT R", "2023 LAT R"}));
    }
    const auto takeNamed = [](const char* bodyPart, const Views& views, int year) {
        return Study{MakeKnees(views), year, "130000", {{tag::BodyPartExamined, bodyPart}}};
    };
    for (const char* const chest : {"CHEST", "Chest"}) {
        const Views turnedLeft{{"PA", ""}, {"LL", "L"}}, turnedRight{{"PA", ""}, {"RL", "R"}};
        EXPECT_EQ(OpenedSamples({takeNamed(chest, turnedLeft, 2024), takeNamed(chest, turnedRight, 2023),
                                 takeNamed(chest, turnedLeft, 2022)})
                      .Show("OLD-NEW-NEW-OLD (DX)"),
                  (Names{"2023 PA", "2024 PA", "2024 LL L", "2023 RL R"}));
    }
    const Views rightFoot{{"DP", "R"}, {"OBL", "R"}}, leftFoot{{"DP", "L"}, {"OBL", "L"}};
    EXPECT_EQ(OpenedSamples({{MakeKnees(leftFoot), 2024}, {MakeKnees(rightFoot), 2023}, {MakeKnees(leftFoot), 2022}})
                  .Show("OLD-NEW-NEW-OLD (DX)"),
              (Names{"2022 OBL L", "2024 OBL L", "2024 DP L", "2022 DP L"}));
    EXPECT_EQ(OpenedSamples({todays, {MakeKnees({{"AP", "R"}}), 2023}, {MakeKnees(right), 2022}})
                  .Show("OLD-NEW-NEW-OLD (DX)"),
              (Names{"2023 AP R", "2024 AP R", "2024 LAT R", "2022 LAT R"}));
}

TEST(BuiltInProtocolsForStudies, ShowAnEarlierStudyBesideBothOfToday) {
    const Views right{{"AP", "R"}, {"LAT", "R"}}, left{{"AP", "L"}, {"LAT", "L"}}, frontal{{"AP", "R"}, {"AP", "L"}};
    const Study rightToday{MakeKnees(right), 2024, "095000"}, leftToday{MakeKnees(left), 2024, "094800"};
    const std::pair<Studies, Names> cases[] = {
        {{leftToday, rightToday, {MakeKnees(right), 2023}},
         {"2 X 2", "2024 AP R", "2024 LAT R", "2024 AP L", "2024 LAT L", "2023 AP R", "2023 LAT R", "", ""}},
        {{{MakeKnees({{"AP", "R"}, {"LAT", "R"}, {"AP", "L"}}), 2024}, {MakeKnees(left), 2023}},
         {"2 X 2", "2024 AP R", "2024 LAT R", "2024 AP L", "2023 AP L", "2023 LAT L", "", "", ""}},
        {{leftToday, rightToday, {MakeKnees(left), 2023}},
         {"2 X 2", "2024 AP R", "2024 LAT R", "2024 AP L", "2024 LAT L", "2023 AP L", "2023 LAT L", "", ""}},
        {{{MakeKnees({left.front()}), 2024, "094800"},
          {MakeKnees({right.front()}), 2024, "095000"},
          {MakeKnees(frontal), 2023}},
         {"1 X 2", "2024 AP R", "2024 AP L", "2023 AP R", "2023 AP L"}},
        {{leftToday, rightToday}, {"1 X 2", "2024 AP R", "2024 LAT R", "2024 AP L", "2024 LAT L"}},
    };
    for (const auto& [studies, shown] : cases) {
        OpenedSamples opened(studies, 2);
        EXPECT_EQ(opened.ShowWithName(opened.ChooseProtocol()), shown);
    }
    const ReplacedMonitors single{{1600, 1200}};
    OpenedSamples opened({leftToday, rightToday, {MakeKnees(right), 2023}});
    EXPECT_EQ(opened.ShowWithName(opened.ChooseProtocol()),
              (Names{"2 X 2", "2024 AP R", "2024 LAT R", "2024 AP L", "2024 LAT L"}));
}

TEST(BuiltInProtocolsForStudies, ShowEarlierHandsBesideHandsAndFeetBesideFeet) {
    const auto makeBothOfEach = [](const Names& bodyParts) {
        return [bodyParts](const samples::Examination& examination) {
            Views views;
            for (std::size_t part = 0; part < bodyParts.size(); ++part)
                views.insert(views.end(), {{"", "R"}, {"", "L"}});
            auto images = MakeKnees(views)(examination);
            for (std::size_t index = 0; index < images.size(); ++index)
                images[index] = [make = images[index], part = bodyParts[index / 2], side = views[index].second] {
                    auto image = make();
                    image->putAndInsertString(DCM_BodyPartExamined, part.c_str());
                    image->putAndInsertString(DCM_SeriesDescription, (part + " " + side).c_str());
                    return image;
                };
            return images;
        };
    };
    const Names today{"2024 HAND R", "2024 HAND L", "2024 FOOT R", "2024 FOOT L"};
    const std::pair<Names, Names> cases[] = {
        {{"HAND", "FOOT"}, {"2023 HAND R", "2023 HAND L", "2023 FOOT R", "2023 FOOT L"}},
        {{"FOOT", "HAND"}, {"2023 HAND R", "2023 HAND L", "2023 FOOT R", "2023 FOOT L"}},
        {{"FOOT"}, {"2023 FOOT R", "2023 FOOT L", "", ""}},
    };
    for (const auto& [before, shownBefore] : cases) {
        Names shown = today;
        shown.insert(shown.end(), shownBefore.begin(), shownBefore.end());
        OpenedSamples opened({{makeBothOfEach({"HAND", "FOOT"}), 2024}, {makeBothOfEach(before), 2023}}, 2);
        EXPECT_EQ(opened.Show("2 X 2"), shown);
    }
}

TEST(BuiltInProtocolsForStudies, GiveWayToTheOneThatTheUserPutsFirst) {
    const auto makeSlices = [](const samples::Examination& examination) {
        return samples::Images{samples::CtThorax(examination).back()};
    };
    OpenedSamples opened({{makeSlices, 2024}});
    opened.PutFirst("THORAX-MEDIASTINUM");
    EXPECT_EQ(opened.ChooseProtocol(), "THORAX-MEDIASTINUM");
}

// One for a click now and then stands last, and is the smallest where "1 X 1" fills two monitors.
TEST(BuiltInProtocolsForStudies, AreNotReplacedByOneThatTheUserHasMadeForAnotherLook) {
    const ReplacedMonitors two{{1600, 1200}, {1600, 1200}};
    const auto makeFrontal = [](const samples::Examination& examination) {
        return samples::Images{samples::DxThorax(examination).front()};
    };
    DMDicomOverlayConfiguration withoutName("Teaching");
    withoutName.AddDicomOverlayData(DMDicomOverlayData(tag::Modality));
    const std::function<void(DMViewPortPresentationState&)> looks[] = {
        [](auto& state) { state.SetWindowLevel(-500, 1500); },
        [](auto& state) { state.SetInverted(true); },
        [](auto& state) { state.GetTransformation().SetMirrorFlag(true); },
        [](auto& state) { state.SetAngle(180); },
        [](auto& state) { state.ShowOverlay(OverlayType::Dicom, false); },
        [](auto& state) { state.SetFitToWindow(false); },
        [](auto& state) { state.SetAnimationMode(true); },
        [](auto& state) { state.SetImageSortingData(DMImageSortingData(0)); },
        [&](auto& state) { state.SetDicomOverlayConfiguration(&withoutName); },
    };
    for (const auto& change : looks) {
        OpenedSamples opened({{makeFrontal, 2024}}, 2);
        DMHangingProtocol own{{{true, 1, 1, true}}, "Own"};
        change(own.GetMonitor(0).GetViewPortAt(0).mViewPortPresentationState);
        opened.GetDocument().GetHangingProtocolManager().AddHangingProtocol(own);
        EXPECT_EQ(opened.ChooseProtocol(), "1 X 1");
    }
}

TEST(BuiltInProtocolsForStudies, ShowMammogramsOfTodayOnOneMonitorAndEarlierOnesOnTheOther) {
    constexpr std::size_t monitors = 2;
    const Study today{samples::Mammography, 2024}, before{samples::Mammography, 2023};
    const Study inOneSeries{samples::Mammography, 2024, "101500", {{tag::SeriesInstanceUID, "1.2.3"}}};
    EXPECT_EQ(OpenedSamples({today}, monitors).ChooseProtocol(), "MAMMO 2X2 (MG) (S)");
    const Study onPlates{samples::Mammography, 2023, "101500", {{tag::Modality, "CR"}}};
    EXPECT_EQ(OpenedSamples({inOneSeries, before}, monitors).ChooseProtocol(), "2 X 2");
    EXPECT_EQ(OpenedSamples({today, onPlates}, monitors).ChooseProtocol(), "2 X 2");
    OpenedSamples opened({today, before}, monitors);
    EXPECT_EQ(opened.ChooseProtocol(), "2 X 2");
    EXPECT_EQ(opened.Show("2 X 2"), (Names{"2024 RCC", "2024 LCC", "2024 RMLO", "2024 LMLO", "2023 RCC", "2023 LCC",
                                           "2023 RMLO", "2023 LMLO"}));
}

TEST(BuiltInProtocolsForStudies, ShowTheImagesThatTheirNamesPromise) {
    struct Case {
        Studies studies;
        const char* protocol;
        Names viewPorts;
    };
    const Case cases[] = {
        {{{samples::CtThorax, 2024}}, "ScoutLines (CT)", {"2024 Localizer", "2024 Thorax venous, soft tissue"}},
        {{{samples::CtThorax, 2023}, {samples::CtThorax, 2024}},
         "THORAX-MEDIASTINUM",
         {"2024 Thorax venous, soft tissue", "2024 Thorax venous, soft tissue"}},
        {{{samples::MrBrain, 2024}}, "T1-T2-PROTON 1X3 (S)", {"2024 T1 SE sag", "2024 T2 TSE ax", ""}},
        {{{samples::MrBrain, 2023}, {samples::MrBrain, 2024}},
         "ScoutLines T2 (MR)",
         {"2024 T1 SE ax", "2024 T1 SE sag", "2024 T2 TSE ax"}},
        {{{samples::CrThorax, 2024}}, "THORAX LAT-PA (S)", {"2024 LL", "2024 PA"}},
        {{{samples::CrThorax, 2022}, {samples::CrThorax, 2024}, {samples::CrThorax, 2023}},
         "OLD-NEW-NEW-OLD (CR)",
         {"2023 PA", "2024 PA", "2024 LL", "2023 LL"}},
        {{{samples::CrThorax, 2023, "101500", {{tag::StudyDate, ""}}}, {samples::CrThorax, 2024}},
         "OLD-NEW AP (CR)(S)",
         {" PA", "2024 PA"}},
        {{{samples::DxThorax, 2024}, {samples::DxThorax, 2023}, {samples::DxThorax, 2022}},
         "OLD-NEW PA&LAT 2X2 (DX)(S)",
         {"2023 PA", "2023 LL", "2024 PA", "2024 LL"}},
        {{{samples::Mammography, 2024}}, "MAMMO 2X2 (MG) (S)", {"2024 RCC", "2024 LCC", "2024 RMLO", "2024 LMLO"}},
        {{{samples::Mammography, 2024}, {samples::Mammography, 2023}},
         "MAMMO OLD-NEW LEFT CC (MG) (S)",
         {"2023 LCC", "2024 LCC"}},
    };
    for (const auto& [studies, protocol, viewPorts] : cases)
        EXPECT_EQ(OpenedSamples(studies).Show(protocol), viewPorts) << protocol;
}

TEST(BuiltInProtocolsForStudies, NeverShowAnEarlierStudyAlone) {
    OpenedSamples opened({{samples::CtThorax, 2024}, {samples::CtThorax, 2023}});
    for (const auto& protocol : opened.GetAllProtocols())
        EXPECT_THAT(opened.Show(protocol),
                    testing::AnyOf(testing::Contains(testing::StartsWith("2024")), testing::Each("")))
            << protocol;
}

// Other studies of the patient do not take the place of the ones to be compared.
TEST(BuiltInProtocolsForStudies, CountOnlyStudiesOfTheirKind) {
    OpenedSamples opened({{samples::CrThorax, 2024, "080000"},
                          {samples::CtThorax, 2024, "093000"},
                          {samples::CtThorax, 2023},
                          {samples::CrThorax, 2022}});
    EXPECT_EQ(opened.Show("AP-LAT (CR)"), (Names{"2024 PA", "2024 LL"}));
    EXPECT_EQ(opened.Show("OLD-NEW AP (CR)(S)"), (Names{"2022 PA", "2024 PA"}));
    EXPECT_EQ(opened.Show("AP-LAT (DX)"), (Names{"", "2024 Localizer"})) << "meant for none of them";
}

TEST(BuiltInProtocolsForStudies, ShowImagesThatTellLess) {
    struct Case {
        const char* what;
        Study study;
        const char* protocol;
        Names viewPorts;
    };
    const Case cases[] = {
        {"no name of the protocol",
         {samples::CrThorax, 2024, "101500", {{tag::ProtocolName, ""}}},
         "AP-LAT (CR)",
         {"2024 PA", "2024 LL"}},
        {"no date", {samples::CrThorax, 2024, "101500", {{tag::StudyDate, ""}}}, "THORAX PA-LAT (S)", {" PA", " LL"}},
        {"no date and time",
         {samples::DxThorax, 2024, "101500", {{tag::StudyDate, ""}, {tag::StudyTime, ""}}},
         "1 X 2",
         {" PA", " LL"}},
        {"no view of the breast",
         {samples::Mammography, 2024, "101500", {{tag::ViewPosition, ""}}},
         "MAMMO 2X2 (MG) (S)",
         {"2024 RCC", "2024 LCC", "2024 RMLO", "2024 LMLO"}},
    };
    for (const auto& [what, study, protocol, viewPorts] : cases)
        EXPECT_EQ(OpenedSamples({study}).Show(protocol), viewPorts) << what;
}
