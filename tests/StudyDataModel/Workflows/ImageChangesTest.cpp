#include "StudyDataModel/Workflows/ImageChanges.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"

using namespace std::chrono_literals;

namespace {

class ImageChangesTest : public WorkflowTest {
protected:
    ImageChangesTest() {
        Query(workList);
        study = workList.GetSelectedStudies().at(0);
    }

    DMDicomTreeElement& GetSeries() const { return *study->GetChildren().back(); } // the first one has a single image

    std::string Find() const {
        const auto changes = FindImageChanges(*study, Profile(Location()), 5s);
        return std::to_string(changes.added.size()) + " new, " + std::to_string(changes.removed.size()) + " gone";
    }

    void AddSeriesThatTheArchiveLacks(const std::string& modality) const {
        auto series = std::make_unique<DMDicomTreeElement>(level::Series);
        series->SetAttributeValue(tag::SeriesInstanceUID, "1.2." + std::to_string(study->GetChildren().size()));
        series->SetAttributeValue(tag::Modality, modality);
        series->AddChild(std::make_unique<DMImage>());
        study->AddChild(std::move(series));
    }

    DMDicomTreeElement* study = nullptr;
};

} // namespace

TEST_F(ImageChangesTest, AreThoseOfTheSeriesThatWereOpened) {
    archive.Order("forget");
    EXPECT_EQ(Find(), "0 new, 0 gone");
    for (const auto& request : archive.Seen("request"))
        EXPECT_TRUE(request["00080052"] != "IMAGE" || request["00080018"] != "") << "their number and one are enough";

    const auto count = std::to_string(GetSeries().GetChildren().size());
    GetSeries().RemoveChildren([&](const auto& image) { return &image == GetSeries().GetChildren().front().get(); });
    EXPECT_EQ(Find(), "1 new, 0 gone");
    GetSeries().RemoveAllChildren();
    EXPECT_EQ(Find(), "0 new, 0 gone") << "nobody wanted to see it";
    study->RemoveChildren([&](const auto& series) { return &series == &GetSeries(); });
    EXPECT_EQ(Find(), count + " new, 0 gone");
}

TEST_F(ImageChangesTest, IncludeARepeatedImageWhoseFirstVersionWasDeleted) {
    GetSeries().SetAttributeValue(tag::Modality, "MG");
    EXPECT_EQ(Find(), "0 new, 0 gone");
    GetSeries().GetChildren().front()->SetAttributeValue(tag::SOPInstanceUID, "1.2.3");
    EXPECT_EQ(Find(), "1 new, 1 gone");
}

TEST_F(ImageChangesTest, IncludeAStackThatWasExchangedForOneOfAsManySlices) {
    const auto count = std::to_string(GetSeries().GetChildren().size());
    int number = 0;
    for (const auto& image : GetSeries().GetChildren())
        image->SetAttributeValue(tag::SOPInstanceUID, "1.2." + std::to_string(++number));
    EXPECT_EQ(Find(), count + " new, " + count + " gone");
}

TEST_F(ImageChangesTest, IncludeANewPatient) {
    const auto find = [this] {
        const auto patient = FindImageChanges(*study, Profile(Location()), 5s).patient;
        return patient ? patient->former + " is " + patient->present : "the same";
    };
    const std::string present = FormatPatient(study->GetAttributeValue(tag::PatientName).value_or(""),
                                              study->GetParent()->GetAttributeValue(tag::PatientID).value_or(""));
    archive.Order("fault find status 0xA900 times 1");
    EXPECT_EQ(find(), "the same") << "not every archive tells it of series";
    study->SetAttributeValue(tag::PatientName, "");
    EXPECT_EQ(find(), "the same") << "which nobody has told before";
    study->SetAttributeValue(tag::PatientName, "Doe^John");
    EXPECT_EQ(find(),
              "Doe, John (" + study->GetParent()->GetAttributeValue(tag::PatientID).value_or("") + ") is " + present);
    study->GetParent()->SetAttributeValue(tag::PatientID, "4711");
    archive.Order("fault find status 0xA900 times 1");
    EXPECT_EQ(find(), "Doe, John (4711) is " + present);

    const DMDicomTreeElement& berta = FindPatient("Berta");
    study->SetAttributeValue(tag::StudyInstanceUID,
                             berta.GetChildren().front()->GetAttributeValue(tag::StudyInstanceUID).value());
    study->GetParent()->SetAttributeValue(tag::PatientID, "");
    study->SetAttributeValue(tag::PatientName, "Second^Berta");
    EXPECT_EQ(find(), "Second, Berta is " + present) << "also when his former study has got other images";
    study->GetParent()->SetAttributeValue(tag::PatientID, "4711");
    study->SetAttributeValue(tag::PatientName, "Doe^John");
    study->SetAttributeValue(tag::StudyInstanceUID, "1.2.3");
    EXPECT_EQ(find(), "Doe, John (4711) is " + present) << "also when the study has got another UID with him";
    archive.Order("fault find status 0xA900 after 2 times 1");
    EXPECT_EQ(find(), "the same") << "as far as known: many archives look for images in one study only";
}

