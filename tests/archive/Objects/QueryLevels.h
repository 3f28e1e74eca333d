#pragma once

#include "archive/Objects/ObjectStore.h"

namespace archive {

// The levels of the archive's tree, by which queries and moves name what they mean.
struct QueryLevel {
    const char* name; // the value of Query/Retrieve Level
    DcmTagKey key;    // tells the entities of the level apart
};

const QueryLevel* FindQueryLevel(const std::string& name); // null when there is none of that name

// What the archive does with keys that no archive has to know: private ones and, in searches for studies, those of
// series.
enum class ExtraKeys { Match, FindNothing, Ignore };

// Removes them from a query. False when nothing can be found any more.
bool RemoveExtraKeys(Record& keys, const QueryLevel& level, ExtraKeys use);

// The patients, studies, series or images that match the keys of a query, each by the first of its objects that does.
// Keys of all levels count at every level.
std::vector<ObjectPointer> FindEntities(const std::vector<ObjectPointer>& objects, const QueryLevel& level,
                                        const Record& keys);

// What a query gets to know of an entity: the attributes asked for, among them those that sum up what lies below it.
class AnswerMaker {
public:
    AnswerMaker(const std::vector<ObjectPointer>& objects, const QueryLevel& level, const Record& query);
    Record Make(const StoredObject& entity) const;

private:
    const QueryLevel& queryLevel;
    const Record& keys;
    std::map<DcmTagKey, std::map<std::string, std::string>> sums; // by attribute and the entity that is summed up
};

} // namespace archive
