#include "WorklistViewer/Discs/DMCDBurnObject.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "Disctor/DiscSession.h"
#include "Disctor/WrittenDisc.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "Platform/Texts/StringTable.h"
#include "Support/ForeignArchive.h"
#include "Support/FullDisk.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedFileDialogs.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEditExpert.h"
#include "WorklistViewer/QualityControl/DialogSteps.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

#include <QTimer>
#include <dcmtk/dcmdata/dctk.h>

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using platform::IDCANCEL;
using platform::IDNO;
using platform::IDOK;
using platform::IDYES;
using quality_control::Click;
using quality_control::Enter;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;
using testing::StartsWith;
using testing::UnorderedElementsAre;

class DMCDBurnObjectTest : public QualityControlTest {
protected:
    DMCDBurnObjectTest() {
        fs::remove(disc);
        document.OnNewDocument();
        UseRecorder("stdio:" + disc.string());
    }
    ~DMCDBurnObjectTest() override {
        UseRecorder("");
        for (const std::int32_t number : DiscSession::FindAll())
            DiscSession(number).Remove();
    }

    // Answers the questions of the command.
    std::vector<std::string> Copy(const std::string& patientId, std::initializer_list<int> answers, int study = 0) {
        return Copy(GetImages(patientId, study), answers);
    }
    std::vector<std::string> Copy(const Images& images, std::initializer_list<int> answers) {
        const test::ScriptedMessageBoxes boxes(answers);
        Copy(images);
        return boxes.Texts();
    }
    void Copy(const Images& images) {
        workList.SetSelected(false, false, true);
        for (DMImage* const image : images)
            image->SetSelected(true, true, false);
        burner->CopyToCD(workList, GetProfile());
    }
    DMPACSProfile GetProfile() {
        return {"", &location, nullptr, nullptr, DMSelectionFilter(SelectionType::Element), false, true, false};
    }
    static quality_control::Step Choose(const std::string& whatBecomesOfTheLeftDisc) {
        return Enter(5711, whatBecomesOfTheLeftDisc, IDOK);
    }

    void StoreMoreImages() const { // two
        Store(samples::CtThorax(
            {.patient = {.id = "A1", .name = "Hansen^Anna", .birthDate = "19600315"}, .matrix = 16, .images = 5}));
    }

    static void LeaveRoom(const DiscSession& session, std::uintmax_t room) {
        const fs::path large = session.GetFolder() / "LARGE";
        std::ofstream(large).close();
        fs::resize_file(large, DiscSession::capacity - session.GetSize() - room);
    }
    // The disc that waits has room for one more image, but not for two.
    static void FillAlmost(const DiscSession& session) {
        LeaveRoom(session, DiscSession::GetSizeOnDisc(fs::file_size(session.GetDicomFiles().back())) * 5 / 4);
    }

    // The files of all discs, with their sizes and when they were written.
    static auto ListFiles() {
        std::map<fs::path, std::pair<std::uintmax_t, fs::file_time_type>> files;
        for (const auto& entry : fs::recursive_directory_iterator(DiscSession(0).GetFolder().parent_path()))
            if (entry.is_regular_file())
                files[entry.path()] = {entry.file_size(), entry.last_write_time()};
        return files;
    }

    static std::vector<std::string> ReadWaitingDisc(const std::vector<std::uint32_t>& tags) { // a text for each image
        std::vector<std::string> images;
        for (const auto& file : DiscSession(DiscSession::FindAll().at(0)).GetDicomFiles()) {
            const DMDataset image(file);
            std::string& text = images.emplace_back();
            for (const auto tag : tags)
                text += (text.empty() ? "" : " ") + image.FindValue(tag).value_or("");
        }
        return images;
    }
    std::map<std::string, int> Read() const { return ReadDisc(disc, test::SandboxFolder() / "read"); }

    const EmptySettings settings;
    const fs::path disc = test::SandboxFolder() / "disc.iso";
    DMLumedraDoc document;
    std::optional<DMCDBurnObject> burner{document}; // of this session
};

