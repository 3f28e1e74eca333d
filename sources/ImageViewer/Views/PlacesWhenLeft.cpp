#include "ImageViewer/Views/PlacesWhenLeft.h"

void PlacesWhenLeft::Leave(const SeenPlace& own, const std::vector<SeenPlace>& beside) {
    for (const SeenPlace& other : beside) {
        if (other.frameOfReference == own.frameOfReference || AreCrossing(own.slice, other.slice))
            continue;
        std::erase_if(pairs, [&](const Pair& pair) {
            return pair.own.frameOfReference == own.frameOfReference &&
                   pair.beside.frameOfReference == other.frameOfReference;
        });
        pairs.push_back({own, other});
    }
}

std::vector<SeenPlace> PlacesWhenLeft::FindPresent(const std::vector<SeenPlace>& beside) const {
    std::vector<SeenPlace> places;
    for (const Pair& pair : pairs)
        for (const SeenPlace& present : beside)
            if (present.frameOfReference == pair.beside.frameOfReference) {
                places.push_back(pair.own);
                places.back().middle = pair.own.middle + (present.middle - pair.beside.middle);
            }
    return places;
}
