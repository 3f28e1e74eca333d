#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/WorkList/GetPatientNames.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <ctime>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class DMQueryWorkflowTest : public WorkflowTest {};

std::string Today() {
    const std::time_t now = std::time(nullptr);
    char date[9];
    std::strftime(date, sizeof date, "%Y%m%d", std::localtime(&now));
    return date;
}

} // namespace

TEST_F(DMQueryWorkflowTest, TheWorkListFindsAllPatientsAndTheImagesOfTheSelection) {
    const auto observer = Query(workList);
    EXPECT_THAT(observer->results, ElementsAre(&workList));
    EXPECT_THAT(observer->errors, IsEmpty());
    EXPECT_EQ(observer->GetText(), "Retrieving Studies...");
    EXPECT_EQ(observer->GetProgressRange(), 500);
    EXPECT_EQ(observer->openProgress, 0);
    EXPECT_THAT(workList.GetPatients(), SizeIs(3));
    EXPECT_THAT(workList.GetQueriedStudies(), SizeIs(4));

    const auto requests = archive.Seen("request");
    ASSERT_FALSE(requests.empty());
    EXPECT_EQ(requests[0]["00080020"], "");
    EXPECT_EQ(requests[0]["2E151039"], "500");
    EXPECT_EQ(requests[0]["00080052"], "STUDY");
    for (const std::string key : {"00100020", "00100010", "0020000D", "00081030", "2E151061"})
        EXPECT_TRUE(requests[0].Has(key)) << key;

    // The first patient's last study was followed down to its images.
    const auto selected = workList.GetSelectedStudies();
    ASSERT_THAT(selected, SizeIs(1));
    for (const auto& series : selected[0]->GetChildren())
        EXPECT_THAT(series->GetChildren(), testing::Not(IsEmpty()));
    EXPECT_TRUE(workList.HasSelectedImages());
}

// An ultrasound may lie in the study of the mammograms.
TEST_F(DMQueryWorkflowTest, AListOfResultsOnlyHasTheSeriesThatWereSearchedFor) {
    const auto location = Location();
    Query(workList);
    ASSERT_GT(workList.GetSelectedStudies().at(0)->GetChildren().size(), 1U);
    const auto description =
        workList.GetSelectedStudies()[0]->GetChildren().front()->GetAttributeValue(tag::SeriesDescription);
    for (const std::string& typed : {*description, platform::ToUpper(*description), platform::ToLower(*description)}) {
        const DMSearchFilter filter("", {DMDicomAttribute(tag::SeriesDescription, typed)});
        Query(workList, {&location, &filter, DMSelectionFilter(), true});
        ASSERT_THAT(workList.GetSelectedStudies(), SizeIs(1)) << typed;
        EXPECT_THAT(workList.GetSelectedStudies()[0]->GetChildren(), SizeIs(1)) << typed;
        EXPECT_TRUE(workList.HasPartsOfStudies());
    }
    Query(workList);
    EXPECT_FALSE(workList.HasPartsOfStudies());
}

TEST_F(DMQueryWorkflowTest, AnArchiveThatWantsAConditionGetsOne) {
    archive.Order("fault find status 0xA900 times 1");
    EXPECT_THAT(Query(workList)->errors, IsEmpty());
    EXPECT_THAT(workList.GetPatients(), SizeIs(3));
    EXPECT_EQ(archive.Seen("request").at(1)["00080020"], "18000101-21000101");
}

