#include "LumedraDataModel/Operations/NotedArchive.h"

#include "LumedraDataModel/Settings/FindByName.h"
#include "LumedraInfrastructure/Values/Numbers.h"

namespace {

namespace field {
constexpr const char* name = "Archive";
constexpr const char* host = "Host";
constexpr const char* port = "Port";
constexpr const char* aeTitle = "AE Title";
} // namespace field

} // namespace

DiskNote::Fields NoteArchive(const DMArchiveLocation& archive) {
    return {{field::name, archive.GetName()},
            {field::host, archive.GetHostAddress()},
            {field::port, std::to_string(archive.GetPort())},
            {field::aeTitle, archive.GetAETitle()}};
}

DMArchiveLocation ReadNotedArchive(const DiskNote& note) {
    return {note.Get(field::name),
            note.Get(field::host),
            note.Get(field::aeTitle),
            LeadingInteger(note.Get(field::port)),
            ArchiveLocationType::Archive,
            "",
            false,
            0};
}

void KeepArchiveName(DiskNote::Fields& fields, const DiskNote& earlier) {
    fields[field::name] = earlier.Get(field::name);
}

const DMArchiveLocation* FindAtFormerAddress(const DMArchiveLocation& former,
                                             const DMVectorManager<DMArchiveLocation>& locations) {
    const auto found =
        std::ranges::find_if(locations, [&](const auto& location) { return location->IsSameArchive(former); });
    return found != locations.end() ? found->get() : nullptr;
}

const DMArchiveLocation* FindPresent(const DMArchiveLocation& former,
                                     const DMVectorManager<DMArchiveLocation>& locations) {
    if (const auto* const present = FindAtFormerAddress(former, locations))
        return present;
    const auto* const found = FindByName(locations, former.GetName());
    return found && found->GetLocationType() == ArchiveLocationType::Archive ? found : nullptr;
}
