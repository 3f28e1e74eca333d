#include "archive/tests/Requester.h"

#include <gmock/gmock.h>

using test::PracticeArchive;
using test::ServerProcess;

namespace {

// Runs one of the toolkit's own programs against the archive and answers what it wrote.
std::string RunTool(const PracticeArchive& archive, std::vector<std::string> command,
                    const std::vector<std::string>& last = {}) {
    command.insert(command.end(), {"-aec", archive.AeTitle(), "127.0.0.1", std::to_string(archive.Port())});
    command.insert(command.end(), last.begin(), last.end());
    ServerProcess tool(command);
    EXPECT_EQ(tool.WaitForEnd(), 0) << tool.Output();
    return tool.Output();
}

// A storescp that keeps what it receives, and the order that makes it known to the archive.
struct Receiver {
    std::filesystem::path folder = NewFolder("received");
    int port = test::FreePort();
    ServerProcess process{{"storescp", "+xa", "-od", folder, std::to_string(port)}};

    Receiver() { process.WaitForPort(port); }
    std::string Order() const { return "peer WS 127.0.0.1:" + std::to_string(port); }
    std::size_t Count() const {
        return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(folder), {}));
    }
};

} // namespace

TEST(StandardServices, AnswerTheToolkitsOwnPrograms) {
    const auto folder = NewFolder("objects");
    WriteImage(folder, "1.1.1");
    const Receiver receiver;
    PracticeArchive archive({.objects = {folder}, .orders = {receiver.Order()}});
    RunTool(archive, {"echoscu"});

    const auto another = WriteImage(NewFolder("another"), "1.2.1", {{DCM_Modality, "CT"}});
    RunTool(archive, {"storescu"}, {another});

    EXPECT_THAT(RunTool(archive, {"findscu", "-S", "-k", "QueryRetrieveLevel=STUDY", "-k", "PatientName=doe*", "-k",
                                  "ModalitiesInStudy", "-k", "NumberOfStudyRelatedInstances"}),
                testing::AllOf(testing::HasSubstr("[Doe^John]"), testing::HasSubstr("[CT\\OT ]"),
                               testing::HasSubstr("IS [2 ]")));

    RunTool(archive, {"movescu", "-S", "-aem", "WS", "-k", "QueryRetrieveLevel=STUDY", "-k", "StudyInstanceUID=1"});
    EXPECT_EQ(receiver.Count(), 2U);
}

TEST(StandardServices, FindWhatMatchesByTheRulesOfTheStandard) {
    const auto folder = NewFolder("objects");
    WriteImage(folder, "1.1.1", {{DCM_StudyTime, "0930"}, {DCM_AccessionNumber, "A-10"}, {DCM_Modality, "CT"}});
    WriteImage(folder, "1.2.1", {{DCM_StudyTime, "0930"}, {DCM_AccessionNumber, "A-10"}, {DCM_Modality, "SR"}});
    WriteImage(folder, "2.1.1",
               {{DCM_SpecificCharacterSet, "ISO_IR 100"},
                {DCM_PatientID, "P2"},
                {DCM_PatientName, "J\xE4ger^Anna"},
                {DCM_StudyDate, "20230101"},
                {DCM_StudyTime, "101530.5"},
                {DCM_AccessionNumber, "a-20"}});
    PracticeArchive archive({.objects = {folder}});
    Requester requester(archive, UID_FINDStudyRootQueryRetrieveInformationModel);

    const struct {
        DcmTagKey tag;
        std::string pattern;
        std::vector<std::string> studies;
    } cases[] = {
        {DCM_PatientID, "", {"1", "2"}},
        {DCM_PatientID, "p1", {}}, // only names are found whatever their case
        {DCM_PatientName, "DOE^john^", {"1"}},
        {DCM_PatientName, "j?ger*", {"2"}}, // one character, though two bytes in UTF-8
        {DCM_AccessionNumber, "A*0", {"1"}},
        {DCM_AccessionNumber, "*-?0", {"1", "2"}},
        {DCM_StudyDate, "20230101", {"2"}},
        {DCM_StudyDate, "-20231231", {"2"}},
        {DCM_StudyDate, "20230102-", {"1"}},
        {DCM_StudyDate, "20230101-20240229", {"1", "2"}},
        {DCM_StudyTime, "1015", {"2"}}, // the whole minute
        {DCM_StudyTime, "0930-1014", {"1"}},
        {DCM_StudyInstanceUID, "2\\3\\1", {"1", "2"}},
        {DCM_StudyInstanceUID, "*", {"1", "2"}},
        {DCM_ModalitiesInStudy, "SR", {"1"}},
        {DCM_Modality, "CT", {"1"}}, // keys of the levels below count too
        {DcmTagKey(0x2E15, 0x1039), "1", {"1"}},
    };
    for (const auto& [tag, pattern, studies] : cases) {
        Attributes keys{{DCM_QueryRetrieveLevel, "STUDY"}, {DCM_StudyInstanceUID, ""}};
        keys[tag] = pattern;
        std::vector<std::string> found;
        for (const auto& answer : requester.Find(keys))
            found.push_back(ValueOf(*answer, DCM_StudyInstanceUID));
        EXPECT_EQ(found, studies) << tag.toString() << " = " << pattern;
    }
}

