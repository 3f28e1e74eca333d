#pragma once

class DMLumedraDoc;
class QWidget;

// What the workstation looks for in archives.
void EditSearchFilters(DMLumedraDoc& document, QWidget* parent);
