#pragma once

#include <chrono>

namespace platform {
class Application;
}

// Somebody uses the whole program at random: clicks, drags, scrolls and types wherever there is something, picks
// commands, and answers dialogs with whatever he finds. Best seen under a sanitizer. Tells what the user was told, and
// what the program held in between and in the end. False when images were mixed up or something leaks. What he does
// depends on the seed, and a little on the speed of the machine.
bool WorkAtRandom(platform::Application& application, std::chrono::seconds time, unsigned seed);
