#pragma once

class DMLumedraDoc;

// Equal breasts look equal: mammograms that are fitted to their viewports all get the scale of the one that has the
// least room, also beside smaller detectors and earlier examinations. Specimens and the like, less than half as high,
// take no part.
void FitMammogramsAlike(const DMLumedraDoc& document);
