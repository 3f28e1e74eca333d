#pragma once

class DMLumedraDoc;
class QWidget;

// How other DICOM systems reach this workstation. It holds at once.
void EditDicomConnectivity(DMLumedraDoc& document, QWidget* parent);
// The server that knows which examinations are planned.
void EditWorkListServer(DMLumedraDoc& document, QWidget* parent);
