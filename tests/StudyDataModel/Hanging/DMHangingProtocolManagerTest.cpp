#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"
#include "StudyDataModel/WorkList/DMCurrentNewNamedObject.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(DMHangingProtocolManager, KeepsOneProtocolOfEachName) {
    DMHangingProtocolManager manager;
    EXPECT_THROW(manager.GetSelectedHangingProtocol(), DMException);
    for (const char* name : {"CT", "ct", "CT", "MR"})
        manager.AddHangingProtocol(DMHangingProtocol(name));
    ASSERT_EQ(manager.GetCount(), 3u);
    EXPECT_EQ(manager.GetHangingProtocolIndex("ct"), 1u);
    EXPECT_TRUE(manager.IsNameAvailable("Ct"));
    EXPECT_THROW(manager.GetHangingProtocolByName("Ct"), DMException);

    const auto* ct = manager.GetHangingProtocol(0);
    manager.SwapHangingProtocols(0, 2);
    EXPECT_EQ(manager.GetHangingProtocol(2), ct);
    EXPECT_THROW(manager.SwapHangingProtocols(0, 3), DMException);
    DMHangingProtocol disabled("CT");
    disabled.mbEnabled = false;
    manager.ReplaceHangingProtocol(2, disabled);
    EXPECT_FALSE(ct->mbEnabled);
    EXPECT_THROW(manager.ReplaceHangingProtocol(3, disabled), DMException);
}

TEST(DMHangingProtocolManager, TheSelectionIsAPlaceInTheList) {
    DMHangingProtocolManager manager;
    for (const char* name : {"CT", "MR", "US"})
        manager.AddHangingProtocol(DMHangingProtocol(name));
    EXPECT_EQ(manager.SelectHangingProtocol("MR"), 1u);
    EXPECT_THROW(manager.SelectHangingProtocol(3), DMException);
    EXPECT_EQ(manager.GetSelectedHangingProtocol()->GetName(), "MR");
    manager.RemoveHangingProtocol(1);
    manager.RemoveHangingProtocol(7);
    EXPECT_EQ(manager.GetSelectedHangingProtocol()->GetName(), "US");

    const DMHangingProtocolManager copy(manager);
    EXPECT_EQ(copy.GetSelectedHangingProtocol()->GetName(), "US");
    EXPECT_NE(copy.GetSelectedHangingProtocol(), manager.GetSelectedHangingProtocol());

    EXPECT_THROW(manager.SelectHangingProtocol("absent"), DMException);
    EXPECT_THROW(manager.GetSelectedHangingProtocol(), DMException);
    manager.RemoveAllHangingProtocols();
    EXPECT_EQ(manager.GetCount(), 0u);
}

TEST(DMHangingProtocolManager, KnowsWhoUsesPresetsAndOverlayConfigurations) {
    DMHangingProtocolManager manager;
    DMWindowLevelManager presets(manager);
    presets.AddManagedObject(std::make_unique<DMWindowLevel>(16, 16));
    auto* preset = dynamic_cast<DMWindowLevel*>(presets.GetManagedObjects().front().get());
    DMDicomOverlayConfiguration configuration("CT");
    DMViewPortPresentationState state;
    state.SetWindowLevelPreset(preset);
    state.SetDicomOverlayConfiguration(&configuration);
    DMHangingProtocolMonitor monitor(true, 2, 2, true);
    monitor.GetViewPortAt(1).mViewPortPresentationState = state;
    monitor.GetViewPortAt(2).mViewPortPresentationState = state;
    manager.AddHangingProtocol(DMHangingProtocol("MR"));
    manager.AddHangingProtocol(DMHangingProtocol({monitor}, "CT"));

    const auto* user = manager.GetHangingProtocol(1);
    for (const DMNamedObject* object :
         {static_cast<DMNamedObject*>(preset), static_cast<DMNamedObject*>(&configuration)})
        EXPECT_THAT(manager.FindUsers(*object), ElementsAre(user, user)) << "once for each viewport";
    EXPECT_FALSE(presets.RemoveManagedObject(preset));
    manager.ReplaceHangingProtocol(1, DMHangingProtocol("CT"));
    EXPECT_TRUE(presets.RemoveManagedObject(preset)) << "copies, such as those of views, do not count";
    EXPECT_EQ(state.GetWindowLevelPreset(), nullptr);
    EXPECT_EQ(monitor.GetViewPortAt(1).mViewPortPresentationState.GetWindowLevelPreset(), nullptr);
}

TEST(DMWindowLevelManager, CopiesAndFindsPresets) {
    DMHangingProtocolManager protocols;
    DMWindowLevelManager manager(protocols);
    auto item = std::make_unique<DMWindowLevel>(16, 16);
    DMWindowLevel lung(-600, 1500);
    lung.SetName("Lung");
    EXPECT_TRUE(manager.CopyItem(lung, *item));
    EXPECT_FALSE(manager.CopyItem(DMHangingProtocol(), *item));
    EXPECT_EQ(*item, lung);
    const auto* added = item.get();
    manager.AddManagedObject(std::move(item));
    EXPECT_EQ(manager.FindByName("Lung"), added);
    EXPECT_EQ(manager.FindByName("lung"), nullptr);
    EXPECT_FALSE(manager.RemoveManagedObject(&lung)) << "it is not in the list";
}

TEST(DMCurrentNewNamedObject, ChangesTheManagerOnlyWhenApplied) {
    DMHangingProtocolManager protocols;
    DMWindowLevelManager manager(protocols);
    const auto edit = [&](DMNamedObject* current, const char* newName) {
        DMCurrentNewNamedObject pair{current, newName ? std::make_unique<DMWindowLevel>(16, 16) : nullptr};
        if (newName)
            pair.newObject->SetName(newName);
        return pair;
    };
    edit(nullptr, "cancelled");
    EXPECT_EQ(manager.FindByName("cancelled"), nullptr);
    EXPECT_TRUE(edit(nullptr, "Bone").ApplyTo(manager));
    auto* bone = manager.FindByName("Bone");
    ASSERT_NE(bone, nullptr);
    EXPECT_TRUE(edit(bone, "Lung").ApplyTo(manager));
    EXPECT_EQ(manager.FindByName("Lung"), bone);
    DMHangingProtocol user({{true, 1, 1, true}}, "CT");
    auto& state = user.GetMonitor(0).GetViewPortAt(0).mViewPortPresentationState;
    state.SetWindowLevelPreset(dynamic_cast<DMWindowLevel*>(bone));
    protocols.AddHangingProtocol(user);
    EXPECT_FALSE(edit(bone, nullptr).ApplyTo(manager));
    protocols.RemoveAllHangingProtocols();
    EXPECT_TRUE(edit(bone, nullptr).ApplyTo(manager));
    EXPECT_TRUE(manager.GetManagedObjects().empty());
}
