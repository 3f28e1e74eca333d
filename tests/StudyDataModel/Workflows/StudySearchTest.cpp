#include "StudyDataModel/Workflows/StudySearch.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"
#include "Support/ForeignArchive.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fnmatch.h>

// One set of studies in archives that search in different ways, and on a disc. A filter finds the same in all of them.

using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

namespace {

samples::Images Change(samples::Images images, const std::function<void(DcmDataset&)>& change) {
    for (auto& makeImage : images)
        makeImage = [makeOriginal = makeImage, change] {
            auto image = makeOriginal();
            change(*image);
            return image;
        };
    return images;
}

samples::Images SentBy(const char* physician, samples::Images images) {
    return Change(std::move(images),
                  [physician](DcmDataset& image) { image.putAndInsertString(DCM_ReferringPhysicianName, physician); });
}

void RemoveDates(DcmDataset& image) {
    for (const auto& tag : {DCM_StudyDate, DCM_SeriesDate, DCM_AcquisitionDate, DCM_ContentDate})
        image.putAndInsertString(tag, "");
}

// As some archives keep it in the images, with which it may get into others.
void MarkFirstImageAsDiagnosed(DcmDataset& image) {
    OFString number;
    image.findAndGetOFString(DCM_InstanceNumber, number);
    if (number != "1")
        return;
    image.putAndInsertString(DcmTag(0x2E15, 0x0010, EVR_LO), "VELTO01");
    image.putAndInsertString(DcmTag(0x2E15, 0x1061, EVR_ST), "Y");
}

const std::filesystem::path& WardFolder() {
    static const auto folder = samples::Save(
        {
            Change(SentBy("KLEIN^EVA",
                          samples::CtThorax(
                              {.patient = {.id = "ANNA", .name = "SCHMIDT^ANNA"}, .matrix = 16, .images = 3})),
                   MarkFirstImageAsDiagnosed),
            SentBy("Klein^Eva", samples::MrBrain({.patient = {.id = "JOERG", .name = "Müller^Jörg", .sex = "M"},
                                                  .date = "20230102",
                                                  .matrix = 16,
                                                  .images = 1})),
            Change(samples::CrThorax(
                       {.patient = {.id = "JAN", .name = "van der Berg^Jan Piet", .sex = "M"}, .matrix = 16}),
                   RemoveDates),
            samples::DxThorax({.patient = {.id = "TEST", .name = "XRtest_sub-July11"}, .matrix = 16}),
        },
        test::SandboxFolder() / "ward");
    return folder;
}

std::filesystem::path MakeDisc() {
    const auto folder = test::SandboxFolder() / "disc";
    if (!std::filesystem::create_directory(folder))
        return folder;
    std::vector<std::string> command{"dcmmkdir", "--invent", "--general-purpose"};
    for (const auto& file : std::filesystem::directory_iterator(WardFolder())) {
        command.push_back("IM" + file.path().filename().string());
        std::filesystem::copy_file(file, folder / command.back());
    }
    test::ServerProcess writer(command, folder);
    EXPECT_EQ(writer.WaitForEnd(), 0) << writer.Output();
    return folder;
}

enum class Source { Practice, FindsNothingByExtraKeys, IgnoresExtraKeys, Dcmqrscp, Orthanc, Disc };

std::string NameOf(const testing::TestParamInfo<Source>& source) {
    constexpr const char* names[] = {"Practice", "FindsNothingByExtraKeys", "IgnoresExtraKeys", "Dcmqrscp", "Orthanc",
                                     "Disc"};
    return names[static_cast<int>(source.param)];
}

class StudySearchTest : public WorkflowTest, public testing::WithParamInterface<Source> {
protected:
    StudySearchTest() : location(Open(GetParam())) {}
    ~StudySearchTest() override { CloseAssociations(); } // some archives do not end before

    static void CloseAssociations() {
        auto& pool = DMDicomConnectionPool::Instance();
        platform::WaitUntil([&] {
            pool.CleanupConnections(true);
            return pool.GetSize() == 0;
        });
    }