// Somebody, or something else, acts while the user has a question before him.
class WhileAsked : public test::ScriptedMessageBoxes {
public:
    WhileAsked(std::string question, std::function<void()> act, std::initializer_list<int> answers)
        : ScriptedMessageBoxes(answers), question(std::move(question)), act(std::move(act)) {}
    int Show(const platform::MessageBoxRequest& request) override {
        if (!question.empty() && request.text.find(question) != std::string::npos)
            act();
        return ScriptedMessageBoxes::Show(request);
    }

private:
    const std::string question;
    const std::function<void()> act;
};

const std::string viewer = platform::LoadString(4066);
const std::string more = platform::LoadString(4082);
const std::string writtenAnna = "The CD of Hansen, Anna (A1) has been written.\nAll 4 images are listed.";
const std::string writtenBo = "The CD of Berg, Bo (B1) has been written.\nAll 2 images are listed.";
const std::string sameDisc = "Add these images to it";
const std::string writeIt = "Write it as it is, and copy nothing now";
const std::string removeIt = "Remove it, and begin another CD";
const auto full = HasSubstr("The images need more than one CD.");

TEST_F(DMCDBurnObjectTest, ImagesOfSeveralCommandsGoOnOneDisc) {
    EXPECT_THAT(Copy("A1", {IDYES, IDYES}), ElementsAre(viewer, more));
    EXPECT_FALSE(fs::exists(disc));
    const test::ScriptedDialogs user({Choose(sameDisc)});
    EXPECT_THAT(Copy("B1", {IDNO, IDOK}),
                ElementsAre(more, "The CD of Berg, Bo (B1); Hansen, Anna (A1) has been written.\n"
                                  "All 6 images are listed."));
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 4), Pair("B1", 2)));
    for (const char* const file : {"view-images", "Lumedra", "libQorLogMgr.so", "libDisctor.so"})
        EXPECT_TRUE(fs::exists(test::SandboxFolder() / "read" / file)) << file;
    test::ServerProcess check({"dcmmkdir", "--recurse", "--output-file", "check", "DICOM"},
                              test::SandboxFolder() / "read");
    EXPECT_EQ(check.WaitForEnd(), 0);
    EXPECT_EQ(check.Output(), "");
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

TEST_F(DMCDBurnObjectTest, ADiscHasWhatTheArchiveHasByThen) {
    const Images opened = GetImages("B1");
    const Images begun = GetImages("A1");
    DMQCActionEditExpert correction("Edit", location, *opened.front(), level::Patient);
    correction.SetModifiedAttributes(Edit(correction, {{tag::PatientName, "Berg^Britt"}}));
    ASSERT_EQ(CarryOut(correction), 0);
    StoreMoreImages();
    EXPECT_THAT(Copy(opened, {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(ReadWaitingDisc({tag::PatientName}), ElementsAre("Berg^Britt", "Berg^Britt"));
    const test::ScriptedDialogs user({Choose(removeIt)});
    EXPECT_THAT(Copy(begun, {IDNO, IDNO, IDOK}), ElementsAre(viewer, more, HasSubstr("All 6 images are listed.")));
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 6)));
}

TEST_F(DMCDBurnObjectTest, ADiscThatWaitsForMoreImagesGetsAnotherPatientsOnlyOnRequest) {
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("A1", {IDYES}), ElementsAre(more)) << "the same patient";
    EXPECT_THAT(Copy("A1", {IDYES}, 1), ElementsAre(more)) << "another study of his";
    const auto confirmNothing = [](platform::Dialog& dialog) {
        EXPECT_FALSE(dialog.Control(IDOK)->isEnabled());
        Click(IDCANCEL)(dialog);
    };
    const test::ScriptedDialogs user({confirmNothing, Choose(removeIt)});
    EXPECT_THAT(Copy("B1", {}), IsEmpty());
    EXPECT_THAT(Copy("B1", {IDNO, IDNO, IDOK}), ElementsAre(viewer, more, writtenBo));
    EXPECT_THAT(Read(), ElementsAre(Pair("B1", 2)));
}

