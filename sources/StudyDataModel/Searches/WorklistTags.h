#pragma once

#include <cstdint>

// An answer from a modality work-list server speaks of a study that is yet to be made.

// These attributes of it lie in the sequence of the scheduled procedure step.
bool IsScheduledProcedureStepTag(std::uint32_t tag);

// Date, time and description of the study have other tags there. Other tags stay as they are.
std::uint32_t ToWorklistTag(std::uint32_t studyTag);
std::uint32_t FromWorklistTag(std::uint32_t worklistTag);
