#pragma once

#include <string>

class DMLumedraDoc;
class QWidget;

// Where the workstation looks for studies. Returns the name of the location that the user has made last, or nothing.
std::string EditArchiveLocations(DMLumedraDoc& document, QWidget* parent);
void ChooseMasterArchiveLocation(DMLumedraDoc& document, QWidget* parent);