TEST_F(DMQueryWorkflowTest, TellsWhenThereMayBeMoreStudiesThanItAsksFor) {
    const auto folder = test::SandboxFolder() / "many";
    std::filesystem::create_directory(folder);
    const auto image = samples::CrThorax({.date = Today(), .matrix = 16}).front()();
    for (int number = 1; number <= 501; ++number) {
        const std::string uid = "1.2." + std::to_string(number);
        for (const auto& tag : {DCM_PatientID, DCM_StudyInstanceUID, DCM_SeriesInstanceUID, DCM_SOPInstanceUID})
            image->putAndInsertString(tag, uid.c_str());
        samples::Save(*image, folder / std::to_string(number));
    }
    test::PracticeArchive large({.objects = {folder}});
    const auto location = LocationAt(large.Port(), large.AeTitle());
    Query(workList, Profile(location));
    EXPECT_THAT(workList.GetStudies(), SizeIs(500));
    EXPECT_THAT(workList.GetSearchGaps().Describe(), testing::HasSubstr("first 500"));

    large.Order("extra-keys find-nothing"); // each study has to be looked into
    OFString station;
    image->findAndGetOFString(DCM_StationName, station);
    Query(workList,
          Profile(location, SelectionType::MostRecentStudy, {DMDicomAttribute(tag::StationName, station.c_str())}));
    EXPECT_THAT(workList.GetStudies(), SizeIs(500));
    EXPECT_THAT(workList.GetSearchGaps().Describe(), testing::HasSubstr("newest 500"));

    Query(workList);
    EXPECT_EQ(workList.GetSearchGaps().Describe(), "");
}

TEST_F(DMQueryWorkflowTest, ListsWhatAnArchiveTellsThatLimitsItsAnswersAndSaysSo) {
    archive.Order("fault find limit 2");
    Query(workList);
    EXPECT_THAT(workList.GetQueriedStudies(), SizeIs(2));
    EXPECT_THAT(workList.GetSearchGaps().Describe(), testing::HasSubstr("only 2 studies"));

    archive.Order("clear");
    Query(workList);
    EXPECT_EQ(workList.GetSearchGaps().Describe(), "");
    auto& patient = FindPatient("Anna");
    EXPECT_EQ(patient.GetCompleteness(), Completeness::Complete);
    const auto known = patient.GetChildren().size();
    archive.Order("fault find limit 1");
    EXPECT_THAT(Query(patient)->errors, IsEmpty());
    EXPECT_THAT(patient.GetChildren(), SizeIs(known)) << "the work list has found them already";
    EXPECT_EQ(patient.GetCompleteness(), Completeness::Limited);

    // Nobody may miss a part of an examination.
    auto& study = *workList.GetSelectedStudies().at(0);
    study.RemoveAllChildren();
    EXPECT_THAT(Query(study)->errors, ElementsAre(testing::HasSubstr("has told only a part")));
}

// Whatever else has been made by now is listed beside it.
TEST_F(DMQueryWorkflowTest, AListOfCertainStudiesSelectsTheNewestOfThem) {
    struct List {
        DMDicomAttribute key;
        std::vector<std::string> selected; // modalities
        DMWorkList found = DMWorkList();
    } lists[] = {
        {DMDicomAttribute(tag::PatientName, "First"), {"DX"}},
        {DMDicomAttribute(tag::StudyDate, "18000101-21000101"), {"DX"}}, // any
        {DMDicomAttribute(tag::StudyDate, "20220101-20231231"), {"MR"}},
        {DMDicomAttribute(tag::ModalitiesInStudy, "MR, CR"), {"MR"}},
        {DMDicomAttribute(tag::Diagnosed, "N"), {"CT"}},
    };
    const auto getProfile = [this](const List& list) {
        return Profile(Location(), SelectionType::MostRecentStudy, {list.key});
    };
    for (auto& list : lists)
        Query(list.found, getProfile(list));
    const auto newest =
        samples::Save({samples::DxThorax({.patient = {.id = "ANNA-1", .name = "First^Anna", .birthDate = "19610417"},
                                          .number = 5,
                                          .date = "20240601",
                                          .matrix = 16})},
                      test::SandboxFolder() / "newest");
    test::ServerProcess sender(
        {"storescu", "+sd", "+r", "-aec", archive.AeTitle(), "127.0.0.1", std::to_string(archive.Port()), newest});
    ASSERT_EQ(sender.WaitForEnd(), 0);
    for (auto& list : lists) {
        list.found.SetSelected(false, true, true);
        auto& anna = *list.found.FindElements(level::Patient, tag::PatientID, "ANNA-1", false).at(0);
        Query(anna, getProfile(list));
        EXPECT_THAT(anna.GetChildren(), SizeIs(3));
        std::vector<std::string> selected;
        for (const auto* const study : list.found.GetSelectedStudies())
            selected.push_back(study->GetAttributeValue(tag::ModalitiesInStudy).value_or(""));
        EXPECT_EQ(selected, list.selected) << list.key.GetValue();
    }
}

