#pragma once

#include <QRect>

#include <string>
#include <vector>

// The columns of a report list: those it could show, and those it shows, in their order on the screen.
class ReportColumns {
public:
    static constexpr int defaultWidth = 104;

    struct structSUBITEM {
        std::string caption;
        int width = -1; // negative: the default width
        int minimumWidth = 0;
        int maximumWidth = 0; // 0: none
        int image = -1;       // of the heading
        Qt::Alignment alignment = Qt::AlignLeft;
        bool showsCaption = true;   // otherwise only the column chooser does
        bool imageOnRight = false;  // of the caption
        bool fitsCaption = false;   // when it is first shown
        bool hasSortTip = false;    // "Sort by: ..."
        bool keepsWidth = false;    // a double click on its divider does not fit it to its cells; it has no limits
        bool reservesImage = false; // cells without an image leave its place free
        bool reservesCheck = false; // likewise for check marks
        bool takesCellFocus = true; // otherwise its cells cannot be reached one by one
    };

    int GetCount() const { return static_cast<int>(definitions.size()); }
    const structSUBITEM& operator[](int definition) const { return definitions[definition]; }
    void Define(int index, structSUBITEM column); // later definitions move up by one
    int LimitWidth(int definition, int width) const;
    void SetWidth(int definition, int width) { definitions[definition].width = LimitWidth(definition, width); }

    const std::vector<int>& GetShown() const { return shown; } // definitions, from left to right
    int GetShownCount() const { return static_cast<int>(shown.size()); }
    int GetDefinition(int position) const; // -1 when there is no such column
    int GetPosition(int definition) const; // -1 when it is not shown
    int Show(int definition, int position);
    void Hide(int definition);
    void Move(int position, int newPosition);

    int GetTotalWidth() const;
    int GetLeft(int position) const; // of the first column: 0
    int FindPosition(int x) const;   // -1 when no column is there

    // The column that carries the arrow in its heading; -1: none.
    int GetSortColumn() const { return sortColumn; }
    bool IsSortAscending() const { return sortAscending; }
    void SetSort(int definition, bool ascending);

private:
    std::vector<structSUBITEM> definitions;
    std::vector<int> shown;
    int sortColumn = -1;
    bool sortAscending = false;
};
