#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/UidRoot.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "StudyDataModel/WorkList/GetPatientNames.h"
#include "StudyDataModel/Workflows/DMCMoveObserver.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"
#include "Support/ForeignArchive.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fstream>
#include <sys/resource.h>
#include <unistd.h>

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

class DMLoadImageWorkflowTest : public WorkflowTest {
protected:
    DMLoadImageWorkflowTest() {
        Query(workList);
        image = GetImages().at(0);
        archive.Order("forget");
    }

    std::string GetLoadedUid() const {
        std::string uid;
        if (image->GetDataset())
            image->GetDataset()->FindString(tag::SOPInstanceUID, uid);
        return uid;
    }
    std::string GetUid() const { return image->GetAttributeValue(tag::SOPInstanceUID).value(); }

    DMImage* image;
};

// Leaves the process only so much more memory.
class MemoryLimit {
public:
    explicit MemoryLimit(std::uint64_t bytes) {
        getrlimit(RLIMIT_AS, &previous);
        std::uint64_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        const rlimit limit{pages * static_cast<std::uint64_t>(getpagesize()) + bytes, previous.rlim_max};
        setrlimit(RLIMIT_AS, &limit);
    }
    ~MemoryLimit() { setrlimit(RLIMIT_AS, &previous); }

private:
    rlimit previous{};
};

} // namespace

TEST_F(WorkflowTest, AnImageTellsInWhichLettersItsArchiveWritesNames) {
    const samples::Patient patient{.name = "Διονυσιος^Αννα", .characterSet = "ISO_IR 126"};
    const auto folder =
        samples::Save({samples::CrThorax({.patient = patient, .matrix = 16}),
                       samples::CrThorax({.patient = patient, .number = 2, .date = "20200101", .matrix = 16})},
                      test::SandboxFolder() / "greek");
    const test::PracticeArchive greek({.objects = {folder}, .orders = {"no-character-set"}});
    const auto location = LocationAt(greek.Port(), greek.AeTitle());
    Query(workList, Profile(location));
    auto& found = *workList.GetPatients().at(0);
    EXPECT_EQ(found.GetAttributeValue(tag::PatientName), "Äéïíõóéïò, Áííá");
    auto& shown = *GetImages().at(0);
    Query(shown, Profile(location));
    shown.ValidateDataset();
    EXPECT_EQ(GetPatientNames(found, NamedBy::AllStudies), "Διονυσιος, Αννα");
    EXPECT_EQ(shown.GetAttributeValue(tag::PatientName, Relatives::Ancestors), "Διονυσιος, Αννα");

    Query(found, Profile(location));
    ASSERT_EQ(found.GetChildren().size(), 2U);
    EXPECT_EQ(found.GetChildren()[0]->GetAttributeValue(tag::PatientName), "Διονυσιος, Αννα");

    Query(workList, Profile(location)); // the user refreshes it
    ASSERT_EQ(workList.GetPatients().size(), 1U);
    EXPECT_EQ(GetPatientNames(*workList.GetPatients()[0], NamedBy::AllStudies), "Διονυσιος, Αννα");
}

TEST_F(WorkflowTest, AnImageTellsTheNameThatItsArchiveCannotWrite) {
    const struct {
        samples::Patient patient;
        const char* listed;
        const char* shown;
    } cases[] = {
        {{.id = "GREEK-1", .name = "Διονυσιος^Αννα", .characterSet = "ISO_IR 126"}, "", "Διονυσιος, Αννα"},
        {{.id = "POLISH-1", .name = "Łuczak^Adam", .characterSet = "ISO_IR 192"}, "Uczak, Adam", "Uczak, Adam"},
    };
    std::vector<samples::Images> studies;
    for (const auto& [patient, listed, shown] : cases)
        studies.push_back(samples::CrThorax({.patient = patient, .matrix = 16}));
    const auto folder = samples::Save(studies, test::SandboxFolder() / "latin");
    const test::ForeignArchive latin(test::ForeignArchive::Maker::Orthanc, {{"WS", GetListenPort()}}, folder);
    const auto location = LocationAt(latin.Port(), latin.AeTitle());
    for (const auto& [patient, listed, shown] : cases) {
        const DMDicomAttribute id(tag::PatientID, patient.id);
        Query(workList, Profile(location, SelectionType::MostRecentStudy, {id}));
        auto& image = *GetImages().at(0);
        EXPECT_EQ(image.GetAttributeValue(tag::PatientName, Relatives::Ancestors).value_or(""), listed);
        Query(image, Profile(location));
        image.ValidateDataset();
        EXPECT_EQ(image.GetAttributeValue(tag::PatientName, Relatives::Ancestors), shown);
        EXPECT_EQ(image.FindNameOfOtherPatient(), "");
        auto& listedPatient = *image.GetAncestor(level::Patient);
        listedPatient.SetSelected(false, false, true);
        Query(listedPatient, Profile(location));
        EXPECT_THAT(workList.GetStudies(), testing::SizeIs(1)) << "he is found again";
    }
    DMDicomTasking::DestroyInstance(); // the archive waits for the end of connections
}

