#pragma once

#include <string>

class DMLumedraDoc;
class QWidget;

// What the workstation looks for in archives. Returns the name of the filter that the user has made last, or nothing.
std::string EditSearchFilters(DMLumedraDoc& document, QWidget* parent);
