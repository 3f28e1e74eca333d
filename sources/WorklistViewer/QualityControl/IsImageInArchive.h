#pragma once

#include <string>

class DMArchiveLocation;

// Asks the archive while the user waits. Throws when it does not tell.
bool IsImageInArchive(const std::string& sopInstanceUid, const DMArchiveLocation& location);