TEST_F(DMQueryWorkflowTest, PatientsWithoutAnIdKeepTheirOwnStudies) {
    Query(workList);
    for (const std::string name : {"Berta", "Carla"}) {
        auto& patient = FindPatient(name);
        ASSERT_THAT(patient.GetChildren(), SizeIs(1));
        const auto study = patient.GetChildren()[0]->GetAttributeValue(tag::StudyInstanceUID);
        Query(patient); // the archive takes the empty ID for any
        ASSERT_THAT(patient.GetChildren(), SizeIs(1));
        EXPECT_EQ(patient.GetChildren()[0]->GetAttributeValue(tag::StudyInstanceUID), study);
    }
}

TEST_F(DMQueryWorkflowTest, NobodyTakesTwoUnknownPatientsForOne) {
    const auto folder = test::SandboxFolder() / "unknown";
    std::filesystem::create_directory(folder);
    for (const int number : {7, 8}) {
        const auto image = samples::CrThorax({.number = number, .matrix = 16}).front()();
        image->putAndInsertString(DCM_PatientName, "Unknown");
        for (const auto& tag : {DCM_PatientID, DCM_PatientBirthDate})
            image->putAndInsertString(tag, "");
        samples::Save(*image, folder / std::to_string(number));
    }
    test::PracticeArchive ward({.objects = {folder}});
    const auto location = LocationAt(ward.Port(), ward.AeTitle());
    Query(workList, Profile(location));
    const auto patients = workList.GetPatients();
    ASSERT_THAT(patients, SizeIs(2));
    for (auto* const patient : patients) {
        const auto getStudies = [&] {
            std::vector<std::string> uids;
            for (const auto& study : patient->GetChildren())
                uids.push_back(study->GetAttributeValue(tag::StudyInstanceUID).value_or(""));
            return uids;
        };
        const auto own = getStudies();
        EXPECT_THAT(own, SizeIs(1));
        Query(*patient, Profile(location));
        EXPECT_EQ(getStudies(), own);
        workList.SetSelectedPatientId(*patient); // to be found again in a new list
        EXPECT_EQ(workList.FindSelectedPatient(), patient);
    }
}

TEST_F(DMQueryWorkflowTest, APatientHasTheAllergiesThatAnyOfHisStudiesTells) {
    const auto folder = test::SandboxFolder() / "allergies";
    std::filesystem::create_directory(folder);
    for (int number = 1; const char* const allergies : {"", "Latex", "Iodine\\Latex", ""}) {
        const auto date = "2019050" + std::to_string(number);
        const auto image = samples::CrThorax({.number = number, .date = date, .matrix = 16}).front()();
        image->putAndInsertString(DCM_Allergies, allergies);
        samples::Save(*image, folder / std::to_string(number++));
    }
    test::PracticeArchive ward({.objects = {folder}});
    const auto location = LocationAt(ward.Port(), ward.AeTitle());
    const DMSearchFilter all("", {}), latest("", {DMDicomAttribute(tag::StudyDate, "20190504")});
    for (const auto* const filter : {&all, &latest}) {
        Query(workList, {&location, filter, DMSelectionFilter()});
        ASSERT_THAT(workList.GetPatients(), SizeIs(1));
        EXPECT_EQ(workList.GetPatients()[0]->GetAttributeValue(tag::Allergies, Relatives::None, ValueForm::Stored),
                  "Iodine\\Latex");
    }
}

