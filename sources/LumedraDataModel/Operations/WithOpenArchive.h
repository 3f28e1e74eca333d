#pragma once

#include <functional>

class DMLumedraDoc;
class DMPACSProfile;

// Does the work with the archive of the open images, which may have moved since they were opened: if it cannot be found
// any more, the work is done again with the address that an administrator has entered meanwhile. The images themselves
// keep the former one, as the name may stand for another archive now; the work has to look whether that one has them.
void WithOpenArchive(DMLumedraDoc& document, const std::function<void(const DMPACSProfile& profile)>& work);