TEST(StandardServices, AnswerEachLevelOfTheTree) {
    const auto folder = NewFolder("objects");
    for (const char* uid : {"1.1.1", "1.1.2", "1.2.1", "2.1.1"})
        WriteImage(folder, uid);
    PracticeArchive archive({.objects = {folder}});
    Requester requester(archive, UID_FINDStudyRootQueryRetrieveInformationModel);

    const struct {
        const char* level;
        DcmTagKey key;
        std::size_t count;
    } cases[] = {{"PATIENT", DCM_PatientID, 1},
                 {"STUDY", DCM_StudyInstanceUID, 2},
                 {"SERIES", DCM_SeriesInstanceUID, 3},
                 {"IMAGE", DCM_SOPInstanceUID, 4}};
    for (const auto& [level, key, count] : cases)
        EXPECT_EQ(requester.Find({{DCM_QueryRetrieveLevel, level}, {key, ""}}).size(), count) << level;

    const auto images = requester.Find({{DCM_QueryRetrieveLevel, "IMAGE"},
                                        {DCM_SOPInstanceUID, "1.1.2"},
                                        {DcmTagKey(0x2E15, 0x106D), ""},
                                        {DcmTagKey(0x2E17, 0x1062), ""}});
    ASSERT_EQ(images.size(), 1U);
    EXPECT_EQ(ValueOf(*images[0], DcmTagKey(0x2E15, 0x106D)), "00000002.dcm");
    EXPECT_EQ(ValueOf(*images[0], DcmTagKey(0x2E17, 0x1062)).size(), 8U);

    requester.SendFind({{DCM_StudyInstanceUID, "1"}});
    EXPECT_EQ(requester.Receive()->status, STATUS_FIND_Error_DataSetDoesNotMatchSOPClass);
}

TEST(StandardServices, GiveALateImageWithoutAPatientIdToThePatientOfItsStudy) {
    const auto folder = NewFolder("objects");
    WriteImage(folder, "1.1.1");
    PracticeArchive archive({.objects = {folder}});
    RunTool(archive, {"storescu"}, {WriteImage(NewFolder("late"), "1.1.2", {{DCM_PatientID, ""}})});
    Requester requester(archive, UID_FINDStudyRootQueryRetrieveInformationModel);
    EXPECT_EQ(
        requester.Find({{DCM_QueryRetrieveLevel, "IMAGE"}, {DCM_PatientID, "P1"}, {DCM_SOPInstanceUID, ""}}).size(),
        2U);
}

TEST(StandardServices, AnswerInTheCharacterSetOfTheObject) {
    const auto folder = NewFolder("objects");
    WriteImage(folder, "1.1.1", {{DCM_SpecificCharacterSet, "ISO_IR 100"}, {DCM_PatientName, "J\xE4ger"}});
    PracticeArchive archive({.objects = {folder}});
    Requester requester(archive, UID_FINDStudyRootQueryRetrieveInformationModel);
    const auto found = requester.Find(
        {{DCM_QueryRetrieveLevel, "STUDY"}, {DCM_SpecificCharacterSet, "ISO_IR 192"}, {DCM_PatientName, "J\xC3\xA4*"}});
    ASSERT_EQ(found.size(), 1U);
    EXPECT_EQ(ValueOf(*found[0], DCM_SpecificCharacterSet), "ISO_IR 100");
    EXPECT_EQ(ValueOf(*found[0], DCM_PatientName), "J\xE4ger");
}

