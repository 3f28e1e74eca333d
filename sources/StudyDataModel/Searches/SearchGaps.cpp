#include "StudyDataModel/Searches/SearchGaps.h"

#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

std::string SearchGaps::Describe() const {
    constexpr unsigned onlyTheFirst = 29006, onlyOfNewest = 29007, withoutRegard = 29008, limitedByArchive = 29013;
    std::string text;
    const auto add = [&](unsigned id, const std::string& value) {
        text += (text.empty() ? "" : " ") + platform::FormatString(id, {value});
    };
    if (limitOfArchive > 0)
        add(limitedByArchive, std::to_string(limitOfArchive));
    else if (isOnlyOfNewest)
        add(onlyOfNewest, std::to_string(mostStudies));
    else if (isCutOff)
        add(onlyTheFirst, std::to_string(mostStudies));
    std::string names;
    for (const auto tag : ignoredKeys)
        names += (names.empty() ? "" : ", ") + DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("");
    if (!names.empty())
        add(withoutRegard, names);
    return text;
}
