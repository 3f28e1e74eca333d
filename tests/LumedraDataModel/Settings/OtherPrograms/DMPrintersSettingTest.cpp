#include "LumedraDataModel/Settings/OtherPrograms/DMPrintersSetting.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Support/OrdinaryUser.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Pair;
using testing::UnorderedElementsAre;

class DMPrintersSettingTest : public testing::Test {
protected:
    DMPrintersSettingTest() {
        test::ClearSettings();
        DestroyPermission();
    }
    ~DMPrintersSettingTest() override { DestroyPermission(); }

    DMPrinterConfiguration& Add(const std::string& name, const std::string& type, bool isReadOnly) {
        auto& printer = *printers[printers.Add(std::make_unique<DMPrinterConfiguration>(name))];
        printer.type = type;
        printer.SetReadOnly(isReadOnly);
        return printer;
    }
    bool Save() { return DMPrintersSetting(printers, lastSeen, defaultLayout, layouts).Save(); }

    struct Loaded {
        Loaded() { hasPrinters = DMPrintersSetting(printers, lastSeen, defaultLayout, layouts).Load(); }
        std::vector<std::string> GetNames() const {
            std::vector<std::string> names;
            for (const auto& printer : printers)
                names.push_back(printer->GetName());
            return names;
        }
        DMPrintersSetting::List printers;
        DMPrintersSetting::Entries lastSeen;
        std::string defaultLayout, layouts;
        bool hasPrinters;
    };

    DMPrintersSetting::List printers;
    DMPrintersSetting::Entries lastSeen;
    std::string defaultLayout = "1X2", layouts = "1X1\\1X2";
};

} // namespace

TEST(DMPrinterConfiguration, AddressIsATextOfFourNumbers) {
    DMPrinterConfiguration printer("P");
    EXPECT_EQ(printer.GetIPAddress(), std::nullopt);
    printer.SetIPAddress({10, 0, 300, 7});
    EXPECT_EQ(printer.ipAddress, "10.0.44.7");
    EXPECT_THAT(*printer.GetIPAddress(), ElementsAre(10, 0, 44, 7));
    printer.type = "Windows";
    EXPECT_TRUE(printer.IsType("Windows"));
    EXPECT_FALSE(printer.IsType("windows"));
}

TEST_F(DMPrintersSettingTest, DicomPrinterComesBackWithAllItsValues) {
    auto& printer = Add("Film", "DICOM", false);
    printer.isDefault = printer.trim = true;
    printer.width = 1;
    printer.height = 2;
    printer.port = 3;
    printer.minDensity = -1;
    printer.maxDensity = 300;
    printer.path = "path";
    printer.aeTitle = "AE";
    printer.ipAddress = "10.0.0.1";
    printer.priority = "HIGH";
    printer.filmSize = "8INX10IN";
    printer.border = "BLACK";
    printer.emptyImage = "WHITE";
    printer.magnification = "CUBIC";
    printer.orientation = "PORTRAIT";
    printer.smoothing = "5";
    printer.configData = "LUT=1";
    ASSERT_TRUE(Save());
    const auto form = test::StoredForm("Printing");
    EXPECT_THAT(form, UnorderedElementsAre(
                          Pair("|Number of printers", "dword:1"), Pair("device00|Name", "text:Film"),
                          Pair("device00|Type", "text:DICOM"), Pair("device00|Default", "dword:1"),
                          Pair("device00|Colour", "dword:0"), Pair("device00|Read only", "dword:0"),
                          Pair("device00|Trim", "dword:1"), Pair("device00|Width", "dword:1"),
                          Pair("device00|Height", "dword:2"), Pair("device00|Port", "dword:3"),
                          Pair("device00|Min Density", "dword:4294967295"), Pair("device00|Max Density", "dword:300"),
                          Pair("device00|Path", "text:path"), Pair("device00|AE", "text:AE"),
                          Pair("device00|IP", "text:10.0.0.1"), Pair("device00|Priority", "text:HIGH"),
                          Pair("device00|Film Size", "text:8INX10IN"), Pair("device00|Border", "text:BLACK"),
                          Pair("device00|Empty Image", "text:WHITE"), Pair("device00|magnification", "text:CUBIC"),
                          Pair("device00|Orientation", "text:PORTRAIT"), Pair("device00|Smoothing", "text:5"),
                          Pair("device00|Config Data", "text:LUT=1")));

    Loaded loaded;
    EXPECT_TRUE(loaded.hasPrinters);
    EXPECT_EQ(loaded.printers[0]->minDensity, -1);
    EXPECT_TRUE(DMPrintersSetting(loaded.printers, loaded.lastSeen, loaded.defaultLayout, loaded.layouts).Save());
    EXPECT_EQ(test::StoredForm("Printing"), form) << "what was loaded is what was saved";
}

TEST_F(DMPrintersSettingTest, OtherTypesStoreOnlyWhatTheyNeed) {
    Add("Windows", "Windows", false);
    Add("Files", "Jpeg", false).width = 1024;
    ASSERT_TRUE(Save());
    const auto form = test::StoredForm("Printing");
    EXPECT_EQ(std::ranges::count_if(form, [](const auto& entry) { return entry.first.starts_with("device00"); }), 5);
    EXPECT_EQ(std::ranges::count_if(form, [](const auto& entry) { return entry.first.starts_with("device01"); }), 8);
    const Loaded loaded;
    EXPECT_EQ(loaded.printers[1]->width, 1024);
    EXPECT_EQ(loaded.printers[1]->minDensity, -1) << "as in a new printer, in case it becomes a DICOM printer";
}

