#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"

#include <QUuid>

#include <chrono>
#include <ranges>

namespace {

using OtherChange = AnnotationsMerge::OtherChange;
using Pieces = std::vector<std::string_view>;

bool IsAmong(std::string_view piece, const Pieces& pieces) {
    return std::ranges::find(pieces, piece) != pieces.end();
}

// As a whole or in part
bool IsSelected(const DMAnnotation& annotation) {
    const auto* const prosthesis = dynamic_cast<const DMOrthoProsthesisAnnotation*>(&annotation);
    for (int index = 0; prosthesis && index < DMOrthoProsthesisAnnotation::GetComponentCount(); ++index)
        if (const auto* const component = prosthesis->GetComponent(index); component && component->IsSelected())
            return true;
    return annotation.IsSelected();
}

} // namespace

// The record, and on a movie the one that tells its frame. Empty for what is not stored.
std::string DMAnnotationsOverlay::WriteRecord(const DMAnnotation& annotation) const {
    std::string record;
    annotation.WriteRecord(record, coordinates);
    if (record.empty())
        return record;
    record.erase(0, std::string_view("\r\n").size());
    if (const auto stored = storedForms.find(record); stored != storedForms.end())
        record = stored->second;
    if (const int frame = annotation.GetFrameNumber(); frame != 0)
        record += "\r\n" + DMAnnotationsOverlayParser::MakeFrameRecord(frame, record);
    return record;
}

void DMAnnotationsOverlay::WriteAnnotations(std::string& text) const {
    for (const auto& annotation : annotations)
        if (const std::string record = WriteRecord(*annotation); !record.empty())
            text.append("\r\n").append(record);
}

bool DMAnnotationsOverlay::CarryOverForeignRecords(std::string_view storedText, std::string& text) {
    const std::size_t lengthBefore = text.size();
    for (const std::string_view record : DMAnnotationsOverlayParser::SplitRecords(storedText))
        if (DMAnnotationsOverlayParser::IsForeignRecord(record))
            text.append("\r\n").append(record);
    return text.size() > lengthBefore;
}

std::string DMAnnotationsOverlay::GetKnownRecords() const {
    std::string text;
    for (const auto& record : knownRecords)
        text.append("\r\n").append(record);
    return text;
}

void DMAnnotationsOverlay::AddKnownRecords(std::string_view text) {
    for (const std::string_view piece : DMAnnotationsOverlayParser::SplitAnnotations(text)) {
        knownRecords.emplace(piece);
        latestRecords.emplace(piece);
    }
}

void DMAnnotationsOverlay::NameChange(std::string& text) {
    if (reader.empty())
        reader = QUuid::createUuid().toString(QUuid::Id128).left(8).toStdString();
    const auto origins = FindOrigins();
    for (const auto& [record, origin] : origins)
        if (origin.time > 0 || changedRecords.contains(origin.formerRecord))
            changedRecords.insert(record);
    text = AnnotationsMerge::NameChange(text, lastText, reader + '.' + std::to_string(++changeCount), origins,
                                        std::to_string(calibration.spacingX));
    lastText = text;
    AddKnownRecords(text);
    NoteRecords();
}

void DMAnnotationsOverlay::NoteRecords() {
    const Pieces known = DMAnnotationsOverlayParser::SplitAnnotations(lastText);
    std::vector<NotedRecord> present;
    for (const auto& annotation : annotations)
        if (std::string record = WriteRecord(*annotation); IsAmong(record, known))
            present.push_back({annotation.get(), std::move(record), {}});
        else if (const auto* const noted = FindNoted(*annotation)) // he is just moving it
            present.push_back(*noted);
    notedRecords = std::move(present);
}

DMAnnotationsOverlay::NotedRecord* DMAnnotationsOverlay::FindNoted(const DMAnnotation& annotation) {
    const auto found =
        std::ranges::find_if(notedRecords, [&](const auto& noted) { return noted.annotation.Get() == &annotation; });
    return found == notedRecords.end() ? nullptr : &*found;
}

AnnotationsMerge::Origins DMAnnotationsOverlay::FindOrigins() const {
    using namespace std::chrono;
    const auto now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    AnnotationsMerge::Origins origins;
    for (const auto& [pointer, former, resized] : notedRecords)
        if (const auto* const annotation = pointer.Get())
            if (const std::string record = WriteRecord(*annotation); record != former)
                origins[record] = {former, record == resized ? 0 : now};
    return origins;
}

std::string DMAnnotationsOverlay::MergeInto(std::string_view stored) const {
    return AnnotationsMerge{lastText, GetKnownRecords()}(stored).value_or(std::string(stored));
}

