#pragma once

class QKeyEvent;

// For windows that lie beside the images, such as reports: who has clicked into one goes on reading by the same keys.
// Those that mark a study as diagnosed and go to another patient do it in the program's window that was used last.
// False: it is another key.
bool HandOverReadingKey(const QKeyEvent& key);
