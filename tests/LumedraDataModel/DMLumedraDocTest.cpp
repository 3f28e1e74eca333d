#include "LumedraDataModel/DMLumedraDoc.h"

#include "DicomDataModel/DMDicomTasking.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraInfrastructure/DMRegistry.h"
#include "Support/OrdinaryUser.h"
#include "Support/ScriptedMessageBoxes.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class DMLumedraDocTest : public testing::Test {
protected:
    ~DMLumedraDocTest() override { DMDicomTasking::DestroyInstance(); }

    static bool IsStored(const char* key, bool perUser = true) { return DMRegistry(key, {}, perUser).KeyExists(); }

    EmptySettings settings;
    test::ScriptedMessageBoxes boxes;
};

std::vector<std::string> NamesOf(const DMPACSProfileManager& manager) {
    std::vector<std::string> names;
    for (const auto& profile : manager.GetProfiles())
        names.push_back(profile->GetName());
    return names;
}

} // namespace

TEST_F(DMLumedraDocTest, BeginsWithBuiltInSettings) {
    DMLumedraDoc document;
    ASSERT_TRUE(document.OnNewDocument());
    EXPECT_THAT(document.GetPrinters().GetNames(), ElementsAre("Windows", "Bitmap", "Gif", "Jpeg", "Png", "Tiff"));
    EXPECT_EQ(document.GetWindowLevelManager().GetManagedObjects().size(), 17u);
    EXPECT_THAT(document.GetArchiveLocations().GetNames(), ElementsAre("Local"));
    EXPECT_THAT(document.GetSearchFilters().GetNames(), ElementsAre("Today", "All Archive"));
    EXPECT_THAT(document.GetPACSProfileFolders().GetNames(),
                ElementsAre("Pre Defined Profiles", "User Defined Profiles"));
    EXPECT_THAT(NamesOf(document.GetPACSProfileManager()),
                ElementsAre("Local Today", "Local All Archive", "Query Criteria"));
    EXPECT_THAT(document.GetDicomOverlayConfigurations().GetNames(),
                ElementsAre("Patient Data Left", "Patient Data Right", "CT", "MR"));
    EXPECT_EQ(document.GetHangingProtocolManager().GetCount(), 66u);
    EXPECT_EQ(document.GetSelectedHangingProtocol(), document.GetHangingProtocolManager().GetHangingProtocol(0));
    EXPECT_EQ(document.GetPACSProfileManager().GetSelectedProfile()->GetName(), "Local Today");
    EXPECT_TRUE(document.GetArchiveLocations()[0]->IsMaster());

    EXPECT_TRUE(IsStored("ArchiveLocations", false) && IsStored("DicomOverlayConfigurations"));
    EXPECT_FALSE(IsStored("PACSProfiles") || IsStored("HangingProtocolManager"));
    document.OnCloseDocument();
    EXPECT_TRUE(IsStored("PACSProfiles") && IsStored("HangingProtocolManager") && IsStored("SearchFilters"));
}