    DMArchiveLocation Open(Source source) {
        using Maker = test::ForeignArchive::Maker;
        switch (source) {
        case Source::Disc:
            return {"Disc", MakeDisc(), false};
        case Source::Dcmqrscp:
        case Source::Orthanc:
            foreign = std::make_unique<test::ForeignArchive>(
                source == Source::Orthanc ? Maker::Orthanc : Maker::Dcmqrscp,
                test::ForeignArchive::Workstations{{"WS", GetListenPort()}}, WardFolder());
            return LocationAt(foreign->Port(), foreign->AeTitle());
        default:
            practice =
                std::make_unique<test::PracticeArchive>(test::PracticeArchive::Settings{.objects = {WardFolder()}});
            practice->Order(source == Source::Practice                  ? "extra-keys match"
                            : source == Source::FindsNothingByExtraKeys ? "extra-keys find-nothing"
                                                                        : "extra-keys ignore");
            return LocationAt(practice->Port(), practice->AeTitle());
        }
    }

    std::vector<std::string> Find(std::vector<DMDicomAttribute> keys) {
        const auto observer = Query(workList, Profile(location, SelectionType::Element, std::move(keys)));
        EXPECT_THAT(observer->errors, IsEmpty());
        std::vector<std::string> patients;
        for (const auto* patient : workList.GetPatients())
            patients.push_back(patient->GetAttributeValue(tag::PatientID).value_or(""));
        return patients;
    }

    std::unique_ptr<test::ForeignArchive> foreign;
    std::unique_ptr<test::PracticeArchive> practice;
    const DMArchiveLocation location;
};

INSTANTIATE_TEST_SUITE_P(, StudySearchTest,
                         testing::Values(Source::Practice, Source::FindsNothingByExtraKeys, Source::IgnoresExtraKeys,
                                         Source::Dcmqrscp, Source::Orthanc, Source::Disc),
                         NameOf);

// An archive that has a study of everyone whose name is written in one of these ways.
class NameArchive {
public:
    explicit NameArchive(int matchingFlags) : matchingFlags(matchingFlags) {}

    std::vector<std::string> Find(const std::string& name) {
        questions = 0;
        StudySearch search([this](const auto& question) { return Answer(question); });
        std::vector<std::string> found;
        for (const auto& study : search.Find({DMDicomAttribute(tag::StudyInstanceUID), DMDicomAttribute(tag::PatientID),
                                              DMDicomAttribute(tag::PatientName, name)}))
            found.push_back(study->FindValue(tag::PatientName).value_or(""));
        hasGaps = !search.GetGaps().Describe().empty();
        return found;
    }

    int questions = 0, refusedQuestion = 0;
    bool hasGaps = false;

private:
    StudySearch::Datasets Answer(const QueryCriteria& question) {
        if (++questions == refusedQuestion)
            throw DMException(DMDicomErrorCode::COMMAND_FAILED, "Out of resources");
        StudySearch::Datasets answers;
        for (const std::string name : {"Weber^Anna", "WEBER^HANS", "weber^kai", "Wagner^Eva", "van der Berg^Jan",
                                       "VAN DER BERG^PIET", "McDonald^Ann", "MCDONALD^BOB", "Meier-Schmidt^Eva",
                                       "MEIER-SCHMIDT^TOM", "FitzGerald^Ella", "Dupont^Jean", "DUPONT^Jean"}) {
            auto study = std::make_unique<DMDataset>();
            study->SetValue(tag::PatientName, name);
            study->SetValue(tag::PatientID, name);
            study->SetValue(tag::StudyInstanceUID, name);
            const bool isMeant = std::ranges::all_of(question, [&](const auto& key) {
                return !IsCondition(key) ||
                       fnmatch(key.GetValue().c_str(), study->FindValue(key.GetTag())->c_str(), matchingFlags) == 0;
            });
            if (isMeant)
                answers.push_back(std::move(study));
        }
        return answers;
    }

    const int matchingFlags;
};

} // namespace

TEST(StudySearchByName, FindsAlsoNamesInCapitals) {
    NameArchive strict(0), usual(FNM_CASEFOLD);
    const struct {
        std::string typed;
        std::vector<std::string> found, foundInAnyCapitals;
    } cases[] = {
        {"Weber*", {"Weber^Anna", "WEBER^HANS"}, {"Weber^Anna", "WEBER^HANS", "weber^kai"}},
        {"WEBER*", {"WEBER^HANS"}, {"Weber^Anna", "WEBER^HANS", "weber^kai"}},
        {"van*der*Berg*", {"van der Berg^Jan", "VAN DER BERG^PIET"}, {"van der Berg^Jan", "VAN DER BERG^PIET"}},
    };
    for (const auto& [typed, found, foundInAnyCapitals] : cases) {
        EXPECT_THAT(strict.Find(typed), UnorderedElementsAreArray(found)) << typed;
        EXPECT_THAT(usual.Find(typed), UnorderedElementsAreArray(foundInAnyCapitals)) << typed;
        EXPECT_LE(usual.questions, 2) << typed;
        EXPECT_FALSE(strict.hasGaps || usual.hasGaps) << typed;
    }
}

