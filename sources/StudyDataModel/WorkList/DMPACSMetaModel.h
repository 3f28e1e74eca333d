#pragma once

#include "DicomDataModel/DataSets/DMDicomMetaModel.h"

// The attributes of patients, studies, series and images: what is asked for in queries, shown in lists, edited and used
// by hanging protocols.
class DMPACSMetaModel : public DMDicomMetaModel {
public:
    static const DMPACSMetaModel& GetInstance();

    static int GetChildLevel(int level); // images count as their own children
    static std::uint32_t GetUniqueKeyTag(int level);
    static bool DiffersByStudy(std::uint32_t tag); // though it is of the patient: how old, tall and heavy he was then
    static std::span<const DMDicomTag> GetTagTable(int level); // in the order in which elements are to be filled

    // Definitions for the criteria of hanging protocols, from patient to image; on demand also those that only choose
    // what is displayed. A tag that is defined at two levels comes twice.
    std::vector<const DMDicomTag*> GetHangingProtocolTags(bool withDisplayOnly) const;

private:
    DMPACSMetaModel();
};
