#include "LumedraGUI/Dialogs/Workstation/DMPrinterConfig.h"
#include "Platform/Dialogs/ControlText.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedDialogs.h"

#include <QComboBox>
#include <QPushButton>

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr int nameEdit = 5771, typeList = 5778, widthEdit = 5769, spoolEdit = 5776, portEdit = 5773, aeTitleEdit = 5754,
              borderList = 5755, maxDensityEdit = 5767, magnificationList = 5766, smoothingEdit = 5775;

void Choose(const platform::Dialog& dialog, int id, const char* text) {
    auto& list = *dialog.Control<QComboBox>(id);
    list.setCurrentText(text);
    emit list.activated(list.currentIndex());
}

} // namespace

TEST(DMPrinterConfig, KeepsADicomPrinter) {
    DMPrinterConfiguration printer("Film");
    printer.type = "DICOM";
    printer.ipAddress = "10.0.0.7";
    printer.aeTitle = "FILM";
    printer.path = (test::SandboxFolder() / "spool").string();
    printer.border = "BLACK";
    printer.emptyImage = "128";
    printer.magnification = "CUBIC";
    printer.smoothing = "5";
    printer.priority = "HIGH";
    printer.filmSize = "14INX17IN";
    DMPrinterConfig dialog(printer, {}, nullptr);
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        EXPECT_EQ(platform::GetControlText(*dialog.Control(borderList)), "Black");
        EXPECT_EQ(platform::GetControlText(*dialog.Control(maxDensityEdit)), "");
        dialog.Control<QPushButton>(platform::IDOK)->click();
    }});
    ASSERT_EQ(dialog.DoModal(), platform::IDOK);
    const auto& kept = dialog.GetPrinter();
    EXPECT_EQ(std::tie(kept.ipAddress, kept.border, kept.emptyImage, kept.magnification, kept.smoothing, kept.priority,
                       kept.filmSize, kept.maxDensity, kept.path),
              std::tie(printer.ipAddress, printer.border, printer.emptyImage, printer.magnification, printer.smoothing,
                       printer.priority, printer.filmSize, printer.maxDensity, printer.path));
    EXPECT_TRUE(printer.IsType("DICOM"));
}

TEST(DMPrinterConfig, TellsWhatIsWrongBesideItsField) {
    const struct {
        int id;
        const char* text;
        const char* note;
    } cases[] = {
        {nameEdit, "Other", "in use"},      {widthEdit, "1023", "at least 1024"},
        {spoolEdit, "", "spool directory"}, {portEdit, "0", "port"},
        {aeTitleEdit, "", "Title"},         {borderList, "301", "301"},
        {maxDensityEdit, "black", "black"},
    };
    for (const auto& [id, text, note] : cases) {
        DMPrinterConfiguration printer("Film");
        printer.type = "DICOM";
        printer.aeTitle = "FILM";
        printer.ipAddress = "10.0.0.7";
        printer.path = "C:\\spool";
        DMPrinterConfig dialog(printer, {"Other"}, nullptr);
        const test::ScriptedDialogs user({[&, id = id, text = text, note = note](platform::Dialog& dialog) {
            platform::SetControlText(*dialog.Control(id), text);
            dialog.Control<QPushButton>(platform::IDOK)->click();
            EXPECT_THAT(test::GetFieldNote(dialog), HasSubstr(note));
            dialog.EndDialog(platform::IDCANCEL);
        }});
        EXPECT_EQ(dialog.DoModal(), platform::IDCANCEL) << text;
    }
}

TEST(DMPrinterConfig, AsksOnlyWhatTheTypeNeeds) {
    DMPrinterConfig dialog(DMPrinterConfiguration("New"), {}, nullptr);
    const auto isEnabled = [&](int id) { return dialog.Control(id)->isEnabled(); };
    EXPECT_FALSE(isEnabled(widthEdit) || isEnabled(portEdit));
    Choose(dialog, typeList, "Bitmap");
    EXPECT_TRUE(isEnabled(widthEdit) && !isEnabled(portEdit));
    Choose(dialog, typeList, "DICOM");
    EXPECT_TRUE(isEnabled(portEdit) && !isEnabled(smoothingEdit));
    Choose(dialog, magnificationList, "Cubic");
    EXPECT_TRUE(isEnabled(smoothingEdit));
}