TEST_F(ImageChangesTest, NameStudiesOfThePatientThatHaveComeOnTheSameDay) {
    const auto find = [this] { return FindImageChanges(*study, Profile(Location()), 5s).otherStudies; };
    EXPECT_THAT(find(), testing::IsEmpty());
    const std::string date = study->GetAttributeValue(tag::StudyDate, Relatives::None, ValueForm::Stored).value();
    study->SetAttributeValue(tag::StudyInstanceUID, "1.2.3"); // as if that in the archive were another one
    EXPECT_THAT(find(), testing::ElementsAre(testing::HasSubstr(FormatDicomDate(date))));
    const std::string modality = GetSeries().GetAttributeValue(tag::Modality).value();
    const auto location = Location();
    for (const auto& [wanted, count] : {std::pair(modality, 1U), std::pair(std::string("US"), 0U)}) {
        const DMSearchFilter filter("", {DMDicomAttribute(tag::Modality, wanted)});
        const DMQueryProfile profile(&location, &filter, DMSelectionFilter(), true);
        EXPECT_THAT(FindImageChanges(*study, profile, 5s).otherStudies, testing::SizeIs(count)) << wanted;
    }
    const std::string name = study->GetAttributeValue(tag::PatientName, Relatives::None, ValueForm::Stored).value();
    study->SetAttributeValue(tag::PatientName, "Married" + name.substr(name.find('^')));
    EXPECT_THAT(find(), testing::SizeIs(1)) << "the work list has both as one patient";
    for (const auto& [day, time, count] : {std::tuple("20240310", "231500", 1U), std::tuple("20240310", "221500", 0U),
                                           std::tuple("20240311", "", 1U), std::tuple("20240312", "", 0U)}) {
        study->SetAttributeValue(tag::StudyDate, day);
        study->SetAttributeValue(tag::StudyTime, time);
        EXPECT_THAT(find(), testing::SizeIs(count)) << "that of 10:15 on 11-03-2024, " << day << " " << time;
    }
    study->SetAttributeValue(tag::StudyDate, date);
    study->SetAttributeValue(tag::PatientBirthDate, "19010101");
    EXPECT_THAT(find(), testing::IsEmpty()) << "somebody else has the same ID";

    archive.Order("fault find status 0xA900 after 2");
    EXPECT_NE(Find(), "0 new, 0 gone") << "also when the archive does not tell of other studies";
}

TEST_F(ImageChangesTest, NameEarlierStudiesThatHaveCome) {
    const auto location = Location();
    const auto find = [&](std::vector<DMDicomAttribute> searchedFor = {}) {
        const DMSearchFilter filter("", std::move(searchedFor));
        return FindImageChanges(*study, {&location, &filter, DMSelectionFilter(), true}, 5s).earlierStudies;
    };
    DMDicomTreeElement& patient = *study->GetParent();
    EXPECT_THAT(find(), testing::IsEmpty());
    for (const auto& each : patient.GetChildren())
        if (each.get() != study) {
            const auto observer = StartObserver();
            DMPACSWorkflowProxy::Set(*each, tag::Diagnosed, "Y", observer, Profile(location));
            Wait(observer);
        }
    patient.RemoveChildren([&](const auto& other) { return &other != study; });
    EXPECT_THAT(find(), testing::ElementsAre("MR 01-01-2023 MR brain"));
    const std::string id = patient.GetAttributeValue(tag::PatientID).value();
    patient.SetAttributeValue(tag::PatientID, "EMERGENCY1");
    EXPECT_THAT(find(), testing::ElementsAre("MR 01-01-2023 MR brain")) << "he has got his name since";
    patient.SetAttributeValue(tag::PatientID, id);
    EXPECT_THAT(find({DMDicomAttribute(tag::StudyDate, "20240311")}), testing::IsEmpty())
        << "the list would not show it";
    patient.SetCompleteness(Completeness::Limited);
    EXPECT_THAT(find(), testing::IsEmpty()) << "it may have been there";
    patient.SetCompleteness(Completeness::Complete);
    study->SetAttributeValue(tag::StudyDate, "20230101");
    study->SetAttributeValue(tag::StudyTime, "235900");
    EXPECT_THAT(find(), testing::ElementsAre(testing::StartsWith("MR 01-01-2023 "))) << "somebody has read it";
    study->SetAttributeValue(tag::StudyDate, "20221201");
    EXPECT_THAT(find(), testing::IsEmpty()) << "it is a later one";
}

