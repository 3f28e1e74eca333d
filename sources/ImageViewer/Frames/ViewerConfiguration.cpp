#include "ImageViewer/Frames/ViewerConfiguration.h"

#include "ImageViewer/Dialogs/DMDicomOverlayDialog.h"
#include "ImageViewer/Dialogs/DMImageReductionDialog.h"
#include "ImageViewer/Dialogs/DMModalityListDialog.h"
#include "ImageViewer/Dialogs/DMWindowLevelDialog.h"
#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Views/DMPixelManager.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "LumedraDataModel/Settings/Viewing/DMImageReductionSetting.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraGUI/Dialogs/Common/EditList.h"
#include "LumedraGUI/Dialogs/Workstation/EditDisplaySettings.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

namespace {

std::vector<std::string> GetNames(const DMWindowLevelManager& presets) {
    std::vector<std::string> names;
    for (const auto& preset : presets.GetManagedObjects())
        names.push_back(preset->GetName());
    return names;
}

DMWindowLevel& FindPreset(const DMWindowLevelManager& presets, const std::string& name) {
    return dynamic_cast<DMWindowLevel&>(*presets.FindByName(name));
}

bool MayRemovePreset(DMLumedraDoc& document, const std::string& name) {
    const DMWindowLevel& preset = FindPreset(document.GetWindowLevelManager(), name);
    const auto users = document.GetHangingProtocolManager().FindUsers(preset);
    if (!users.empty())
        platform::ShowMessageBox("\"" + name + "\" stays, because the hanging protocol \"" + users.front()->GetName() +
                                 "\" uses it.");
    return users.empty();
}

} // namespace

const platform::CommandMap& ViewerConfiguration::GetCommandMap() const {
    using Configuration = ViewerConfiguration;
    static const platform::CommandMap map(CommandTarget::GetCommandMap(),
                                          {
                                              {command::DisplaySettings, &Configuration::OnDisplaySettings},
                                              {command::EditWindowLevelPresets, &Configuration::OnWindowLevelPresets},
                                              {command::EditDicomOverlays, &Configuration::OnDicomOverlays},
                                              {command::ImageReduction, &Configuration::OnImageReduction},
                                              {command::ConfigurePictorialIndex, &Configuration::OnPictorialIndex},
                                              {command::ConfigureNavigation, &Configuration::OnNavigation},
                                          });
    return map;
}

void ViewerConfiguration::OnDisplaySettings() {
    EditDisplaySettings(frame.GetLumedraDocument(), &frame);
}

void ViewerConfiguration::OnWindowLevelPresets() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    DMWindowLevelManager& presets = document.GetWindowLevelManager();
    const auto edit = [&](DMWindowLevel& preset) {
        auto otherNames = GetNames(presets);
        std::erase(otherNames, preset.GetName());
        DMWindowLevelDialog dialog(preset, std::move(otherNames), &frame);
        if (dialog.DoModal() != platform::IDOK)
            return false;
        dialog.ApplyTo(preset);
        return true;
    };
    // Viewports refer to presets by their place in the list, so both are saved together.
    const auto save = [&] { document.GetSettings().SaveHangingProtocols(); };
    EditList({
                 .caption = "Window Level Presets",
                 .getNames = [&] { return GetNames(presets); },
                 .getDescriptions =
                     [&] {
                         std::vector<std::string> descriptions;
                         for (const auto& preset : presets.GetManagedObjects())
                             descriptions.push_back(preset->GetDescription());
                         return descriptions;
                     },
                 .mayRemove = [&](const std::string& name) { return MayRemovePreset(document, name); },
                 .remove =
                     [&](const std::string& name) {
                         presets.RemoveManagedObject(&FindPreset(presets, name));
                         save();
                     },
                 .create =
                     [&] {
                         auto preset = std::make_unique<DMWindowLevel>(40, 400);
                         if (!edit(*preset))
                             return;
                         presets.AddManagedObject(std::move(preset));
                         save();
                     },
                 .edit =
                     [&](const std::string& name) {
                         DMWindowLevel& preset = FindPreset(presets, name);
                         if (!edit(preset))
                             return;
                         document.GetHangingProtocolManager().TakeWindowOf(preset);
                         save();
                     },
             },
             &frame);
}

