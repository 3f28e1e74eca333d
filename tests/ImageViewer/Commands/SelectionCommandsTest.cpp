#include "ImageViewer/ArchiveOfImages.h"
#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/ControlText.h"
#include "Reporting/StoreDocument.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QAbstractButton>
#include <QLabel>
#include <QStatusBar>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

TEST(SelectionCommands, ClicksMarkFramesAsInAnyList) {
    ViewingStation station;
    auto slices = samples::CtThorax({.matrix = 64, .images = 6});
    slices.erase(slices.begin()); // the localizer
    station.Show(slices);
    DMFrameView& view = station.GetView();
    const DMFrameSelection& selection = station.document.GetFrameSelection();
    const QPoint middle = view.rect().center();
    const auto click = [&](int step, Qt::KeyboardModifiers modifiers = {}) {
        view.StepBy(step);
        QTest::mouseClick(&view, Qt::LeftButton, modifiers, middle);
        return selection.GetCount();
    };
    EXPECT_EQ(click(0), 1);
    EXPECT_EQ(click(3, Qt::ShiftModifier), 4);
    EXPECT_EQ(click(0, Qt::ControlModifier), 3);
    EXPECT_EQ(click(-3), 1);

    QTest::mousePress(&view, Qt::LeftButton, {}, middle);
    QTest::mouseMove(&view, middle + QPoint(40, 0));
    QTest::mouseRelease(&view, Qt::LeftButton, Qt::ControlModifier, middle + QPoint(40, 0));
    EXPECT_EQ(selection.GetCount(), 1) << "that was for the window";

    DMImage clickedElsewhere;
    station.document.GetFrameSelection().SelectFrame(DMFrame(&clickedElsewhere, 1));
    EXPECT_TRUE(view.OnCmdMsg(command::SelectAll, 0, {}));
    EXPECT_TRUE(selection.AreAllSelected(view.GetFrameList()));
    EXPECT_FALSE(selection.IsSelected(DMFrame(&clickedElsewhere, 1)));
    EXPECT_TRUE(view.OnCmdMsg(command::ClearSelection, 0, {}));
    EXPECT_EQ(selection.GetCount(), 0);
}

TEST(SelectionCommands, AllImagesAreAlsoThoseThatAreStillToCome) {
    ViewingStation station;
    const auto images = station.AddImages(CtSlices(6));
    station.Hang();
    const DMFrameSelection& selection = station.document.GetFrameSelection();
    const auto receive = [&](std::initializer_list<std::size_t> indexes) {
        for (const std::size_t index : indexes)
            station.Receive(*images.at(index));
        return selection.GetSelectedImages();
    };
    using Images = std::vector<DMImage*>;
    receive({0});
    DMFrameView& view = station.GetView();
    QTest::mouseClick(&view, Qt::LeftButton);
    EXPECT_EQ(receive({3}), Images{images[0]}) << "one was clicked";
    QTest::mouseClick(&view, Qt::LeftButton);
    EXPECT_TRUE(view.OnCmdMsg(command::SelectAll, 0, {}));
    EXPECT_EQ(receive({2, 1}), Images(images.begin(), images.begin() + 4)) << "in the order of the viewport";

    const auto isComplete = [&](std::initializer_list<int> answers) {
        const test::ScriptedMessageBoxes boxes(answers);
        const bool result = IsSelectionComplete(station.document);
        return std::pair(result, boxes.Texts().empty() ? "" : boxes.Texts().front());
    };
    EXPECT_THAT(isComplete({platform::IDNO}), testing::Pair(false, testing::HasSubstr("loaded: 2\n")));
    QTest::mouseClick(&view, Qt::LeftButton, Qt::ControlModifier);
    EXPECT_EQ(receive({4}), Images(images.begin() + 1, images.begin() + 5)) << "all but one";
    QTest::mouseClick(&view, Qt::LeftButton);
    EXPECT_EQ(isComplete({}), std::pair(true, std::string())) << "one was clicked";
    EXPECT_EQ(receive({5}), Images{images[0]});
}

TEST(SelectionCommands, AllImagesAreAlsoThoseThatComeAfterAnotherHangingProtocolWasChosen) {
    ViewingStation station;
    const auto images = station.AddImages(Join(InSeries("1.1", CtSlices(5)), InSeries("1.2", CtSlices(2))));
    station.Hang();
    for (const std::size_t index : {0, 1, 2})
        station.Receive(*images[index]);
    DMFrameSelection& selection = station.document.GetFrameSelection();
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::SelectAll, 0, {}));
    selection.DeselectFrame(DMFrame(images[1], 1));
    station.Hang(2, 2);
    station.ReceiveAll();
    EXPECT_THAT(selection.GetSelectedImages(),
                testing::UnorderedElementsAre(images[0], images[2], images[3], images[4]));
}

