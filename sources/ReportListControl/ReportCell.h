#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// The rows of a list keep all their cells in one text, in the order of the column definitions. Each cell is a piece
//
//     (image,overlay image,check,text colour,length of text,length of sort text)TextSort text|
//
// with -1 for what it does not have. The lengths tell where a piece ends, so texts may hold any character.
struct ReportCell {
    int image = -1;
    int overlayImage = -1;
    int check = -1;
    int textColour = -1;
    std::optional<std::string_view> text;
    std::optional<std::string_view> sortText;

    std::string Format(char separator) const;
    void AppendTo(std::string& row, char separator) const;

    std::string_view GetSortText() const { return sortText.value_or(text.value_or(std::string_view())); }
    bool HasText() const { return text || sortText; }
};

struct ReportPiece {
    std::size_t begin = 0;
    std::size_t end = 0; // behind its separator
    ReportCell cell;
};

// Nothing when the row has no such cell. The texts lie within the row.
std::optional<ReportPiece> FindPiece(std::string_view row, int index);