TEST_F(DMCDBurnObjectTest, ADiscThatTheUserMayNotKnowOfGetsImagesOfItsPatientsOnlyOnRequest) {
    UseRecorder("stdio:/dev/null");
    const std::pair<const char*, std::function<void()>> events[] = {
        {"its images are on a CD already, and the next one was cancelled",
         [&] {
             FillAlmost(DiscSession(DiscSession::FindAll().at(0)));
             EXPECT_THAT(Copy("A1", {IDYES, IDOK, IDCANCEL}),
                         ElementsAre(full, HasSubstr("The others go on the next one."), more));
         }},
        {"it was chosen after a new start, and then cancelled",
         [&] {
             burner.emplace(document);
             const test::ScriptedDialogs user({Choose(sameDisc)});
             EXPECT_THAT(Copy("A1", {IDCANCEL}), ElementsAre(more));
         }},
        {"its patient was corrected",
         [&] {
             DMQCActionEditExpert correction("Edit", location, *GetImages("A1").front(), level::Patient);
             correction.SetModifiedAttributes(Edit(correction, {{tag::PatientBirthDate, "19600316"}}));
             EXPECT_EQ(CarryOut(correction), 0);
             QueryWorkList();
         }},
    };
    for (const auto& [event, happens] : events) {
        SCOPED_TRACE(event);
        const Images images = GetImages("A1");
        EXPECT_THAT(Copy(Images{images[0], images[1]}, {IDNO, IDYES}), ElementsAre(viewer, more));
        happens();
        const test::ScriptedDialogs user({Click(IDCANCEL)});
        EXPECT_THAT(Copy("A1", {}), IsEmpty());
        DiscSession(DiscSession::FindAll().at(0)).Remove();
    }
}

TEST_F(DMCDBurnObjectTest, UnknownPatientsAndThoseWhoShareAnIdGoOnOneDiscOnlyOnRequest) {
    for (const int number : {1, 2})
        Store(samples::CrThorax(
                  {.patient = {.id = "C1", .name = "Unknown", .birthDate = ""}, .number = number, .matrix = 16}),
              {{tag::PatientID, ""}});
    Store(samples::CrThorax({.patient = {.id = "A1", .name = "Olsen^Olga"}, .number = 3, .matrix = 16}));
    QueryWorkList();
    Images ofOlga;
    for (auto* const image : workList.GetImages())
        if (GetStoredValue(*image, tag::PatientName) == "Olsen^Olga")
            ofOlga.push_back(dynamic_cast<DMImage*>(image));
    ASSERT_FALSE(ofOlga.empty());
    const test::ScriptedDialogs user({Choose(sameDisc), Choose(sameDisc), Choose(sameDisc)});
    EXPECT_THAT(Copy("", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("", {IDYES}, 1), ElementsAre(more));
    EXPECT_THAT(Copy("A1", {IDYES}), ElementsAre(more));
    EXPECT_THAT(Copy(ofOlga, {IDYES}), ElementsAre(more));
}

TEST_F(DMCDBurnObjectTest, OpenImagesGoOnADiscAsTheyHaveBeenCalibratedAndTurnedSince) {
    EXPECT_THAT(Copy("B1", {IDNO, IDYES}), ElementsAre(viewer, more));
    for (const auto& [tag, value] : {std::pair(tag::PixPm, "0.2\\0.2"), {tag::Transforms, "2"}})
        for (DMImage* const image : GetImages("B1"))
            document.GetOperations().GetAttributeWriter().Store(*image, tag, value, GetProfile());
    EXPECT_THAT(Copy("B1", {IDYES}), ElementsAre(more));
    EXPECT_THAT(ReadWaitingDisc({tag::PatientID, tag::PixPm, tag::Transforms}),
                ElementsAre("B1 0.2\\0.2 2", "B1 0.2\\0.2 2"));
}

TEST_F(DMCDBurnObjectTest, ImagesThatAreChosenAgainInAnotherArchiveTakeThePlaceOfTheFormerOnes) {
    const samples::Patient corrected{.id = "B1", .name = "Berg^Britt"};
    const test::PracticeArchive other(
        {.objects = {samples::Save({samples::CrThorax({.patient = corrected, .matrix = 16})},
                                   test::SandboxFolder() / "other")}});
    const test::ScriptedDialogs user({Choose(sameDisc), Choose(sameDisc)});
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("B1", {IDYES}), ElementsAre(more));
    location = DMArchiveLocation("Other", "127.0.0.1", other.AeTitle(), other.Port(), ArchiveLocationType::Archive, "",
                                 false, 0);
    QueryWorkList();
    EXPECT_THAT(Copy("B1", {IDYES}), ElementsAre(more));
    EXPECT_THAT(ReadWaitingDisc({tag::PatientName}), UnorderedElementsAre("Hansen^Anna", "Hansen^Anna", "Hansen^Anna",
                                                                          "Hansen^Anna", "Berg^Britt", "Berg^Britt"));
}

