#include "StudyDataModel/DMFrameViewSetting.h"

#include "LumedraInfrastructure/DMRegistryRecord.h"
#include "Platform/StringTable.h"

#include <optional>

namespace {

constexpr unsigned keyName = 3290;

std::optional<DMFrameViewSetting> current; // none until somebody asks for it

void Exchange(DMRegistryRecord& record, DMFrameViewSetting& values) {
    record.Exchange(platform::LoadString(3014), values.font);
    record.Exchange(platform::LoadString(3015), values.lineThickness);
    record.Exchange(platform::LoadString(3013), values.annotationColor);
    record.Exchange(platform::LoadString(3016), values.selectedColor);
    record.Exchange(platform::LoadString(3017), values.overlayOutlining);
    record.Exchange(platform::LoadString(3069), values.movieFrameDelay);
    record.Exchange(platform::LoadString(3020), values.fontFactor);
}

} // namespace

DMFrameViewSetting DMFrameViewSetting::Read() {
    DMFrameViewSetting values;
    const auto exchange = [&](DMRegistryRecord& record) { Exchange(record, values); };
    if (!DMRegistryRecord::Load(platform::LoadString(keyName), true, exchange))
        values.Write();
    return values;
}

bool DMFrameViewSetting::Write() const {
    DMFrameViewSetting values = *this;
    const auto exchange = [&](DMRegistryRecord& record) { Exchange(record, values); };
    if (DMRegistryRecord::Update(platform::LoadString(keyName), true, exchange) != platform::ERROR_SUCCESS)
        return false;
    current = values;
    return true;
}

const DMFrameViewSetting& DMFrameViewSetting::GetCurrent() {
    if (!current)
        current = Read();
    return *current;
}
