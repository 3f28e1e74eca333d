#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <cstdint>
#include <memory>

class DMSortMethod;

// In which order a viewport shows its frames. Editors and settings read and write the members as they are.
class DMImageSortingData : public DMNamedObject {
public:
    static constexpr std::int32_t Ascending = 1; // any other direction is descending

    DMImageSortingData() = default;
    explicit DMImageSortingData(std::int32_t direction, std::uint32_t attribute = tag::InstanceNumber)
        : mSortAttribute(attribute), mSortDirection(direction) {}

    // Null when frames cannot be sorted by the attribute: DMImageSortingMetaModel has those that can.
    std::unique_ptr<DMSortMethod> CreateSortMethod() const;

    std::uint32_t mSortAttribute = tag::InstanceNumber;
    std::int32_t mSortDirection = Ascending;
};