TEST_F(DMQueryWorkflowTest, WhoSharesAPatientIDKeepsHisOwnStudies) {
    const auto folder = samples::Save(
        {
            samples::CrThorax({.patient = {.id = "ANNA-1", .name = "Other^Olga", .birthDate = "19900101"},
                               .number = 5,
                               .matrix = 16}),
            samples::CrThorax({.patient = {.id = "ANNA-1", .name = "Married^Anna", .birthDate = "19610417"},
                               .number = 6,
                               .matrix = 16}),
        },
        test::SandboxFolder() / "shared");
    test::ServerProcess sender(
        {"storescu", "+sd", "+r", "-aec", archive.AeTitle(), "127.0.0.1", std::to_string(archive.Port()), folder});
    ASSERT_EQ(sender.WaitForEnd(), 0);
    Query(workList);
    EXPECT_THAT(workList.GetPatients(), SizeIs(4));
    for (const auto& [name, studies] : {std::pair("Olga", 1U), {"Anna", 3U}}) {
        auto& patient = FindPatient(name);
        EXPECT_THAT(patient.GetChildren(), SizeIs(studies)) << name;
        Query(patient);
        EXPECT_THAT(patient.GetChildren(), SizeIs(studies)) << name;
        workList.SetSelectedPatientId(patient); // to be found again in a new list
        EXPECT_EQ(workList.FindSelectedPatient(), &patient);
    }
    // Who has married keeps her earlier studies, each with the name of its time.
    auto& anna = FindPatient("Anna");
    std::vector<std::string> names;
    for (const auto& study : anna.GetChildren())
        names.push_back(study->GetAttributeValue(tag::PatientName).value_or(""));
    EXPECT_THAT(names, testing::UnorderedElementsAre("First, Anna", "First, Anna", "Married, Anna"));
    EXPECT_THAT(GetPatientNames(anna, NamedBy::AllStudies),
                testing::AnyOf("First, Anna / Married, Anna", "Married, Anna / First, Anna"));
}

TEST_F(DMQueryWorkflowTest, FilterKeysGoToTheArchiveAsTheyAreStored) {
    const std::string today = Today();
    const struct {
        std::uint32_t tag;
        std::string value, field, sent;
    } cases[] = {
        {tag::StudyDate, "20230101", "00080020", "20230101"},
        {tag::StudyDate, "TODAY", "00080020", today},
        {tag::PatientName, "First^Anna", "00100010", "First^Anna*"},
    };
    for (const auto& key : cases) {
        archive.Order("forget");
        Query(workList, Profile(Location(), SelectionType::MostRecentStudy, {DMDicomAttribute(key.tag, key.value)}));
        EXPECT_EQ(archive.Seen("request").at(0)[key.field], key.sent);
    }
}

TEST_F(DMQueryWorkflowTest, TheLastHoursMayBeginYesterday) {
    std::vector<samples::Images> studies;
    for (const int hours : {1, 23, 25}) {
        const std::time_t moment = std::time(nullptr) - hours * 3600;
        char date[9], time[7];
        std::strftime(date, sizeof date, "%Y%m%d", std::localtime(&moment));
        std::strftime(time, sizeof time, "%H%M%S", std::localtime(&moment));
        studies.push_back(samples::CrThorax({.patient = {.id = "AGO" + std::to_string(hours)},
                                             .number = hours,
                                             .date = date,
                                             .time = time,
                                             .matrix = 16}));
    }
    const test::PracticeArchive ward({.objects = {samples::Save(studies, test::SandboxFolder() / "last-hours")}});
    Query(workList, Profile(LocationAt(ward.Port(), ward.AeTitle()), SelectionType::MostRecentStudy,
                            {DMDicomAttribute(tag::StudyDate, "HOURS24")}));
    std::vector<std::string> found;
    for (const auto* patient : workList.GetPatients())
        found.push_back(patient->GetAttributeValue(tag::PatientID).value_or(""));
    EXPECT_THAT(found, testing::UnorderedElementsAre("AGO1", "AGO23"));
}

TEST_F(DMQueryWorkflowTest, PriorsAreChosenAmongStudiesWhoseSeriesAreKnown) {
    Query(workList);
    auto& anna = FindPatient("Anna");
    Query(anna, Profile(Location(), SelectionType::MostRecentStudyWithPriors));
    ASSERT_THAT(anna.GetChildren(), SizeIs(2));
    for (const auto& study : anna.GetChildren())
        EXPECT_THAT(study->GetChildren(), testing::Not(IsEmpty()));
}

