#pragma once

class DMLumedraDoc;

// For the selected studies, which may have been listed long ago: asks the archive in the background what others have
// measured, calibrated, turned or marked as diagnosed since, and shows it. Nothing waits for that.
void FollowOtherReaders(DMLumedraDoc& document);
