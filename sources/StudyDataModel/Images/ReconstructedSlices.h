#pragma once

#include <cstdint>
#include <optional>
#include <string>

class DMDataset;

// Nuclear medicine stores a reconstructed volume as one image. Where its first slice lies is told with the detectors,
// and the others follow at equal distances. Image position or orientation of a frame; none of other images, whose
// detectors look at the patient from several sides.
std::optional<std::string> FindPlaneOfReconstructedSlice(std::uint32_t tag, const DMDataset& image, int frame);