TEST(StandardServices, FindEntriesOfTheWorkList) {
    const auto folder = NewFolder("worklist");
    for (const auto& [name, modality, date] :
         {std::tuple("Doe^John", "CT", "20240301"), std::tuple("Roe^Jane", "MR", "20240302")}) {
        DcmFileFormat file(MakeDataset({{DCM_PatientName, name}}).release(), OFFalse);
        DcmItem* step = nullptr;
        file.getDataset()->findOrCreateSequenceItem(DCM_ScheduledProcedureStepSequence, step);
        step->putAndInsertString(DCM_Modality, modality);
        step->putAndInsertString(DCM_ScheduledProcedureStepStartDate, date);
        file.saveFile((folder / (std::string(modality) + ".wl")).c_str(), EXS_LittleEndianExplicit);
    }
    PracticeArchive archive({.worklist = folder});
    const auto answer =
        RunTool(archive, {"findscu", "-W", "-k", "PatientName", "-k", "ScheduledProcedureStepSequence[0].Modality",
                          "-k", "ScheduledProcedureStepSequence[0].ScheduledProcedureStepStartDate=20240302-"});
    EXPECT_THAT(answer, testing::AllOf(testing::HasSubstr("[Roe^Jane]"), testing::HasSubstr("[MR]"),
                                       testing::Not(testing::HasSubstr("Doe"))));
    const auto request = archive.WaitForSeen("request").at(0);
    EXPECT_EQ(request["service"], "worklist");
    EXPECT_EQ(request["00400100.0.00400002"], "20240302-");
}

TEST(StandardServices, MoveToKnownPeersOnly) {
    const auto folder = NewFolder("objects");
    WriteImage(folder, "1.1.1");
    WriteImage(folder, "1.1.2");
    const Receiver receiver;
    PracticeArchive archive({.objects = {folder}, .orders = {receiver.Order()}});
    // The workstation asks for one image, on the patient-root class and without a patient.
    const std::vector<std::string> image = {"movescu", "-P",
                                            "-k",      "QueryRetrieveLevel=IMAGE",
                                            "-k",      "StudyInstanceUID=1",
                                            "-k",      "SeriesInstanceUID=1.1",
                                            "-k",      "SOPInstanceUID=1.1.2"};
    auto known = image;
    known.insert(known.end(), {"-aem", "WS"});
    RunTool(archive, known);
    EXPECT_EQ(receiver.Count(), 1U);
    EXPECT_EQ(archive.WaitForSeen("sent").at(0)["instance"], "1.1.2");

    auto stranger = image;
    stranger.insert(stranger.end(),
                    {"-aem", "STRANGER", "-aec", "ARCHIVE", "127.0.0.1", std::to_string(archive.Port())});
    ServerProcess refused(stranger);
    refused.WaitForEnd();
    EXPECT_EQ(receiver.Count(), 1U);
    EXPECT_EQ(archive.WaitForSeen("answer", 2).at(1)["status"], "0xA801");
}

TEST(StandardServices, KeepObjectsOverARestart) {
    PracticeArchive archive;
    RunTool(archive, {"storescu"}, {WriteImage(NewFolder("objects"), "1.1.1")});
    RunTool(archive, {"storescu"}, {WriteImage(NewFolder("objects"), "1.1.1", {{DCM_PatientID, "P9"}})});
    archive.Restart();
    Requester requester(archive, UID_FINDStudyRootQueryRetrieveInformationModel);
    const auto found = requester.Find({{DCM_QueryRetrieveLevel, "IMAGE"}, {DCM_PatientID, ""}});
    ASSERT_EQ(found.size(), 1U);
    EXPECT_EQ(ValueOf(*found[0], DCM_PatientID), "P9");
}
