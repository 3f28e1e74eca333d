#include "StudyDataModel/DMSortMethod.h"

#include "LumedraInfrastructure/DMException.h"

int DMSortMethod::Compare(const DMFrame& a, const DMFrame& b) const {
    const Value valueA = ReadValue(a), valueB = ReadValue(b);
    if (!HasValue(valueA) || !HasValue(valueB) || valueA == valueB)
        return 0;
    return valueA < valueB ? -1 : 1;
}

void DMSortMethod::Insert(Frames& frames, std::unique_ptr<DMFrame> frame) const {
    if (!frame || !frame->IsValid())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    const Value value = ReadValue(*frame);
    auto place = std::partition_point(frames.begin(), frames.end(),
                                      [&](const auto& other) { return Precedes(ReadValue(*other), value); });
    const auto isEarlierOfImage = [&](const auto& other) {
        return other->GetImage() == frame->GetImage() && other->GetFrameNumber() < frame->GetFrameNumber();
    };
    if (frame->GetFrameNumber() > 1)
        if (const auto first = std::find_if(place, frames.end(), isEarlierOfImage); first != frames.end())
            place = std::partition_point(first, frames.end(), isEarlierOfImage);
    frames.insert(place, std::move(frame));
}

bool DMSortMethod::Precedes(const Value& a, const Value& b) const {
    return ascending || !HasValue(a) || !HasValue(b) ? a < b : b < a;
}

std::string DMSortMethod::ReadText(const DMFrame& frame) const {
    std::string text;
    frame.GetInstanceProperty(attribute.tag, text, "");
    return text;
}
