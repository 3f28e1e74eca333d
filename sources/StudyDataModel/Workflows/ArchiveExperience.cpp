#include "StudyDataModel/Workflows/ArchiveExperience.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

using namespace std::chrono_literals;

namespace {

constexpr auto refusalTime = 5min; // that a refusal is remembered

constexpr auto longWait = 3s; // what fails sooner does no harm, however often
constexpr int enoughFailures = 3;

// These tell of the archive, the others perhaps only of the image.
bool ConcernsAllImages(const DMErrorCode& code) {
    return code == DMDicomErrorCode::ARCHIVE_NOT_FOUND || code == DMDicomErrorCode::ARCHIVE_TIMEOUT;
}

} // namespace

ArchiveExperience& ArchiveExperience::Instance() {
    static ArchiveExperience instance;
    return instance;
}

ArchiveExperience::Archive& ArchiveExperience::Find(const DMArchiveLocation& archive) {
    return archives[archive.GetConnectionString() + '\n' + archive.GetAETitle() + '\n' +
                    std::to_string(archive.GetImageQuality())];
}

bool ArchiveExperience::RefusesToHandOut(const DMArchiveLocation& archive, const std::string& sopClassUid) {
    const std::lock_guard guard(lock);
    const auto& refusals = Find(archive).refusals;
    const auto refusal = refusals.find(sopClassUid);
    return refusal != refusals.end() && Clock::now() - refusal->second < refusalTime;
}

void ArchiveExperience::NoteRefusal(const DMArchiveLocation& archive, const std::string& sopClassUid) {
    const std::lock_guard guard(lock);
    Find(archive).refusals[sopClassUid] = Clock::now();
}

void ArchiveExperience::CheckHope(const DMArchiveLocation& archive, Clock::time_point requested) {
    const std::lock_guard guard(lock);
    if (const Archive& known = Find(archive); known.verdict && requested < known.verdictTime)
        throw DMException(*known.verdict);
}

void ArchiveExperience::NoteImage(const DMArchiveLocation& archive) {
    const std::lock_guard guard(lock);
    Archive& known = Find(archive);
    known.lastImage = Clock::now();
    known.failures = 0;
    known.verdict.reset();
}

bool ArchiveExperience::HasSentImages(const DMArchiveLocation& archive) {
    const std::lock_guard guard(lock);
    return Find(archive).lastImage != Clock::time_point();
}

void ArchiveExperience::NoteFailure(const DMArchiveLocation& archive, Clock::time_point begun,
                                    const DMException& exception) {
    const std::lock_guard guard(lock);
    Archive& known = Find(archive);
    if (Clock::now() - begun < longWait || known.lastImage > begun)
        return;
    if (++known.failures < enoughFailures && !ConcernsAllImages(exception.GetErrorCode()))
        return;
    known.verdict = exception;
    known.verdictTime = Clock::now();
}

std::optional<ArchiveExperience::Owners> ArchiveExperience::FindOwners(const DMArchiveLocation& archive,
                                                                       const std::string& series,
                                                                       Clock::time_point requested) {
    const std::lock_guard guard(lock);
    const auto& owners = Find(archive).owners;
    const auto known = owners.find(series);
    return known == owners.end() || known->second.first < requested ? std::nullopt
                                                                    : std::optional(known->second.second);
}

void ArchiveExperience::NoteOwners(const DMArchiveLocation& archive, const std::string& series, Owners owners) {
    const std::lock_guard guard(lock);
    Find(archive).owners[series] = {Clock::now(), std::move(owners)};
}
