#pragma once

#include "DicomDataModel/DataSets/DMDicomMetaModel.h"

// The attributes by which a viewport can sort its frames.
class DMImageSortingMetaModel : public DMDicomMetaModel {
public:
    static const DMImageSortingMetaModel& GetInstance();

    std::optional<DMDicomTag> CreateTagDefinition(std::uint32_t tag) const; // a copy; none for any other tag

private:
    DMImageSortingMetaModel();
};