TEST_F(DMCDBurnObjectTest, WhatHasLeftAStudyLeavesTheDiscWhenItIsCopiedAgain) {
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    DMQCActionDelete deletion("", location, {GetImages("A1").front()});
    deletion.PrepareImageList();
    ASSERT_EQ(CarryOut(deletion), 0);
    QueryWorkList();
    const test::ScriptedDialogs user({Choose(sameDisc)});
    EXPECT_THAT(Copy("A1", {IDYES}), ElementsAre(more));
    EXPECT_THAT(ReadWaitingDisc({tag::PatientID}), ElementsAre("A1", "A1", "A1"));
}

// As after a move that was passed on to an archive which keeps the former study, too.
TEST_F(DMCDBurnObjectTest, AnImageThatTheArchiveHasForTwoPatientsGoesOnTheDiscForEachOfThem) {
    const auto folder = test::SandboxFolder() / "twice";
    fs::create_directory(folder);
    for (const samples::Patient& patient : {samples::Patient{.id = "C1", .name = "Kim^Minji"}, {"D1", "Ito^Hana"}}) {
        const auto image = samples::CrThorax({.patient = patient, .matrix = 16}).front()();
        image->putAndInsertString(DCM_SOPInstanceUID, "1.2.3");
        samples::Save(*image, folder / patient.id);
    }
    const test::ForeignArchive orthanc(test::ForeignArchive::Maker::Orthanc, {{GetLocalAeTitle(), GetListenPort()}},
                                       folder);
    location = DMArchiveLocation("Orthanc", "127.0.0.1", orthanc.AeTitle(), orthanc.Port(),
                                 ArchiveLocationType::Archive, "", false, 0);
    QueryWorkList();
    const test::ScriptedDialogs user({Choose(sameDisc)});
    EXPECT_THAT(Copy("C1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("D1", {IDNO, IDOK}),
                ElementsAre(more, HasSubstr("Ito, Hana (D1); Kim, Minji (C1) has been written.")));
    EXPECT_THAT(Read(), ElementsAre(Pair("C1", 1), Pair("D1", 1)));
    DMDicomTasking::DestroyInstance(); // the archive waits for the end of connections
}

// The first images were corrected while the scanner went on.
TEST_F(DMCDBurnObjectTest, ADiscThatTheUserDoesNotWantAsItsImagesNameTwoPatientsHasGone) {
    DMQCActionEditExpert correction("Edit", location, *GetImages("B1").front(), level::Patient);
    correction.SetModifiedAttributes(Edit(correction, {{tag::PatientID, "C1"}, {tag::PatientName, "Kim^Minji"}}));
    ASSERT_EQ(CarryOut(correction), 0);
    QueryWorkList();
    const auto study = GetStoredValue(*GetImages("C1").front(), tag::StudyInstanceUID);
    Store({samples::CrThorax({.patient = {.id = "B1", .name = "Berg^Bo"}, .matrix = 16}).front()},
          {{tag::StudyInstanceUID, study}, {tag::SOPInstanceUID, "1.2.3"}});
    QueryWorkList();
    EXPECT_THAT(Copy("C1", {IDNO, IDNO}), ElementsAre(viewer, HasSubstr("Berg, Bo")));
    EXPECT_FALSE(fs::exists(disc));
    EXPECT_THAT(Copy("A1", {IDNO, IDNO, IDOK}), ElementsAre(viewer, more, writtenAnna));
}

TEST_F(DMCDBurnObjectTest, AFailedDiscIsOfferedAgainAndNeverMixedWithAnother) {
    UseRecorder("stdio:/dev/full");
    EXPECT_THAT(
        Copy("A1", {IDNO, IDNO, IDOK}),
        ElementsAre(viewer, more, StartsWith("Burning the CD has failed.\nThere is not enough room for it.\n")));
    UseRecorder("stdio:" + disc.string());
    burner.emplace(document);
    const test::ScriptedDialogs user({Choose(writeIt)});
    EXPECT_THAT(Copy("A1", {IDOK}), ElementsAre(writtenAnna)) << "these images are on it";
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 4)));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

