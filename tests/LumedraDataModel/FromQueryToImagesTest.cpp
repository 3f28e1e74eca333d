#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/StudyNews.h"
#include "Support/ForeignArchive.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <cstdlib>
#include <gmock/gmock.h>

// The whole road of the document, from the activation of a profile to the pictures of a hanging protocol, with archives
// of several makers and with a disc.

using testing::ElementsAreArray;
using testing::IsEmpty;
using namespace std::chrono_literals;

namespace {

// archive/ with studies of every modality, and disc/ with those that two of the patients have brought along.
const std::filesystem::path& PracticeSet() {
    static const std::filesystem::path folder = [] {
        const auto made = test::SandboxFolder() / "practice-set";
        const auto program = test::BuiltProgram("make-samples");
        test::ServerProcess maker({program, made, "--small"});
        if (maker.WaitForEnd() != 0)
            throw std::runtime_error(maker.Output());
        return made;
    }();
    return folder;
}

struct ShownPatient {
    const char* id;
    const char* hangingProtocol;
    std::vector<std::size_t> frames; // in each viewport
};

void ExpectNoNews(const DMDicomTreeElement& study, DMLumedraDoc& document) {
    const auto* const archive = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    const StudyNews news = AskForNews(ListedStudy(study), archive);
    EXPECT_EQ(news.isTold, archive->GetLocationType() == ArchiveLocationType::Archive);
    EXPECT_FALSE(news.isGone || news.newOwner);
    EXPECT_THAT(news.newImages, IsEmpty());
    EXPECT_THAT(news.goneImages, IsEmpty());
    EXPECT_THAT(news.imagesWithOtherSide, IsEmpty());
}

void View(Workstation& workstation, const std::string& source, const std::vector<ShownPatient>& patients) {
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive")) << testing::PrintToString(workstation.errors);
    for (const auto& [id, hangingProtocol, frames] : patients) {
        SCOPED_TRACE(id);
        ASSERT_TRUE(workstation.ExpandPatient(id)) << testing::PrintToString(workstation.errors);
        EXPECT_THAT(workstation.GetDocument().GetHanging().FindMatchingHangingProtocols(false),
                    testing::Contains(testing::Property(&DMHangingProtocol::GetName, hangingProtocol)));
        ASSERT_TRUE(workstation.ViewImages(hangingProtocol)) << testing::PrintToString(workstation.errors);
        EXPECT_THAT(workstation.CountShownFrames(), ElementsAreArray(frames));
        auto& document = workstation.GetDocument();
        for (const auto* const study : document.GetWorkList().GetSelectedStudies())
            ExpectNoNews(*study, document);
        int monitor = 0;
        for (const auto& picture : workstation.DrawMonitors())
            if (const char* folder = std::getenv("LUMEDRA_PICTURES"))
                picture.save(QString("%1/%2-%3-%4.png").arg(folder, source.c_str(), id).arg(++monitor));
    }
}

const std::vector<ShownPatient> archivePatients{
    {"SAMPLE01", "THORAX-MEDIASTINUM", {5, 5}},
    {"SAMPLE02", "AP-LAT (DX)", {1, 1}},
    {"SAMPLE03", "MAMMO 2X2 (MG) (S)", {1, 1, 1, 1}},
    {"SAMPLE04", "T1-T2", {5, 5}},
    {"SAMPLE05", "1 X 1", {5, 0}},
};

} // namespace

