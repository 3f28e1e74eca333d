#pragma once

#include "Reporting/Exporters/DMPrinter.h"

// A printer of the system: the print controller paints on it, and there is nothing to export.
class DMWindowsPrinter : public DMPrinter {
public:
    using DMPrinter::DMPrinter;

    bool UsesFolder() const override { return false; }
};