TEST_F(DMLoadImageWorkflowTest, FetchesAnImageOnce) {
    EXPECT_THAT(Query(*image)->results, ElementsAre(image));
    EXPECT_EQ(GetLoadedUid(), GetUid());
    EXPECT_THAT(image->GetPixelData(), Not(IsEmpty()));

    archive.Order("forget");
    EXPECT_THAT(Query(*image)->results, ElementsAre(image));
    EXPECT_THAT(archive.Seen("request"), IsEmpty());
}

TEST_F(DMLoadImageWorkflowTest, AnImageThatHasGoneToAnotherPatientIsNotShownAsTheFormerOnes) {
    for (const auto tag : {tag::PatientID, tag::StudyInstanceUID}) {
        const auto present = image->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value();
        image->SetAttributeValue(tag, "1.2"); // as an old work list has it
        EXPECT_THAT(Query(*image)->errors, ElementsAre(HasSubstr("Refresh the work list")));
        EXPECT_FALSE(image->GetDataset());
        image->SetAttributeValue(tag, present);
    }
    EXPECT_THAT(Query(*image)->results, ElementsAre(image));
}

TEST_F(DMLoadImageWorkflowTest, AnArchiveThatHasCorrectedAPatientInItsDatabaseAloneIsNotAskedAboutEachImage) {
    auto slices = samples::CtThorax({.matrix = 16, .images = 60});
    slices.erase(slices.begin()); // the localizer, a series of its own
    OFString series;
    slices.back()()->findAndGetOFString(DCM_SeriesInstanceUID, series);
    slices.back() = [make = slices.back()] {
        auto moved = make();
        moved->putAndInsertString(DCM_SeriesInstanceUID, "1.2.3");
        return moved;
    };
    test::PracticeArchive other({.objects = {samples::Save({slices}, test::SandboxFolder() / "corrected")}});
    for (const auto& file : std::filesystem::directory_iterator(other.ObjectFolder())) {
        DcmFileFormat stored;
        stored.loadFile(file.path().c_str());
        stored.getDataset()->putAndInsertString(DCM_PatientID, "FORMER");
        stored.getDataset()->putAndInsertOFStringArray(DCM_SeriesInstanceUID, series);
        stored.saveFile(file.path().c_str());
    }
    const auto location = LocationAt(other.Port(), other.AeTitle());
    Query(workList, Profile(location));
    auto listed = workList.GetSeries();
    ASSERT_EQ(listed.size(), 2U);
    std::ranges::sort(listed, {}, [](const auto* each) { return each->GetChildren().size(); });
    listed[1]->AddChild(listed[0]->ReleaseChild(*listed[0]->GetChildren().front())); // as an old work list has it

    other.Order("forget");
    other.Order("fault find delay 200 times 5"); // so all images are requested before it answers for the first one
    const auto observer = StartObserver();
    for (const auto& each : listed[1]->GetChildren())
        DMPACSWorkflowProxy::Query(*each, observer, Profile(location));
    Wait(observer);
    EXPECT_THAT(observer->results, testing::SizeIs(slices.size() - 1));
    EXPECT_THAT(observer->errors, ElementsAre(HasSubstr("belongs to another patient or study by now")));
    const auto questions = ValuesOf(other.Seen("request"), "service");
    // Two for each image would be too many. Some are asked while the answer for all is on its way.
    EXPECT_LT(std::ranges::count(questions, "find"), 2 * std::ssize(listed[1]->GetChildren()));
}

