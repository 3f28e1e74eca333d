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
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "Platform/Texts/StringTable.h"
#include "Support/ForeignArchive.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedFileDialogs.h"
#include "WorklistViewer/QualityControl/DMQCActionEditExpert.h"
#include "WorklistViewer/QualityControl/DMQCActionMove.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

#include <QTimer>
#include <dcmtk/dcmdata/dctk.h>

namespace {

namespace fs = std::filesystem;
using platform::IDCANCEL;
using platform::IDNO;
using platform::IDOK;
using platform::IDYES;
using testing::_;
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
    void Copy(const Images& images) { burner->CopyToCD({images.begin(), images.end()}, GetProfile()); }
    DMPACSProfile GetProfile() {
        return {"", &location, nullptr, nullptr, DMSelectionFilter(SelectionType::Element), false, true, false};
    }

    // Of Anna Hansen
    std::vector<std::string> CopyWholeStudy(std::initializer_list<int> answers) {
        GetImages("A1").front()->GetAncestor(level::Study)->SetSelected(true, true, true);
        return Copy("A1", answers);
    }
    void CorrectSidesOfBoBerg() const {
        Store(samples::CrThorax({.patient = {.id = "B1", .name = "Berg^Bo"}, .matrix = 16}),
              {{tag::PatientOrientation, "R\\F"}});
    }
    void GiveToMinjiKim(DMImage& image) {
        DMQCActionEditExpert correction("Edit", location, image, level::Patient);
        correction.SetModifiedAttributes(Edit(correction, {{tag::PatientID, "C1"}, {tag::PatientName, "Kim^Minji"}}));
        ASSERT_EQ(CarryOut(correction), 0);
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
        LeaveRoom(session, fs::file_size(session.GetDicomFiles().back()) * 5 / 4);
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
        if (request.text.find(question) != std::string::npos)
            act();
        return ScriptedMessageBoxes::Show(request);
    }

private:
    const std::string question;
    const std::function<void()> act;
};

const std::string viewer = platform::LoadString(4066);
const std::string more = platform::LoadString(4082);
const auto written = testing::EndsWith("has been written.");
const std::string sameDisc = "A CD with 4 images of Hansen, Anna waits for more images.\n"
                             "Shall the images of Berg, Bo go on the same CD?";
const std::string full = "The images need more than one CD.\nA CD with 4 images of Hansen, Anna is written now. "
                         "The others go on the next one.";

TEST_F(DMCDBurnObjectTest, ImagesOfSeveralCommandsGoOnOneDisc) {
    EXPECT_THAT(Copy("A1", {IDYES, IDYES}), ElementsAre(viewer, more));
    EXPECT_FALSE(fs::exists(disc));
    EXPECT_THAT(Copy("B1", {IDYES, IDNO, IDOK}),
                ElementsAre(sameDisc, more, "A CD with 6 images of Berg, Bo; Hansen, Anna has been written."));
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 4), Pair("B1", 2)));
    for (const char* const file : {"view-images", "Lumedra", "libQorLogMgr.so", "libDisctor.so"})
        EXPECT_TRUE(fs::exists(test::SandboxFolder() / "read" / file)) << file;
    test::ServerProcess check({"dcmmkdir", "--recurse", "--output-file", "check", "DICOM"},
                              test::SandboxFolder() / "read");
    EXPECT_EQ(check.WaitForEnd(), 0);
    EXPECT_EQ(check.Output(), "");
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

TEST_F(DMCDBurnObjectTest, ADiscThatWaitsForMoreImagesGetsAnotherPatientsOnlyOnRequest) {
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("A1", {IDYES}), ElementsAre(more)) << "the same patient";
    const auto offer = StartsWith("A CD with 4 images of Hansen, Anna");
    EXPECT_THAT(Copy("B1", {IDNO, IDNO, IDNO, IDNO, IDNO, IDOK}),
                ElementsAre(sameDisc, offer, offer, viewer, more, written));
    EXPECT_THAT(Read(), ElementsAre(Pair("B1", 2)));
}

