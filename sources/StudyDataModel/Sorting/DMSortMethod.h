#pragma once

#include "DicomDataModel/DataSets/DMDicomTag.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <array>
#include <memory>
#include <string>
#include <variant>
#include <vector>

// Puts frames in order by one attribute of their images. Frames without a value come first in both directions. Images
// of the same value follow each other as they were taken, whatever the order of their arrival.
class DMSortMethod {
public:
    using Frames = std::vector<std::unique_ptr<DMFrame>>;

    DMSortMethod(DMDicomTag attribute, bool ascending) : attribute(std::move(attribute)), ascending(ascending) {}
    virtual ~DMSortMethod() = default;

    // -1, 0 or 1 as the value of a is less than, equal to or greater than that of b. 0 also when one has no value.
    int Compare(const DMFrame& a, const DMFrame& b) const;

    // Before images that nothing tells apart; but the frames of one image follow each other, so that its movie runs
    // forwards. The frames that are there must be in order.
    void Insert(Frames& frames, std::unique_ptr<DMFrame> frame) const;

protected:
    using DateTime = std::array<int, 7>; // from the year down to the fraction of a second
    using Value = std::variant<std::monostate, std::string, DateTime, double>;

    virtual Value ReadValue(const DMFrame& frame) const = 0; // always of the same kind, or none
    std::string ReadText(const DMFrame& frame) const { return ReadText(frame, attribute.tag); }
    static std::string ReadText(const DMFrame& frame, std::uint32_t tag);

    const DMDicomTag attribute;

private:
    static bool HasValue(const Value& value) { return !std::holds_alternative<std::monostate>(value); }
    bool Precedes(const DMFrame& a, const DMFrame& b) const;

    const bool ascending;
};
