#pragma once

#include <optional>

class DMDataset;

// What a PET would show, in Bq/ml, had the whole body taken up the injected activity evenly. Uptakes of examinations
// with other doses are compared by their ratio to it. None when the image does not tell the dose, its time and the
// weight.
std::optional<double> FindEvenUptake(const DMDataset& image);
