#pragma once

#include <functional>

class QPrinter;
class QWidget;

// To be called before anything else has to do with printers of the system. A print server that does not answer would
// hold up all windows each time: here the user waits for it once, and it throws then. False when he has cancelled.
[[nodiscard]] bool CheckPrintServer();

// Lets the user choose a printer of the system, pages and copies; false when he has cancelled.
bool AskForPrinter(QPrinter& printer, QWidget* parent);

// The library prints even what the user has cancelled, as soon as the painter ends. Called by its thread before that,
// no paper comes. Nothing else can be printed by this thread.
void CancelPrinting();

// After all that is printed on paper or into a PDF file, in the thread in which the painter has ended: deletes half a
// file. Throws when the work was done and nobody gets it all the same, as the queue of the printer has refused it or
// the disk is full. The library tells neither.
void FinishPrinting(const QPrinter& printer, bool isDone);

// Does the last part of a print job in the background, and finishes it as above: when a painter ends, a print server
// may let the user wait for a minute.
void PrintInBackground(const QPrinter& printer, const std::function<void()>& endPainting);
