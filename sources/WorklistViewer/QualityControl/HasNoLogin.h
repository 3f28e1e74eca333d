#pragma once

class DMArchiveLocation;

// Archives of most makers do not know who may change what: their images cannot be changed from here, and new ones need
// no login. The archive is asked in the background; until it has answered this is false. For the user-interface thread.
bool HasNoLogin(const DMArchiveLocation& archive);
