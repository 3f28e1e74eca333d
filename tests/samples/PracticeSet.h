#pragma once

#include "samples/SampleStudies.h"

#include <chrono>

namespace samples {

struct PracticeStudy {
    Examination examination;
    Images (*make)(const Examination&);
    bool onDisc; // not in the archive: the patient brings it from another hospital
};

// Patients of every modality with earlier studies; dates count back from `today`.
std::vector<PracticeStudy> PracticeSet(std::chrono::year_month_day today);

} // namespace samples
