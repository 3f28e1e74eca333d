#include "StudyDataModel/Hanging/DMModalityList.h"

bool DMModalityList::ContainsModality(std::string_view modality) const {
    return std::ranges::find(modalities, modality) != modalities.end();
}