TEST_F(ImageChangesTest, TellWhichStudiesOfThatDayAreGone) {
    auto other = std::make_unique<DMDicomTreeElement>(level::Study);
    DMDicomTreeElement& listed = *other;
    listed.SetAttributeValue(tag::StudyDate,
                             study->GetAttributeValue(tag::StudyDate, Relatives::None, ValueForm::Stored).value());
    study->GetParent()->AddChild(std::move(other));
    const std::string present =
        FindPatient("Berta").GetChildren().front()->GetAttributeValue(tag::StudyInstanceUID).value();
    for (const std::string& uid : {present, std::string("1.2.3")}) {
        listed.SetAttributeValue(tag::StudyInstanceUID, uid);
        EXPECT_EQ(FindImageChanges(*study, Profile(Location()), 5s).readStudies.contains(uid), uid != present);
    }
}

TEST_F(ImageChangesTest, NameWhatHasBeenCorrected) {
    const auto find = [this] { return FindImageChanges(*study, Profile(Location()), 5s).corrections; };
    EXPECT_THAT(find(), testing::IsEmpty());
    const std::string time = study->GetAttributeValue(tag::StudyTime, Relatives::None, ValueForm::Stored).value();
    study->SetAttributeValue(tag::StudyTime, time + ".000");
    EXPECT_THAT(find(), testing::IsEmpty()) << "it is the same";
    study->SetAttributeValue(tag::StudyTime, "0912");
    study->SetAttributeValue(tag::AccessionNumber, "4711");
    study->SetAttributeValue(tag::StudyDescription, "Foot");
    GetSeries().SetAttributeValue(tag::BodyPartExamined, "FOOT");
    EXPECT_THAT(find(), testing::ElementsAre(testing::HasSubstr("4711, now "),
                                             testing::HasSubstr("Body Part Examined: FOOT, now "),
                                             testing::HasSubstr("StudyDescription: Foot, now "),
                                             testing::HasSubstr("StudyTime: 09:12, now ")));
}

TEST_F(ImageChangesTest, TellReportsApart) {
    AddSeriesThatTheArchiveLacks("CT");
    EXPECT_EQ(Find(), "0 new, 1 gone");
    AddSeriesThatTheArchiveLacks("KO");
    EXPECT_EQ(Find(), "0 new, 1 gone");
    EXPECT_EQ(FindImageChanges(*study, Profile(Location()), 5s).removedDocuments.size(), 1U);
}

TEST_F(ImageChangesTest, IncludeSeriesThatWouldNotHaveFoundTheStudy) {
    const auto wanted = GetSeries().GetAttributeValue(tag::SeriesDescription).value();
    const DMSearchFilter filter("", {DMDicomAttribute(tag::SeriesDescription, wanted)});
    const auto location = Location();
    const DMQueryProfile profile(&location, &filter, DMSelectionFilter(), true);
    EXPECT_THAT(FindImageChanges(*study, profile, 5s).added, testing::IsEmpty());
    study->RemoveChildren(
        [&](const auto& series) { return series.GetAttributeValue(tag::SeriesDescription) != wanted; });
    ASSERT_EQ(study->GetChildren().size(), 1U);
    EXPECT_THAT(FindImageChanges(*study, profile, 5s).added, testing::SizeIs(1));
}