TEST_F(DMCDBurnObjectTest, ADiscWaitsForImagesThatAreStillComing) {
    EXPECT_THAT(CopyWholeStudy({IDNO, IDYES}), ElementsAre(viewer, more));
    StoreMoreImages();
    EXPECT_THAT(CopyWholeStudy({IDNO, IDNO}), ElementsAre(more, HasSubstr("\n2 images of Hansen, Anna (A1)")));
    QueryWorkList();
    EXPECT_THAT(CopyWholeStudy({IDNO, IDOK}), ElementsAre(more, written));
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 6)));
}

TEST_F(DMCDBurnObjectTest, ImagesThatComeWhileADiscIsBeingWrittenAreToldOf) {
    const WhileAsked boxes("A CD with 4 images of Hansen, Anna has been written.", [&] { StoreMoreImages(); },
                           {IDNO, IDNO, IDOK, IDOK});
    GetImages("A1").front()->GetAncestor(level::Study)->SetSelected(true, true, true);
    Copy(GetImages("A1"));
    EXPECT_THAT(boxes.Texts(),
                ElementsAre(viewer, more, written,
                            AllOf(StartsWith("This CD is not complete."), HasSubstr("\n2 images of Hansen, Anna"))));
}

TEST_F(DMCDBurnObjectTest, PatientsWithoutAnIdAreToldApartByTheirNames) {
    for (const samples::Patient& patient : {samples::Patient{.id = "C1", .name = "Nemo^Ada"}, {"C2", "Nemo^Ben"}})
        Store(samples::CrThorax({.patient = patient, .matrix = 16}), {{tag::PatientID, ""}});
    QueryWorkList();
    EXPECT_THAT(Copy("", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("", {IDYES}), ElementsAre(more)) << "the same patient";
    EXPECT_THAT(Copy("", {IDYES, IDYES}, 1), ElementsAre(HasSubstr("go on the same CD?"), more));
}

TEST_F(DMCDBurnObjectTest, TwoUnknownPatientsGoOnOneDiscOnlyOnRequest) {
    for (const int number : {1, 2})
        Store(samples::CrThorax(
                  {.patient = {.id = "C1", .name = "Unknown", .birthDate = ""}, .number = number, .matrix = 16}),
              {{tag::PatientID, ""}});
    QueryWorkList();
    EXPECT_THAT(Copy("", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("", {IDYES}), ElementsAre(more)) << "the same study";
    EXPECT_THAT(Copy("", {IDYES, IDYES}, 1), ElementsAre(HasSubstr("go on the same CD?"), more));
}

TEST_F(DMCDBurnObjectTest, LaterImagesOfAStudyOnAFullDiscAreAskedAboutOnce) {
    UseRecorder("stdio:/dev/null");
    EXPECT_THAT(CopyWholeStudy({IDNO, IDYES}), ElementsAre(viewer, more));
    FillAlmost(DiscSession(DiscSession::FindAll().at(0)));
    StoreMoreImages();
    EXPECT_THAT(Copy("B1", {IDYES, IDOK, IDYES, IDOK, IDNO, IDOK}),
                ElementsAre(sameDisc, full, HasSubstr("\n2 images of Hansen, Anna (A1)"), written, more, written));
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

TEST_F(DMCDBurnObjectTest, ImagesThatAreChosenAgainAfterACorrectionTakeThePlaceOfTheFormerOnes) {
    EXPECT_THAT(Copy("B1", {IDNO, IDYES}), ElementsAre(viewer, more));
    Store(samples::CrThorax(
              {.patient = {.id = "B1", .name = "Berg^Bo", .birthDate = "19710402", .sex = "M"}, .matrix = 16}),
          {{tag::StudyDescription, "Corrected"}});
    QueryWorkList();
    EXPECT_THAT(Copy("B1", {IDYES}), ElementsAre(more));
    EXPECT_THAT(ReadWaitingDisc({tag::StudyDescription}), ElementsAre("Corrected", "Corrected"));
}

TEST_F(DMCDBurnObjectTest, ImagesThatAreChosenAgainInAnotherArchiveTakeThePlaceOfTheFormerOnes) {
    const samples::Patient corrected{.id = "B1", .name = "Berg^Britt"};
    const test::PracticeArchive other(
        {.objects = {samples::Save({samples::CrThorax({.patient = corrected, .matrix = 16})},
                                   test::SandboxFolder() / "other")}});
    document.GetArchiveLocations().UpdateArchiveLocation(location, location);
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("B1", {IDYES, IDYES}), ElementsAre(sameDisc, more));
    location = DMArchiveLocation("Other", "127.0.0.1", other.AeTitle(), other.Port(), ArchiveLocationType::Archive, "",
                                 false, 0);
    QueryWorkList();
    EXPECT_THAT(Copy("B1", {IDYES, IDCANCEL}), ElementsAre(HasSubstr("the images of Berg, Britt go on"), more));
    EXPECT_THAT(ReadWaitingDisc({tag::PatientName}), UnorderedElementsAre("Hansen^Anna", "Hansen^Anna", "Hansen^Anna",
                                                                          "Hansen^Anna", "Berg^Britt", "Berg^Britt"));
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
    EXPECT_THAT(Copy("C1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("D1", {IDYES, IDNO, IDOK}),
                ElementsAre("A CD with 1 image of Kim, Minji waits for more images.\n"
                            "Shall the images of Ito, Hana go on the same CD?",
                            more, "A CD with 2 images of Ito, Hana; Kim, Minji has been written."));
    EXPECT_THAT(Read(), ElementsAre(Pair("C1", 1), Pair("D1", 1)));
    DMDicomTasking::DestroyInstance(); // the archive waits for the end of connections
}

// The first images were corrected while the scanner went on.
TEST_F(DMCDBurnObjectTest, AStudyUnderTwoNamesGoesOnADiscOnlyOnRequest) {
    DMQCActionEditExpert correction("Edit", location, *GetImages("B1").front(), level::Patient);
    correction.SetModifiedAttributes(Edit(correction, {{tag::PatientID, "C1"}, {tag::PatientName, "Kim^Minji"}}));
    ASSERT_EQ(CarryOut(correction), 0);
    QueryWorkList();
    const auto study = GetStoredValue(*GetImages("C1").front(), tag::StudyInstanceUID);
    Store({samples::CrThorax({.patient = {.id = "B1", .name = "Berg^Bo"}, .matrix = 16}).front()},
          {{tag::StudyInstanceUID, study}, {tag::SOPInstanceUID, "1.2.3"}});
    Store({samples::CrThorax({.patient = {.id = "C2", .name = "Kim^Minji"}, .matrix = 16}).front()},
          {{tag::StudyInstanceUID, study}, {tag::SOPInstanceUID, "1.2.4"}});
    QueryWorkList();
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy("C1", {IDYES, IDNO, IDNO}),
                ElementsAre(HasSubstr("go on the same CD?"), more,
                            AllOf(HasSubstr("several patients: Berg, Bo; Kim, Minji (C1); Kim, Minji (C2)\n"),
                                  HasSubstr("all studies of this CD again:\nHansen, Anna (A1), study of"))));
    EXPECT_FALSE(fs::exists(disc));
}

// As one from another console
TEST_F(DMCDBurnObjectTest, ASeriesThatTellsAnotherTimeThanItsStudyHasNotBeenCorrected) {
    const auto image = samples::CrThorax({.patient = {.id = "C1", .name = "Kim^Minji"}, .matrix = 16}).front()();
    const auto first = test::SandboxFolder() / "first", later = test::SandboxFolder() / "later";
    fs::create_directory(first);
    image->putAndInsertString(DCM_StudyDescription, "Thorax\r\nlateral\t100%"); // as some order systems have it
    samples::Save(*image, first / "image");
    for (const auto& [tag, value] : {std::pair(DCM_StudyTime, "110000"),
                                     {DCM_SeriesNumber, "0"},
                                     {DCM_SeriesInstanceUID, "1.2.3"},
                                     {DCM_SOPInstanceUID, "1.2.3.4"}})
        image->putAndInsertString(tag, value);
    samples::Save(*image, later);
    const test::ForeignArchive orthanc(test::ForeignArchive::Maker::Orthanc, {{GetLocalAeTitle(), GetListenPort()}},
                                       first);
    test::ServerProcess console(
        {"storescu", "-aec", orthanc.AeTitle(), "127.0.0.1", std::to_string(orthanc.Port()), later});
    EXPECT_EQ(console.WaitForEnd(), 0) << console.Output();
    location = DMArchiveLocation("Orthanc", "127.0.0.1", orthanc.AeTitle(), orthanc.Port(),
                                 ArchiveLocationType::Archive, "", false, 0);
    QueryWorkList();
    EXPECT_THAT(Copy("C1", {IDNO, IDNO, IDOK}),
                ElementsAre(viewer, more, "A CD with 2 images of Kim, Minji has been written."));
    DMDicomTasking::DestroyInstance(); // the archive waits for the end of connections
}

TEST_F(DMCDBurnObjectTest, ADiscOfAnEarlierSessionIsComparedWithTheArchiveThatItIsFrom) {
    document.GetArchiveLocations().UpdateArchiveLocation(location, location);
    EXPECT_THAT(CopyWholeStudy({IDNO, IDCANCEL}), ElementsAre(viewer, more));
    StoreMoreImages();
    const test::PracticeArchive other(
        {.objects = {samples::Save({samples::CrThorax({.patient = {.id = "C1", .name = "Kim^Minji"}, .matrix = 16})},
                                   test::SandboxFolder() / "other")}});
    location = DMArchiveLocation("Other", "127.0.0.1", other.AeTitle(), other.Port(), ArchiveLocationType::Archive, "",
                                 false, 0);
    QueryWorkList();
    burner.emplace(document);
    EXPECT_THAT(Copy("C1", {IDYES, IDYES, IDOK, IDNO, IDCANCEL}),
                ElementsAre(StartsWith("A CD with 4 images of Hansen, Anna"),
                            HasSubstr("\n2 images of Hansen, Anna (A1)"), written, viewer, more));
}

TEST_F(DMCDBurnObjectTest, WhoSharesAPatientIdGoesOnTheSameDiscOnlyOnRequest) {
    Store(samples::CrThorax({.patient = {.id = "A1", .name = "Olsen^Olga"}, .number = 3, .matrix = 16}));
    QueryWorkList();
    Images images;
    for (auto* const image : workList.GetImages())
        if (GetStoredValue(*image, tag::PatientName) == "Olsen^Olga")
            images.push_back(dynamic_cast<DMImage*>(image));
    ASSERT_FALSE(images.empty());
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    EXPECT_THAT(Copy(images, {IDYES, IDNO, IDOK}),
                ElementsAre(HasSubstr("Olsen, Olga go on the same CD?"), more, written));
}

TEST_F(DMCDBurnObjectTest, AFailedDiscIsOfferedAgainAndNeverMixedWithAnother) {
    UseRecorder("stdio:/dev/full");
    EXPECT_THAT(Copy("A1", {IDNO, IDNO, IDOK, IDOK}),
                ElementsAre(viewer, more, StartsWith("Burning image failed"), HasSubstr("Burning the CD has failed")));

    // Not now, and not thrown away.
    UseRecorder("stdio:" + disc.string());
    const auto offer = StartsWith("A CD with 4 images of Hansen, Anna");
    EXPECT_THAT(Copy("B1", {IDNO, IDNO, IDNO, IDNO, IDOK}), ElementsAre(offer, offer, viewer, more, written));
    EXPECT_THAT(Read(), ElementsAre(Pair("B1", 2)));

    fs::remove(disc);
    EXPECT_THAT(Copy("A1", {IDYES, IDOK}), ElementsAre(offer, written)) << "these images are on it";
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 4)));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

