#pragma once

#include "StudyDataModel/Searches/DMArchiveLocation.h"

// Of this computer, as others know it or as it knows itself: 127.0.0.1.
bool IsLocalAddress(const DMArchiveLocation::IPAddress& address);
