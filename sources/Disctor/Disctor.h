#pragma once

#include <cstdint>

// Collects the files of a disc and writes them. What has been collected is a session: it has a number, and lies in a
// folder of its own until it has been written, also when the program ends before.
//
// Each function answers 1, or 0 when it has failed; then the user knows why, but for a file that could not be copied or
// removed, and for a disc that could not be written, of which DescribeLastDisc tells. Any thread may call them, one at
// a time: they return when all is done.
extern "C" {

// Begins a session. There is one format, 0.
int RetrieveSessionSettings(std::int32_t* session, std::uint8_t format);

// Copies the file to the DICOM folder of the disc, or to its root. Where the name is taken it gets another one. A disc
// that has no room for the file is written before, and the session goes on with the next one.
int AddFileToCD(std::int32_t session, const char* path, std::uint8_t inRoot);

int RemoveRootFile(std::int32_t session, const char* name);

// Writes the disc, and with the last flag ends the session. One that could not be written stays as it is.
int BurnCDNow(std::int32_t session, std::uint8_t endsSession);
}
