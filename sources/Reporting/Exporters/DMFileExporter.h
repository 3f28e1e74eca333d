#pragma once

#include "Reporting/Exporters/DMExporter.h"

// Writes each page to a picture file of its own, which never replaces another one.
class DMFileExporter : public DMExporter {
public:
    using DMExporter::DMExporter;

    virtual std::string GetExtension() const = 0;
};
