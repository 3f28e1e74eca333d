#include "StudyDataModel/Hanging/DMHangingProtocolMetaModel.h"

#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

DMHangingProtocolMetaModel::DMHangingProtocolMetaModel() {
    auto& level = AddLevel(onlyLevel, "Hanging Protocol", {});
    for (const auto* definition : DMPACSMetaModel::GetInstance().GetHangingProtocolTags(true))
        level.AddTagDefinition(*definition);
}

const DMHangingProtocolMetaModel& DMHangingProtocolMetaModel::GetInstance() {
    static const DMHangingProtocolMetaModel instance;
    return instance;
}
