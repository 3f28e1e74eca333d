#pragma once

#include <string>
#include <string_view>

// Several readers may change the annotations of an image at the same time. Each record that is there more or less often
// in what one of them has written than in what he knew is as he has written it; all else is as the archive has it.
std::string MergeAnnotations(std::string_view written, std::string_view known, std::string_view present);

bool HaveSameAnnotations(std::string_view text, std::string_view other); // in whatever order
