#pragma once

class DMLumedraDoc;
class QWidget;

// Has the user choose another archive, which then gets the selected images.
void CopyToArchive(DMLumedraDoc& document, QWidget* parent);
