#pragma once

class DMLumedraDoc;
class QWidget;

// Shows the list of printers, which the user can change.
void EditPrinters(DMLumedraDoc& document, QWidget* parent);