TEST_F(DMCDBurnObjectTest, WhateverEndsACopyLeavesTheDiscThatWaitsAsItWas) {
    const std::string choice = "Add these images to it", next = "The others go on the next one.";
    const fs::path sessions = DiscSession(0).GetFolder().parent_path(), killed = test::SandboxFolder() / "killed";
    std::optional<test::FullDisk> fullDisk;
    QTimer user; // who does not wait for the archive
    user.callOnTimeout([&] { document.GetOperations().CancelAllOperations(); });
    const auto fillDisk = [&] { fullDisk.emplace(); };
    const auto kill = [&] { // what is on disk at this moment is there when the program starts again
        EXPECT_EQ(test::ServerProcess({"cp", "-a", sessions, killed}).WaitForEnd(), 0);
    };
    const auto loseImages = [&] {
        archive.Order("fault image status 0xC000 after 1");
        archive.Order("fault move status 0xC000");
    };
    const auto giveUp = [&] {
        archive.Order("fault image silence");
        user.start(100);
    };
    struct Ending {
        std::string moment; // when this is asked or told
        std::function<void()> happens;
        std::initializer_list<int> answers;
        std::string lastText;
        std::string recorder = "stdio:/dev/null";
    };
    const Ending endings[] = {
        {choice, giveUp, {}, ""},
        {choice, loseImages, {IDNO}, "Go on with this CD?"},
        {choice, fillDisk, {IDOK}, "No room in"},
        {"", {}, {IDNO}, "The images need more than one CD."},
        {"",
         {},
         {IDYES, IDOK},
         "not enough room for it.\nAll these images have to be copied again.",
         "stdio:/dev/full"},
        {"more than one CD", kill, {IDNO}, "The images need more than one CD."},
        {next, fillDisk, {IDYES, IDOK, IDOK}, "There may be no room in"},
        {next, kill, {IDYES, IDOK, IDCANCEL}, more},
        {"", {}, {IDYES, IDOK, IDCANCEL}, more},
        {more, fillDisk, {IDYES, IDOK, IDYES, IDOK}, "There is no room in"},
        {more, kill, {IDYES, IDOK, IDYES}, more},
    };
    const Images images = GetImages("A1");
    for (const Ending& ending : endings) {
        SCOPED_TRACE(&ending - endings);
        UseRecorder(ending.recorder);
        EXPECT_THAT(Copy(Images{images[0], images[1]}, {IDNO, IDYES}), ElementsAre(viewer, more));
        const DiscSession waiting(DiscSession::FindAll().at(0));
        FillAlmost(waiting);
        std::ofstream(waiting.GetFolder() / "viewer") << "a program";
        fs::last_write_time(waiting.GetNote(), fs::file_time_type::clock::now() - 48h);
        const auto before = ListFiles();

        burner.emplace(document);
        const auto choose = [&](platform::Dialog& dialog) {
            if (ending.moment == choice)
                ending.happens();
            Choose(sameDisc)(dialog);
        };
        const test::ScriptedDialogs choices({choose, Click(IDCANCEL)});
        {
            const WhileAsked boxes(ending.moment, ending.happens, ending.answers);
            Copy(images);
            EXPECT_THAT(boxes.Texts().empty() ? "" : boxes.Texts().back(), HasSubstr(ending.lastText));
        }
        user.stop();
        archive.Order("clear");
        fullDisk.reset();
        if (fs::exists(killed)) {
            fs::remove_all(sessions);
            fs::rename(killed, sessions);
        }
        burner.emplace(document);
        EXPECT_THAT(Copy("B1", {}), IsEmpty());
        EXPECT_EQ(ListFiles(), before);
        waiting.Remove();
    }
}