TEST_F(DMCDBurnObjectTest, WhoDoesNotWaitForMoreImagesKeepsTheDiscForOthers) {
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    archive.Order("fault image silence");
    QTimer user; // who presses until there is something to cancel
    user.callOnTimeout([&] { document.GetOperations().CancelAllOperations(); });
    user.start(100);
    EXPECT_THAT(Copy("B1", {IDYES}), ElementsAre(sameDisc));
    user.stop();
    archive.Order("clear");
    EXPECT_THAT(Copy("B1", {IDYES, IDNO, IDOK}), ElementsAre(sameDisc, more, written));
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 4), Pair("B1", 2)));
}

TEST_F(DMCDBurnObjectTest, WithoutARecorderTheFileOfEachDiscIsTold) {
    UseRecorder("");
    const fs::path folder = test::SandboxFolder() / "images";
    fs::create_directory(folder);
    const test::ScriptedFileDialogs dialogs({folder, folder});
    const std::string image = (folder / "LUMEDRA").string();
    EXPECT_THAT(Copy("A1", {IDNO, IDNO, IDOK}),
                Contains("A CD with 4 images of Hansen, Anna has been written to " + image + ".iso."));
    EXPECT_THAT(Copy("B1", {IDNO, IDNO, IDOK}),
                Contains("A CD with 2 images of Berg, Bo has been written to " + image + "-2.iso."));
}

