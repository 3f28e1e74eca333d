#include "Reporting/MammoTechReport.h"

#include "Platform/Texts/StringTable.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

namespace {

// Numbers of the texts
constexpr unsigned commentsHeading = 5132, left = 5196, right = 5197, nipple = 5224;

constexpr const char* blanks = " \t\r\n";

std::string TrimEnd(std::string text) {
    text.erase(text.find_last_not_of(blanks) + 1);
    return text;
}

std::optional<DMMammoMarker> ParseMarker(const std::string& line) {
    DMMammoMarker marker{};
    if (std::sscanf(line.c_str(), "[%3d, %3d, %c]", &marker.x, &marker.y, &marker.kind) != 3)
        return std::nullopt;
    marker.x = std::clamp(marker.x, 0, 99);
    marker.y = std::clamp(marker.y, 0, 99);
    return marker;
}

} // namespace

std::optional<MammoTechReport> MammoTechReport::Parse(const std::string& text) {
    using platform::LoadString;
    std::istringstream stream(text);
    std::string line;
    const auto next = [&] {
        if (!std::getline(stream, line))
            return false;
        line = TrimEnd(line);
        return true;
    };
    if (!next() || line != LoadString(nipple))
        return std::nullopt;
    MammoTechReport report;
    for (Finding& finding : report.findings)
        if (next())
            finding = {.isRight = line.find(LoadString(right)) != std::string::npos,
                       .isLeft = line.find(LoadString(left)) != std::string::npos};
    while (next() && line != LoadString(commentsHeading))
        if (const auto marker = ParseMarker(line))
            report.markers.push_back(*marker);
    std::getline(stream, report.comments, '\0');
    if (report.comments.ends_with('\n'))
        report.comments.pop_back();
    return report;
}

std::string MammoTechReport::Compose() const {
    using platform::LoadString;
    std::string text = LoadString(nipple) + "\n";
    for (std::size_t i = 0; i < findings.size(); ++i)
        text += LoadString(findingNames[i]) + " " + (findings[i].isRight ? LoadString(right) + " " : "") +
                (findings[i].isLeft ? LoadString(left) + " " : "") + "\n";
    for (const DMMammoMarker& marker : markers) {
        std::array<char, 32> line;
        std::snprintf(line.data(), line.size(), "[%03d, %03d, %c]\n", marker.x, marker.y, marker.kind);
        text += line.data();
    }
    return text + LoadString(commentsHeading) + "\n" + (comments.empty() ? "" : comments + "\n");
}

bool MammoTechReport::IsEmpty() const {
    return findings == MammoTechReport().findings && markers.empty() && TrimEnd(comments).empty();
}
