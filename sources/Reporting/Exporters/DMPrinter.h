#pragma once

#include "Reporting/Exporters/DMExporter.h"

// Puts pages on paper or film.
class DMPrinter : public DMExporter {
public:
    using DMExporter::DMExporter;
};
