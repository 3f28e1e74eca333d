#pragma once

namespace platform {
class Application;
}

// Opens large studies in the whole program, from several archives, and tells how long it takes from View Images to the
// first picture and to all images, and how much memory these take beside their pixels.
bool MeasureOpening(platform::Application& application);
