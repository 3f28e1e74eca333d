#pragma once

#include <optional>

class DMFrame;

// A series of magnetic resonance may show each place of the patient several times, and each time something else.
struct Weighting {
    std::optional<double> bValue;   // of diffusion, in seconds per square millimetre
    std::optional<double> echoTime; // in milliseconds
};

Weighting GetWeighting(const DMFrame& image);
