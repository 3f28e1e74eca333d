#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"
#include "StudyDataModel/Images/DMDicomOverlayData.h"
#include "StudyDataModel/Images/DMDicomOverlayGroup.h"

#include <vector>

// A named layout of texts over an image, such as name, date and window. Viewports refer to one of the document's list.
class DMDicomOverlayConfiguration : public DMNamedObject {
public:
    // An empty name becomes "unspecifiedDicomOverlayConfiguration".
    explicit DMDicomOverlayConfiguration(std::string name, bool autoScaleFont = false);

    bool HasAutoScaleFont() const { return autoScaleFont; }
    void SetAutoScaleFont(bool scale) { autoScaleFont = scale; }

    // In the order of drawing.
    const std::vector<DMDicomOverlayData>& GetItems() const { return items; }
    std::vector<DMDicomOverlayData>& GetItems() { return items; }
    void AddDicomOverlayData(const DMDicomOverlayData& item) { items.push_back(item); }

    // Groups are not stored with the configuration. An index or tag that is in no group is -1.
    const std::vector<DMDicomOverlayGroup>& GetGroups() const { return groups; }
    void SetGroups(std::vector<DMDicomOverlayGroup> newGroups) { groups = std::move(newGroups); }
    int AddGroup(std::uint32_t tag); // the new group's index
    void AddDicomTagToGroup(int group, std::uint32_t tag);
    int FindGroupOfTag(std::uint32_t tag) const;
    int RemoveDicomTagFromGroup(std::uint32_t tag); // the index it had in its group

private:
    bool autoScaleFont;
    std::vector<DMDicomOverlayData> items;
    std::vector<DMDicomOverlayGroup> groups;
};