TEST(SelectionCommands, WhoMeansAllLoadedImagesIsToldHowManyAreStillToCome) {
    ViewingStation station;
    const auto slices = CtSlices(4);
    const ArchiveOfImages archive(station.document, slices);
    const auto images = station.AddImages(slices);
    station.Hang();
    station.Receive(*images.front());
    for (const unsigned id : {command::DeleteLoadedImages, command::MoveLoadedImages}) {
        const test::ScriptedMessageBoxes boxes{platform::IDNO};
        station.GetView().OnCmdMsg(id, 0, {});
        EXPECT_THAT(boxes.Texts(), testing::ElementsAre(testing::HasSubstr("loaded: 3\n")));
    }
}

namespace {

// A reader comments a slice that an archive has, or had.
class CommentOnSlice : public testing::Test {
protected:
    static constexpr int textEdit = 6200;

    explicit CommentOnSlice(const samples::Patient& patient = {})
        : image(*station.Show({samples::CtThorax({.patient = patient, .matrix = 64, .images = 1}).back()}).front()) {}

    ~CommentOnSlice() override {
        station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(nullptr);
        platform::SetExceptionReporter(reporter);
    }

    void Comment(std::function<void(platform::Dialog&)> write) {
        station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(&location);
        const test::ScriptedDialogs dialogs({std::move(write)});
        EXPECT_TRUE(station.GetView().OnCmdMsg(command::AddComment, 0, {}));
    }

    void Add(const std::string& patientId = "SAMPLE-00", const std::string& name = "Sample^Sophie",
             const std::string& characterSet = "ISO_IR 100", const std::string& otherStudy = "") {
        const std::string file = test::SandboxFolder() / "slice.dcm";
        const DMDataset slice(CtSlices(1).front()());
        slice.GetDcmDataset()->putAndInsertString(DCM_PatientID, patientId.c_str());
        slice.GetDcmDataset()->putAndInsertString(DCM_PatientName, name.c_str());
        slice.GetDcmDataset()->putAndInsertString(DCM_SpecificCharacterSet, characterSet.c_str());
        if (!otherStudy.empty())
            slice.GetDcmDataset()->putAndInsertString(DCM_StudyInstanceUID, otherStudy.c_str());
        slice.SaveToFile(file);
        test::ServerProcess store(
            {"storescu", "-R", "-aec", archive.AeTitle(), "127.0.0.1", std::to_string(archive.Port()), file});
        EXPECT_EQ(store.WaitForEnd(), 0) << store.Output();
        archive.Order("forget");
    }

    std::vector<std::string> SeenComments() {
        std::vector<std::string> instances;
        for (const auto& request : archive.Seen("request"))
            if (request["service"] == "store")
                instances.push_back(request["instance"]);
        return instances;
    }

