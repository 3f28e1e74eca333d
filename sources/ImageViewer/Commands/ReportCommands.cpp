#include "ImageViewer/Commands/ReportCommands.h"

#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/OrthoOrientation.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraGUI/Dialogs/Reports/DMMammoReportTemplateDialog.h"
#include "LumedraGUI/Dialogs/Reports/DMMammoTechReportDialog.h"
#include "LumedraGUI/Dialogs/Reports/DMOrthoReportTemplate.h"
#include "LumedraGUI/Dialogs/Reports/DMWearOfTheCupReportTemplate.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"

namespace {

void AskForSelection() {
    platform::ShowMessageBox("There is more than one such measurement. Click the one that the report is to have.");
}

} // namespace

const platform::CommandMap& ReportCommands::GetCommandMap() const {
    using Commands = ReportCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::MammographyRadiologistsReport, &Commands::OnMammographyReport,
             &Commands::OnUpdateMammographyReport},
            {command::MammographyTechniciansReport, &Commands::OnMammographyReport,
             &Commands::OnUpdateMammographyReport},
            {command::HipReport, &Commands::OnHipReport, &Commands::OnUpdateHipReport},
            {command::CupWearReport, &Commands::OnCupWearReport, &Commands::OnUpdateCupWearReport},
        });
    return map;
}

// The other reports would cover the dialog.
void ReportCommands::OnMammographyReport(unsigned id) {
    constexpr unsigned reportOnPrior = 6228;
    if (!IsStudyMeant(view, reportOnPrior))
        return;
    platform::RunApplicationCommand(command::CloseReportWindow);
    platform::RunApplicationCommand(command::HideTechniciansReport);
    DMLumedraDoc& document = view.GetLumedraDocument();
    const DMImage& image = *view.GetCurrentImage();
    if (id == command::MammographyRadiologistsReport)
        DMMammoReportTemplateDialog(document, image, &view).DoModal();
    else
        DMMammoTechReportDialog(document, image, &view).DoModal();
}

void ReportCommands::OnUpdateMammographyReport(platform::CommandState& state) {
    const DMImage* const image = view.GetCurrentImage();
    state.enabled = image && view.GetLumedraDocument().AreImagesShown() && image->IsBreast();
}

void ReportCommands::OnHipReport() {
    const auto* const hips = view.GetTotalHipMeasurement();
    if (hips && AreHipsExchanged(view.GetState().GetFrame(), *hips))
        platform::ShowMessageBox("The sides of this image were corrected after the hips had been measured: right and "
                                 "left would be exchanged in the report. Delete the measurement, and measure them "
                                 "again.");
    else if (hips)
        DMOrthoReportTemplate(view.GetLumedraDocument(), *view.GetCurrentImage(), *hips, &view).DoModal();
    else
        AskForSelection();
}

void ReportCommands::OnUpdateHipReport(platform::CommandState& state) {
    state.enabled = view.IsMeasured(command::MeasureTotalHip);
}

void ReportCommands::OnCupWearReport() {
    if (const auto* const wear = view.GetCupWearMeasurement())
        DMWearOfTheCupReportTemplate(view.GetLumedraDocument(), *view.GetCurrentImage(), *wear, &view).DoModal();
    else
        AskForSelection();
}

void ReportCommands::OnUpdateCupWearReport(platform::CommandState& state) {
    state.enabled = view.IsMeasured(command::MeasureCupWearPolyethylene);
}
