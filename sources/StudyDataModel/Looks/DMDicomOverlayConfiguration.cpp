#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

DMDicomOverlayConfiguration::DMDicomOverlayConfiguration(std::string name, bool autoScaleFont)
    : DMNamedObject(name.empty() ? platform::LoadString(text::UnspecifiedDicomOverlay) : std::move(name)),
      autoScaleFont(autoScaleFont) {}

int DMDicomOverlayConfiguration::AddGroup(std::uint32_t tag) {
    groups.emplace_back().AddTag(tag);
    return static_cast<int>(groups.size()) - 1;
}

void DMDicomOverlayConfiguration::AddDicomTagToGroup(int group, std::uint32_t tag) {
    if (group < 0 || static_cast<std::size_t>(group) >= groups.size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "DMDicomOverlayConfiguration::AddDicomTagToGroup");
    groups[static_cast<std::size_t>(group)].AddTag(tag);
}

int DMDicomOverlayConfiguration::FindGroupOfTag(std::uint32_t tag) const {
    const auto found = std::ranges::find_if(groups, [=](const auto& group) { return group.IndexOfTag(tag) >= 0; });
    return found == groups.end() ? -1 : static_cast<int>(found - groups.begin());
}

int DMDicomOverlayConfiguration::RemoveDicomTagFromGroup(std::uint32_t tag) {
    const int group = FindGroupOfTag(tag);
    return group < 0 ? -1 : groups[static_cast<std::size_t>(group)].RemoveTag(tag);
}