    test::PracticeArchive archive;
    ViewingStation station;
    const DMImage& image;
    std::vector<std::string> failures; // which are shown

private:
    DMArchiveLocation location{
        "Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0};
    const platform::ExceptionReporter reporter =
        platform::SetExceptionReporter([this](const std::exception& exception) {
            failures.emplace_back(exception.what());
            return std::string();
        });
};

void PressOk(platform::Dialog& dialog) {
    dialog.Control<QAbstractButton>(platform::IDOK)->click();
}

} // namespace

TEST_F(CommentOnSlice, IsNotLostWhenTheArchiveRefusesIt) {
    Add();
    archive.Order("fault store status 0xA700 times 1");
    Comment([&](platform::Dialog& dialog) {
        PressOk(dialog);
        EXPECT_EQ(test::GetFieldNote(dialog), "Please enter a comment.");
        platform::SetControlText(*dialog.Control(textEdit), "Look here");
        PressOk(dialog);
        {
            const test::ScriptedMessageBoxes startAfterCrash{platform::IDCANCEL};
            TellUnconfirmedDocuments();
            EXPECT_THAT(startAfterCrash.Texts(), testing::ElementsAre(testing::HasSubstr("Look here")));
        }
        EXPECT_EQ(platform::GetControlText(*dialog.Control(textEdit)), "Look here");
        PressOk(dialog);
    });
    EXPECT_THAT(failures, testing::SizeIs(1));
    const auto comments = SeenComments();
    ASSERT_THAT(comments, testing::SizeIs(2));
    EXPECT_EQ(comments[0], comments[1]) << "or the archive might have it twice";
    const DMDicomTreeElement& study = *image.GetAncestor(level::Study);
    const auto& comment = dynamic_cast<DMImage&>(*study.GetChildren().back()->GetChildren().front());
    EXPECT_TRUE(comment.IsKeyObject() && comment.IsLoaded() && comment.IsSelected());
}

TEST_F(CommentOnSlice, ThatWasOnItsWayWhenTheProgramEndedIsTold) {
    Add();
    for (const char* const fault : {"fault find delay 1000", "fault store delay 1000"}) {
        archive.Order("clear");
        archive.Order(fault);
        const test::ScriptedMessageBoxes nextStarts{platform::IDCANCEL, platform::IDOK, platform::IDOK};
        Comment([&](platform::Dialog& dialog) {
            platform::SetControlText(*dialog.Control(textEdit), "Look here");
            QTimer::singleShot(500, &dialog, [&] { // as the next sessions would find it
                for (int start = 0; start < 3; ++start)
                    TellUnconfirmedDocuments();
                dialog.OnInterrupted();
            });
            PressOk(dialog);
        });
        ShowMissedMessages();
        EXPECT_THAT(nextStarts.Texts(),
                    testing::Each(testing::AllOf(testing::HasSubstr("may not be stored there"),
                                                 testing::HasSubstr("Sample, Sophie (SAMPLE-00), study of 11-03-2024:\n"
                                                                    "Series 2, image 1: Look here"))))
            << fault;
    }
}

TEST_F(CommentOnSlice, MayNotBeReadWhenSomebodyHasMarkedTheStudyMeanwhile) {
    Add();
    const auto comment = [&](std::initializer_list<int> answers) {
        const test::ScriptedMessageBoxes boxes(answers);
        Comment([&](platform::Dialog& dialog) {
            platform::SetControlText(*dialog.Control(textEdit), "Look here");
            PressOk(dialog);
        });
        return boxes.Texts();
    };
    comment({});
    DMDicomTreeElement& study = *image.GetAncestor(level::Study);
    station.document.MarkDiagnosed(study);
    const auto& writer = station.document.GetOperations().GetAttributeWriter();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return writer.IsIdle(); }));
    comment({});
    study.SetAttributeValue(tag::Diagnosed, "N"); // as it was listed before
    EXPECT_THAT(comment({platform::IDOK}), testing::ElementsAre(testing::HasSubstr("somebody has marked the study")));
    EXPECT_THAT(SeenComments(), testing::SizeIs(3));
}

TEST_F(CommentOnSlice, IsStoredWhereTheArchiveHasMovedMeanwhile) {
    auto& locations = station.document.GetArchiveLocations();
    DMArchiveLocation former("Moved", "127.0.0.1", archive.AeTitle(), test::FreePort(), ArchiveLocationType::Archive,
                             "", false, 0);
    former.SetReadOnly(true);
    locations.UpdateArchiveLocation(former, former);
    Comment([&](platform::Dialog& dialog) {
        station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(
            locations.FindArchiveLocation("Moved"));
        const std::string key = "ArchiveLocations\\" + std::to_string(locations.GetCount() - 1);
        DMEasyPersist::WriteDWORD(key, "Port Number", static_cast<DWORD>(archive.Port()), false);
        platform::SetControlText(*dialog.Control(textEdit), "Look here");
        PressOk(dialog);
        EXPECT_THAT(failures, testing::ElementsAre(testing::HasSubstr("Unable to find")))
            << "without the slice it is another archive, which knows nothing of what has become of it";
        Add();
        PressOk(dialog);
    });
    EXPECT_THAT(failures, testing::SizeIs(1));
    EXPECT_THAT(SeenComments(), testing::SizeIs(1));
    EXPECT_EQ(locations.FindArchiveLocation("Moved")->GetPort(), former.GetPort()) << "images that are open stay there";
}

TEST_F(CommentOnSlice, BelongsToWhomQualityControlHasGivenTheStudyMeanwhile) {
    Add("CORRECTED", "Roe^Jane");
    test::ScriptedMessageBoxes questions{platform::IDNO, platform::IDYES};
    Comment([&](platform::Dialog& dialog) {
        platform::SetControlText(*dialog.Control(textEdit), "Look here");
        PressOk(dialog);
        EXPECT_THAT(SeenComments(), testing::IsEmpty());
        PressOk(dialog);
    });
    EXPECT_THAT(questions.Texts(), testing::Each(testing::HasSubstr("Roe, Jane (CORRECTED)")));
    EXPECT_THAT(SeenComments(), testing::SizeIs(1));
    for (const auto& file : std::filesystem::directory_iterator(archive.ObjectFolder()))
        EXPECT_EQ(DMDataset(file.path()).FindValue(tag::PatientID), "CORRECTED");
}