TEST(FromQueryToImages, WithAnArchiveThatHandsOutImages) {
    test::PracticeArchive archive({.objects = {PracticeSet() / "archive"}});
    Workstation workstation;
    workstation.UseArchive(
        {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    View(workstation, "practice", archivePatients);
}

TEST(FromQueryToImages, WithArchivesOfOtherMakers) {
    using Maker = test::ForeignArchive::Maker;
    for (const auto& [maker, name] : {std::pair(Maker::Dcmqrscp, "dcmqrscp"), std::pair(Maker::Orthanc, "Orthanc"),
                                      std::pair(Maker::OrthancForAnyClass, "Orthanc for any class")}) {
        const test::ForeignArchive archive(maker, {{"XQZAE", 3000}}, PracticeSet() / "archive");
        Workstation workstation;
        workstation.UseArchive(
            {"Foreign", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
        View(workstation, name, archivePatients);
    }
}

TEST(FromQueryToImages, WithADocumentAmongTheImages) {
    const auto folder = test::SandboxFolder() / "with-document";
    std::filesystem::create_directory(folder);
    const auto images = samples::CtThorax({.matrix = 16, .images = 1});
    samples::Save(*images.at(0)(), folder / "image");
    const auto document = images.at(1)();
    document->putAndInsertString(DCM_SOPClassUID, UID_EncapsulatedPDFStorage);
    document->putAndInsertString(DCM_Modality, "DOC");
    document->findAndDeleteElement(DCM_Rows);
    document->findAndDeleteElement(DCM_PixelData);
    samples::Save(*document, folder / "document");

    const test::ForeignArchive archive(test::ForeignArchive::Maker::Dcmqrscp, {{"XQZAE", 3000}}, folder);
    Workstation workstation;
    workstation.UseArchive(
        {"Foreign", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    View(workstation, "document", {{"SAMPLE-00", "1 X 1", {1, 0}}});
}

TEST(FromQueryToImages, RawMammogramsAreMissedOnlyWithoutTheFinishedOnes) {
    auto images = samples::Mammography({.matrix = 16});
    for (const auto& make : samples::Mammography({.matrix = 16}))
        images.push_back([make] {
            auto raw = make();
            OFString uid;
            for (const auto& tag : {DCM_SeriesInstanceUID, DCM_SOPInstanceUID}) {
                raw->findAndGetOFString(tag, uid);
                raw->putAndInsertOFStringArray(tag, uid + ".1");
            }
            raw->putAndInsertString(DCM_PresentationIntentType, "FOR PROCESSING");
            return raw;
        });
    test::PracticeArchive archive({.objects = {samples::Save({images}, test::SandboxFolder() / "raw-mammograms")}});
    Workstation workstation;
    workstation.UseArchive(
        {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    View(workstation, "raw mammograms", {{"SAMPLE-00", "MAMMO 2X2 (MG) (S)", {1, 1, 1, 1}}});
    auto& document = workstation.GetDocument();
    const auto hasEnded = [&] { return document.GetOperations().GetRunning().empty(); };
    ASSERT_TRUE(test::ProcessEventsUntil(hasEnded));
    EXPECT_THAT(workstation.errors, IsEmpty());
    EXPECT_THAT(document.GetDisplaySets().GetUnloadedDisplaySets(), IsEmpty());

    OFString uid;
    images[0]()->findAndGetOFString(DCM_SOPInstanceUID, uid);
    archive.Order("offline " + std::string(uid.c_str()) + " 12");
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    ASSERT_TRUE(workstation.ExpandPatient("SAMPLE-00"));
    EXPECT_FALSE(workstation.ViewImages("MAMMO 2X2 (MG) (S)"));
    EXPECT_THAT(workstation.errors, testing::ElementsAre(testing::HasSubstr("(6/8)")));
}

// The scanner has sent the first images before its operator saw that he had begun with the wrong patient.
TEST(FromQueryToImages, OfAStudyThatTheArchiveHasForTwoPatientsEachShowsHisOwnImages) {
    const auto images = samples::CtThorax({.matrix = 16, .images = 3});
    const auto makeOf = [](const samples::ImageMaker& make, const char* patientId) {
        return [=] {
            auto image = make();
            for (const auto& tag : {DCM_PatientID, DCM_PatientName})
                image->putAndInsertString(tag, patientId);
            return image;
        };
    };
    std::vector<samples::ImageMaker> sent{makeOf(images.front(), "WRONG"), makeOf(images.back(), "WRONG")};
    for (const auto& image : images)
        sent.push_back(makeOf(image, "RIGHT"));
    const test::ForeignArchive archive(test::ForeignArchive::Maker::Orthanc, {{"XQZAE", 3000}},
                                       samples::Save({sent}, test::SandboxFolder() / "two-patients"));
    Workstation workstation;
    workstation.UseArchive(
        {"Foreign", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    auto& document = workstation.GetDocument();
    for (const auto& [patientId, count] : {std::pair("WRONG", 2), std::pair("RIGHT", 4)}) {
        SCOPED_TRACE(patientId);
        ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
        ASSERT_TRUE(workstation.ExpandPatient(patientId));
        ASSERT_TRUE(workstation.ViewImages("1 X 1")) << testing::PrintToString(workstation.errors);
        const auto shown = document.GetWorkList().GetSelectedImages();
        EXPECT_THAT(shown, testing::SizeIs(count));
        for (const auto* image : shown)
            EXPECT_EQ(image->GetDataset()->FindValue(tag::PatientID), patientId);
        auto& study = *document.GetWorkList().GetSelectedStudies().at(0);
        ExpectNoNews(study, document);
    }
}

TEST(FromQueryToImages, WithADisc) {
    Workstation workstation;
    workstation.UseArchive({"Disc", (PracticeSet() / "disc").string(), false});
    View(workstation, "disc", {{"SAMPLE01", "THORAX-MEDIASTINUM", {5, 5}}, {"SAMPLE04", "T1-T2", {5, 5}}});
}

TEST(FromQueryToImages, ADiscsImageThatCountsNoFramesIsOne) {
    for (const char* const frames : {"0", "-1"})
        for (const std::size_t place : {0, 1}) {
            auto images = samples::CtThorax({.matrix = 16, .images = 2});
            images.erase(images.begin()); // the localizer
            images.at(place) = [make = images.at(place), frames] {
                auto image = make();
                image->putAndInsertString(DCM_NumberOfFrames, frames);
                return image;
            };
            const auto disc = samples::Save({images}, test::SandboxFolder() / "no-frames");
            ASSERT_EQ(test::ServerProcess({"dcmmkdir", "+r", "1", "2"}, disc).WaitForEnd(), 0);
            Workstation workstation;
            workstation.UseArchive({"Disc", disc.string(), false});
            View(workstation, "no-frames", {{"SAMPLE-00", "1 X 1", {2, 0}}});
            std::filesystem::remove_all(disc);
        }
}
