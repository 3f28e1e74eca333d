#include "Integration/Dictation/DMDiagnosedStatus.h"

#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"

#include <QStringList>

DMDiagnosedStatus::DMDiagnosedStatus() {
    const std::string defaultValues = "Y";
    DMSpeechConfiguration configuration;
    configuration.diagnosedValues = defaultValues;
    std::ignore = DMSpeechSetting(configuration).Load();
    if (configuration.diagnosedValues.empty())
        configuration.diagnosedValues = defaultValues;
    tag = configuration.diagnosedTag;
    for (const auto& value :
         QString::fromStdString(configuration.diagnosedValues).trimmed().split(',', Qt::SkipEmptyParts))
        values.push_back(value.toStdString());
}

bool DMDiagnosedStatus::IsDiagnosed(const std::string& value) const {
    return std::ranges::find(values, value) != values.end();
}