namespace {

class CommentOnGreek : public CommentOnSlice {
protected:
    CommentOnGreek() : CommentOnSlice({.name = "Διονυσιος^Αννα", .characterSet = "ISO_IR 126"}) {}
};

} // namespace

TEST_F(CommentOnGreek, IsStoredWithoutAQuestionWhenTheArchiveLacksTheLettersOfTheName) {
    Add("SAMPLE-00", "?????????^");
    const test::ScriptedMessageBoxes noQuestions{};
    Comment([&](platform::Dialog& dialog) {
        platform::SetControlText(*dialog.Control(textEdit), "Look here");
        PressOk(dialog);
    });
    EXPECT_THAT(SeenComments(), testing::SizeIs(1));
}

TEST_F(CommentOnGreek, IsForWhomAnArchiveNamesInLettersThatThisSystemOnlyReads) {
    Add("SAMPLE-00", "Yamada^Tarou=\x1b$B;3ED\x1b(B^\x1b$BB@O:\x1b(B", "\\ISO 2022 IR 87");
    const test::ScriptedMessageBoxes questions{platform::IDYES};
    Comment([&](platform::Dialog& dialog) {
        platform::SetControlText(*dialog.Control(textEdit), "Look here");
        PressOk(dialog);
    });
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("Yamada, Tarou 山田 太郎 (SAMPLE-00)")));
}

TEST_F(CommentOnSlice, MakesNoStudyAnewWhenTheImageHasGone) {
    Comment([&](platform::Dialog& dialog) {
        platform::SetControlText(*dialog.Control(textEdit), "Look here");
        PressOk(dialog);
        Add("CORRECTED", "Roe^Jane", "ISO_IR 100", "1.2.3");
        PressOk(dialog);
        EXPECT_EQ(platform::GetControlText(*dialog.Control(textEdit)), "Look here");
        const test::ScriptedMessageBoxes discards{platform::IDYES};
        dialog.Control<QAbstractButton>(platform::IDCANCEL)->click();
    });
    EXPECT_THAT(failures, testing::ElementsAre(testing::HasSubstr("or deleted it"), testing::HasSubstr("Roe, Jane")));
    EXPECT_THAT(SeenComments(), testing::IsEmpty());
}

TEST(SelectionCommands, NoStudyStaysMarkedAsDiagnosedByMistake) {
    const auto images = Join(CtSlices(1), CtSlices(1, 2, "20230311"));
    test::PracticeArchive archive({.objects = {samples::Save({images}, test::SandboxFolder() / "prior")}});
    ViewingStation station;
    station.Show(images, 1, 2);
    DMArchiveLocation location("Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive,
                               "", true, 0);
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(&location);

    test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView(1).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("2023")));
    EXPECT_TRUE(station.GetView(0).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return station.document.GetOperations().GetAttributeWriter().IsIdle(); }));
    auto requests = archive.Seen("request");
    std::erase_if(requests, [](const auto& request) { return request["service"] == "find"; });
    ASSERT_THAT(requests, testing::SizeIs(1));
    const auto& newest = *station.GetView(0).GetCurrentImage()->GetAncestor(level::Study);
    EXPECT_EQ(requests[0]["instance"], newest.GetAttributeValue(tag::StudyInstanceUID));

    const auto isMarked = [&](const char* mark) {
        return test::ProcessEventsUntil([&] { return newest.GetAttributeValue(tag::Diagnosed) == mark; });
    };
    EXPECT_TRUE(isMarked("Y"));
    for (const int answer : {platform::IDNO, platform::IDYES}) {
        const test::ScriptedMessageBoxes withdraws{answer};
        EXPECT_TRUE(station.GetView(0).OnCmdMsg(command::MarkDiagnosed, 0, {}));
        EXPECT_TRUE(isMarked(answer == platform::IDYES ? "N" : "Y"));
    }
    station.GetView(1).GetCurrentImage()->GetAncestor(level::Study)->SetAttributeValue(tag::Diagnosed, "Y");
    const test::ScriptedMessageBoxes onlyQuestion{platform::IDNO};
    EXPECT_TRUE(station.GetView(1).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(onlyQuestion.Texts(), testing::ElementsAre(testing::HasSubstr("not the newest one. It is marked")));
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(nullptr);
}

