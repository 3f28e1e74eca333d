#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/RecordCoordinates.h"
#include "StudyDataModel/Annotations/StoredAnnotations.h"

#include <chrono>
#include <functional>
#include <set>
#include <utility>

// The user's annotations and measurements of an image.
class DMAnnotationsOverlay : public DMOverlay {
public:
    explicit DMAnnotationsOverlay(const RecordCoordinates& coordinates = RecordCoordinates())
        : DMOverlay(OverlayType::Annotations), coordinates(coordinates) {}

    const RecordCoordinates& GetRecordCoordinates() const { return coordinates; }

    void WriteAnnotations(std::string& text) const; // appends the record of each annotation
    // Appends the records of the stored text that belong to other programs; true when there were any.
    static bool CarryOverForeignRecords(std::string_view storedText, std::string& text);

    std::string GetKnownRecords() const; // all that the reader has ever read or written
    // The annotations as the reader has made them of those that he has read, to be stored in place of this text: see
    // StoredAnnotations.
    std::string WriteChange(std::string_view storedText);
    std::string MergeInto(std::string_view storedText) const; // what he has written so far

    struct News {
        bool isThere = false; // something is seen that was not, or not so
        bool hasProsthesis = false;
        std::vector<std::string> messages; // about what cannot be seen
    };
    // The archive has this text and calibration now. What the reader has just drawn or changed, and not written yet,
    // stays as it is.
    News FollowArchive(std::string_view text, const DMCalibrationInfo& calibration);
    // What could not be read may be readable by now, such as a template whose key the workstation has got since.
    News ReadUnreadableAgain(const DMCalibrationInfo& calibration);

    // What others have done to an annotation that he has changed, too, while one had not seen the other's change. Told
    // once.
    enum class OtherChange { None, OfOtherComponent, OfThis };
    OtherChange TakeOtherChange() { return std::exchange(untold, {}); }
    // Whether others have changed or deleted what was seen, of which the reader may have reported a value, or have
    // measured too lately for him to have noticed. Told once.
    bool HasUnnoticedChange() const { return std::chrono::steady_clock::now() < noticedAt; }
    bool TakeUnnoticedChange();

    // Gives each measurement its calibration; true when one had another.
    bool ApplyCalibration(const std::function<DMCalibrationInfo(const DMMeasurementAnnotation&)>& getCalibration);

    // The selected one if it is there, else the newest, which lies on top.
    DMAnnotation* AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                               int frame = 0) const override;

    bool Contains(const DMAnnotation* annotation) const; // also as a component of a prosthesis
    // A component that was removed goes back to its prosthesis. False when that has gone or has another one, or when
    // the annotation itself has come back by another reader's change.
    bool AddAnnotation(std::unique_ptr<DMAnnotation> annotation) override;
    // Instead of its last component the prosthesis
    std::unique_ptr<DMAnnotation> RemoveAnnotation(const DMAnnotation* annotation) override;
    std::vector<DMAnnotation*> FindAnnotations(AnnotationKind kind, int frame = 0) const; // that are seen on the frame

private:
    // What has been read or written of an annotation, also of a deleted one that may come back.
    struct Note {
        platform::WeakPointer<DMAnnotation> annotation;
        StoredAnnotation stored;
        std::string record; // as it is written when he leaves it alone; some look different when they are read
    };

    std::string MakeRecord(const DMAnnotation& annotation) const;
    std::string WriteRecord(const DMAnnotation& annotation) const;
    Note* FindNote(const DMAnnotation& annotation) const;
    bool Has(const StoredAnnotation& stored) const;
    void AddKnownRecords(std::string_view text);
    void Read(const StoredAnnotation& stored, const DMCalibrationInfo& calibration, News& news);
    void NoteOtherChange(const StoredAnnotation& own, const StoredAnnotation& present);

    RecordCoordinates coordinates;
    std::set<std::string, std::less<>> knownRecords;
    std::string reader; // that nobody else is called, nor he himself when he opens the image once more
    int changeCount = 0;
    std::string lastText; // that he has read or written
    std::vector<std::unique_ptr<Note>> notes;
    OtherChange untold = OtherChange::None;
    std::chrono::steady_clock::time_point noticedAt; // by the reader: what others have done
};
