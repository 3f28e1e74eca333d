#include "PixelPipeline/Values/DMHologicLUTSetting.h"

#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryFloat.h"

namespace {

constexpr const char* key = "Hologic LUT";

// Reads or writes one value, which keeps what it has when it cannot be read.
bool Exchange(bool (DMRegistry::*exchange)(), const char* name, double& value) {
    DMFloatSetting setting(name, static_cast<float>(value));
    DMRegistryFloat persister(key, setting, false);
    const bool isDone = (persister.*exchange)();
    value = setting.GetValue();
    return isDone;
}

bool Exchange(bool (DMRegistry::*exchange)(), const char* name, DWORD& value) {
    DMRegistryDWORD persister(key, name, value, false);
    return (persister.*exchange)();
}

// False when one of them failed. All are tried.
bool ExchangeAll(bool (DMRegistry::*exchange)(), DMHologicLUTSetting& values) {
    const bool results[] = {
        Exchange(exchange, "Level", values.level),
        Exchange(exchange, "Contrast", values.contrast),
        Exchange(exchange, "LevelRangeMin", values.levelRangeMin),
        Exchange(exchange, "LevelRangeMax", values.levelRangeMax),
        Exchange(exchange, "ContrastRangeMin", values.contrastRangeMin),
        Exchange(exchange, "ContrastRangeMax", values.contrastRangeMax),
    };
    return std::ranges::find(results, false) == std::end(results);
}

} // namespace

DMHologicLUTSetting DMHologicLUTSetting::Read() {
    DMHologicLUTSetting values;
    ExchangeAll(&DMRegistry::Read, values);
    return values;
}

int DMHologicLUTSetting::Write() const {
    DMHologicLUTSetting values = *this;
    platform::RegistryTransaction transaction(GetRegistryStore(platform::RegistryRoot::LocalMachine));
    if (transaction.GetRefusal() == platform::ERROR_SUCCESS && !ExchangeAll(&DMRegistry::Write, values))
        return platform::ERROR_WRITE_FAULT;
    return transaction.Commit();
}