TEST(SelectionCommands, AStudyCountsAsDiagnosedBeforeTheArchiveHasAnswered) {
    ViewingStation station;
    const auto images = CtSlices(1);
    const ArchiveOfImages archive(station.document, images);
    station.Show(images, 1, 1);
    const auto isMarkedAfterCommand = [&] {
        EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
        EXPECT_FALSE(station.document.GetOperations().GetAttributeWriter().IsIdle());
        return platform::GetCommandState(station.GetView(), command::MarkDiagnosed).checked == true;
    };
    EXPECT_TRUE(isMarkedAfterCommand());
    const test::ScriptedMessageBoxes withdrawal{platform::IDYES};
    EXPECT_FALSE(isMarkedAfterCommand());
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return station.document.GetOperations().GetAttributeWriter().IsIdle(); }));
    EXPECT_EQ(station.GetView().GetCurrentImage()->GetAttributeValue(tag::Diagnosed, Relatives::Ancestors), "N");
}

TEST(SelectionCommands, WhoTakesAMarkBackHearsOfImagesThatMayKeepIt) {
    ViewingStation station;
    const auto images = CtSlices(2);
    const ArchiveOfImages archive(station.document, {images.front()});
    station.Show(images, 1, 1);
    station.GetView().GetCurrentImage()->GetAncestor(level::Study)->SetAttributeValue(tag::Diagnosed, "Y");
    const test::ScriptedMessageBoxes boxes{platform::IDYES, platform::IDOK};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(boxes.Texts(), testing::ElementsAre(testing::HasSubstr("take the mark back?"),
                                                    testing::HasSubstr("since you opened it: 1\n")));
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return station.document.GetOperations().GetAttributeWriter().IsIdle(); }));
}

TEST(SelectionCommands, AnEmptyViewportStandsForTheNewestStudy) {
    const auto getState = [](ViewingStation& station) {
        return platform::GetCommandState(station.GetView(3), command::MarkDiagnosed);
    };
    ViewingStation station;
    const auto images = Join(CtSlices(1, 2, "20230311"), CtSlices(1));
    const ArchiveOfImages archive(station.document, images);
    station.Show(images, 2, 2);
    ASSERT_FALSE(station.GetView(3).GetCurrentImage());
    EXPECT_TRUE(station.GetView(3).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_EQ(getState(station).checked, true);
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return station.document.GetOperations().GetAttributeWriter().IsIdle(); }));
    for (const auto* const study : station.document.GetWorkList().GetStudies())
        EXPECT_EQ(study->GetAttributeValue(tag::Diagnosed) == "Y",
                  study->GetAttributeValue(tag::StudyDate, Relatives::None, ValueForm::Stored) == "20240311");

    ViewingStation ofOneDay;
    ofOneDay.Show(Join(CtSlices(1), CtSlices(1, 2)), 2, 2);
    ofOneDay.document.SetImagesShown(true);
    const test::ScriptedMessageBoxes told{platform::IDOK};
    EXPECT_TRUE(ofOneDay.GetView(3).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(told.Texts(), testing::ElementsAre(testing::HasSubstr("Click an image of the study")));
}

TEST(SelectionCommands, WhoMarksOneOfTodaysStudiesIsToldOfTheOthersUntilTheyAreMarkedToo) {
    const auto chest = [](int number, const std::string& time, const std::string& date = "20241225") {
        return samples::DxPelvis({.number = number, .date = date, .time = time, .matrix = 64});
    };
    const auto images = Join(Join(chest(1, "020000"), chest(2, "120000")), chest(3, "235000", "20241224"));
    ViewingStation station;
    const ArchiveOfImages archive(station.document, images);
    station.Show(images, 1, 3);
    const auto getNote = [&] {
        std::string note;
        for (const auto* const label : station.window->statusBar()->findChildren<QLabel*>())
            if (label->text().contains("marked"))
                note = label->text().toStdString();
        return note;
    };
    const auto mark = [&](int index) {
        EXPECT_TRUE(station.GetView(index).OnCmdMsg(command::MarkDiagnosed, 0, {}));
        return getNote();
    };
    EXPECT_THAT(mark(0), testing::EndsWith("not marked as diagnosed yet: 25-12-2024 02:00"));
    EXPECT_THAT(mark(1), testing::EndsWith("not marked as diagnosed yet: 24-12-2024 23:50")) << "midnight between them";
    {
        const test::ScriptedMessageBoxes prior{platform::IDYES};
        EXPECT_THAT(mark(2), testing::EndsWith("study of 24-12-2024 23:50: marked as diagnosed"));
    }
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return station.document.GetOperations().GetAttributeWriter().IsIdle(); }));

    const auto list = [&](int index, const char* mark) {
        station.GetView(index).GetCurrentImage()->GetAncestor(level::Study)->SetAttributeValue(tag::Diagnosed, mark);
    };
    list(0, "N");
    list(1, "N");
    EXPECT_THAT(mark(1), testing::EndsWith("02:00: marked as diagnosed"))
        << "a colleague has marked the other one since it was listed";
    list(0, "Y");
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return station.document.GetOperations().GetAttributeWriter().IsIdle(); }));
    list(1, "N");
    {
        const test::ScriptedMessageBoxes withdrawal{platform::IDNO};
        EXPECT_THAT(mark(0), testing::EndsWith("25-12-2024 02:00")) << "a colleague may have marked only that one";
    }

    station.window->ShowNoteOnMark("not marked");
    station.window->ShowEmptyView();
    EXPECT_EQ(getNote(), "not marked") << "can still be read over the next patient's images";
    for (auto* const label : station.window->statusBar()->findChildren<QLabel*>())
        for (auto* const end : label->findChildren<QTimer*>())
            end->start(0);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return getNote().empty(); })) << "but not for ever";
}