TEST_F(DMLoadImageWorkflowTest, AnImageOfTwoStudiesIsNotShownAsThatOfTheOtherOne) {
    const auto folder = test::SandboxFolder() / "twice";
    std::filesystem::create_directory(folder);
    for (const char* const study : {"1.2.1", "1.2.2"}) {
        const auto twin = samples::CrThorax({.matrix = 16}).front()();
        twin->putAndInsertString(DCM_StudyInstanceUID, study);
        twin->putAndInsertString(DCM_SeriesInstanceUID, (std::string(study) + ".1").c_str());
        samples::Save(*twin, folder / study);
    }
    const test::ForeignArchive orthanc(test::ForeignArchive::Maker::Orthanc, {{"WS", GetListenPort()}}, folder);
    const auto location = LocationAt(orthanc.Port(), orthanc.AeTitle());
    Query(workList, Profile(location));
    const auto images = GetImages();
    ASSERT_EQ(images.size(), 2U);
    const auto getStudy = [](const DMImage& shown) {
        return shown.GetAttributeValue(tag::StudyInstanceUID, Relatives::Ancestors).value();
    };
    {
        DMCMoveObserver faster; // gets the right one
        const auto expected = DMDicomTasking::Instance().ExpectImage(
            images[0]->GetAttributeValue(tag::SOPInstanceUID).value(), faster, getStudy(*images[0]));
        EXPECT_THAT(Query(*images[0], Profile(location))->errors, ElementsAre(HasSubstr("in two studies")));
    }
    for (DMImage* const shown : images) {
        EXPECT_THAT(Query(*shown, Profile(location))->errors, IsEmpty());
        ASSERT_TRUE(shown->GetDataset());
        EXPECT_EQ(shown->GetDataset()->FindValue(tag::StudyInstanceUID), getStudy(*shown));
    }
    DMDicomTasking::DestroyInstance(); // the archive waits for the end of connections
}

TEST_F(DMLoadImageWorkflowTest, AnImageForWhichThereIsNoRoomIsCalledSo) {
    constexpr int matrix = 1024, frames = 200;
    const auto movie = samples::Angiography({.matrix = matrix, .images = 1}).front()();
    const std::vector<Uint8> pixels(std::size_t(matrix) * matrix * frames);
    movie->putAndInsertUint8Array(DCM_PixelData, pixels.data(), pixels.size());
    movie->putAndInsertString(DCM_NumberOfFrames, std::to_string(frames).c_str());
    const auto file = test::SandboxFolder() / "movie";
    samples::Save(*movie, file);
    test::PracticeArchive other({.objects = {file}});
    other.Order("peer WS 127.0.0.1:" + std::to_string(GetListenPort()));

    const auto makeProfile = [&] { return Profile(LocationAt(other.Port(), other.AeTitle())); };
    DMWorkList found;
    Query(found, makeProfile());
    DMDicomTreeElement* element = &found;
    while (!element->GetChildren().empty())
        element = element->GetChildren().front().get();
    for (const char* const order : {"clear", "fault image refuse"}) { // then the image comes to the storage service
        other.Order(order);
        const auto observer = StartObserver();
        {
            const MemoryLimit limit(300 * 1024 * 1024);
            DMPACSWorkflowProxy::Query(*element, observer, makeProfile());
            Wait(observer);
        }
        EXPECT_EQ(observer->GetAppendedText(), "Not enough memory.") << order;
        EXPECT_THAT(observer->errors, ElementsAre("Not enough memory.")) << order;
    }
    Query(*element, makeProfile());
    EXPECT_TRUE(dynamic_cast<DMImage&>(*element).GetDataset()) << "The connection can still be used.";
}

TEST_F(DMLoadImageWorkflowTest, ForReviewAsksForImagesWithoutLosses) {
    Query(*image, Profile(Location(2)));
    EXPECT_EQ(GetLoadedUid(), GetUid());
    EXPECT_THAT(ValuesOf(archive.Seen("request"), "00282112"), ElementsAre("1.0"));
}

