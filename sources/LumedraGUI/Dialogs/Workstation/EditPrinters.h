#pragma once

class DMPrinterList;
class QWidget;

// Shows the list of printers, which the user can change.
void EditPrinters(DMPrinterList& printers, QWidget* parent);
