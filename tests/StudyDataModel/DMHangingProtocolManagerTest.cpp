#include "StudyDataModel/DMHangingProtocolManager.h"

#include "LumedraInfrastructure/DMException.h"
#include "StudyDataModel/DMCurrentNewNamedObject.h"
#include "StudyDataModel/DMDicomOverlayConfiguration.h"
#include "StudyDataModel/DMWindowLevelManager.h"

#include <gtest/gtest.h>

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
    manager.UpdateHangingProtocol(disabled);
    EXPECT_FALSE(ct->mbEnabled);
    EXPECT_THROW(manager.UpdateHangingProtocol(DMHangingProtocol("US")), DMException);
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

// Whoever wants to delete a preset or an overlay configuration has to know whether a viewport still shows it.
TEST(DMHangingProtocolManager, EachViewPortCountsOnceForWhatItRefersTo) {
    DMWindowLevelManager presets;
    presets.AddManagedObject(presets.CreateItem());
    auto* preset = dynamic_cast<DMWindowLevel*>(presets.GetManagedObjects().front().get());
    DMDicomOverlayConfiguration configuration("CT");
    const auto expectUse = [&](int count, const char* when) {
        EXPECT_EQ(preset->GetUseCount(), count) << when;
        EXPECT_EQ(configuration.GetUseCount(), count) << when;
    };
    {
        DMViewPortPresentationState state;
        state.SetWindowLevelPreset(preset);
        state.SetDicomOverlayConfiguration(&configuration);
        expectUse(1, "by the state");
        DMHangingProtocolMonitor monitor(true, 2, 2, true);
        for (auto& viewPort : monitor.GetViewPorts())
            viewPort.mViewPortPresentationState = state;
        expectUse(5, "and by four viewports");
        DMHangingProtocolManager manager;
        manager.AddHangingProtocol(DMHangingProtocol({monitor}, "CT"));
        expectUse(9, "and by four of the stored protocol");
        manager.UpdateHangingProtocol(*manager.GetHangingProtocol(0));
        manager.UpdateHangingProtocol(DMHangingProtocol({monitor, monitor}, "CT"));
        expectUse(13, "which is changed in its place");
        monitor.SetMatrix(1, 1);
        expectUse(9, "without those that were replaced");
        manager.GetHangingProtocol(0)->RemoveMonitor(0);
        expectUse(5, "without the removed monitor");
        EXPECT_FALSE(presets.RemoveManagedObject(preset)) << "it is in use";
        EXPECT_EQ(presets.FindByName(""), preset);
    }
    expectUse(0, "in the end");
    EXPECT_TRUE(presets.RemoveManagedObject(preset));
    EXPECT_TRUE(presets.GetManagedObjects().empty());
}

TEST(DMWindowLevelManager, CreatesCopiesAndFindsPresets) {
    DMWindowLevelManager manager;
    EXPECT_EQ(manager.GetTypeName(), "Window Level Manager");
    EXPECT_EQ(manager.GetItemTypeName(), "Window Level");
    auto item = manager.CreateItem();
    EXPECT_EQ(dynamic_cast<DMWindowLevel&>(*item), DMWindowLevel(16, 16));
    DMWindowLevel lung(-600, 1500);
    lung.SetName("Lung");
    EXPECT_TRUE(manager.CopyItem(lung, *item));
    EXPECT_FALSE(manager.CopyItem(DMHangingProtocol(), *item));
    EXPECT_EQ(dynamic_cast<DMWindowLevel&>(*item), lung);
    const auto* added = item.get();
    manager.AddManagedObject(std::move(item));
    EXPECT_EQ(manager.FindByName("Lung"), added);
    EXPECT_EQ(manager.FindByName("lung"), nullptr);
    EXPECT_FALSE(manager.RemoveManagedObject(&lung)) << "it is not in the list";
}

TEST(DMCurrentNewNamedObject, ChangesTheManagerOnlyWhenApplied) {
    DMWindowLevelManager manager;
    const auto edit = [&](DMNamedObject* current, const char* newName) {
        DMCurrentNewNamedObject pair{current, newName ? manager.CreateItem() : nullptr};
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
    DMNamedObject user;
    user.AddReference(bone);
    EXPECT_FALSE(edit(bone, nullptr).ApplyTo(manager));
    user.RemoveReference(bone);
    EXPECT_TRUE(edit(bone, nullptr).ApplyTo(manager));
    EXPECT_TRUE(manager.GetManagedObjects().empty());
}
