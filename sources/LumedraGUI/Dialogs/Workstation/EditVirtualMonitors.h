#pragma once

class DMLumedraDoc;
class QWidget;

// The monitors that hanging protocols know.
void EditVirtualMonitors(DMLumedraDoc& document, QWidget* parent);
void MapVirtualMonitors(DMLumedraDoc& document, QWidget* parent); // to those of this workstation
