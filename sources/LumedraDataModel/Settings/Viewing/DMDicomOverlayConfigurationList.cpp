#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"

#include "LumedraDataModel/LoadResourceString.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationsSetting.h"
#include "LumedraDataModel/Settings/Viewing/DefaultDicomOverlayConfigurations.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <set>

namespace {

std::string Describe(const DMDicomOverlayConfiguration& configuration) {
    std::string text = LoadResourceString(text::DicomOverlayConfiguration) + ":\r\n - " + configuration.GetName() +
                       "\r\n - " + LoadResourceString(text::OverlayItems) + ":";
    for (const auto& item : configuration.GetItems())
        text += "\r\n - - " + DMPACSMetaModel::GetInstance().GetTagName(item.dicomTag).value_or("");
    return text + "\r\n";
}

} // namespace

bool DMDicomOverlayConfigurationList::LoadDicomOverlayConfigurations() {
    return DMDicomOverlayConfigurationsSetting(*this).Load();
}

void DMDicomOverlayConfigurationList::SaveDicomOverlayConfigurations() {
    RequireSaved(DMDicomOverlayConfigurationsSetting(*this).Save(),
                 "Could not write the settings while saving the dicom overlay configuration.\n");
}

void DMDicomOverlayConfigurationList::CreateDefaultDicomOverlayConfigurations() {
    ::CreateDefaultDicomOverlayConfigurations(*this);
    std::ignore = DMDicomOverlayConfigurationsSetting(*this).Save(); // else they are saved in the end
}

void DMDicomOverlayConfigurationList::UpdateDicomOverlayConfiguration(const DMDicomOverlayConfiguration& configuration,
                                                                      const DMDicomOverlayConfiguration& values) {
    Update(configuration, values);
}

bool DMDicomOverlayConfigurationList::MayRemoveDicomOverlayConfiguration(
    const DMDicomOverlayConfiguration* configuration) const {
    if (!configuration)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid pointer to a DICOM overlay configuration.\n");
    const auto& name = configuration->GetName();
    if (configuration->IsReadOnly()) {
        platform::ShowMessageBox(platform::FormatString(text::DicomOverlayReadOnly, {name}));
        return false;
    }
    const auto users = hangingProtocols.FindUsers(*configuration);
    if (users.empty())
        return true;
    std::set<std::string> userNames; // a protocol is there for each of its viewports
    for (const auto* protocol : users)
        userNames.insert("\n\t'" + protocol->GetName() + "'");
    std::string refusal = platform::FormatString(text::DicomOverlayInUse, {name, std::to_string(users.size())}) + "\n";
    for (const std::string& userName : userNames)
        refusal += userName;
    platform::ShowMessageBox(refusal);
    return false;
}

void DMDicomOverlayConfigurationList::RemoveDicomOverlayConfiguration(
    const DMDicomOverlayConfiguration* configuration) {
    if (MayRemoveDicomOverlayConfiguration(configuration))
        Remove(configuration);
}

std::vector<std::string> DMDicomOverlayConfigurationList::DescribeDicomOverlayConfigurations() const {
    std::vector<std::string> texts;
    std::ranges::transform(*this, std::back_inserter(texts),
                           [](const auto& configuration) { return Describe(*configuration); });
    return texts;
}
