#pragma once

#include <optional>

class DMDataset;

// What a PET would show, in its own units, had the whole body taken up the injected activity evenly. Uptakes of
// examinations with other doses are compared by their ratio to it. None when that is neither in the pixels nor follows
// from dose, time and weight.
std::optional<double> FindEvenUptake(const DMDataset& image);
