#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/DMOrthoProsthesisAnnotation.h"

#include <ranges>

void DMAnnotationsOverlay::WriteAnnotations(std::string& text) const {
    for (const auto& annotation : annotations) {
        std::string record;
        annotation->WriteRecord(record, coordinates);
        text += record;
        if (const int frame = annotation->GetFrameNumber(); frame != 0 && !record.empty())
            text += "\r\n" + DMAnnotationsOverlayParser::MakeFrameRecord(frame, record.substr(2));
    }
}

bool DMAnnotationsOverlay::CarryOverForeignRecords(std::string_view storedText, std::string& text) {
    const std::size_t lengthBefore = text.size();
    for (const std::string_view record : DMAnnotationsOverlayParser::SplitRecords(storedText))
        if (DMAnnotationsOverlayParser::IsForeignRecord(record))
            text.append("\r\n").append(record);
    return text.size() > lengthBefore;
}

std::string DMAnnotationsOverlay::MergeRecords(std::string_view presentText, std::string_view writtenText,
                                               std::string_view knownText) {
    if (presentText.empty())
        return std::string(writtenText);
    const std::string nothing = "N";
    std::string merged = nothing;
    const auto written = DMAnnotationsOverlayParser::SplitRecords(writtenText);
    for (const std::string_view record : written)
        if (record != nothing && !DMAnnotationsOverlayParser::IsForeignRecord(record))
            merged.append("\r\n").append(record);

    auto known = DMAnnotationsOverlayParser::SplitRecords(knownText);
    known.insert(known.end(), written.begin(), written.end());
    for (const std::string_view record : DMAnnotationsOverlayParser::SplitRecords(presentText))
        if (record != nothing &&
            (DMAnnotationsOverlayParser::IsForeignRecord(record) || std::ranges::find(known, record) == known.end()))
            merged.append("\r\n").append(record);
    return merged == nothing ? "" : merged;
}

// Some records look different when they are read and written again, which another reader may do.
void DMAnnotationsOverlay::AddKnownRecords(std::string_view text) {
    DMAnnotationsOverlay copy(coordinates);
    DMAnnotationsOverlayParser(copy).Parse(text);
    std::string rewrittenText;
    copy.WriteAnnotations(rewrittenText);
    for (const std::string_view known : {text, std::string_view(rewrittenText)})
        knownRecords = MergeRecords(knownRecords, known, {});
}

void DMAnnotationsOverlay::ApplyCalibration(const DMCalibrationInfo& calibration) {
    for (const auto& annotation : annotations)
        if (auto* measurement = dynamic_cast<DMMeasurementAnnotation*>(annotation.get())) {
            measurement->SetCalibration(calibration);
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

bool DMAnnotationsOverlay::RemoveAnnotation(DMAnnotation* annotation) {
    const auto* component = dynamic_cast<DMOrthoTemplateAnnotation*>(annotation);
    if (!component)
        return DMOverlay::RemoveAnnotation(annotation);
    DMOrthoProsthesisAnnotation& prosthesis = component->GetProsthesis();
    return prosthesis.RemoveComponent(component) &&
           (prosthesis.HasComponents() || DMOverlay::RemoveAnnotation(&prosthesis));
}

bool DMAnnotationsOverlay::DeleteAllPureAnnotations(AnnotationKind kind, int frame) {
    const auto isMeant = [=](const auto& annotation) {
        return annotation->IsOfKind(kind) && annotation->IsOnFrame(frame);
    };
    return std::erase_if(annotations, isMeant) > 0;
}
