#include "LumedraGUI/Dialogs/HangingProtocols/DMSetMatrixDialog.h"

#include "Platform/Dialogs/NumberEdit.h"

DMSetMatrixDialog::DMSetMatrixDialog(const DMTileMatrix& matrix, QWidget* parent)
    : Dialog("Set Matrix", parent), rows(matrix.GetRows()), columns(matrix.GetColumns()) {
    SetContent(Grid({
        {"&Rows:", New<platform::NumberEdit>(5676)},
        {"&Columns:", New<platform::NumberEdit>(5648)},
    }));
    Bind(5676, rows, 1, DMTileMatrix::GetMaxRowsOrColumns());
    Bind(5648, columns, 1, DMTileMatrix::GetMaxRowsOrColumns());
}