// The user sees each change in the open viewports at once.
void ViewerConfiguration::OnDicomOverlays() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    DMDicomOverlayConfigurationList& configurations = document.GetDicomOverlayConfigurations();
    EditList({
                 .caption = platform::LoadString(text::DicomOverlayConfiguration),
                 .getNames = [&] { return configurations.GetNames(); },
                 .getDescriptions = [&] { return configurations.DescribeDicomOverlayConfigurations(); },
                 .mayRemove =
                     [&](const std::string& name) {
                         return configurations.MayRemoveDicomOverlayConfiguration(
                             configurations.FindDicomOverlayConfiguration(name));
                     },
                 .remove =
                     [&](const std::string& name) {
                         configurations.DeleteDicomOverlayConfiguration(name);
                         document.GetSettings().SaveHangingProtocols();
                         document.UpdateAllViews(nullptr, hint::PresentationOutdated);
                     },
                 .create = [&] { EditDicomOverlayConfiguration(DMDicomOverlayConfiguration({})); },
                 .edit =
                     [&](const std::string& name) {
                         if (const auto* const edited = configurations.FindDicomOverlayConfiguration(name))
                             EditDicomOverlayConfiguration(*edited);
                     },
             },
             &frame);
}

void ViewerConfiguration::EditDicomOverlayConfiguration(const DMDicomOverlayConfiguration& edited) {
    DMDicomOverlayConfigurationList& configurations = frame.GetLumedraDocument().GetDicomOverlayConfigurations();
    auto otherNames = configurations.GetNames();
    if (configurations.FindDicomOverlayConfiguration(edited.GetName()) == &edited)
        std::erase(otherNames, edited.GetName());
    DMDicomOverlayDialog dialog(edited, std::move(otherNames), &frame);
    if (dialog.DoModal() != platform::IDOK)
        return;
    configurations.UpdateDicomOverlayConfiguration(edited, dialog.GetConfiguration());
    frame.GetLumedraDocument().GetSettings().SaveHangingProtocols();
    TellDicomOverlay(*configurations.FindDicomOverlayConfiguration(dialog.GetConfiguration().GetName()));
}

void ViewerConfiguration::TellDicomOverlay(const DMDicomOverlayConfiguration& configuration) {
    DMDicomOverlayHint hint(configuration);
    frame.GetLumedraDocument().UpdateAllViews(nullptr, hint::DicomOverlayChanged, &hint);
}

void ViewerConfiguration::OnImageReduction() {
    DMImageReductionConfiguration& reduction = GetImageReductionConfiguration();
    DMImageReductionDialog dialog(reduction, &frame);
    if (dialog.DoModal() != platform::IDOK)
        return;
    reduction = dialog.GetConfiguration();
    if (!DMImageReductionSetting(reduction).Save())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The image reduction could not be stored.\n");
}

void ViewerConfiguration::OnPictorialIndex() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    DMPictorialIndexConfiguration edited = document.GetPictorialIndexConfiguration();
    DMPictorialIndexConfigurationEditDialog dialog(edited.GetModalityList(), &frame);
    if (dialog.DoModal() != platform::IDOK)
        return;
    edited.SetModalityList(dialog.GetModalities());
    document.GetSettings().SetPictorialIndexConfiguration(edited);
    frame.RefreshPictorialIndex();
}

void ViewerConfiguration::OnNavigation() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    DMNavigationConfiguration edited = document.GetNavigationConfiguration();
    DMNavigationConfigurationEditDialog dialog(edited.GetModalityList(), &frame);
    if (dialog.DoModal() != platform::IDOK)
        return;
    edited.SetModalityList(dialog.GetModalities());
    document.GetSettings().SetNavigationConfiguration(edited);
}
