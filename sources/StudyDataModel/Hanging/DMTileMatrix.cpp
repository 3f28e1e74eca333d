#include "StudyDataModel/Hanging/DMTileMatrix.h"

#include "LumedraInfrastructure/Errors/DMException.h"

DMTileMatrix::DMTileMatrix(int rows, int columns) : rows(rows), columns(columns) {
    constexpr auto most = static_cast<unsigned>(GetMaxRowsOrColumns());
    const char* fault = nullptr; // the last one counts; a negative number is too many
    if (static_cast<unsigned>(rows) > most)
        fault = "Too many rows.\n";
    if (static_cast<unsigned>(columns) > most)
        fault = "Too many columns.\n";
    if (rows == 0 || columns == 0)
        fault = "Zero rows or columns is not allowed.\n";
    if (fault)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, fault);
}