TEST(SelectionCommands, NoStudyIsCalledMarkedWhoseArchiveRefusesThat) {
    ViewingStation station;
    ArchiveOfImages archive(station.document, CtSlices(1));
    archive.Order("fault set refuse");
    station.Show(CtSlices(1));
    const test::ScriptedMessageBoxes refusal{platform::IDOK};
    const auto isCalledMarked = [&] {
        return std::ranges::any_of(station.window->statusBar()->findChildren<QLabel*>(),
                                   [](const auto* label) { return label->text().contains("marked"); });
    };
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_TRUE(isCalledMarked());
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !refusal.Texts().empty(); }));
    EXPECT_FALSE(isCalledMarked());
}

TEST(SelectionCommands, AStudyThatHasGotAnotherPatientIsNotMarkedAsDiagnosedByMistake) {
    test::PracticeArchive archive({.objects = {samples::Save({CtSlices(1)}, test::SandboxFolder() / "corrected")}});
    ViewingStation station;
    const DMImage& image = *station.Show(CtSlices(1)).front();
    image.GetAncestor(level::Patient)->SetAttributeValue(tag::PatientID, "FORMER");
    DMArchiveLocation location("Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive,
                               "", true, 0);
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(&location);
    const auto countMarks = [&] {
        return std::ranges::count_if(archive.Seen("request"), [](auto request) { return request["service"] == "set"; });
    };
    const test::ScriptedMessageBoxes questions{platform::IDNO, platform::IDYES};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_EQ(countMarks(), 0);
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return countMarks() == 1; }));
    EXPECT_THAT(questions.Texts(), testing::Each(testing::HasSubstr("Then: Sample, Sophie (FORMER)\n"
                                                                    "Now: Sample, Sophie (SAMPLE-00)\n")));
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(nullptr);
}

TEST(SelectionCommands, AStudyWhosePatientWasCorrectedWhileImagesCameIsToBeOpenedAnew) {
    const auto lateSeries = [] {
        auto image = CtSlices(1).front()();
        image->putAndInsertString(DCM_PatientID, "FORMER");
        image->putAndInsertString(DCM_SeriesInstanceUID, "1.2.3");
        image->putAndInsertString(DCM_SOPInstanceUID, "1.2.4");
        return image;
    };
    for (const samples::Images& archived : {CtSlices(2), Join(CtSlices(1), {lateSeries})}) {
        ViewingStation station;
        const ArchiveOfImages archive(station.document, archived);
        station.Show(CtSlices(1)).front()->GetAncestor(level::Patient)->SetAttributeValue(tag::PatientID, "FORMER");
        const test::ScriptedMessageBoxes told{platform::IDOK};
        EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
        EXPECT_THAT(told.Texts(),
                    testing::ElementsAre(testing::HasSubstr("Refresh the work list, and open it again.")));
    }
}

TEST(SelectionCommands, AStudyIsNotMarkedAsDiagnosedByALengthThatAnotherReaderHasCorrected) {
    const samples::Images pelvis = {samples::DxPelvis({.matrix = 64}).front()};
    ViewingStation station;
    const ArchiveOfImages archive(station.document, pelvis);
    DMImage& image = *station.Show(pelvis).front();
    image.GetAnnotationsOverlay()->AddAnnotation(
        std::make_unique<DMLengthMeasurementAnnotation>(POINT{10, 10}, POINT{40, 10}, true));
    image.CalibrateMeasurements();
    archive.Calibrate(image, "2\\2");
    const auto mark = [&](std::initializer_list<int> answers) {
        const test::ScriptedMessageBoxes told(answers);
        EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
        return told.Texts();
    };
    const auto isMarked = [&] { return image.GetAttributeValue(tag::Diagnosed, Relatives::Ancestors) == "Y"; };
    EXPECT_THAT(mark({platform::IDOK}),
                testing::ElementsAre(testing::HasSubstr("The study was not marked as diagnosed.")));
    EXPECT_TRUE(station.document.GetOperations().GetAttributeWriter().IsIdle());
    EXPECT_FALSE(isMarked());
    EXPECT_THAT(mark({}), testing::IsEmpty()) << "he has seen it now";
    EXPECT_TRUE(test::ProcessEventsUntil(isMarked));
}

