#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationsSetting.h"

#include "LumedraDataModel/Settings/ReferenceUpdate.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

namespace {

constexpr const char* countName = "numberOfDicomOverlayConfigurations";
constexpr const char* itemsKey = "DicomOverlayDataObjects";
constexpr const char* itemCountName = "numberOfDicomOverlayDataObjects";

void ExchangeItem(DMRegistryRecord& record, DMDicomOverlayData& item) {
    record.Exchange("x", item.x);
    record.Exchange("y", item.y);
    record.Exchange("Color", item.color);
    record.Exchange("DicomTag", item.dicomTag);
    record.Exchange("Alignment", item.alignment, TextAlignment::Left, TextAlignment::Right);
    record.Exchange("Opaque", item.opaque);
    record.Exchange("Extended", item.extended);
    record.Exchange("FontOutline", item.fontOutline);
    record.Exchange("Rect", item.rectangle);
    record.Exchange("Font", item.font);
    record.Exchange("SuffixString", item.suffix);
    record.Exchange("PrefixString", item.prefix);
    record.Exchange("FormatString", item.formatString);
    if (!record.IsLoading() || record.HasValue("RoundedOff")) { // older settings lack both
        record.Exchange("RoundedOff", item.roundedOff);
        record.Exchange("RoundOffDigits", item.roundOffDigits);
    }
}

void Exchange(DMRegistryRecord& record, DMDicomOverlayConfiguration& configuration) {
    std::string name = configuration.GetName();
    record.Exchange("configurationName", name);
    configuration.SetName(name);
    bool hasAutoScaleFont = configuration.HasAutoScaleFont();
    record.Exchange("autoScaleFont", hasAutoScaleFont);
    configuration.SetAutoScaleFont(hasAutoScaleFont);
}

void SaveItems(DMRegistryRecord& record, std::vector<DMDicomOverlayData>& items) {
    if (items.empty())
        return;
    record.ExchangeKey(itemsKey, [&](DMRegistryRecord& list) {
        list.ExchangeList(itemCountName, static_cast<int>(items.size()), [&](DMRegistryRecord& element, int index) {
            ExchangeItem(element, items[static_cast<std::size_t>(index)]);
        });
    });
}

// Items begin as copies of the blank one.
void LoadItems(DMRegistryRecord& record, std::vector<DMDicomOverlayData>& items, const DMDicomOverlayData& blank) {
    if (record.GetKeyNames().empty())
        return;
    record.ExchangeKey(itemsKey, [&](DMRegistryRecord& list) {
        list.ExchangeList(itemCountName, 0,
                          [&](DMRegistryRecord& element, int) { ExchangeItem(element, items.emplace_back(blank)); });
    });
}

} // namespace

bool DMDicomOverlayConfigurationsSetting::Load() {
    const DMDicomOverlayData blank(0); // reads, and may write, settings of its own
    const auto load = [&](DMRegistryRecord& element, int) {
        auto* configuration = configurations[configurations.Add(std::make_unique<DMDicomOverlayConfiguration>(""))];
        configuration->SetPersistentKey(element.GetKey());
        Exchange(element, *configuration);
        LoadItems(element, configuration->GetItems(), blank);
    };
    DMRegistryRecord::Load(GetName(), true, [&](DMRegistryRecord& record) { record.ExchangeList(countName, 0, load); });
    return configurations.GetCount() > 0;
}

bool DMDicomOverlayConfigurationsSetting::Save() {
    std::vector<DMNamedObject*> targets;
    for (const auto& configuration : configurations)
        targets.push_back(configuration.get());
    ReferenceUpdate references("mpDicomOverlayConfiguration", targets);

    const auto save = [&](DMRegistryRecord& element, int index) {
        configurations[index]->SetPersistentKey(element.GetKey());
        Exchange(element, *configurations[index]);
        SaveItems(element, configurations[index]->GetItems());
    };
    const auto exchange = [&](DMRegistryRecord& record) {
        record.ExchangeList(countName, configurations.GetCount(), save);
        references.Store();
    };
    const bool isSaved = DMRegistryRecord::Save(GetName(), true, exchange) == platform::ERROR_SUCCESS;
    if (isSaved)
        references.Commit();
    return isSaved;
}