TEST_F(DMQueryWorkflowTest, AStudyThatIsOpenedAnewHasThePresentNameOfItsPatient) {
    Query(workList);
    DMDicomTreeElement& study = *workList.GetSelectedStudies().at(0);
    const auto name = study.GetAttributeValue(tag::PatientName);
    study.SetAttributeValue(tag::PatientName, "Former^Name");
    study.RemoveAllChildren();
    Query(study);
    EXPECT_EQ(study.GetAttributeValue(tag::PatientName), name);
}

TEST_F(DMQueryWorkflowTest, WhatIsKnownIsNotAskedAgain) {
    Query(workList);
    auto& study = *workList.GetSelectedStudies().at(0);
    archive.Order("forget");
    Query(*study.GetChildren()[0]);
    Query(study);
    EXPECT_THAT(archive.Seen("request"), IsEmpty());
    EXPECT_TRUE(study.GetChildren()[0]->IsSelected());
}

TEST_F(DMQueryWorkflowTest, FailuresAreReportedOnceAndLeaveNoProgressOpen) {
    for (const std::string fault : {"find status 0xC001", "find refuse", "find wrong-message"}) {
        archive.Order("fault " + fault);
        const auto observer = Query(workList);
        EXPECT_THAT(observer->errors, SizeIs(1)) << fault;
        EXPECT_THAT(observer->results, IsEmpty()) << fault;
        EXPECT_EQ(observer->openProgress, 0) << fault;
        archive.Order("clear");
    }
    DMDicomTreeElement unknown(7);
    EXPECT_THAT(Query(unknown)->errors, ElementsAre("DICOM level is out of range.\n"));
}

TEST_F(DMQueryWorkflowTest, AnElementMayBeDeletedMeanwhile) {
    Query(workList);
    archive.Order("fault find delay 200");
    const auto observer = StartObserver();
    DMPACSWorkflowProxy::Query(FindPatient("Anna"), observer, Profile(Location()));
    workList.RemoveAllChildren();
    Wait(observer);
    EXPECT_THAT(observer->results, IsEmpty());
    EXPECT_THAT(observer->errors, IsEmpty());
}

TEST_F(DMQueryWorkflowTest, ReadsMedia) {
    const auto folder = test::SandboxFolder() / "medium";
    std::filesystem::create_directory(folder);
    std::vector<std::string> command{"dcmmkdir"};
    for (const auto& file : std::filesystem::directory_iterator(test::SandboxFolder() / "workflow-studies")) {
        command.push_back("IM" + file.path().filename().string());
        std::filesystem::copy_file(file, folder / command.back());
    }
    test::ServerProcess writer(command, folder); // leaves out patients without an ID
    ASSERT_EQ(writer.WaitForEnd(), 0) << writer.Output();

    const DMArchiveLocation medium("Medium", folder, false);
    const auto observer = Query(workList, Profile(medium));
    EXPECT_THAT(observer->errors, IsEmpty());
    EXPECT_THAT(FindPatient("Anna").GetChildren(), SizeIs(2));
    const auto images = GetImages();
    ASSERT_THAT(images, testing::Not(IsEmpty()));
    EXPECT_THAT(Query(*images[0], Profile(medium))->results, ElementsAre(images[0]));
    EXPECT_THAT(images[0]->GetPixelData(), testing::Not(IsEmpty()));

    const struct {
        DMDicomAttribute key;
        std::size_t studies;
    } filters[] = {
        {DMDicomAttribute(tag::PatientID, "ANNA"), 2},       {DMDicomAttribute(tag::PatientID, "BERTA"), 0},
        {DMDicomAttribute(tag::PatientName, "first^an"), 2}, {DMDicomAttribute(tag::StudyDate, "20230101"), 1},
        {DMDicomAttribute(tag::StudyDate, "2024-"), 1},      {DMDicomAttribute(tag::Modality, "CT"), 1}};
    for (const auto& filter : filters) {
        const DMSearchFilter searchFilter("", {filter.key});
        Query(workList, {&medium, &searchFilter, DMSelectionFilter(), true});
        EXPECT_THAT(workList.GetStudies(), SizeIs(filter.studies)) << filter.key.GetValue();
    }
}
