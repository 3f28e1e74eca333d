#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMImage.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

// An image that has its data set, with these values. It has no pixels, which only reports may lack.
inline std::unique_ptr<DMImage> LoadedImage(const std::vector<std::pair<std::uint32_t, std::string>>& values = {}) {
    auto dataset = std::make_unique<DMDataset>();
    dataset->SetValue(tag::Modality, "SR");
    for (const auto& [tag, value] : values)
        dataset->SetValue(tag, value);
    auto image = std::make_unique<DMImage>();
    image->SetDataset(std::move(dataset));
    image->ValidateDataset();
    return image;
}
