#pragma once

// Into how many rows and columns of tiles a viewport is split.
class DMTileMatrix {
public:
    DMTileMatrix() = default;            // one tile
    DMTileMatrix(int rows, int columns); // throws outside 1 to 16

    int GetRows() const { return rows; }
    int GetColumns() const { return columns; }
    static constexpr int GetMaxRowsOrColumns() { return 16; }

    bool operator==(const DMTileMatrix&) const = default;

private:
    int rows = 1;
    int columns = 1;
};