TEST_F(DMCDBurnObjectTest, TellsOfEachDiscWhenOneIsFullAndCutsNoStudy) {
    UseRecorder("stdio:/dev/null");
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    FillAlmost(DiscSession(DiscSession::FindAll().at(0)));
    EXPECT_THAT(Copy("B1", {IDYES, IDOK, IDOK, IDNO, IDOK}),
                ElementsAre(sameDisc, full, "A CD with 4 images of Hansen, Anna has been written.", more,
                            "A CD with 2 images of Berg, Bo has been written."));
}

TEST_F(DMCDBurnObjectTest, TellsOfEachDiscWhichPartOfAStudyItHas) {
    UseRecorder("stdio:/dev/null");
    EXPECT_THAT(Copy({GetImages("A1").front()}, {IDNO, IDYES}), ElementsAre(viewer, more));
    FillAlmost(DiscSession(DiscSession::FindAll().at(0)));
    EXPECT_THAT(Copy("A1", {IDOK, IDOK, IDYES}),
                ElementsAre(HasSubstr("A CD with only 2 of 4 images of Hansen, Anna is written now."), written, more));
    EXPECT_THAT(Copy("A1", {IDCANCEL}), ElementsAre(more)) << "the first two are on a disc";
    EXPECT_THAT(Copy("A1", {IDNO, IDNO, IDNO, IDCANCEL}),
                ElementsAre(StartsWith("A CD with only 2 of 4 images of Hansen, Anna"), _, viewer, more));
}

