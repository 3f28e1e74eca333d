#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateListReader.h"

#include "DicomDataModel/DataSets/CharacterSet.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/System/NativePath.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

#include <algorithm>
#include <fstream>

namespace {

// A knee's components go by the names of a hip's.
struct Component {
    std::string_view arthroplasty;
    std::string_view component;
    OrthoComponentType type;
};
constexpr Component components[] = {{"1 - Hip", "cup", OrthoComponentType::Cup},
                                    {"1 - Hip", "stem", OrthoComponentType::Stem},
                                    {"2 - Knee", "cup", OrthoComponentType::Femur},
                                    {"2 - Knee", "stem", OrthoComponentType::Tibia}};

OrthoComponentType FindComponentType(std::string_view arthroplasty, std::string_view component) {
    const auto found = std::ranges::find_if(components, [&](const Component& known) {
        return known.arthroplasty == arthroplasty && known.component == component;
    });
    return found == std::end(components) ? OrthoComponentType::None : found->type;
}

OrthoSide FindSide(std::string_view text) {
    return text == "left" ? OrthoSide::Left : text == "right" ? OrthoSide::Right : OrthoSide::None;
}

OrthoImageOrientation FindImageOrientation(std::string_view text) {
    return text == "ap"        ? OrthoImageOrientation::AP
           : text == "lateral" ? OrthoImageOrientation::Lateral
                               : OrthoImageOrientation::None;
}

// Old lists are written in Latin-1, not in UTF-8.
bool ReadLine(std::istream& file, std::string& line) {
    if (!std::getline(file, line))
        return false;
    if (line.ends_with('\r'))
        line.pop_back();
    line = DecodeText(line, "");
    return true;
}

} // namespace

bool DMOrthoTemplateListReader::Read() {
    const auto fail = [&](unsigned textId) {
        errorText = platform::FormatString(textId, {fileName});
        return false;
    };
    std::ifstream file(platform::NativePath(fileName));
    std::string line;
    if (!file)
        return fail(text::CannotOpenTemplateList);
    if (!ReadLine(file, line))
        return fail(text::InvalidTemplateList);
    if (line != "Version=1.0")
        return fail(text::TemplateListVersion);
    while (ReadLine(file, line))
        if (!line.starts_with('*'))
            ReadTemplate(line);
    return true;
}

// As "1 - Hip/(free)/cemented/X200/left/ap/cup:(free):52:cup52".
void DMOrthoTemplateListReader::ReadTemplate(std::string_view line) {
    const auto fields = SplitString(line, '/');
    const auto parts = SplitString(fields.back(), ':');
    if (fields.size() != 7 || parts.size() != 4)
        return;
    const std::string &fixation = fields[2], &displayName = parts[2];
    const DMOrthoTemplateDataId id{.fileName = parts[3],
                                   .deviceName = fields[3],
                                   .componentType = FindComponentType(fields[0], parts[0]),
                                   .side = FindSide(fields[4]),
                                   .imageOrientation = FindImageOrientation(fields[5])};
    const bool isFixationKnown = fixation == "cemented" || fixation == "cementless";
    if (!isFixationKnown || !id.IsComplete())
        return;
    if (!id.IsStorable()) {
        LogTrace(LogLevel::Error, "Templates whose names hold a comma or a quote cannot be used:\n" + id.Describe());
        return;
    }
    if (!manager.AddTemplate(std::make_unique<DMOrthoTemplateData>(id, displayName))) {
        const std::string text = platform::FormatString(text::TemplateListedTwice, {id.Describe()});
        LogTrace(LogLevel::Error, text);
        errorText += (errorText.empty() ? "" : "\n\n") + text;
    }
}
