#include "StudyDataModel/DMSortMethod.h"

#include "LumedraInfrastructure/DMException.h"

namespace {

constexpr std::monostate none;

} // namespace

int DMSortMethod::Compare(const DMFrame& a, const DMFrame& b) const {
    const Value valueA = ReadValue(a), valueB = ReadValue(b);
    if (valueA == Value(none) || valueB == Value(none))
        return 0;
    return valueA < valueB ? -1 : valueB < valueA ? 1 : 0;
}

void DMSortMethod::Insert(Frames& frames, std::unique_ptr<DMFrame> frame) const {
    if (!frame || !frame->IsValid())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    const Value value = ReadValue(*frame);
    const auto place =
        std::ranges::partition_point(frames, [&](const auto& other) { return Precedes(ReadValue(*other), value); });
    frames.insert(place, std::move(frame));
}

bool DMSortMethod::Precedes(const Value& a, const Value& b) const {
    return ascending || a == Value(none) || b == Value(none) ? a < b : b < a;
}

std::string DMSortMethod::ReadText(const DMFrame& frame) const {
    std::string text;
    frame.GetInstanceProperty(attribute.tag, text, "");
    return text;
}
