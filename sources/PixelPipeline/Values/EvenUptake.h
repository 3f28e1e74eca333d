#pragma once

#include <optional>

class DMDataset;

// What a PET would show, in its own units, had the whole body taken up the injected activity evenly. Uptakes of
// examinations with other doses are compared by their ratio to it. None when neither the pixels nor the scanner tell
// it, and it does not follow from dose, time and weight.
std::optional<double> FindEvenUptake(const DMDataset& image);

// Counts depend on the dose and on how long they were collected. Without that ratio they tell nothing about those of
// another examination.
bool HasIncomparableCounts(const DMDataset& image);
