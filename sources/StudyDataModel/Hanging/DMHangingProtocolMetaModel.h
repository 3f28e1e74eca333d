#pragma once

#include "DicomDataModel/DataSets/DMDicomMetaModel.h"

// The attributes by which hanging protocols choose what a viewport displays.
class DMHangingProtocolMetaModel : public DMDicomMetaModel {
public:
    static const DMHangingProtocolMetaModel& GetInstance();

    std::vector<const DMDicomTag*> GetAllTagDefinitions() const { return GetTagDefinitions(onlyLevel); }

private:
    static constexpr int onlyLevel = 1;

    DMHangingProtocolMetaModel();
};