TEST_F(DMPrintersSettingTest, EachRootHasItsPrintersAndTheirNumber) {
    EXPECT_FALSE(Loaded().hasPrinters);
    Add("User A", "Jpeg", false);
    Add("Machine A", "Windows", true);
    Add("User B", "Gif", false);
    Add("Machine B", "Tiff", true);
    EXPECT_TRUE(Save());
    const auto machine = test::StoredForm("Printing", platform::RegistryRoot::LocalMachine);
    EXPECT_THAT(machine, IsSupersetOf({Pair("|Number of printers", "dword:2"), Pair("device00|Name", "text:Machine A"),
                                       Pair("device01|Name", "text:Machine B"), Pair("|Default Layout", "text:1X2"),
                                       Pair("|Layouts", "text:1X1\\1X2")}));
    const Loaded loaded;
    EXPECT_THAT(loaded.GetNames(), ElementsAre("Machine A", "Machine B", "User A", "User B"));
    EXPECT_TRUE(loaded.printers[0]->IsReadOnly());
    EXPECT_FALSE(loaded.printers[2]->IsReadOnly());
    EXPECT_EQ(loaded.defaultLayout, "1X2");
    EXPECT_EQ(loaded.layouts, "1X1\\1X2");

    // Earlier versions lost the number of the user's printers.
    DMRegistry("Printing", "Number of printers", true).DeleteValue();
    EXPECT_EQ(Loaded().printers.GetCount(), 4);
}

TEST_F(DMPrintersSettingTest, WhatAnotherAdministratorHasChangedStays) {
    Add("A", "Jpeg", true);
    Add("B", "Jpeg", true);
    Save();
    Loaded other;
    other.printers[1]->width = 77;
    EXPECT_TRUE(DMPrintersSetting(other.printers, other.lastSeen, other.defaultLayout, other.layouts).Save());
    printers[0]->width = 66;
    EXPECT_TRUE(Save());
    const Loaded loaded;
    EXPECT_EQ(loaded.printers[0]->width, 66);
    EXPECT_EQ(loaded.printers[1]->width, 77);
}

TEST_F(DMPrintersSettingTest, TheDefaultIsTheOneThatAnAdministratorHasChosenLast) {
    for (const char* const name : {"A", "B", "C"})
        Add(name, "Jpeg", true);
    const auto choose = [](auto& list, int chosen) {
        for (int index = 0; index < 3; ++index)
            list[index]->isDefault = index == chosen;
    };
    const auto getDefaults = [] {
        std::vector<std::string> names;
        const Loaded loaded;
        for (const auto& printer : loaded.printers)
            if (printer->isDefault)
                names.push_back(printer->GetName());
        return names;
    };
    choose(printers, 0);
    Save();
    Loaded other;
    choose(other.printers, 1);
    EXPECT_TRUE(DMPrintersSetting(other.printers, other.lastSeen, other.defaultLayout, other.layouts).Save());
    printers[0]->width = 66;
    Save();
    EXPECT_THAT(getDefaults(), testing::ElementsAre("B"));
    other.printers[0]->width = 77;
    EXPECT_TRUE(DMPrintersSetting(other.printers, other.lastSeen, other.defaultLayout, other.layouts).Save());
    choose(printers, 2);
    Save();
    EXPECT_THAT(getDefaults(), testing::ElementsAre("C"));
    EXPECT_EQ(Loaded().printers[0]->width, 77);
}

TEST_F(DMPrintersSettingTest, OrdinaryUsersChangeOnlyTheirOwn) {
    Add("Shared", "Windows", true);
    Save();
    const auto machine = test::StoredForm("Printing", platform::RegistryRoot::LocalMachine);

    const test::OrdinaryUser user;
    DestroyPermission();
    Add("Shared", "Jpeg", false);
    Add("Mine", "Jpeg", false);
    defaultLayout = "4X5";
    EXPECT_TRUE(Save());
    EXPECT_EQ(test::StoredForm("Printing", platform::RegistryRoot::LocalMachine), machine);
    EXPECT_THAT(test::StoredForm("Printing"), Contains(Pair("|Default Layout", "text:4X5")));
    Loaded loaded;
    EXPECT_THAT(loaded.GetNames(), ElementsAre("Shared", "Mine"));
    EXPECT_EQ(loaded.defaultLayout, "1X2") << "the machine's layouts come first";

    EXPECT_TRUE(DMPrintersSetting(loaded.printers, loaded.lastSeen, loaded.defaultLayout, loaded.layouts).Save());
    EXPECT_THAT(test::StoredForm("Printing"), Contains(Pair("|Number of printers", "dword:2"))) << "one is hidden";
}

TEST_F(DMPrintersSettingTest, TheUsersOwnDefaultOutlivesTheProgram) {
    Add("Shared", "Windows", true).isDefault = true;
    Add("Mine", "DICOM", false);
    Save();
    const auto choose = [](int chosen) {
        Loaded loaded;
        for (const int index : {0, 1})
            loaded.printers[index]->isDefault = index == chosen;
        EXPECT_TRUE(DMPrintersSetting(loaded.printers, loaded.lastSeen, loaded.defaultLayout, loaded.layouts).Save());
        const Loaded next;
        for (const int index : {0, 1})
            EXPECT_EQ(next.printers[index]->isDefault, index == chosen) << index;
        EXPECT_THAT(test::StoredForm("Printing", platform::RegistryRoot::LocalMachine),
                    Contains(Pair("device00|Default", "dword:1")))
            << "for all others";
    };
    const auto changeHisMind = [&] {
        for (const int chosen : {1, 0, 1})
            choose(chosen);
    };
    changeHisMind();
    const test::OrdinaryUser user;
    DestroyPermission();
    changeHisMind();
}
