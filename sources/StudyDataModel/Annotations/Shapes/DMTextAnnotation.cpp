#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <cstdlib>

DMTextAnnotation::DMTextAnnotation(std::string shownText, POINT place, bool selectable, AnnotationType type)
    : DMAnnotation(type, selectable), text(std::move(shownText)), position(place) {
    const DMFrameViewSetting& settings = DMFrameViewSetting::GetCurrent();
    fontScale = settings.fontFactor;
    SetLogFont(settings.font);
}

std::unique_ptr<DMAnnotation> DMTextAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [position] = record.ReadPoints<1>();
    return std::make_unique<DMTextAnnotation>(record.ReadText(2), position, true);
}

void DMTextAnnotation::SetLogFont(const LOGFONT& value) {
    font = value;
    font.lfHeight = static_cast<LONG>(static_cast<float>(font.lfHeight) * fontScale + 0.5F);
}

void DMTextAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    // A line end would end the record.
    std::string line = text;
    std::ranges::replace_if(
        line, [](char character) { return character == '\r' || character == '\n'; }, ' ');
    AnnotationRecord::Append(records, 'T', std::array{position}, coordinates);
    records.append(" '").append(line).append("'");
}

bool DMTextAnnotation::HitTestTexts(POINT point, int tolerance, const TextPlaces& texts) const {
    const auto place = texts.find(this);
    return place != texts.end() && Inflate(place->second, std::abs(tolerance)).Contains(point);
}

void DMTextAnnotation::Move(int dx, int dy) {
    position = {position.x + dx, position.y + dy};
}

std::function<void()> DMTextAnnotation::KeepShape() {
    return [this, place = position] { position = place; };
}
