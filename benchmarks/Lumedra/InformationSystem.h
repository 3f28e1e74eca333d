#pragma once

namespace platform {
class Application;
}

// Plays the information system of a busy department against the whole program, over a session bus of its own: opens
// 1,000 studies by accession number with their priors, waits for the images, dictates, closes. Now and then it errs, or
// the user or a barcode scanner comes in between. False when the screen ever shows anything but what the last answer
// says, or when the program holds more and more.
bool WorkThroughWorkList(platform::Application& application);