// The next hospital would not see that single ones are missing.
TEST_F(DMCDBurnObjectTest, NeighbouringSlicesAreOnOneDiscWhenAStudyNeedsSeveral) {
    UseRecorder("stdio:/dev/null");
    Store(samples::CtThorax({.patient = {.id = "C1", .name = "Kim^Minji"}, .matrix = 16, .images = 12}));
    QueryWorkList();
    const auto slices = GetImages("C1");
    EXPECT_THAT(Copy({slices.front()}, {IDNO, IDCANCEL}), ElementsAre(viewer, more));
    const DiscSession first(DiscSession::FindAll().at(0));
    const auto size = fs::file_size(first.GetDicomFiles().front());
    first.Remove();
    const WhileAsked boxes(viewer, [&] { LeaveRoom(DiscSession(DiscSession::FindAll().at(0)), size * 33 / 4); },
                           {IDNO, IDOK, IDOK, IDCANCEL});
    Copy(slices);
    EXPECT_THAT(boxes.Texts(), ElementsAre(viewer, HasSubstr("only 8 of 13 images"), written, more));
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

TEST_F(DMCDBurnObjectTest, AFullDiscThatCannotBeWrittenIsOfferedAgain) {
    UseRecorder("stdio:/dev/full");
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    FillAlmost(DiscSession(DiscSession::FindAll().at(0)));
    EXPECT_THAT(Copy("B1", {IDYES, IDOK, IDOK, IDOK}),
                ElementsAre(sameDisc, full, StartsWith("Burning image failed"), HasSubstr("offers them again")));
    UseRecorder("stdio:/dev/null");
    EXPECT_THAT(Copy("B1", {IDYES, IDOK, IDNO, IDCANCEL}),
                ElementsAre(StartsWith("A CD with 4 images of Hansen, Anna"), written, viewer, more));
}

TEST_F(DMCDBurnObjectTest, WhoCancelsWritesNothingAndIsOfferedTheDiscAgain) {
    EXPECT_THAT(Copy("A1", {IDNO, IDCANCEL}), ElementsAre(viewer, more));
    EXPECT_FALSE(fs::exists(disc));
    StoreMoreImages(); // but nobody has chosen the whole study
    EXPECT_THAT(Copy("A1", {IDYES, IDOK}), ElementsAre(StartsWith("A CD with 4 images of Hansen, Anna"), written));
}

TEST_F(DMCDBurnObjectTest, TellsThatADiscIsIncomplete) {
    EXPECT_THAT(Copy("A1", {IDNO, IDYES}), ElementsAre(viewer, more));
    const fs::path session = DiscSession(DiscSession::FindAll().at(0)).GetFile();
    fs::rename(session, session.string() + ".away");
    EXPECT_THAT(Copy("B1", {IDYES, IDOK, IDOK}),
                ElementsAre(sameDisc, HasSubstr("not found"), HasSubstr("Adding file")));
    fs::rename(session.string() + ".away", session);
    const auto offer = StartsWith("A CD with only 4 of 6 images of Hansen, Anna");
    EXPECT_THAT(Copy("B1", {IDNO, IDYES, IDNO, IDNO, IDOK}), ElementsAre(offer, offer, viewer, more, written));
    EXPECT_THAT(Read(), ElementsAre(Pair("B1", 2)));
}

TEST_F(DMCDBurnObjectTest, ImagesOfLessQualityGoOnItOnlyIfTheUserWantsThat) {
    location.SetImageQuality(2);
    EXPECT_THAT(Copy("B1", {IDNO, IDNO, IDOK}), ElementsAre(viewer, more, written));
    for (const auto& request : archive.Seen("request"))
        EXPECT_FALSE(request.Has("00282112")) << "a compression ratio was asked for";
    EXPECT_THAT(Copy("B1", {IDNO}), ElementsAre(HasSubstr("review quality")));
}

TEST_F(DMCDBurnObjectTest, ADiscWithoutWhatTheArchiveDoesNotGiveIsWrittenOnlyOnRequest) {
    const auto question = AllOf(HasSubstr("3 of 4 images of Hansen, Anna (A1), study of"), HasSubstr("without them?"));
    archive.Order("fault image status 0xC000 after 1");
    archive.Order("fault move status 0xC000");
    EXPECT_THAT(Copy("A1", {IDNO, IDNO}), ElementsAre(viewer, question));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());

    archive.Order("fault image status 0xC000");
    EXPECT_THAT(Copy("A1", {IDNO, IDYES, IDYES}), ElementsAre(viewer, question, more));
    EXPECT_THAT(Copy("A1", {IDYES, IDNO, IDOK}),
                ElementsAre(question, more, "A CD with only 1 of 4 images of Hansen, Anna has been written."));

    fs::remove(disc);
    EXPECT_THAT(Copy("A1", {IDNO, IDYES, IDYES}), ElementsAre(viewer, question, more));
    archive.Order("clear");
    EXPECT_THAT(Copy("A1", {IDNO, IDOK}), ElementsAre(more, "A CD with 4 images of Hansen, Anna has been written."))
        << "the rest has come";
    EXPECT_THAT(Read(), ElementsAre(Pair("A1", 4)));
}

TEST_F(DMCDBurnObjectTest, NothingIsCopiedFromAWorkListThatHasGoneWhileTheUserDecides) {
    archive.Order("fault image status 0xC000 after 1");
    archive.Order("fault move status 0xC000");
    const WhileAsked boxes("without them?", [&] { QueryWorkList(); }, {IDNO, IDYES, IDOK});
    Copy(GetImages("A1"));
    EXPECT_THAT(boxes.Texts(), ElementsAre(viewer, HasSubstr("3 of 4 images"), HasSubstr("4 of 4 images")));
}

TEST_F(DMCDBurnObjectTest, TellsThatTheArchiveGivesNothing) {
    archive.Stop();
    EXPECT_THAT(Copy("B1", {IDNO, IDOK}), ElementsAre(viewer, HasSubstr("2 of 2 images of Berg, Bo")));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

} // namespace
