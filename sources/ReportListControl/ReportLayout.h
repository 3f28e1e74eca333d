#pragma once

#include <optional>
#include <string>
#include <vector>

// Which columns a list shows, how wide, and by which it is sorted: what settings keep of it.
struct ReportLayout {
    struct Sort {
        int position = -1; // -1: the list is not sorted
        bool ascending = false;
        bool operator==(const Sort&) const = default;
    };

    std::vector<int> widths; // of all column definitions
    std::vector<int> shown;  // definitions, from left to right
    std::optional<Sort> sort;

    // "(definitions,shown) widths shown (sort position,ascending)", as in "(3,2) 120 80 200 2 0 (1,1)".
    std::string ToText() const;
    // Nothing when the text was not made for this number of definitions, shows no column or is damaged.
    static std::optional<ReportLayout> FromText(const std::string& text, int definitions);

    bool operator==(const ReportLayout&) const = default;
};