TEST_F(DMCDBurnObjectTest, WithoutARecorderTheFileOfEachDiscIsTold) {
    UseRecorder("");
    const fs::path folder = test::SandboxFolder() / "images";
    fs::create_directory(folder);
    const test::ScriptedFileDialogs dialogs({folder, folder});
    const std::string image = (folder / "LUMEDRA-A1").string();
    EXPECT_THAT(Copy("A1", {IDNO, IDNO, IDOK}), Contains(HasSubstr("(A1) has been written to " + image + ".iso.")));
    EXPECT_THAT(Copy("A1", {IDNO, IDNO, IDOK}), Contains(HasSubstr("(A1) has been written to " + image + "-2.iso.")));
}

// The next hospital would not see that single ones are missing.
TEST_F(DMCDBurnObjectTest, NeighbouringSlicesAreOnOneDiscWhenAStudyNeedsSeveral) {
    UseRecorder("stdio:/dev/null");
    Store(samples::CtThorax({.patient = {.id = "C1", .name = "Kim^Minji"}, .matrix = 16, .images = 12}));
    QueryWorkList();
    const auto slices = GetImages("C1");
    EXPECT_THAT(Copy({slices.front()}, {IDNO, IDYES}), ElementsAre(viewer, more));
    const DiscSession first(DiscSession::FindAll().at(0));
    const auto size = DiscSession::GetSizeOnDisc(fs::file_size(first.GetDicomFiles().front()));
    first.Remove();
    const WhileAsked boxes(viewer, [&] { LeaveRoom(DiscSession(DiscSession::FindAll().at(0)), size * 33 / 4); },
                           {IDNO, IDYES, IDOK, IDYES});
    Copy(slices);
    EXPECT_THAT(boxes.Texts(),
                ElementsAre(viewer, full, HasSubstr("All 8 images are listed.\nThe others go on the next one."), more));
    std::vector<int> numbers;
    for (const auto& file : DiscSession(DiscSession::FindAll().at(0)).GetDicomFiles()) {
        DcmFileFormat image;
        Sint32 number = 0;
        EXPECT_TRUE(image.loadFile(file.c_str()).good());
        image.getDataset()->findAndGetSint32(DCM_InstanceNumber, number);
        numbers.push_back(number);
    }
    EXPECT_THAT(numbers, UnorderedElementsAre(8, 9, 10, 11, 12));
}

TEST_F(DMCDBurnObjectTest, ImagesGoOnItInFullQuality) {
    location.SetImageQuality(2);
    EXPECT_THAT(Copy("B1", {IDNO, IDNO, IDOK}), ElementsAre(viewer, more, writtenBo));
    for (const auto& request : archive.Seen("request"))
        EXPECT_FALSE(request.Has("00282112")) << "a compression ratio was asked for";
}

TEST_F(DMCDBurnObjectTest, ADiscThatWaitsIsOfferedUnderTheNamesOfThoseWhoseImagesAreOnIt) {
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    archive.Order("fault image status 0xC000");
    const test::ScriptedDialogs user({Choose(sameDisc)});
    EXPECT_THAT(Copy("B1", {IDYES, IDYES}), ElementsAre(HasSubstr("2 of 2 images are missing."), more));
    std::string patients;
    std::getline(std::ifstream(DiscSession(DiscSession::FindAll().at(0)).GetNote()), patients);
    EXPECT_EQ(patients, "Hansen, Anna (A1)");
}

TEST_F(DMCDBurnObjectTest, ADiscWithoutWhatTheArchiveDoesNotGiveIsWrittenOnlyOnRequest) {
    const auto question = AllOf(HasSubstr("3 of 4 images are missing."), HasSubstr("Go on with this CD?"));
    archive.Order("fault image status 0xC000 after 1");
    archive.Order("fault move status 0xC000");
    EXPECT_THAT(Copy("A1", {IDNO, IDNO}), ElementsAre(viewer, question));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());

    archive.Order("fault image status 0xC000");
    EXPECT_THAT(Copy("A1", {IDNO, IDOK}), ElementsAre(viewer, HasSubstr("4 of 4 images are missing.")));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

TEST_F(DMCDBurnObjectTest, TellsThatTheArchiveGivesNothing) {
    archive.Stop();
    EXPECT_THAT(Copy("B1", {IDOK}), ElementsAre(HasSubstr("Nothing was copied")));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

} // namespace
