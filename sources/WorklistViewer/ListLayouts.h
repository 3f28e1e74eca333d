#pragma once

#include <optional>
#include <string>
#include <vector>

// How the work list's window can be divided into lists. Settings hold the numbers.
enum class ListLayout { PatientStudySeriesImage = 1, PatientStudy = 2, StudyHistory = 3, PatientStudySeries = 4 };

inline constexpr int numberOfListLayouts = 4;

// What the lists of a window take of it, in pixels. As text "(2,1) (311, 402) (250)".
struct PaneSizes {
    std::vector<int> rowHeights;
    std::vector<int> columnWidths;

    std::string ToText() const;
    // Nothing unless the text has sizes for just as many rows and columns.
    static std::optional<PaneSizes> FromText(const std::string& text, int rows, int columns);

    bool operator==(const PaneSizes&) const = default;
};
