#pragma once

// Opens the manual, which lies beside the program, or tells why that cannot be.
void ShowHelp();
