#pragma once

#include <memory>

class DMDataset;
class DMDicomTreeElement;
class DMLumedraDoc;

// Shows in the work list what the archive has just stored: a new series with one document.
void AddToStudy(DMDicomTreeElement& study, std::unique_ptr<DMDataset> stored, DMLumedraDoc& document);
