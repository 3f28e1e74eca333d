#pragma once

#include <cstdint>
#include <vector>

// Attributes that the editor of DICOM overlays keeps together.
class DMDicomOverlayGroup {
public:
    const std::vector<std::uint32_t>& GetTags() const { return tags; }

    void AddTag(std::uint32_t tag);          // once
    int RemoveTag(std::uint32_t tag);        // its former index; -1 when it was not there
    int IndexOfTag(std::uint32_t tag) const; // -1 when it is not there

private:
    std::vector<std::uint32_t> tags;
};
