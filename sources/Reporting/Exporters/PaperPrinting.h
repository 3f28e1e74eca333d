#pragma once

class QPrinter;
class QWidget;

// Lets the user choose a printer of the system, pages and copies; false when he has cancelled.
bool AskForPrinter(QPrinter& printer, QWidget* parent);

// The library prints even what the user has cancelled, as soon as the painter ends. Called by its thread before that,
// no paper comes. Nothing else can be printed by this thread.
void CancelPrinting();

// After all that is printed on paper or into a PDF file, in the thread in which the painter has ended: deletes half a
// file. Throws when the work was done and nobody gets it all the same, as the queue of the printer has refused it or
// the disk is full. The library tells neither.
void FinishPrinting(const QPrinter& printer, bool isDone);
