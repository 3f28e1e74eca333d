#pragma once

#include "LumedraDataModel/Operations/PresentStudies.h"

// For the selected studies, which may have been listed long ago: asks the archive in the background what others have
// measured, calibrated, turned or marked as diagnosed since, and shows it as long as the result lives. Nothing waits
// for that. In the end it is known whether images have come, too. Before that, it may turn out that images belong in
// other viewports, as their sides were corrected.
std::unique_ptr<PresentStudies> FollowOtherReaders(DMLumedraDoc& document, std::function<void()> onEnd = {},
                                                   std::function<void()> onHangingOutdated = {});
