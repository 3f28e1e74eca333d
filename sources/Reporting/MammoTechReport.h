#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

// A letter that stands for what was seen there, on a drawing of both breasts. Its place is told in percent of the
// drawing's size.
struct DMMammoMarker {
    int x;
    int y;
    char kind;

    bool operator==(const DMMammoMarker&) const = default;
};

// What the technician of a mammography has seen on the breasts, and the text by which workstations exchange it.
struct MammoTechReport {
    struct Finding { // of the nipple
        bool isRight = false;
        bool isLeft = false;

        bool operator==(const Finding&) const = default;
    };

    // The numbers of their names, in the order of the findings
    static constexpr std::array<unsigned, 4> findingNames{5228, 5227, 5226, 5225};

    std::array<Finding, findingNames.size()> findings;
    std::vector<DMMammoMarker> markers;
    std::string comments;

    static std::optional<MammoTechReport> Parse(const std::string& text); // none when it is no such report
    std::string Compose() const;
    bool IsEmpty() const;

    bool operator==(const MammoTechReport&) const = default;
};
