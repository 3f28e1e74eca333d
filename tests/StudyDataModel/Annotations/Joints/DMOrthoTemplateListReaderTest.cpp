#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateListReader.h"

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataVisitor.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"
#include "StudyDataModel/Annotations/TemplateFolder.h"
#include "StudyDataModel/LoggedText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class TemplateListTest : public testing::Test, DMOrthoTemplateDataVisitor {
protected:
    bool Read(const std::string& content) {
        DMOrthoTemplateListReader reader(folder.Write("Template.ini", content), manager);
        const bool isRead = reader.Read();
        error = reader.GetErrorText();
        manager.Accept(*this);
        return isRead;
    }
    void Visit(const DMOrthoTemplateData& data) override {
        templates.push_back(data.GetId().ToString() + " " + data.GetDisplayName());
    }

    TemplateFolder folder;
    DMOrthoTemplateManager manager;
    std::vector<std::string> templates;
    std::string error;
};

} // namespace

TEST_F(TemplateListTest, ValidLinesBecomeTemplates) {
    EXPECT_TRUE(Read("Version=1.0\r\n"
                     "* a comment\r\n"
                     "\r\n"
                     "1 - Hip/x/cemented/X200/left/ap/cup:x:52:cup52\r\n"
                     "1 - Hip//cementless/M\xfcller/right/lateral/stem::12 mm:s12\n" // from an old system
                     "2 - Knee/x/cemented/K/left/ap/stem:x:3:tibia\r\n"
                     "2 - Knee/x/cemented/K/left/ap/cup:x:3:femur"));
    EXPECT_THAT(templates,
                ElementsAre("X200,c,l,a,cup52 52", "K,f,l,a,femur 3", "Müller,s,r,l,s12 12 mm", "K,t,l,a,tibia 3"));
}

TEST_F(TemplateListTest, OtherLinesArePassedOver) {
    EXPECT_TRUE(Read("Version=1.0\n"
                     "1 - Hip/x/cemented/X200/Left/ap/cup:x:52:cup52\n"
                     "1 - Hip/x/uncemented/X200/left/ap/cup:x:52:cup52\n"
                     "1 - Hip/x/cemented/X200/left/ap/cup:x:52:cup52:x\n"
                     "1 - Hip/x/cemented/X200/left/ap/cup:x:52:cup52/x\n"
                     "3 - Hip/x/cemented/X200/left/ap/cup:x:52:cup52\n"
                     "1 - Hip/x/cemented/X200/left/pa/cup:x:52:cup52\n"
                     " * no comment\n"));
    EXPECT_THAT(templates, ElementsAre());
}

TEST_F(TemplateListTest, UserIsToldOfTemplatesWithOneIdentity) {
    EXPECT_TRUE(Read("Version=1.0\n"
                     "1 - Hip/x/cemented/X200/left/ap/cup:x:52:cup52\n"
                     "1 - Hip/y/cementless/X200/left/ap/cup:y:53:cup52\n"));
    EXPECT_THAT(templates, ElementsAre("X200,c,l,a,cup52 52"));
    EXPECT_EQ(error, "Template list file contains multiple templates with the following properties:\n"
                     "    Device name: X200\n    Component type: Cup\n    Side: Left\n    Image orientation: AP\n"
                     "    File name: cup52\nOnly one of these templates will be available.");
}

// An annotation that held such a name could not be read again.
TEST_F(TemplateListTest, NamesThatCannotBeStoredAreRefused) {
    const std::string log = LoggedBy([&] {
        EXPECT_TRUE(Read("Version=1.0\n"
                         "1 - Hip/x/cemented/X200, long/left/ap/cup:x:52:cup52\n"
                         "1 - Hip/x/cemented/X200/left/ap/cup:x:52:cup'52\n"));
    });
    EXPECT_THAT(templates, ElementsAre());
    EXPECT_THAT(log, HasSubstr("X200, long"));
    EXPECT_THAT(log, HasSubstr("cup'52"));
}

TEST_F(TemplateListTest, ListWithoutTheRightBeginningIsRefused) {
    const std::string valid = "\n1 - Hip/x/cemented/X200/left/ap/cup:x:52:cup52\n";
    EXPECT_FALSE(Read(""));
    EXPECT_THAT(error, HasSubstr("Invalid template list file:\r\n/"));
    for (const char* beginning : {"Version=1.0 ", "version=1.0", "* comment\nVersion=1.0"}) {
        EXPECT_FALSE(Read(beginning + valid));
        EXPECT_THAT(error, HasSubstr("Template list file has wrong version:\r\n/")) << beginning;
    }
    EXPECT_THAT(templates, ElementsAre());

    DMOrthoTemplateListReader missing("C:\\missing\\Template.ini", manager);
    EXPECT_FALSE(missing.Read());
    EXPECT_EQ(missing.GetErrorText(), "Unable to open template list file:\r\nC:\\missing\\Template.ini");
}
