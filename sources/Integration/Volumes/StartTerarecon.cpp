#include "Integration/Volumes/StartTerarecon.h"

#include "Integration/Volumes/FindProgram.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMTerareconSetting.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/System/Process.h"
#include "StudyDataModel/Images/DMImage.h"

namespace {

// A value must not pass for an option. Blanks before it have no meaning in DICOM.
std::string AsOperand(const std::string& value) {
    return value.starts_with('-') || value.starts_with('/') ? ' ' + value : value;
}

// The parameters are parted before they get their values, so that a patient's name stays one argument whatever is in
// it.
std::vector<std::string> FillParameters(const DMTerareconConfiguration& configuration, const DMImage& image) {
    constexpr std::string_view placeholder = "%s";
    std::vector<std::string> arguments = platform::SplitArguments(configuration.parameters);
    auto tag = configuration.dicomTags.begin();
    for (std::string& argument : arguments)
        for (std::size_t place = 0; (place = argument.find(placeholder, place)) != std::string::npos;) {
            std::string value = tag == configuration.dicomTags.end()
                                    ? ""
                                    : image.GetAttributeValue(*tag++, Relatives::All, ValueForm::Stored).value_or("");
            if (place == 0)
                value = AsOperand(value);
            argument.replace(place, placeholder.size(), value);
            place += value.size();
        }
    return arguments;
}

} // namespace

void StartTerarecon(const DMImage& image) {
    DMTerareconConfiguration configuration;
    DMTerareconSetting(configuration).Load();
    if (configuration.executable.empty() || configuration.parameters.empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Please configure Terarecon first.\n");
    const auto program = FindProgram(configuration.executable);
    if (!program || !platform::StartProcess(*program, FillParameters(configuration, image)))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "The Terarecon client is not found where it is configured to be.\n");
}
