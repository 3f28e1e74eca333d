#include "StudyDataModel/DMFrameViewSetting.h"

#include "LumedraInfrastructure/DMRegistryBoolean.h"
#include "LumedraInfrastructure/DMRegistryDWORD.h"
#include "LumedraInfrastructure/DMRegistryFloat.h"
#include "LumedraInfrastructure/DMRegistryFont.h"
#include "Platform/StringTable.h"

namespace {

// Reads or writes one value, which keeps what it has when it cannot be read.
template <class Persister, class Setting, class Value>
bool Exchange(bool (DMRegistry::*exchange)(), unsigned nameId, Value& value) {
    Setting setting(platform::LoadString(nameId), value);
    Persister persister(platform::LoadString(3290), setting, true);
    const bool isDone = (persister.*exchange)();
    value = setting.GetValue();
    return isDone;
}

// False when one of them failed. All are tried.
bool ExchangeAll(bool (DMRegistry::*exchange)(), DMFrameViewSetting& values) {
    const bool results[] = {
        Exchange<DMRegistryFont, DMFontSetting>(exchange, 3014, values.font),
        Exchange<DMRegistryFloat, DMFloatSetting>(exchange, 3015, values.lineThickness),
        Exchange<DMRegistryDWORD, DMDWORDSetting>(exchange, 3013, values.annotationColor),
        Exchange<DMRegistryDWORD, DMDWORDSetting>(exchange, 3016, values.selectedColor),
        Exchange<DMRegistryBoolean, DMBooleanSetting>(exchange, 3017, values.overlayOutlining),
        Exchange<DMRegistryDWORD, DMDWORDSetting>(exchange, 3069, values.movieFrameDelay),
        Exchange<DMRegistryFloat, DMFloatSetting>(exchange, 3020, values.fontFactor),
    };
    return std::ranges::find(results, false) == std::end(results);
}

} // namespace

DMFrameViewSetting DMFrameViewSetting::Read() {
    DMFrameViewSetting values;
    if (!ExchangeAll(&DMRegistry::Read, values))
        values.Write();
    return values;
}

bool DMFrameViewSetting::Write() const {
    DMFrameViewSetting values = *this;
    platform::RegistryTransaction transaction(GetRegistryStore(platform::RegistryRoot::CurrentUser));
    return ExchangeAll(&DMRegistry::Write, values) && transaction.Commit() == platform::ERROR_SUCCESS;
}
