#include "LumedraGUI/Dialogs/Common/FieldChecks.h"

#include "Platform/System/Process.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"

#include <algorithm>
#include <charconv>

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

std::string CheckAddress(const std::optional<platform::IpAddressEdit::Address>& address) {
    return address ? std::string() : "Please enter four numbers up to 255, such as 192.168.1.50.";
}

std::string CheckPort(const std::string& port) {
    constexpr int highest = 65535;
    int number = 0;
    const char* const end = port.data() + port.size();
    if (std::from_chars(port.data(), end, number).ptr != end || number < 1 || number > highest)
        return "Please enter a whole number between 1 and 65535.";
    return {};
}

// Older settings leave the ending of its file away.
std::string CheckProgram(const std::string& path) {
    if (path.empty())
        return "Please choose the program.";
    if (!platform::HasProgram(path) && !platform::HasProgram(path + ".exe"))
        return "There is no such program, or it may not be started.";
    return {};
}
