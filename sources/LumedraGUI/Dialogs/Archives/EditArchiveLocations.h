#pragma once

class DMLumedraDoc;
class QWidget;

// Where the workstation looks for studies.
void EditArchiveLocations(DMLumedraDoc& document, QWidget* parent);
void ChooseMasterArchiveLocation(DMLumedraDoc& document, QWidget* parent);