std::string DMAnnotationsOverlay::FollowArchive(std::string_view text, const DMCalibrationInfo& presentCalibration) {
    const Pieces present = DMAnnotationsOverlayParser::SplitAnnotations(text);
    const std::string formerText = std::exchange(lastText, text);
    const Pieces known = DMAnnotationsOverlayParser::SplitAnnotations(formerText);
    const auto resized = FindResizedTemplates(present, presentCalibration);
    calibration = presentCalibration;
    latestRecords.clear();
    AddKnownRecords(text);
    std::string added;
    for (const std::string_view piece : present)
        if (!IsAmong(piece, known) && !DMAnnotationsOverlayParser::IsForeignRecord(piece) &&
            std::ranges::none_of(resized, [=](const auto& pair) { return pair.second == piece; }))
            added.append("\r\n").append(piece);
    const auto findOtherChange = [&](std::string_view record) {
        return AnnotationsMerge::FindOtherChange(record, formerText, text);
    };
    std::erase_if(annotations, [&](const auto& annotation) {
        const std::string record = WriteRecord(*annotation);
        if (IsAmong(record, present))
            return false;
        if (!IsAmong(record, known)) { // he has just drawn it, or is moving it
            const auto* const noted = FindNoted(*annotation);
            const bool isReplaced = noted && findOtherChange(noted->record) != OtherChange::None;
            untold = isReplaced ? OtherChange::OfEarlier : untold;
            return isReplaced;
        }
        auto* const prosthesis = dynamic_cast<DMOrthoProsthesisAnnotation*>(annotation.get());
        if (prosthesis)
            prosthesis->SetCalibration(presentCalibration);
        if (const auto found = resized.find(record); found != resized.end()) {
            KeepForm(*annotation, found->second);
            return false;
        }
        const OtherChange otherChange = findOtherChange(record);
        if (otherChange > OtherChange::OfThis && changedRecords.contains(record))
            untold = std::max(untold, otherChange);
        const bool isReplaced = otherChange != OtherChange::None || (prosthesis && IsReplaced(*prosthesis, added));
        if (!IsSelected(*annotation) || isReplaced)
            return true;
        lastText.append("\r\n").append(WriteRecord(*annotation)); // else it would seem to be a new one of his
        return false;
    });
    KeepFormsOf(added);
    return added;
}

// Others have changed the template, or taken another one: nobody is to have two in one joint.
bool DMAnnotationsOverlay::IsReplaced(const DMOrthoProsthesisAnnotation& prosthesis, std::string_view added) const {
    const auto* const component = prosthesis.GetComponent(prosthesis.GetComponent(0) ? 0 : 1);
    return std::ranges::any_of(DMAnnotationsOverlayParser::SplitAnnotations(added), [&](std::string_view record) {
        const auto other = ReadTemplates(record, {});
        return other && component && other->IsForJointOf(component->GetTemplateData());
    });
}

// Whoever calibrates an image stores its templates anew, with other corners. Tells which these are for the records that
// this reader has seen or stored last, also when he has moved or deleted the template since.
std::map<std::string, std::string_view>
DMAnnotationsOverlay::FindResizedTemplates(const std::vector<std::string_view>& present,
                                           const DMCalibrationInfo& presentCalibration) const {
    std::map<std::string, std::string_view> resized;
    if (presentCalibration == calibration)
        return resized;
    for (const std::string& record : latestRecords) {
        const auto former = ReadTemplates(record, {calibration, presentCalibration});
        const auto found = std::ranges::find_if(present, [&](std::string_view piece) {
            const auto stored = former ? ReadTemplates(piece, {presentCalibration}) : nullptr;
            return stored && stored->LiesAs(*former);
        });
        if (found != present.end())
            resized.emplace(record, *found);
    }
    return resized;
}

// Null when the record is about something else. The image has got the calibrations one after the other.
std::unique_ptr<DMOrthoProsthesisAnnotation>
DMAnnotationsOverlay::ReadTemplates(std::string_view record,
                                    std::initializer_list<DMCalibrationInfo> calibrations) const {
    DMAnnotationsOverlay copy(coordinates);
    DMAnnotationsOverlayParser(copy).Parse(record);
    if (copy.annotations.empty() || copy.annotations.front()->GetType() != AnnotationType::OrthoProsthesis)
        return nullptr;
    for (const auto& size : calibrations)
        copy.ApplyCalibration([&](int) { return size; });
    return std::unique_ptr<DMOrthoProsthesisAnnotation>(
        static_cast<DMOrthoProsthesisAnnotation*>(copy.annotations.front().release()));
}

// Some records look different when they are read and written again. As long as the user leaves such an annotation alone
// it is written as it was, else it would seem to others that he has deleted it and added another.
void DMAnnotationsOverlay::KeepFormsOf(std::string_view text) {
    for (const std::string_view record : DMAnnotationsOverlayParser::SplitRecords(text)) {
        DMAnnotationsOverlay copy(coordinates);
        DMAnnotationsOverlayParser(copy).Parse(record);
        for (const auto& annotation : copy.annotations)
            KeepForm(*annotation, record);
    }
}

void DMAnnotationsOverlay::KeepForm(const DMAnnotation& annotation, std::string_view stored) {
    std::string rewritten;
    annotation.WriteRecord(rewritten, coordinates);
    if (!rewritten.empty())
        storedForms.insert_or_assign(rewritten.substr(2), DMAnnotationsOverlayParser::SplitRecords(stored).front());
}

bool DMAnnotationsOverlay::ApplyCalibration(const std::function<DMCalibrationInfo(int frame)>& getCalibration) {
    bool isNew = false;
    calibration = getCalibration(0);
    for (const auto& annotation : annotations)
        if (auto* measurement = dynamic_cast<DMMeasurementAnnotation*>(annotation.get())) {
            const DMCalibrationInfo ofFrame = getCalibration(measurement->GetFrameNumber());
            const std::string former = WriteRecord(*annotation);
            isNew |= measurement->GetCalibration() != ofFrame;
            measurement->SetCalibration(ofFrame);
            measurement->ApplyCalibration();
            if (auto* const noted = FindNoted(*annotation);
                noted && (noted->record == former || noted->resized == former))
                noted->resized = WriteRecord(*annotation);
        }
    return isNew;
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
