#include "StudyDataModel/Workflows/WorkflowTest.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class DMSetWorkflowTest : public WorkflowTest {
protected:
    DMSetWorkflowTest() { Query(workList); }

    Observer Set(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value,
                 DMMessengerSet::Merge merge = {}) {
        archive.Order("forget");
        auto observer = StartObserver();
        DMPACSWorkflowProxy::Set(element, tag, value, observer, Profile(Location()), std::move(merge));
        Wait(observer);
        return observer;
    }
    std::vector<std::string> GetStored() {
        std::vector<std::string> values;
        for (const auto& request : archive.Seen("request"))
            if (request["service"] == "annotate")
                values.push_back(request["2E151069"]);
        return values;
    }
};

} // namespace

TEST_F(DMSetWorkflowTest, TheArchiveGetsTheValueAndTheKeyOfItsElement) {
    DMImage& image = *GetImages().at(0);
    auto& study = *image.GetParent()->GetParent();
    const std::string annotations = "N\r\nT 10 20 " + std::string(2000, 'a');
    const struct {
        DMDicomTreeElement& element;
        std::uint32_t tag, keyTag;
        std::string value, service, level, field, keyField;
    } cases[] = {
        {image, tag::GraphAttribute, tag::SOPInstanceUID, annotations, "annotate", "IMAGE", "2E151069", "00080018"},
        {study, tag::Diagnosed, tag::StudyInstanceUID, "Y", "set", "STUDY", "2E151061", "0020000D"},
        {*study.GetParent(), tag::Diagnosed, tag::PatientID, "N", "set", "STUDY", "2E151061", "00100020"},
    };
    for (const auto& change : cases) {
        EXPECT_THAT(Set(change.element, change.tag, change.value)->results, ElementsAre(&change.element));
        EXPECT_EQ(change.element.GetAttributeValue(change.tag, Relatives::None, ValueForm::Stored), change.value);
        const auto request = archive.Seen("request").at(0);
        EXPECT_EQ(request["service"], change.service);
        EXPECT_EQ(request["00080052"], change.level);
        EXPECT_EQ(request[change.field], change.value);
        EXPECT_EQ(request[change.keyField], change.element.GetAttributeValue(change.keyTag));
        EXPECT_EQ(request["instance"], request[change.keyField]);
    }
}

TEST_F(DMSetWorkflowTest, WhatTheArchiveRefusesStaysAsItWas) {
    auto& study = *workList.GetStudies().at(0);
    study.SetAttributeValue(tag::Diagnosed, "N");
    archive.Order("fault set status 0x0110");
    const auto observer = Set(study, tag::Diagnosed, "Y");
    EXPECT_THAT(observer->errors, ElementsAre("The archive has failed to do this. Its log may tell why."));
    EXPECT_THAT(observer->results, IsEmpty());
    EXPECT_EQ(study.GetAttributeValue(tag::Diagnosed), "N");
    EXPECT_THAT(Set(workList, tag::Diagnosed, "Y")->errors, ElementsAre("DMPACSWorkflow::PrepareSetCriteria"));
}

TEST_F(DMSetWorkflowTest, AValueThatOthersMayHaveChangedIsMergedWithTheirs) {
    DMImage& image = *GetImages().at(0);
    const auto add = [](const std::string& letter) {
        return [=](const std::string& present) {
            return present.ends_with(letter) ? std::nullopt : std::optional(present + letter);
        };
    };
    EXPECT_THAT(Set(image, tag::GraphAttribute, "", add("ö"))->errors, IsEmpty());
    EXPECT_THAT(Set(image, tag::GraphAttribute, "", add("ü"))->errors, IsEmpty());
    EXPECT_EQ(image.GetAttributeValue(tag::GraphAttribute), "öü");
    EXPECT_THAT(Set(image, tag::GraphAttribute, "", add("ü"))->errors, IsEmpty());
    EXPECT_THAT(GetStored(), IsEmpty()) << "the archive has it";
}

// Others may have stored something there.
TEST_F(DMSetWorkflowTest, NothingIsStoredOverAValueThatCannotBeAskedFor) {
    DMImage& image = *GetImages().at(0);
    const auto overwrite = [](const std::string&) { return "mine"; };
    for (const char* fault : {"status 0xA700", "status 0xC001", "abort 0"}) {
        archive.Order(std::string("fault find ") + fault);
        EXPECT_THAT(Set(image, tag::GraphAttribute, "", overwrite)->errors, SizeIs(1)) << fault;
        EXPECT_THAT(GetStored(), IsEmpty()) << fault;
        archive.Order("clear");
    }
}
