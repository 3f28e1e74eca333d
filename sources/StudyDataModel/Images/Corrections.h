#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What quality control may correct while somebody reads the images, and he has to know: which side is which, above all.

// Many archives look up what they tell of images in each file: they are asked about radiographs, not about thousands of
// slices.
std::vector<std::uint32_t> GetCorrectableTags(int level, std::string_view modality);
std::string NameValue(std::uint32_t tag, const std::string& value); // "PatientOrientation: L\F"
// "PatientOrientation: L\F, now R\F". None where both are the same, or the archive does not tell it now.
std::optional<std::string> DescribeCorrection(std::uint32_t tag, const std::string& known,
                                              const std::optional<std::string>& present);