TEST_F(DMLoadImageWorkflowTest, AnArchiveWithoutThePrivateServiceSendsTheImage) {
    archive.Order("fault image refuse");
    EXPECT_THAT(Query(*image)->results, ElementsAre(image));
    EXPECT_EQ(GetLoadedUid(), GetUid());
    const auto move = archive.Seen("request").at(0);
    EXPECT_EQ(move["destination"], "WS");
    EXPECT_EQ(move["00080052"], "IMAGE");
    EXPECT_EQ(move["00100020"], "ANNA-1");

    archive.Order("forget");
    DMImage* const next = GetImages().at(1);
    EXPECT_THAT(Query(*next)->results, ElementsAre(next));
    const std::string privateService = UidRoot + std::string(".10001.2000.16");
    EXPECT_THAT(ValuesOf(archive.Seen("context"), "abstract"), Each(Not(privateService)))
        << "nor is it asked for again";
}

TEST_F(DMLoadImageWorkflowTest, ImagesThatAnotherProgramWouldGetAreNotAskedFor) {
    const test::PracticeArchive other;
    EXPECT_THROW(InitDicomNetwork(other.Port(), "WS"), DMException);
    archive.Order("fault image refuse");
    EXPECT_THAT(Query(*image)->errors, ElementsAre(HasSubstr("Port number is in use")));
    EXPECT_THAT(archive.Seen("request"), IsEmpty());
}

TEST_F(DMLoadImageWorkflowTest, AnImageThatHasArrivedIsTakenWhateverTheArchiveSaysThen) {
    archive.Order("fault image refuse");
    archive.Order("fault move wrong-message");
    EXPECT_THAT(Query(*image)->results, ElementsAre(image));
    EXPECT_EQ(GetLoadedUid(), GetUid());
}

TEST_F(DMLoadImageWorkflowTest, AnArchiveThatIsOutOfResourcesNowAndThenCostsNoImage) {
    archive.Order("fault image status 0xA700 times 2");
    EXPECT_THAT(Query(*image)->results, ElementsAre(image));
}

TEST_F(DMLoadImageWorkflowTest, NorDoesOneThatSendsItsImages) {
    archive.Order("fault image refuse");
    archive.Order("fault move status 0xA700 times 2");
    EXPECT_THAT(Query(*image)->results, ElementsAre(image));
}

TEST_F(DMLoadImageWorkflowTest, FailuresLeaveTheImageWithoutData) {
    const std::string unknownTitle =
        "The archive did not send the image. Its entry for AE title WS must be this machine, port " +
        std::to_string(GetListenPort()) +
        ". It may also be unable to send its images uncompressed.\nThe archive does not know to which address it has "
        "to send.";
    const std::string failed = "The archive has failed to do this. Its log may tell why.";
    const struct {
        std::vector<std::string> orders;
        std::string error;
        std::string text; // for the user
    } cases[] = {
        {{"offline " + GetUid() + " 12"},
         "Cannot retrieve image, check archive location",
         "Image(s) are Offline. Please insert the following Disk Number(s) : \n[12]"},
        {{"fault image status 0x0110"}, failed, failed},
        {{"fault image refuse", "fault move status 0xA801"}, unknownTitle, unknownTitle},
    };
    image->SetAttributeValue(tag::DiskNumber, "12");
    for (const auto& failure : cases) {
        for (const auto& order : failure.orders)
            archive.Order(order);
        const auto observer = Query(*image);
        EXPECT_THAT(observer->errors, ElementsAre(failure.error));
        EXPECT_EQ(observer->GetAppendedText(), failure.text);
        EXPECT_THAT(observer->results, IsEmpty());
        EXPECT_EQ(image->GetDataset(), nullptr);
        EXPECT_EQ(image->GetInvalidReason(), failure.error);
        archive.Order("offline " + GetUid() + " 0");
        archive.Order("clear");
    }
}

TEST_F(DMLoadImageWorkflowTest, WithoutMemoryNothingIsAskedFor) {
    const auto observer = StartObserver();
    {
        const MemoryLimit limit(200 * 1024 * 1024);
        DMPACSWorkflowProxy::Query(*image, observer, Profile(Location()));
        Wait(observer);
    }
    EXPECT_THAT(observer->errors, ElementsAre("Cannot load image because there is not enough memory\n"));
    EXPECT_EQ(observer->GetAppendedText(), "Not enough memory.");
    EXPECT_THAT(archive.Seen("request"), IsEmpty());
}
