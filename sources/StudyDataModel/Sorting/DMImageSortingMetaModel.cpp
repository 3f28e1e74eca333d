#include "StudyDataModel/Sorting/DMImageSortingMetaModel.h"

#include "DicomDataModel/DataSets/DicomTags.h"

namespace {

using VR = DMValueRepresentation;

// tag, name in the string table, value representation, kind, query usage, display, hanging-protocol class
const DMDicomTag sortingTable[] = {
    {tag::InstanceNumber, 3143, VR::IS, 1, 0, 1, 0},  {tag::ViewPosition, 3261, VR::CS, 0, 0, 1, 0},
    {tag::AcquisitionTime, 3091, VR::TM, 0, 0, 1, 0}, {tag::InversionTime, 3148, VR::DS, 0, 0, 1, 0},
    {tag::SliceLocation, 3225, VR::DS, 0, 0, 1, 0},
};

} // namespace

DMImageSortingMetaModel::DMImageSortingMetaModel() {
    AddLevel(1, "ImageSortingDataModel", sortingTable);
}

const DMImageSortingMetaModel& DMImageSortingMetaModel::GetInstance() {
    static const DMImageSortingMetaModel instance;
    return instance;
}

std::optional<DMDicomTag> DMImageSortingMetaModel::CreateTagDefinition(std::uint32_t tag) const {
    const auto* definition = FindTagDefinition(tag);
    return definition ? std::optional(*definition) : std::nullopt;
}
