#pragma once

class QPrinter;

// After printing into a file: deletes half a file. Throws when the work was done and the file is not whole all the
// same, as on a full disk, which the library does not tell.
void FinishPdf(const QPrinter& printer, bool isDone);
