#include "ImageViewer/ArchiveOfImages.h"
#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/ControlText.h"
#include "Reporting/StoreDocument.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/StudyNews.h"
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
    EXPECT_THAT(failures, testing::Each(testing::HasSubstr("does not have this image any more")));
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
    EXPECT_THAT(onlyQuestion.Texts(), testing::ElementsAre(testing::HasSubstr("marked as diagnosed already")));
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
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !refusal.Texts().empty(); }));
    EXPECT_FALSE(isCalledMarked());
}

namespace {

samples::Images AsSeenBy(const samples::Images& images, const DcmTagKey& tag, const char* value) {
    samples::Images changed;
    for (const auto& make : images)
        changed.push_back([=] {
            auto image = make();
            image->putAndInsertString(tag, value);
            return image;
        });
    return changed;
}

bool WantsMark(ViewingStation& station) {
    StudyNews news;
    return ConfirmsMark(*station.GetView().GetCurrentImage()->GetAncestor(level::Study), station.document, news);
}

} // namespace

TEST(SelectionCommands, AStudyIsCalledMarkedOnceTheArchiveHasStoredTheMark) {
    ViewingStation station;
    ArchiveOfImages archive(station.document, CtSlices(1));
    station.Show(CtSlices(1));
    const auto getNote = [&] {
        std::string note;
        for (const auto* const label : station.window->statusBar()->findChildren<QLabel*>())
            if (label->text().contains("marked"))
                note = label->text().toStdString();
        return note;
    };
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_EQ(getNote(), "");
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return getNote().ends_with(": marked as diagnosed"); }));
}

TEST(SelectionCommands, OneQuestionTellsAllThatSpeaksAgainstAMark) {
    ViewingStation station;
    const auto chest = samples::CrThorax({.number = 2, .date = "20230311", .matrix = 64}); // two images
    const auto repeated = AsSeenBy({chest.front()}, DCM_SOPInstanceUID, "1.2.3");
    const auto present =
        AsSeenBy(Join(AsSeenBy({chest.front()}, DCM_PatientOrientation, "R\\F"), repeated), DCM_PatientID, "CORRECTED");
    const ArchiveOfImages archive(station.document, present);
    station.Show(Join(chest, CtSlices(1)), 1, 2);
    DMWorkList& workList = station.document.GetWorkList();
    for (const auto* const study : workList.GetStudies()) // else an order may have left some out
        workList.AddQueriedStudyUid(study->GetAttributeValue(tag::StudyInstanceUID).value());
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    const auto isPrior = [&](int index) {
        const auto* const image = station.GetView(index).GetCurrentImage();
        return image && image->GetAttributeValue(tag::StudyDate, Relatives::All) == "2023-03-11";
    };
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView(isPrior(0) ? 0 : 1).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(
        questions.Texts(),
        testing::ElementsAre("This is the prior study of 11-03-2023. This study belongs to Sample, Sophie "
                             "(CORRECTED) now. 1 image has come since you opened this study, 1 image is gone "
                             "from it, the side of 1 image was corrected, and 1 image or series has not been shown. "
                             "Mark it all the same?"));
    EXPECT_TRUE(station.document.GetOperations().GetAttributeWriter().IsIdle());
}

TEST(SelectionCommands, AStudyWithoutAPictureIsMarkedInItsEmptyViewport) {
    ViewingStation station;
    const auto report = AsSeenBy(AsSeenBy(CtSlices(1), DCM_Modality, "SR"), DCM_SOPClassUID, UID_BasicTextSRStorage);
    const ArchiveOfImages archive(station.document, report);
    const DMImage& image = *station.AddImages(report).front();
    station.Hang();
    station.ReceiveAll();
    ASSERT_FALSE(station.GetView().GetCurrentImage());
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return image.GetAttributeValue(tag::Diagnosed, Relatives::Ancestors) == "Y"; }));
}

TEST(SelectionCommands, AStudyThatHasGoneIsNotMarked) {
    ViewingStation station;
    const ArchiveOfImages archive(station.document, CtSlices(1, 2));
    station.Show(CtSlices(1));
    const test::ScriptedMessageBoxes told{platform::IDOK};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(told.Texts(), testing::ElementsAre(testing::HasSubstr("does not have this study any more")));
    EXPECT_TRUE(station.document.GetOperations().GetAttributeWriter().IsIdle());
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
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("1 image or series has not been shown")));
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
    EXPECT_FALSE(WantsMark(station));
    images[1]->SetSeen(1);
    EXPECT_FALSE(WantsMark(station));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("2 images or series have not been shown"),
                                                        testing::HasSubstr("1 image or series has not been shown")));
    images[2]->SetSeen(1);
    EXPECT_TRUE(WantsMark(station)) << "both were open before";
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
        EXPECT_TRUE(WantsMark(station));
        return questions.Texts();
    };
    EXPECT_THAT(askAfterSteps(0, {platform::IDYES}),
                testing::ElementsAre(testing::HasSubstr("2 images or series have not been shown")));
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
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("1 image or series has not been shown")));
}

// Further images of what was seen are not asked about.
TEST(SelectionCommands, AStudyWithAnUnseenPartOfTheBodyIsNotMarkedAsDiagnosedByMistake) {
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
        EXPECT_EQ(WantsMark(station), answers.size() == 0) << bodyPart;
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
    EXPECT_FALSE(WantsMark(station));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("1 image or series has not been shown")));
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
    const test::ScriptedMessageBoxes questions{};
    EXPECT_TRUE(WantsMark(station));
    EXPECT_THAT(questions.Texts(), testing::IsEmpty());
}

TEST(SelectionCommands, AStudyOfWhichImagesAreStillToComeIsNotMarkedAsDiagnosedByMistake) {
    ViewingStation station;
    const auto images = station.AddImages(samples::Mammography({.matrix = 64}));
    station.Hang(2, 2);
    station.Receive(*images.front());
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("3 images or series have not been shown")));
}
