#include "LumedraGUI/Resources/CommandNames.h"

#include "Platform/StringTable.h"

#include <cctype>

namespace {

constexpr unsigned separatorText = 5256;
constexpr unsigned unknownText = 14053;

void ReplaceAll(std::string& text, const std::string& part, const std::string& replacement) {
    for (std::size_t position = 0; (position = text.find(part, position)) != text.npos; position += replacement.size())
        text.replace(position, part.size(), replacement);
}

void ReplaceAll(std::string& text, unsigned part, unsigned replacement = 0) {
    ReplaceAll(text, platform::LoadString(part), replacement ? platform::LoadString(replacement) : "");
}

void TrimRight(std::string& text) {
    while (!text.empty() && std::isspace(static_cast<unsigned char>(text.back())))
        text.pop_back();
}

void Trim(std::string& text) {
    TrimRight(text);
    const auto isSpace = [](unsigned char letter) { return std::isspace(letter); };
    text.erase(text.begin(), std::ranges::find_if_not(text, isSpace));
}

bool ContainsAfterBeginning(const std::string& text, unsigned part) {
    const std::size_t position = text.find(platform::LoadString(part));
    return position != text.npos && position > 0;
}

// The text of a command is "prompt\ntool tip".
std::size_t FindToolTip(const std::string& text) {
    const std::size_t newline = text.rfind('\n');
    return newline == 0 ? text.npos : newline;
}

} // namespace

std::string GetCommandPrompt(unsigned command) {
    const std::string text = platform::LoadString(command ? command : separatorText);
    return text.substr(0, FindToolTip(text));
}

std::string GetCommandName(unsigned command) {
    if (command == 0)
        return platform::LoadString(separatorText);
    std::string text = platform::LoadString(command);
    if (text.empty())
        return platform::LoadString(unknownText);
    if (const std::size_t newline = FindToolTip(text); newline != text.npos)
        text.erase(0, newline + 1);
    return ShortenCommandName(text);
}

std::string ShortenCommandName(std::string text) {
    const std::size_t length = text.size();
    if (const std::string show = platform::LoadString(14047); show.size() + 4 < length)
        ReplaceAll(text, show, "");
    if (const std::size_t view = text.find(platform::LoadString(14055));
        view != text.npos && view > 10 && view + 5 == length)
        text.erase(view);
    ReplaceAll(text, 14056, 14058);                      // "View Worklist"
    ReplaceAll(text, 14013);                             // "Draw "
    ReplaceAll(text, 14038, 14037);                      // "Previous "
    ReplaceAll(text, 14051);                             // "Toggle "
    if (text.starts_with(platform::LoadString(14059))) { // "Zoom"
        ReplaceAll(text, 14011);                         // "Display"
        TrimRight(text);
    }
    ReplaceAll(text, 14052); // " to window"
    const std::string hanging = platform::LoadString(14019);
    if (ContainsAfterBeginning(text, 14040) && text.find(hanging) != text.npos)
        text = {hanging.front(), platform::LoadString(14040).front()}; // "Hanging Protocols"
    ReplaceAll(text, 14039);                                           // "Profiles"
    std::erase(text, '-');
    if (const std::string fit = platform::LoadString(14017);
        text.find(fit) != text.npos && ContainsAfterBeginning(text, 14057)) // "Fit" and "Window"
        text = fit;
    while (text.ends_with('.'))
        text.pop_back();
    Trim(text);
    return text;
}
