#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Hanging/DMTileMatrix.h"

// Asks for a number of rows and columns.
class DMSetMatrixDialog : public platform::Dialog {
public:
    DMSetMatrixDialog(const DMTileMatrix& matrix, QWidget* parent);

    DMTileMatrix GetMatrix() const { return {rows, columns}; }

private:
    int rows;
    int columns;
};