TEST(SelectionCommands, AStudyWithUnseenMammogramsIsNotMarkedAsDiagnosedByMistake) {
    ViewingStation station;
    const auto take = [](int count, int examination, const char* date) {
        auto images = samples::Mammography({.number = examination, .date = date, .matrix = 64});
        images.resize(static_cast<std::size_t>(count));
        return images;
    };
    station.Show(Join(take(3, 1, "20240311"), take(1, 2, "20230311")), 1, 2);
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("not been shown yet: 1\n")));
}

TEST(SelectionCommands, AStudyOfWhichASingleSeriesWasOpenedIsNotMarkedAsDiagnosedByMistake) {
    ViewingStation station;
    const auto images = station.AddImages(InOneStudy(
        Join(InSeries("1.1", samples::DxPelvis({.matrix = 64})), InSeries("1.2", samples::DxThorax({.matrix = 64})))));
    station.document.GetWorkList().SetSelected(false, false, true);
    images.front()->GetParent()->SetSelected(true, true, true);
    station.Hang();
    station.ReceiveAll();
    const test::ScriptedMessageBoxes questions{platform::IDNO, platform::IDNO};
    EXPECT_FALSE(IsStudyRead(station.GetView()));
    images[1]->SetSeen(1);
    EXPECT_FALSE(IsStudyRead(station.GetView()));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("not been shown yet: 2\n"),
                                                        testing::HasSubstr("not been shown yet: 1\n")));
    images[2]->SetSeen(1);
    EXPECT_TRUE(IsStudyRead(station.GetView())) << "both were open before";
}

TEST(SelectionCommands, UnseenRadiographsAreToldAlsoWhileTheEarlierStudyIsStillComing) {
    const auto askAfterSteps = [](int steps, std::initializer_list<int> answers) {
        ViewingStation station;
        const auto today = station.AddImages(InSeries("1.1", samples::Mammography({.date = "20240311", .matrix = 64})));
        station.AddImages(samples::Mammography({.number = 2, .date = "20230311", .matrix = 64}));
        station.Hang(1, 2);
        for (DMImage* const image : today)
            station.Receive(*image);
        for (int step = 0; step < steps; ++step)
            station.GetView().StepBy(1);
        const test::ScriptedMessageBoxes questions(answers);
        EXPECT_TRUE(IsStudyRead(station.GetView()));
        return questions.Texts();
    };
    EXPECT_THAT(askAfterSteps(0, {platform::IDYES}),
                testing::ElementsAre(testing::HasSubstr("not been shown yet: 2\n")));
    EXPECT_THAT(askAfterSteps(3, {}), testing::IsEmpty());
}

TEST(SelectionCommands, AStudyWithUnseenUltrasoundIsNotMarkedAsDiagnosedByMistake) {
    ViewingStation station;
    station.Show(InOneStudy(Join(InSeries("1.1", samples::DxPelvis({.matrix = 64})),
                                 InSeries("1.2", samples::Ultrasound({.number = 2, .matrix = 64, .images = 2})))));
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("not been shown yet: 2\n")));
}

TEST(SelectionCommands, AnUnseenPartOfTheBodyIsAskedAboutAlsoWhereImagesDoNotTellTheirPlace) {
    const auto makeSeries = [](const std::string& uid, const char* bodyPart) {
        auto images = InSeries(uid, samples::Ultrasound({.number = 2, .matrix = 64, .images = 2}));
        for (auto& makeImage : images)
            makeImage = [bodyPart, makeOriginal = makeImage] {
                auto image = makeOriginal();
                image->putAndInsertString(DCM_BodyPartExamined, bodyPart);
                return image;
            };
        return images;
    };
    const auto askBeside = [&](const char* bodyPart, std::initializer_list<int> answers) {
        ViewingStation station;
        station.Show(Join(makeSeries("1.1", "LIVER"), makeSeries("1.2", bodyPart)));
        station.document.SetImagesShown(true);
        station.document.UpdateAllViews(nullptr, hint::ImagesReady);
        const test::ScriptedMessageBoxes questions(answers);
        EXPECT_EQ(IsStudyRead(station.GetView()), answers.size() == 0) << bodyPart;
    };
    askBeside("LIVER", {});
    askBeside("", {});
    askBeside("THYROID", {platform::IDNO});
}

