#include "StudyDataModel/WorkList/LettersOfNames.h"

#include <map>
#include <mutex>

namespace {

std::mutex lock;
std::map<std::string, std::string> characterSets; // by names as they were read without them

} // namespace

void RememberCharacterSet(const std::string& misreadName, const std::string& characterSet) {
    const std::lock_guard guard(lock);
    characterSets[misreadName] = characterSet;
}

std::string FindCharacterSet(const std::string& misreadName) {
    const std::lock_guard guard(lock);
    const auto found = characterSets.find(misreadName);
    return found == characterSets.end() ? "" : found->second;
}
