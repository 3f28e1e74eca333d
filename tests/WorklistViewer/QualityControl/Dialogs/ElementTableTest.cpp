#include "WorklistViewer/QualityControl/Dialogs/ElementTable.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <gtest/gtest.h>

namespace {

QString GetText(const ElementTable& table, int row, const QString& caption) {
    for (int column = 0; column < table.columnCount(); ++column)
        if (table.headerItem()->text(column) == caption && !table.isColumnHidden(column))
            return table.topLevelItem(row)->text(column);
    return "(no such column)";
}

TEST(ElementTable, ShowsWhatTellsElementsApartAndForgetsThoseThatHaveGone) {
    DMWorkList workList;
    for (const auto* const name : {"Hansen^Anna", "Hansen^Anne"}) {
        workList.AddChild(std::make_unique<DMDicomTreeElement>(level::Patient));
        auto& patient = *workList.GetChildren().back();
        patient.SetAttributeValue(tag::PatientName, name);
        patient.AddChild(std::make_unique<DMDicomTreeElement>(level::Study));
        patient.GetChildren().back()->SetAttributeValue(tag::StudyDate, "20240311");
        patient.GetChildren().back()->SetAttributeValue(tag::InstanceNumber, "1");
    }
    ElementTable table;
    table.SetElements(workList.GetPatients());

    EXPECT_EQ(GetText(table, 1, "Patients Name"), "Hansen, Anne");
    EXPECT_EQ(GetText(table, 1, "StudyDate"), FormatDicomDate("20240311").c_str()); // as in the work list
    EXPECT_EQ(GetText(table, 1, "Patient ID"), "(no such column)");                 // nobody has one
    EXPECT_EQ(GetText(table, 1, "InstanceNumber"), "(no such column)");             // for images only
    EXPECT_EQ(table.GetCurrent(), nullptr);

    table.setCurrentItem(table.topLevelItem(1));
    EXPECT_EQ(table.GetCurrent(), workList.GetPatients()[1]);
    workList.RemoveAllChildren();
    EXPECT_EQ(table.GetCurrent(), nullptr);
}

} // namespace
