#pragma once

#include <string>

// The last error of the system on this thread, which is then forgotten. The text becomes the system's message for it;
// without an error it stays as it was, and the result is 0.
int GetLastErrorText(std::string& text);

// From now on a processor fault, such as an access to memory that is not there, is logged with its stack before it ends
// the program. For the start of the program.
void LogProcessorFaults();
