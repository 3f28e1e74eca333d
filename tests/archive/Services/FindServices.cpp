#include "archive/Archive.h"
#include "archive/Objects/Matching.h"
#include "archive/Objects/PrivateAttributes.h"
#include "archive/Objects/QueryLevels.h"
#include "archive/Services/Exchange.h"

#include <limits>

namespace archive {

namespace {

// The entries are read anew for each query, so that they can be edited while the archive runs.
std::vector<Record> ReadWorklist(const std::filesystem::path& folder) {
    std::vector<std::filesystem::path> paths;
    if (!folder.empty())
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            paths.push_back(entry.path());
    std::ranges::sort(paths);
    std::vector<Record> entries;
    for (const auto& path : paths) {
        DcmFileFormat file;
        if (file.loadFile(path.c_str()).good())
            entries.push_back(ReadRecord(*file.getDataset()));
    }
    return entries;
}

} // namespace

void FindObjects(Archive& archive, Exchange& exchange) {
    auto keys = exchange.Attributes();
    const auto* level = FindQueryLevel(keys.Value(DCM_QueryRetrieveLevel));
    if (!level)
        return exchange.Answer(STATUS_FIND_Error_DataSetDoesNotMatchSOPClass);

    if (!RemoveExtraKeys(keys, *level, archive.extraKeys))
        return exchange.Answer(STATUS_FIND_Success);

    if (const auto id = keys.values.find(DCM_PatientID); archive.findsBeginningsOfIds && id != keys.values.end())
        id->second += '*';
    const auto objects = archive.objects.Objects();
    auto entities = FindEntities(objects, *level, keys);
    const auto most = std::strtoul(keys.Value(attribute::MaximumMatches).c_str(), nullptr, 10);
    if (most > 0 && entities.size() > most)
        entities.resize(most);
    const AnswerMaker answers(objects, *level, keys);
    auto left = exchange.FindFault(Fault::Limit).value_or(std::numeric_limits<int>::max());
    for (const auto& entity : entities) {
        if (left-- == 0 || exchange.IsCancelled())
            return exchange.Answer(STATUS_FIND_Cancel);
        const auto answer = MakeDataset(answers.Make(*entity));
        if (!archive.tellsCharacterSet)
            answer->findAndDeleteElement(DCM_SpecificCharacterSet);
        exchange.Answer(STATUS_FIND_Pending_MatchesAreContinuing, answer.get());
    }
    exchange.Answer(STATUS_FIND_Success);
}

void FindWorklistEntries(Archive& archive, Exchange& exchange) {
    auto keys = exchange.Attributes();
    keys.values.erase(DCM_SpecificCharacterSet);
    if (const auto number = keys.values.find(DCM_AccessionNumber);
        archive.extraKeys == ExtraKeys::Ignore && number != keys.values.end())
        number->second.clear();
    for (const auto& entry : ReadWorklist(archive.worklist)) {
        if (!Matches(keys, entry))
            continue;
        if (exchange.IsCancelled())
            return exchange.Answer(STATUS_FIND_Cancel);
        auto answer = SelectKeys(keys, entry);
        answer.values[DCM_SpecificCharacterSet] = entry.Value(DCM_SpecificCharacterSet);
        exchange.Answer(STATUS_FIND_Pending_MatchesAreContinuing, MakeDataset(answer).get());
    }
    exchange.Answer(STATUS_FIND_Success);
}

} // namespace archive
