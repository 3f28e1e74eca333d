#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/DMUnsupportedAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"

#include <QUuid>

#include <ranges>

namespace {

using Parser = DMAnnotationsOverlayParser;

constexpr std::chrono::seconds timeToNotice{5}; // a measurement that appears

std::int64_t GetMilliseconds() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

// Of a pixel, that a prosthesis lies right for
std::string GetSize(const DMAnnotation& annotation) {
    const auto* const prosthesis = dynamic_cast<const DMOrthoProsthesisAnnotation*>(&annotation);
    const bool hasSize =
        prosthesis && prosthesis->GetCalibration().IsCalibrated() && !prosthesis->GetCalibration().noLengthUnit;
    return hasSize ? FormatNumber(prosthesis->GetCalibration().spacingX) : "";
}

// They may be told for different sizes.
bool HaveSameChanges(const StoredAnnotation& annotation, const StoredAnnotation& other) {
    return std::ranges::equal(annotation.changes, other.changes, {}, &AnnotationChange::name,
                              &AnnotationChange::name) &&
           (annotation.record == other.record || !std::ranges::equal(annotation.changes, other.changes, {},
                                                                     &AnnotationChange::size, &AnnotationChange::size));
}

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

// What the reader leaves alone is written as it was, unless its place is told for another size.
std::string DMAnnotationsOverlay::WriteRecord(const DMAnnotation& annotation) const {
    const std::string record = MakeRecord(annotation);
    const Note* const note = FindNote(annotation);
    const auto isForOtherSize = [size = GetSize(annotation)](const auto& change) {
        return change.IsForOtherSize(size);
    };
    return note && note->record == record && std::ranges::none_of(note->stored.changes, isForOtherSize)
               ? note->stored.record
               : record;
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

std::string DMAnnotationsOverlay::GetKnownRecords() const {
    std::string text;
    for (const auto& record : knownRecords)
        text.append("\r\n").append(record);
    return text;
}

void DMAnnotationsOverlay::AddKnownRecords(std::string_view text) {
    for (const std::string_view piece : Parser::SplitAnnotations(text))
        knownRecords.emplace(piece);
}

DMAnnotationsOverlay::Note* DMAnnotationsOverlay::FindNote(const DMAnnotation& annotation) const {
    const auto found =
        std::ranges::find_if(notes, [&](const auto& note) { return note->annotation.Get() == &annotation; });
    return found == notes.end() ? nullptr : found->get();
}

bool DMAnnotationsOverlay::Has(const StoredAnnotation& stored) const {
    return std::ranges::any_of(notes, [&](const auto& note) {
        return note->stored.id == stored.id &&
               std::ranges::find(annotations, note->annotation.Get(), &std::unique_ptr<DMAnnotation>::get) !=
                   annotations.end();
    });
}

std::string DMAnnotationsOverlay::WriteChange(std::string_view storedText) {
    if (reader.empty())
        reader = QUuid::createUuid().toString(QUuid::Id128).left(8).toStdString();
    const std::string name = reader + '.' + std::to_string(++changeCount);
    const StoredAnnotations former(lastText);
    StoredAnnotations present;
    present.names = former.names;
    present.names.Add(name);
    for (const auto& annotation : annotations) {
        const std::string record = MakeRecord(*annotation), size = GetSize(*annotation);
        if (record.empty())
            continue;
        if (Note* const note = FindNote(*annotation)) {
            const std::string formerRecord = former.Find(note->stored) ? note->record : ""; // deleted, and back again
            present.Add(note->stored.Change(formerRecord, record, {GetMilliseconds(), name, {}, size}));
            note->stored = present.annotations.back();
            note->record = record;
        } else {
            const AnnotationChange change{0, name, {}, size};
            present.Add({record, {change, change}, {}});
            notes.push_back(std::make_unique<Note>(Note{annotation.get(), present.annotations.back(), record}));
        }
    }
    std::string foreign;
    CarryOverForeignRecords(storedText, foreign);
    for (auto& annotation : StoredAnnotations(foreign).annotations)
        present.Add(std::move(annotation));
    lastText = present.Write();
    AddKnownRecords(lastText);
    return lastText;
}

std::string DMAnnotationsOverlay::MergeInto(std::string_view stored) const {
    return AnnotationsMerge{lastText, GetKnownRecords()}(stored).value_or(std::string(stored));
}

DMAnnotationsOverlay::News DMAnnotationsOverlay::FollowArchive(std::string_view text,
                                                               const DMCalibrationInfo& calibration) {
    News news;
    const StoredAnnotations present(text);
    lastText = text;
    AddKnownRecords(text);
    std::erase_if(notes, [](const auto& note) { return !note->annotation.Get(); });
    std::erase_if(annotations, [&](const auto& annotation) {
        Note* const note = FindNote(*annotation);
        if (!note || note->record != MakeRecord(*annotation))
            return false;
        const StoredAnnotation* const stored = present.Find(note->stored);
        if (stored && HaveSameChanges(*stored, note->stored)) {
            note->stored = *stored;
            return false;
        }
        if (stored)
            NoteOtherChange(note->stored, *stored);
        news.isThere = true;
        if (!dynamic_cast<DMUnsupportedAnnotation*>(annotation.get())) // which nobody sees here
            noticedAt = std::chrono::steady_clock::time_point::max();
        return true;
    });
    for (const auto& stored : present.annotations)
        if (!Parser::IsForeignRecord(stored.record) && !Has(stored))
            Read(stored, calibration, news);
    return news;
}

DMAnnotationsOverlay::News DMAnnotationsOverlay::ReadUnreadableAgain(const DMCalibrationInfo& calibration) {
    std::vector<StoredAnnotation> unreadable;
    std::erase_if(annotations, [&](const auto& annotation) {
        const Note* const note = FindNote(*annotation);
        if (!note || !dynamic_cast<const DMUnsupportedAnnotation*>(annotation.get()))
            return false;
        unreadable.push_back(note->stored);
        return true;
    });
    std::erase_if(notes, [](const auto& note) { return !note->annotation.Get(); });
    News news;
    const auto formerlyNoticedAt = noticedAt; // nobody else has changed anything
    for (const StoredAnnotation& stored : unreadable)
        Read(stored, calibration, news);
    noticedAt = formerlyNoticedAt;
    return news;
}

void DMAnnotationsOverlay::Read(const StoredAnnotation& stored, const DMCalibrationInfo& calibration, News& news) {
    const auto countBefore = annotations.size();
    Parser parser(*this);
    parser.Parse(stored.record);
    news.messages.insert(news.messages.end(), parser.GetMessages().begin(), parser.GetMessages().end());
    news.hasProsthesis |= parser.IsProsthesisRead();
    if (annotations.size() == countBefore)
        return;
    news.isThere = true;
    DMAnnotation& annotation = *annotations.back();
    if (dynamic_cast<DMMeasurementAnnotation*>(&annotation))
        noticedAt = std::max(noticedAt, std::chrono::steady_clock::now() + timeToNotice);
    if (const auto* const prosthesis = dynamic_cast<DMOrthoProsthesisAnnotation*>(&annotation))
        for (int index = 0; index < DMOrthoProsthesisAnnotation::GetComponentCount(); ++index)
            if (const double size = LeadingNumber(stored.changes.at(static_cast<std::size_t>(index)).size);
                size > 0 && calibration.IsCalibrated() && prosthesis->GetComponent(index))
                prosthesis->GetComponent(index)->Calibrate({size, size * calibration.spacingY / calibration.spacingX});
    notes.push_back(std::make_unique<Note>(Note{&annotation, stored, MakeRecord(annotation)}));
}

void DMAnnotationsOverlay::NoteOtherChange(const StoredAnnotation& own, const StoredAnnotation& present) {
    const auto isOwn = [this](const AnnotationChange& change) {
        return change.time > 0 && ChangeNames::AreOfSameReader(change.name, reader);
    };
    const AnnotationChange& latest = std::ranges::max(own.changes);
    for (std::size_t index = 0; index < own.changes.size(); ++index) {
        const AnnotationChange &former = own.changes[index], &other = present.changes[index];
        if (!(former < other) || former.name == other.name || isOwn(other))
            continue;
        if (isOwn(former) && other.base != former.name)
            untold = OtherChange::OfThis;
        else if (isOwn(latest) && other < latest)
            untold = std::max(untold, OtherChange::OfOtherComponent);
    }
}

bool DMAnnotationsOverlay::TakeUnnoticedChange() {
    const bool isUnnoticed = HasUnnoticedChange();
    noticedAt = {};
    return isUnnoticed;
}

bool DMAnnotationsOverlay::ApplyCalibration(
    const std::function<DMCalibrationInfo(const DMMeasurementAnnotation&)>& getCalibration) {
    bool isNew = false;
    for (const auto& annotation : annotations)
        if (auto* measurement = dynamic_cast<DMMeasurementAnnotation*>(annotation.get())) {
            const DMCalibrationInfo present = getCalibration(*measurement);
            Note* const note = FindNote(*annotation);
            const bool isLeftAlone = note && note->record == MakeRecord(*annotation);
            isNew |= measurement->GetCalibration() != present;
            measurement->SetCalibration(present);
            measurement->ApplyCalibration();
            if (isLeftAlone)
                note->record = MakeRecord(*annotation);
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
    if (const Note* const note = annotation ? FindNote(*annotation) : nullptr; note && Has(note->stored))
        return false;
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