TEST(SelectionCommands, AnUnseenSideOfAScintigramIsAskedAboutAlsoWhereEachHasASeries) {
    const auto makeView = [](const std::string& uid) {
        auto view = InSeries(uid, samples::Ultrasound({.number = 2, .matrix = 64, .images = 1}));
        view.front() = [makeOriginal = view.front()] {
            auto image = makeOriginal();
            image->putAndInsertString(DCM_Modality, "NM");
            return image;
        };
        return view;
    };
    ViewingStation station;
    station.Show(Join(makeView("1.1"), makeView("1.2")));
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_FALSE(IsStudyRead(station.GetView()));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("not been shown yet: 1\n")));
}

TEST(SelectionCommands, AStudyWithUnseenPerfusionMapsIsNotMarkedAsDiagnosedByMistake) {
    ViewingStation station;
    station.Show(Join(Join(InSeries("1.1", CtSlices(5)), AsCaptures("Perfusion Maps", InSeries("1.2", CtSlices(4)))),
                      Join(AsCaptures("Dosisbericht", InSeries("1.3", CtSlices(3))), InSeries("1.4", CtSlices(6)))));
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_FALSE(IsStudyRead(station.GetView()));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("not been shown yet: 10\n")));
}

// Thinner slices of what was read are not asked about.
TEST(SelectionCommands, AStudyWithAnUnseenPartOfTheBodyIsNotMarkedAsDiagnosedByMistake) {
    const auto askBesideSeries = [](const char* offset, std::initializer_list<int> answers,
                                    const char* frameOfReference = "", const char* bodyPart = "CHEST") {
        auto further = InSeries("1.2", CtSlices(4));
        for (auto& makeImage : further)
            makeImage = [=, makeOriginal = makeImage] {
                auto image = makeOriginal();
                if (*frameOfReference)
                    image->putAndInsertString(DCM_FrameOfReferenceUID, frameOfReference);
                image->putAndInsertString(DCM_BodyPartExamined, bodyPart);
                OFString position;
                image->findAndGetOFStringArray(DCM_ImagePositionPatient, position);
                const DMVector3d moved = DMVector3d(position.c_str()) + DMVector3d(offset);
                const std::string text =
                    std::to_string(moved.x) + "\\" + std::to_string(moved.y) + "\\" + std::to_string(moved.z);
                image->putAndInsertString(DCM_ImagePositionPatient, text.c_str());
                return image;
            };
        ViewingStation station;
        station.Show(Join(InSeries("1.1", CtSlices(5)), further));
        station.document.SetImagesShown(true);
        station.document.UpdateAllViews(nullptr, hint::ImagesReady);
        const test::ScriptedMessageBoxes questions(answers);
        EXPECT_EQ(IsStudyRead(station.GetView()), answers.size() == 0) << offset;
        return questions.Texts();
    };
    EXPECT_THAT(askBesideSeries("0\\0\\0", {}), testing::IsEmpty());
    EXPECT_THAT(askBesideSeries("30\\30\\1", {}), testing::IsEmpty()) << "a part of it, magnified";
    EXPECT_THAT(askBesideSeries("0\\0\\-500", {platform::IDNO}),
                testing::ElementsAre(testing::HasSubstr("not been shown yet: 4\n")));
    askBesideSeries("0\\0\\0", {}, "1.2.3");
    askBesideSeries("0\\0\\0", {platform::IDNO}, "1.2.3", "HEAD"); // the scanner counts from each landmark anew
}

TEST(SelectionCommands, AScannedRequestThatNobodyLookedAtRaisesNoQuestion) {
    samples::Images request = samples::Ultrasound({.number = 2, .matrix = 64, .images = 1});
    request.front() = [makeOriginal = request.front()] {
        auto image = makeOriginal();
        image->putAndInsertString(DCM_Modality, "OT");
        return image;
    };
    ViewingStation station;
    station.Show(InOneStudy(Join(InSeries("1.1", samples::DxPelvis({.matrix = 64})), InSeries("1.2", request))));
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    ASSERT_THAT(station.document.GetDisplaySets().GetDisplaySetsOfUnseenKinds(), testing::SizeIs(1));
    const test::ScriptedMessageBoxes questions{};
    EXPECT_TRUE(IsStudyRead(station.GetView()));
    EXPECT_THAT(questions.Texts(), testing::IsEmpty());
}

TEST(SelectionCommands, AStudyOfWhichImagesAreStillToComeIsNotMarkedAsDiagnosedByMistake) {
    ViewingStation station;
    const auto images = station.AddImages(samples::Mammography({.matrix = 64}));
    station.Hang(2, 2);
    station.Receive(*images.front());
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("not been shown yet: 3\n")));
}
