#include "WorklistViewer/QualityControl/QualityControlCommands.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Support/ScriptedDialogs.h"
#include "WorklistViewer/QualityControl/LogIn.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

#include <QLineEdit>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The work list shows all patients; the selected profile asks the archive.
class QualityControlCommandsTest : public QualityControlTest {
protected:
    QualityControlCommandsTest() {
        document.OnNewDocument();
        auto& locations = document.GetArchiveLocations();
        locations.UpdateArchiveLocation(*locations[0], location);
        document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(locations[0]);
        FillWorkList();
    }

    void FillWorkList() {
        DMWorkList& list = document.GetWorkList();
        list.RemoveAllChildren();
        list.ClearQueriedStudyUids();
        DMQCActionEdit::QueryElementAndWait(
            list, {"", document.GetArchiveLocations()[0], nullptr, nullptr, DMSelectionFilter(), false, true, false});
        list.SetSelected(false, false, true);
    }

    void Select(const std::string& patientId, std::size_t studies) {
        for (auto* const study : document.GetWorkList().GetStudies())
            if (studies > 0 && GetStoredValue(*study, tag::PatientID) == patientId) {
                study->SetSelected(true, true, true);
                --studies;
            }
    }

    std::vector<unsigned> GetEnabled() {
        std::vector<unsigned> enabled;
        for (unsigned id = command::QualityControlLogin; id <= command::MoveSelectedImages; ++id)
            if (GetCommandState(commands, id).enabled)
                enabled.push_back(id);
        return enabled;
    }

    const EmptySettings settings;
    DMLumedraDoc document;
    QualityControlCommands commands{document};
};

} // namespace

TEST_F(QualityControlCommandsTest, AreThereForThoseWhoMayUseThem) {
    Select("A1", 1);
    EXPECT_THAT(GetEnabled(), ElementsAre(command::QualityControlLogin));
    EXPECT_EQ(GetCommandState(commands, command::QualityControlLogin).text, "&Login to Practice...");

    LogIn(archive, location, "Expert=N");
    EXPECT_THAT(GetEnabled(), ElementsAre(command::QualityControlLogout, command::ChangeStudyValues,
                                          command::ChangeValuesOfSelectedImages, command::EditPatient));
    document.SetWorkListInUse(true);
    EXPECT_THAT(GetEnabled(), ElementsAre(command::QualityControlLogout));
}

TEST_F(QualityControlCommandsTest, AnArchiveThatMovesAsksForAnotherLogin) {
    LogIn(archive, location, "Expert=Y");
    Select("A1", 1);
    EXPECT_EQ(GetCommandState(commands, command::QualityControlLogout).text, "Lo&gout from Practice...");
    document.GetArchiveLocations()[0]->SetPort(location.GetPort() + 1);
    EXPECT_THAT(GetEnabled(), ElementsAre(command::QualityControlLogout));
    EXPECT_EQ(GetCommandState(commands, command::QualityControlLogout).text,
              "Lo&gout from Practice (moved: log in again)...");
}

TEST_F(QualityControlCommandsTest, AreAboutOnePatientStudyOrSeries) {
    LogIn(archive, location, "Expert=Y");
    Select("A1", 2);
    EXPECT_THAT(GetEnabled(),
                ElementsAre(command::QualityControlLogout, command::DeletePatient, command::DeleteSelectedImages,
                            command::EditPatient, command::EditSelectedImages, command::MovePatient));
}

// She has married: whoever wants to correct the name of one study has to begin with it.
TEST_F(QualityControlCommandsTest, ThePatientIsEditedAsTheSelectedStudyTellsHim) {
    LogIn(archive, location, "Expert=Y");
    Store(samples::CrThorax({.patient = {.id = "A1", .name = "Married^Anna"}, .number = 3, .matrix = 16}));
    FillWorkList();
    for (auto* const study : document.GetWorkList().GetStudies())
        if (GetStoredValue(*study, tag::PatientName) == "Married^Anna")
            study->SetSelected(true, true, true);
    QStringList values;
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        for (const auto* const field : dialog.findChildren<QLineEdit*>())
            values << field->text();
        dialog.EndDialog(platform::IDCANCEL);
    }});
    commands.OnCmdMsg(command::EditPatient);
    EXPECT_TRUE(values.contains("Married^Anna")) << values.join(", ").toStdString();
}
