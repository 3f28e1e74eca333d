#pragma once

#include "LumedraDataModel/Hanging/DealDisplaySets.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Drawing/Geometry.h"
#include "Platform/Windows/Document.h"

#include <optional>
#include <string>
#include <vector>

class DMAnnotationsOverlay;
class DMDicomOverlayConfiguration;
class DMDicomTreeElement;
class DMDisplaySet;
class DMFrame;
class DMViewPortPresentationState;

// What goes with the hints in ViewHints.h, which name the class for each. A payload and all that it refers to belong to
// the sender: nobody keeps it.

// The payload of a hint that never comes without: throws when there is none, or one of another class.
template <class Hint>
Hint& GetPayload(platform::Payload* payload) {
    if (auto* const hint = dynamic_cast<Hint*>(payload))
        return *hint;
    throw DMException(DMBasicErrorCode::POINTER_INVALID, "Hint is invalid.\n");
}

struct DMDicomHint : platform::Payload {
    explicit DMDicomHint(int level) : level(level) {}

    int level; // of the elements in the work list
};

// All elements below the ancestor are about to be deleted; itself it stays.
struct DMRemovalHint : platform::Payload {
    explicit DMRemovalHint(const DMDicomTreeElement& ancestor) : ancestor(ancestor) {}

    const DMDicomTreeElement& ancestor;
};

struct DMDisplaySetVectorHint : platform::Payload {
    explicit DMDisplaySetVectorHint(std::vector<DMDisplaySet*> displaySets) : displaySets(std::move(displaySets)) {}

    const std::vector<DMDisplaySet*> displaySets;
    Deal deal; // empty until a view needs it, and makes it for all
};

struct DMDisplaySetHint : platform::Payload {
    DMDisplaySetHint(DMDisplaySet* displaySet, std::optional<std::size_t> frameIndex, platform::View* sender)
        : displaySet(displaySet), frameIndex(frameIndex), sender(sender) {}

    DMDisplaySet* const displaySet;              // may be null
    const std::optional<std::size_t> frameIndex; // in the display set; views have their own order. None: all from there
    platform::View* const sender;
};

struct DMFrameVectorHint : platform::Payload {
    explicit DMFrameVectorHint(std::vector<DMFrame*> frames) : frames(std::move(frames)) {}

    const std::vector<DMFrame*> frames;
};

// A slice that a line marks on a localizer.
struct DMScoutHint : platform::Payload {
    explicit DMScoutHint(const DMFrame& slice) : slice(slice) {}

    const DMFrame& slice;
};

struct DMStringHint : platform::Payload {
    explicit DMStringHint(std::string text) : text(std::move(text)) {}

    const std::string text;
};

struct DMOverlayHint : platform::Payload {
    explicit DMOverlayHint(const DMAnnotationsOverlay& overlay) : overlay(overlay) {}

    const DMAnnotationsOverlay& overlay;
};

struct DMDicomOverlayHint : platform::Payload {
    explicit DMDicomOverlayHint(const DMDicomOverlayConfiguration& configuration) : configuration(configuration) {}

    const DMDicomOverlayConfiguration& configuration;
};

// Asks how a frame looks on the screen. The view that shows it fills in the state and says so.
struct DMGetPresentationStateHint : platform::Payload {
    DMGetPresentationStateHint(const DMDisplaySet* displaySet, const DMFrame& frame, DMViewPortPresentationState& state,
                               platform::View& sender)
        : displaySet(displaySet), frame(frame), state(state), sender(sender) {}

    const DMDisplaySet* const displaySet;
    const DMFrame& frame;
    DMViewPortPresentationState& state;
    platform::View& sender;
    bool isMeantForShownFrame = false; // else a view also tells how it would show it
    bool found = false;
};

// Asks the views around the printing view, and the view itself, what they show and where on the desktop.
struct DMPrintAreaHint : platform::Payload {
    struct Area {
        const DMFrame* frame; // null: none
        DMViewPortPresentationState* state;
        DMDisplaySet* displaySet;
        RECT place;
    };

    explicit DMPrintAreaHint(platform::View& printingView) : printingView(printingView) {}

    platform::View& printingView;
    std::vector<Area> areas;
};
