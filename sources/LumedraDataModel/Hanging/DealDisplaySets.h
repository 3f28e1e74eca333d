#pragma once

#include <vector>

class DMDisplaySet;
class DMDisplaySetManager;
class DMFrame;
class DMHangingProtocolMonitorViewPort;

// What a viewport has to show.
struct DealtImages {
    DMDisplaySet* displaySet = nullptr;  // null: it stays empty
    const DMFrame* firstFrame = nullptr; // where in the display set it begins; null: with the first one in its order
};

// By monitors of the protocol and their viewports; monitors that are not enabled have none.
using Deal = std::vector<std::vector<DealtImages>>;

// It names no images of its own, as in plain grids.
bool TakesWhatThereIs(const DMHangingProtocolMonitorViewPort& viewPort);

enum class ImagesToCome { Expected, None };

// Shares out the display sets over all viewports of the protocol for which they were made. The rules stand in
// DealDisplaySets.cpp.
//
// While images are expected, display sets are dealt before they are filled, but for those whose series has come without
// an image for them. To deal again when a display set gets its first image spares viewports the wait for the last one.
Deal DealDisplaySets(const DMDisplaySetManager& displaySets, ImagesToCome images);
