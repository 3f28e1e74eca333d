#include "LumedraGUI/Resources/CommandNames.h"

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <cctype>

namespace {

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
    const std::string text = platform::LoadString(command ? command : text::Separator);
    return text.substr(0, FindToolTip(text));
}

std::string GetFullCommandName(unsigned command) {
    std::string text = platform::FindString(command ? command : text::Separator).value_or("");
    if (text.empty()) // stored settings may name a command that there is no more
        return platform::LoadString(text::Unknown);
    if (const std::size_t newline = FindToolTip(text); newline != text.npos)
        text.erase(0, newline + 1);
    Trim(text);
    return text;
}

std::string GetCommandName(unsigned command) {
    return ShortenCommandName(GetFullCommandName(command));
}

std::string ShortenCommandName(std::string text) {
    const std::size_t length = text.size();
    if (const std::string show = platform::LoadString(text::Show); show.size() + 4 < length)
        ReplaceAll(text, show, "");
    if (const std::size_t view = text.find(platform::LoadString(text::View));
        view != text.npos && view > 10 && view + 5 == length)
        text.erase(view);
    ReplaceAll(text, text::ViewWorkList, text::WorkList);
    ReplaceAll(text, text::Draw);
    ReplaceAll(text, text::Previous, text::Prev);
    ReplaceAll(text, text::Toggle);
    if (text.starts_with(platform::LoadString(text::Zoom))) {
        ReplaceAll(text, text::Display);
        TrimRight(text);
    }
    ReplaceAll(text, text::ToWindow);
    const std::string hanging = platform::LoadString(text::Hanging);
    if (ContainsAfterBeginning(text, text::Protocols) && text.find(hanging) != text.npos)
        text = {hanging.front(), platform::LoadString(text::Protocols).front()}; // "Hanging Protocols"
    ReplaceAll(text, text::Profiles);
    std::erase(text, '-');
    if (const std::string fit = platform::LoadString(text::Fit);
        text.find(fit) != text.npos && ContainsAfterBeginning(text, text::Window))
        text = fit;
    while (text.ends_with('.'))
        text.pop_back();
    Trim(text);
    return text;
}
