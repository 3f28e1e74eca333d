#include "LumedraGUI/Frames/FrameConfiguration.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPManagerEditDialog.h"
#include "LumedraGUI/Dialogs/OtherPrograms/EditIntegration.h"
#include "LumedraGUI/Dialogs/Workstation/EditPrinters.h"
#include "LumedraGUI/Dialogs/Workstation/EditVirtualMonitors.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Windows/WaitCursor.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

const platform::CommandMap& FrameConfiguration::GetCommandMap() const {
    using Configuration = FrameConfiguration;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::EditHangingProtocols, &Configuration::OnHangingProtocols},
            {command::EditCurrentHangingProtocol, &Configuration::OnCurrentHangingProtocol},
            {command::EditVirtualMonitors, &Configuration::OnVirtualMonitors},
            {command::MapVirtualMonitors, &Configuration::OnMapVirtualMonitors},
            {command::ConfigureBarcodeReader, &Configuration::Open<ConfigureBarcodeReader>},
            {command::ConfigureDictation, &Configuration::Open<ConfigureDictation>},
            {command::Select3DViewer, &Configuration::Open<Select3DViewer>},
            {command::ConfigureVoxar, &Configuration::Open<ConfigureVoxar>},
            {command::ConfigureTerarecon, &Configuration::Open<ConfigureTerarecon>},
            {command::ConfigureGenericScp, &Configuration::Open<ConfigureGenericScp>},
            {command::SetLogLevel, &Configuration::Open<ConfigureLogLevel>},
            {command::EditPrinters, &Configuration::OnPrinters},
        });
    return map;
}

template <void edit(QWidget* parent)>
void FrameConfiguration::Open() {
    edit(&frame);
}

void FrameConfiguration::OnVirtualMonitors() {
    EditVirtualMonitors(frame.GetLumedraDocument(), &frame);
}

void FrameConfiguration::OnMapVirtualMonitors() {
    MapVirtualMonitors(frame.GetLumedraDocument(), &frame);
}

void FrameConfiguration::OnPrinters() {
    EditPrinters(frame.GetLumedraDocument().GetPrinters(), &frame);
}

void FrameConfiguration::OnHangingProtocols() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    DMHPManagerEditDialog dialog(document, &frame);
    if (dialog.DoModal() != platform::IDOK)
        return;
    const platform::WaitCursor wait;
    DMHangingProtocolManager& protocols = document.GetHangingProtocolManager();
    const std::string selected = protocols.GetSelectedHangingProtocol()->GetName();
    protocols = dialog.GetHangingProtocolManager();
    protocols.SelectHangingProtocol(0);
    document.GetSettings().SaveHangingProtocols();

    const auto& matching = document.GetHanging().FindMatchingHangingProtocols(true);
    const auto same = std::ranges::find_if(matching, [&](const auto& protocol) { return protocol.HasName(selected); });
    if (same != matching.end())
        protocols.SelectHangingProtocol(same->GetName());
    else
        document.GetHanging().SelectMatchingHangingProtocol();
    document.UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}

void FrameConfiguration::OnCurrentHangingProtocol() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    const int selected = document.GetHangingProtocolManager().mSelectedHangingProtocolIndex;
    EditHangingProtocol(document, static_cast<std::size_t>(selected), &frame);
}
