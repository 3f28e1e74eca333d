#include "LumedraGUI/Dialogs/FieldChecks.h"

#include "Platform/StringTable.h"
#include "Platform/TextCase.h"
#include "Platform/TextIds.h"

#include <algorithm>

std::string CheckName(const std::string& name, const std::vector<std::string>& otherNames) {
    if (name.find_first_not_of(' ') == std::string::npos)
        return "Please enter a name.";
    if (std::ranges::find(otherNames, platform::ToLower(name), platform::ToLower) != otherNames.end())
        return platform::LoadString(text::NameInUse);
    return {};
}

std::string CheckAETitle(const std::string& title) {
    constexpr std::size_t longest = 16;
    const auto isAllowed = [](char letter) { return letter >= ' ' && letter <= '~' && letter != '\\'; };
    if (title.find_first_not_of(' ') == std::string::npos)
        return "Please enter the Application Entity Title.";
    if (title.size() > longest || !std::ranges::all_of(title, isAllowed))
        return "An Application Entity Title has up to 16 letters, digits and signs, without accents or backslashes.";
    return {};
}
