#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

#include <optional>

namespace {

constexpr const char* keyName = "FrameView Settings";

std::optional<DMFrameViewSetting> current; // none until somebody asks for it

void Exchange(DMRegistryRecord& record, DMFrameViewSetting& values) {
    record.Exchange("Default Annotation Font", values.font);
    record.Exchange("Default Annotation Line Thickness", values.lineThickness);
    record.Exchange("Default Annotation Color", values.annotationColor);
    record.Exchange("Default Annotation Selected Color", values.selectedColor);
    record.Exchange("Default Overlay Outlining", values.overlayOutlining);
    record.Exchange("Movie Frame Delay Time", values.movieFrameDelay);
    record.Exchange("Font Factor", values.fontFactor);
}

} // namespace

DMFrameViewSetting DMFrameViewSetting::Read() {
    DMFrameViewSetting values;
    const auto exchange = [&](DMRegistryRecord& record) { Exchange(record, values); };
    if (!DMRegistryRecord::Load(keyName, true, exchange))
        values.Write();
    return values;
}

bool DMFrameViewSetting::Write() const {
    DMFrameViewSetting values = *this;
    const auto exchange = [&](DMRegistryRecord& record) { Exchange(record, values); };
    if (DMRegistryRecord::Update(keyName, true, exchange) != platform::ERROR_SUCCESS)
        return false;
    current = values;
    return true;
}

const DMFrameViewSetting& DMFrameViewSetting::GetCurrent() {
    if (!current)
        current = Read();
    return *current;
}
