#include "Integration/Dictation/DictationRecorder.h"
#include "Integration/Dictation/Speech.h"
#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <QTest>

#include <gmock/gmock.h>

using namespace testing;

// From the image windows to the dictation system, and on to the archive. The user reads on meanwhile.
TEST_F(ProgramTest, ADictationStaysWithItsPatient) {
    test::PracticeArchive archive(
        {.objects = {samples::Save(
             {samples::CrThorax({.patient = {.id = "ABLE", .name = "Able^Anna"}, .matrix = 16}),
              samples::CrThorax({.patient = {.id = "BEST", .name = "Best^Bert"}, .number = 2, .matrix = 16})},
             test::SandboxFolder() / "dictated")}});
    DMEasyPersist::WriteString("SPEECH", "TYPE", "TEST", false);
    DictationRecorder system(DictationRecorder::Classes{{"{0FF70BFB-33F8-4A8E-89CD-C4B00B347B11}", "test"}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        DMLumedraDoc& document = app.GetDocument();
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        const auto viewImages = [&](const char* patient) {
            ClickRow(GetList(window), patient);
            EXPECT_TRUE(test::ProcessEventsUntil(
                [&] { return document.GetQueries().IsIdle() && window.windowTitle().contains(patient); }));
            window.GetActions().Execute(command::ViewImages);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.AreImagesShown(); }));
        };
        // Answers the accession number that the dictation system has got.
        const auto dictate = [&] {
            app.GetViewerManager().GetFirstVisibleImageViewer()->GetActions().Execute(command::StartDictation);
            const auto& study = *document.GetWorkList().GetSelectedStudies().front();
            const auto number = study.GetAttributeValue(tag::AccessionNumber, Relatives::Descendants).value_or("");
            EXPECT_THAT(system.TakeCalls(), ElementsAre("new test", HasSubstr(" 7 '" + number + "'")));
            return number;
        };
        const auto finish = [&](const std::string& number) {
            archive.Order("forget");
            SpeechDictationFinished(document, number, 0);
            std::string marked;
            EXPECT_TRUE(test::ProcessEventsUntil([&] {
                for (auto& request : archive.Seen("request")) // among questions about the shown images
                    marked = request["2E151061"] == "Y" ? request["0020000D"] : marked;
                return !marked.empty();
            }));
            EXPECT_FALSE(SpeechGetDictationPatient());
            return marked;
        };

        viewImages("Able, Anna");
        const std::string able = dictate();
        viewImages("Best, Bert");
        const std::string studyOfAble = finish(able);
        EXPECT_TRUE(document.AreImagesShown()) << "of somebody else";
        const std::string best = dictate();
        EXPECT_NE(finish(best), studyOfAble);
        EXPECT_FALSE(document.AreImagesShown()) << "this study is done";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    EXPECT_THAT(boxes.Texts(), ElementsAre("A dictation of patient Name: Able, Anna, Id: ABLE is in progress.",
                                           "The dictation of patient Able, Anna (ABLE) is finished while patient Best, "
                                           "Bert (BEST) is displayed."));
}
