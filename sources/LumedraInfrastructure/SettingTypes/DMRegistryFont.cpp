#include "LumedraInfrastructure/SettingTypes/DMRegistryFont.h"

#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"

namespace {

struct Field {
    const char* name;
    DWORD (*get)(const LOGFONT&);
    void (*set)(LOGFONT&, DWORD);
};

template <auto member>
constexpr Field FieldOf(const char* name) {
    using Value = std::remove_cvref_t<decltype(LOGFONT().*member)>;
    return {name, [](const LOGFONT& font) { return static_cast<DWORD>(font.*member); },
            [](LOGFONT& font, DWORD value) { font.*member = static_cast<Value>(value); }};
}

constexpr Field fields[] = {
    FieldOf<&LOGFONT::lfHeight>("Height"),
    FieldOf<&LOGFONT::lfWidth>("Width"),
    FieldOf<&LOGFONT::lfEscapement>("Escapement"),
    FieldOf<&LOGFONT::lfOrientation>("Orientation"),
    FieldOf<&LOGFONT::lfWeight>("Weight"),
    FieldOf<&LOGFONT::lfItalic>("Italic"),
    FieldOf<&LOGFONT::lfUnderline>("Underline"),
    FieldOf<&LOGFONT::lfStrikeOut>("StrikeOut"),
    FieldOf<&LOGFONT::lfCharSet>("CharSet"),
    FieldOf<&LOGFONT::lfOutPrecision>("OutPrecision"),
    FieldOf<&LOGFONT::lfClipPrecision>("ClipPrecision"),
    FieldOf<&LOGFONT::lfPitchAndFamily>("PitchAndFamily"),
    FieldOf<&LOGFONT::lfQuality>("Quality"),
};

constexpr const char* faceNameValue = "FaceName";

} // namespace

bool DMRegistryFont::Write() {
    DMStringSetting faceName(faceNameValue, setting.GetValue().lfFaceName);
    return DMRegistryString(GetSubKey(), faceName, perUser).Write() &&
           std::ranges::all_of(fields, [&](const Field& field) {
               DWORD value = field.get(setting.GetValue());
               return DMRegistryDWORD(GetSubKey(), field.name, value, perUser).Write();
           });
}

bool DMRegistryFont::Read() {
    LOGFONT font;
    DMStringSetting faceName(faceNameValue);
    const bool isComplete = DMRegistryString(GetSubKey(), faceName, perUser).Read() &&
                            faceName.GetValue().size() < sizeof(font.lfFaceName) &&
                            std::ranges::all_of(fields, [&](const Field& field) {
                                DWORD value = 0;
                                const bool isRead = DMRegistryDWORD(GetSubKey(), field.name, value, perUser).Read();
                                field.set(font, value);
                                return isRead;
                            });
    if (isComplete) {
        std::ranges::copy(faceName.GetValue(), font.lfFaceName);
        setting.SetValue(font);
    }
    return isComplete;
}
