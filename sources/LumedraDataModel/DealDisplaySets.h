#pragma once

#include <vector>

class DMDicomTreeElement;
class DMDisplaySet;
class DMDisplaySetManager;
class DMFrame;
class DMHangingProtocol;

bool IsLocalizer(const DMDicomTreeElement& series); // what a scanner makes to plan a stack

// What a viewport has to show.
struct DealtImages {
    DMDisplaySet* displaySet = nullptr;  // null: it stays empty
    const DMFrame* firstFrame = nullptr; // where in the display set it begins; null: with the first one in its order
};

// By monitors of the protocol and their viewports; monitors that are not enabled have none.
using Deal = std::vector<std::vector<DealtImages>>;

enum class ImagesToCome { Expected, None };

// Shares out the display sets over all viewports of the protocol. Viewports that ask for the same images and show them
// alike get one display set each, in turn; when there are no more, they go on with the radiographs that none of them
// shows yet. Those that differ, in their window for example, show the same. Where viewports do not say which study they
// are for, the first of a kind is for the newest; those of a plain grid go on with older ones. A protocol that has no
// viewport for any of the images shows them in those it has: nobody is left before empty monitors.
//
// While images are expected, display sets are dealt before they are filled, but for those whose series has come without
// an image for them. To deal again when a display set gets its first image spares viewports the wait for the last one.
Deal DealDisplaySets(const DMHangingProtocol& protocol, const DMDisplaySetManager& displaySets, ImagesToCome images);
