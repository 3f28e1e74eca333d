#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraDataModel/BuiltInProtocols/BuiltInProtocolTable.h"
#include "LumedraDataModel/BuiltInProtocols/ViewPortWord.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

namespace {

using OverlayConfigurations = DMVectorManager<DMDicomOverlayConfiguration>;

// Makes protocols from their drawings.
class ProtocolBuilder {
public:
    ProtocolBuilder(const OverlayConfigurations& overlayConfigurations, const DMWindowLevelManager& presets)
        : overlayConfigurations(overlayConfigurations), presets(presets) {}

    DMHangingProtocol Build(const BuiltInProtocol& drawing) const;

private:
    DMHangingProtocolMonitor BuildMonitor(std::string_view modality, std::string_view drawing) const;
    DMHangingProtocolMonitorViewPort BuildViewPort(std::string_view modality, std::string_view drawing) const;
    DMViewPortPresentationState BuildState(const ViewPortStyle& style) const;
    DMDicomOverlayConfiguration* FindOverlayConfiguration(const ViewPortStyle& style) const;
    const DMWindowLevel* FindWindowPreset(const ViewPortStyle& style) const;

    const OverlayConfigurations& overlayConfigurations;
    const DMWindowLevelManager& presets;
};

DMHangingProtocol ProtocolBuilder::Build(const BuiltInProtocol& drawing) const {
    const auto& [modality, bodyParts] = drawing.examination;
    DMHangingProtocol protocol{std::string(drawing.name)};
    for (const auto monitor : drawing.monitors)
        if (!monitor.empty())
            protocol.AddMonitor(BuildMonitor(modality, monitor));
    auto& criteria = protocol.mMatchingCriteria;
    criteria.AddCriterium({tag::Modality, CriteriumOperator::Contains, {std::string(modality)}});
    if (!bodyParts.empty())
        criteria.AddCriterium({tag::BodyPartExamined, CriteriumOperator::Contains, SplitString(bodyParts, '\\')});
    return protocol;
}

DMHangingProtocolMonitor ProtocolBuilder::BuildMonitor(std::string_view modality, std::string_view drawing) const {
    DMHangingProtocolMonitor::ViewPorts viewPorts;
    const auto rows = SplitString(drawing, '/');
    for (const auto& row : rows)
        for (const auto& viewPort : SplitString(row, '|'))
            viewPorts.push_back(BuildViewPort(modality, viewPort));
    const auto columns = viewPorts.size() / rows.size();
    return {true, static_cast<int>(rows.size()), static_cast<int>(columns), true, std::move(viewPorts)};
}

DMHangingProtocolMonitorViewPort ProtocolBuilder::BuildViewPort(std::string_view modality,
                                                                std::string_view drawing) const {
    DMCriteriumCollection criteria;
    ViewPortStyle style;
    for (const auto& text : SplitString(drawing, ' ')) {
        if (text.empty())
            continue;
        const auto& word = GetViewPortWord(modality, text);
        for (const auto& criterium : word.criteria)
            criteria.AddCriterium(criterium);
        style = word.style.value_or(style);
    }
    return DMHangingProtocolMonitorViewPort(std::move(criteria), BuildState(style));
}

DMViewPortPresentationState ProtocolBuilder::BuildState(const ViewPortStyle& style) const {
    DMViewPortPresentationState state;
    state.SetDicomOverlayConfiguration(FindOverlayConfiguration(style));
    state.SetImageAlignment(style.alignment);
    state.ShowOverlay(OverlayType::Annotations, !style.isScout);
    state.ShowOverlay(OverlayType::ScoutLines, style.isScout);
    if (const auto* preset = FindWindowPreset(style))
        state.SetWindowLevel(*preset);
    return state;
}

DMDicomOverlayConfiguration* ProtocolBuilder::FindOverlayConfiguration(const ViewPortStyle& style) const {
    const auto found = std::ranges::find_if(overlayConfigurations, [&](const auto& configuration) {
        return !style.overlayConfiguration || configuration->HasName(platform::LoadString(*style.overlayConfiguration));
    });
    return found == overlayConfigurations.end() ? nullptr : found->get();
}

const DMWindowLevel* ProtocolBuilder::FindWindowPreset(const ViewPortStyle& style) const {
    for (const auto name : style.windowPresets)
        if (const auto* preset = dynamic_cast<DMWindowLevel*>(presets.FindByName(platform::LoadString(name))))
            return preset;
    return nullptr;
}

void CreateGridHangingProtocol(DMHangingProtocolManager& manager, int rows, int columns, std::size_t monitorCount,
                               const std::string& name) {
    const DMHangingProtocolMonitor monitor(true, rows, columns, true);
    const DMHangingProtocol::Monitors monitors(monitorCount, monitor);
    manager.AddHangingProtocol({monitors, name});
}

} // namespace

void CreateDefaultHangingProtocols(DMHangingProtocolManager& manager,
                                   const OverlayConfigurations& overlayConfigurations,
                                   const DMWindowLevelManager& presets, std::size_t usableMonitors) {
    LogTrace(LogLevel::Debug, "Creating default Hanging Protocols.\n");
    const ProtocolBuilder builder(overlayConfigurations, presets);
    for (const auto& protocol : builtInProtocols)
        manager.AddHangingProtocol(builder.Build(protocol));
    CreateGridHangingProtocol(manager, 1, 1, usableMonitors, plainGrid);
    CreateGridHangingProtocol(manager, 2, 2, usableMonitors, "2 X 2");
    CreateGridHangingProtocol(manager, 1, 2, usableMonitors, "1 X 2");
    CreateGridHangingProtocol(manager, 2, 1, usableMonitors, "2 X 1");
}

const DMHangingProtocol& AddPlainGrid(DMHangingProtocolManager& manager, std::size_t monitors) {
    std::string name = plainGrid;
    for (int number = 2; !manager.IsNameAvailable(name); ++number)
        name = plainGrid + " (" + std::to_string(number) + ")";
    CreateGridHangingProtocol(manager, 1, 1, monitors, name);
    return *manager.GetHangingProtocolByName(name);
}
