#include "ImageViewer/Tools/ViewingToolSettings.h"

#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

namespace {

constexpr const char* keyName = "FrameView Settings";

ViewingToolSettings current;

// What is missing has its default.
template <class Member, class... Limits>
void ExchangeKnown(DMRegistryRecord& record, const char* name, Member& member, Limits... limits) {
    if (!record.IsLoading() || record.HasValue(name))
        record.Exchange(name, member, limits...);
}

void Exchange(DMRegistryRecord& record, ViewingToolSettings& values) {
    const auto exchange = [&](const char* name, int& value, ViewingToolSettings::Range range) {
        ExchangeKnown(record, name, value, range.lowest, range.highest);
    };
    exchange("MagnificationFactor", values.magnification, values.magnificationRange);
    exchange("MagnifierGlassSize", values.glassSize, values.sideRange);
    exchange("ShutterSize", values.shutterSize, values.sideRange);
    exchange("LightboxSize", values.lightBoxSize, values.sideRange);
    exchange("LightboxWidth", values.lightBoxWidth, values.widthRange);
    ExchangeKnown(record, "LightboxCenter", values.lightBoxCentre);
    ExchangeKnown(record, "PairedMode", values.isPairedMode);
    ExchangeKnown(record, "PairedModeEnabled", values.isPairedModeEnabled);

    const std::pair<const char*, unsigned> aids[] = {
        {"Magnifier", command::Magnifier}, {"Shutter", command::ViewingShutter}, {"Lightbox", command::LightBox}};
    for (const auto& [name, aid] : aids) {
        bool isShown = values.shownAid == aid;
        ExchangeKnown(record, name, isShown);
        if (isShown)
            values.shownAid = aid;
    }
}

} // namespace

const ViewingToolSettings& GetViewingToolSettings() {
    return current;
}

void ChangeViewingToolSettings(const ViewingToolSettings& settings) {
    current = settings;
    current.isPairedMode &= current.isPairedModeEnabled;
    DMRegistryRecord::Update(keyName, true, [](DMRegistryRecord& record) { Exchange(record, current); });
}

void LoadFrameViewToolSettings() {
    current = {};
    DMRegistryRecord::Load(keyName, true, [](DMRegistryRecord& record) { Exchange(record, current); });
}
