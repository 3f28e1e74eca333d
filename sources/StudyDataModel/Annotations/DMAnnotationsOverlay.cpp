#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"

#include <ranges>

namespace {

using Parser = DMAnnotationsOverlayParser;

} // namespace

// The record, and on a movie the one that tells its frame. Empty for what is not stored.
std::string DMAnnotationsOverlay::MakeRecord(const DMAnnotation& annotation) const {
    std::string record;
    annotation.WriteRecord(record, coordinates);
    if (record.empty())
        return record;
    record.erase(0, std::string_view("\r\n").size());
    if (const int frame = annotation.GetFrameNumber(); frame != 0)
        record += "\r\n" + Parser::MakeFrameRecord(frame, record);
    return record;
}

// Some records look different when they are read and written again. What nobody has changed stays as it is.
std::string DMAnnotationsOverlay::WriteRecord(const DMAnnotation& annotation) const {
    const std::string record = MakeRecord(annotation);
    return record == annotation.origin.rewritten ? annotation.origin.record : record;
}

void DMAnnotationsOverlay::WriteAnnotations(std::string& text) const {
    for (const auto& annotation : annotations)
        if (const std::string record = WriteRecord(*annotation); !record.empty())
            text.append("\r\n").append(record);
}

bool DMAnnotationsOverlay::CarryOverForeignRecords(std::string_view storedText, std::string& text) {
    const std::size_t lengthBefore = text.size();
    for (const std::string_view record : Parser::SplitRecords(storedText))
        if (Parser::IsForeignRecord(record))
            text.append("\r\n").append(record);
    return text.size() > lengthBefore;
}

std::string DMAnnotationsOverlay::GetText() const {
    const std::string nothing = "N";
    std::string text = nothing;
    WriteAnnotations(text);
    CarryOverForeignRecords(knownText, text);
    return text == nothing ? "" : text;
}

DMAnnotationsOverlay::News DMAnnotationsOverlay::FollowArchive(std::string_view present) {
    const std::string merged = MergeAnnotations(GetText(), knownText, present);
    knownText = present;
    return Show(merged);
}

DMAnnotationsOverlay::News DMAnnotationsOverlay::ReadUnreadableAgain() {
    const std::string text = GetText();
    std::erase_if(annotations,
                  [](const auto& annotation) { return annotation->GetType() == AnnotationType::Unsupported; });
    return Show(text);
}

// What is there already stays the same object, which the user may be dragging.
DMAnnotationsOverlay::News DMAnnotationsOverlay::Show(std::string_view text) {
    auto missing = Parser::SplitAnnotations(text);
    std::erase_if(annotations, [&](const auto& annotation) {
        const std::string record = WriteRecord(*annotation);
        const auto found = std::ranges::find(missing, record);
        if (record.empty() || found == missing.end())
            return !record.empty();
        missing.erase(found);
        return false;
    });
    News news;
    for (const std::string_view record : missing) {
        Parser parser(*this);
        const auto countBefore = annotations.size();
        parser.Parse(record);
        if (annotations.size() == countBefore)
            continue;
        annotations.back()->origin = {std::string(record), MakeRecord(*annotations.back())};
        news.hasProsthesis |= parser.IsProsthesisRead();
        news.messages.insert(news.messages.end(), parser.GetMessages().begin(), parser.GetMessages().end());
    }
    return news;
}

void DMAnnotationsOverlay::ApplyCalibration(
    const std::function<DMCalibrationInfo(const DMMeasurementAnnotation&)>& getCalibration) {
    for (const auto& annotation : annotations)
        if (auto* measurement = dynamic_cast<DMMeasurementAnnotation*>(annotation.get())) {
            measurement->SetCalibration(getCalibration(*measurement));
            measurement->ApplyCalibration();
        }
}

DMAnnotation* DMAnnotationsOverlay::AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                                                 int frame) const {
    DMAnnotation* newest = nullptr;
    for (const auto& annotation : std::views::reverse(annotations)) {
        if (!annotation->IsOnFrame(frame) || !IsSelectable(*annotation, filter))
            continue;
        DMAnnotation* const hit = annotation->HitTestAnnotation(point, tolerance, texts);
        if (hit && hit->IsSelected())
            return hit;
        newest = newest ? newest : hit;
    }
    return newest;
}

bool DMAnnotationsOverlay::Contains(const DMAnnotation* annotation) const {
    return std::ranges::any_of(annotations, [=](const auto& own) {
        const auto* const prosthesis = dynamic_cast<const DMOrthoProsthesisAnnotation*>(own.get());
        return own.get() == annotation || (prosthesis && prosthesis->HasComponent(annotation));
    });
}

bool DMAnnotationsOverlay::AddAnnotation(std::unique_ptr<DMAnnotation> annotation) {
    auto* const component = dynamic_cast<DMOrthoTemplateAnnotation*>(annotation.get());
    if (!component)
        return DMOverlay::AddAnnotation(std::move(annotation));
    DMOrthoProsthesisAnnotation& prosthesis = component->GetProsthesis(); // which may have gone
    if (!Contains(&prosthesis))
        return false;
    annotation.release();
    return prosthesis.TakeBack(std::unique_ptr<DMOrthoTemplateAnnotation>(component));
}

std::unique_ptr<DMAnnotation> DMAnnotationsOverlay::RemoveAnnotation(const DMAnnotation* annotation) {
    const auto* const component = dynamic_cast<const DMOrthoTemplateAnnotation*>(annotation);
    if (!component)
        return DMOverlay::RemoveAnnotation(annotation);
    DMOrthoProsthesisAnnotation& prosthesis = component->GetProsthesis();
    if (prosthesis.GetComponent(0) && prosthesis.GetComponent(1))
        return prosthesis.RemoveComponent(component);
    return DMOverlay::RemoveAnnotation(&prosthesis);
}

std::vector<DMAnnotation*> DMAnnotationsOverlay::FindAnnotations(AnnotationKind kind, int frame) const {
    std::vector<DMAnnotation*> found;
    for (const auto& annotation : annotations)
        if (annotation->IsOfKind(kind) && annotation->IsOnFrame(frame))
            found.push_back(annotation.get());
    return found;
}
