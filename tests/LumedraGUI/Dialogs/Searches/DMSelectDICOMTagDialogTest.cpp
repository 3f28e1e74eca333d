#include "LumedraGUI/Dialogs/Searches/DMSelectDICOMTagDialog.h"

#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"

#include <QListWidget>
#include <QTest>

#include <gmock/gmock.h>

TEST(DMSelectDICOMTagDialog, OffersTheCommonAttributesFirst) {
    DMSelectDICOMTagDialog dialog(nullptr);
    const test::ScriptedDialogs user({[](platform::Dialog& shown) {
        auto& names = *shown.Control<QListWidget>(5705);
        EXPECT_EQ(names.currentItem()->text(), "Modality");
        names.setCurrentRow(names.count() - 1);
        test::SavePicture(shown, "select-tag");
        QTest::keyClick(&names, Qt::Key_Return);
    }});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    EXPECT_EQ(dialog.GetSelectedTagName(), "Patients Institution Residence");
}