TEST(StudySearchByName, KeepsWhatItHasFoundWhenTheArchiveRefusesToTellMoreAndSaysSo) {
    NameArchive archive(0);
    archive.refusedQuestion = 2;
    EXPECT_THAT(archive.Find("Weber*"), testing::ElementsAre("Weber^Anna"));
    EXPECT_TRUE(archive.hasGaps);
}

TEST_P(StudySearchTest, FindsEveryoneByTheNameThatTheListShows) {
    EXPECT_THAT(Find({}), UnorderedElementsAreArray({"ANNA", "JOERG", "JAN", "TEST"}));
    std::map<std::string, std::string> names;
    for (const auto* patient : workList.GetPatients())
        names[patient->GetAttributeValue(tag::PatientID).value_or("")] =
            patient->GetAttributeValue(tag::PatientName).value_or("");
    if (GetParam() == Source::Dcmqrscp) // where "Van Der Berg" is not "van der Berg"
        std::erase_if(names, [](const auto& each) { return each.first == "JAN" || each.first == "TEST"; });
    for (const auto& [id, name] : names)
        EXPECT_THAT(Find({DMDicomAttribute(tag::PatientName, name)}), testing::ElementsAre(id)) << name;
}

TEST_P(StudySearchTest, FindsTheSameByEveryKeyThatItKnows) {
    const struct {
        std::uint32_t tag;
        std::string value;
        std::vector<std::string> patients;
        bool isKnownToAll = true;
    } cases[] = {
        {tag::PatientID, "JAN", {"JAN"}},
        {tag::PatientName, "Müller, J", {"JOERG"}},
        {tag::PatientName, "Schmidt Anna", {"ANNA"}},
        {tag::PatientName, "van der Berg", {"JAN"}},
        {tag::PatientName, "van der Berg, Jan", {"JAN"}},
        {tag::PatientName, "Nobody", {}},
        {tag::StudyDate, "20230102", {"JOERG"}},
        {tag::StudyDate, "20240101-20250101", {"ANNA", "TEST"}},
        {tag::StudyDate, "18000101-21000101", {"ANNA", "JOERG", "JAN", "TEST"}}, // the filter "All Archive"
        {tag::Modality, "CT", {"ANNA"}},
        {tag::Modality, "mr", {"JOERG"}},
        {tag::ModalitiesInStudy, "CT\\MR", {"ANNA", "JOERG"}},
        {tag::Modality, "US", {}},
        {tag::PatientSex, "M", {"JOERG", "JAN"}, false},
        {tag::ReferringPhysicianName, "Klein, Eva", {"ANNA", "JOERG"}, false},
        {tag::InstitutionName, "Elsewhere", {}, false},
        {tag::BodyPartExamined, "head", {"JOERG"}, false},
        {tag::Diagnosed, "Y", {"ANNA"}, false},
        {tag::Diagnosed, "yes", {"ANNA"}, false},
        {tag::Diagnosed, "N", {"JOERG", "JAN", "TEST"}, false},
        {tag::Diagnosed, "No", {"JOERG", "JAN", "TEST"}, false},
    };
    const auto everyone = Find({});
    for (const auto& [tag, value, patients, isKnownToAll] : cases) {
        const auto found = Find({DMDicomAttribute(tag, value)});
        const bool isIgnored = !workList.GetSearchGaps().ignoredKeys.empty();
        EXPECT_FALSE(isIgnored && isKnownToAll) << value;
        EXPECT_THAT(found, UnorderedElementsAreArray(isIgnored ? everyone : patients)) << value;
    }
}

TEST_P(StudySearchTest, FindsAllImagesOfASeriesInWhichOneIsMarked) {
    Find({DMDicomAttribute(tag::PatientID, "ANNA")});
    for (auto* const series : workList.GetSeries()) {
        const auto count = series->GetChildren().size();
        series->RemoveAllChildren();
        CloseAssociations(); // as after some minutes
        Query(*series, Profile(location));
        EXPECT_EQ(series->GetChildren().size(), count);
    }
}
