#pragma once

#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Annotations/RecordCoordinates.h"

#include <functional>
#include <map>
#include <set>
#include <utility>

class DMOrthoProsthesisAnnotation;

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
    // For a text that he has made of the annotations, which is to be stored: names it as his change. See
    // AnnotationsMerge.
    void NameChange(std::string& text);
    std::string MergeInto(std::string_view stored) const; // what he has named so far
    // The archive has this text and calibration now. Annotations that others have deleted are gone afterwards, but for
    // the one that he works with at the moment; the records of those that they have added come back.
    std::string FollowArchive(std::string_view text, const DMCalibrationInfo& present);
    void NoteRecords(); // when they have been read or written: what is made of them is still the same annotation
    // What others have done to annotations that he has changed, too, while one had not seen the other's change. Told
    // once.
    AnnotationsMerge::OtherChange TakeOtherChange() { return std::exchange(untold, {}); }

    // Gives each measurement the calibration of its frame; true when one had another.
    bool ApplyCalibration(const std::function<DMCalibrationInfo(int frame)>& getCalibration);

    // The selected one if it is there, else the newest, which lies on top.
    DMAnnotation* AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                               int frame = 0) const override;

    bool Contains(const DMAnnotation* annotation) const; // also as a component of a prosthesis
    // A component that was removed goes back to its prosthesis; false when that has none of its kind any more, or has
    // another one.
    bool AddAnnotation(std::unique_ptr<DMAnnotation> annotation) override;
    // Instead of its last component the prosthesis
    std::unique_ptr<DMAnnotation> RemoveAnnotation(const DMAnnotation* annotation) override;
    std::vector<DMAnnotation*> FindAnnotations(AnnotationKind kind, int frame = 0) const; // that are seen on the frame

private:
    struct NotedRecord {
        platform::WeakPointer<DMAnnotation> annotation;
        std::string record;
        std::string resized; // the same for another calibration
    };

    std::string WriteRecord(const DMAnnotation& annotation) const;
    NotedRecord* FindNoted(const DMAnnotation& annotation);
    AnnotationsMerge::Origins FindOrigins() const;
    void AddKnownRecords(std::string_view text);
    void KeepFormsOf(std::string_view text);
    void KeepForm(const DMAnnotation& annotation, std::string_view stored);
    std::map<std::string, std::string_view> FindResizedTemplates(const std::vector<std::string_view>& present,
                                                                 const DMCalibrationInfo& presentCalibration) const;
    bool IsReplaced(const DMOrthoProsthesisAnnotation& prosthesis, std::string_view added) const;
    std::unique_ptr<DMOrthoProsthesisAnnotation>
    ReadTemplates(std::string_view record, std::initializer_list<DMCalibrationInfo> calibrations) const;

    RecordCoordinates coordinates;
    DMCalibrationInfo calibration;
    std::set<std::string, std::less<>> knownRecords;
    std::set<std::string, std::less<>> latestRecords; // those since he has last looked at what the archive has
    std::string reader; // that nobody else is called, nor he himself when he opens the image once more
    int changeCount = 0;
    std::string lastText;                           // that he has read or written, with its names
    std::map<std::string, std::string> storedForms; // by what is written today
    std::vector<NotedRecord> notedRecords;
    std::set<std::string, std::less<>> changedRecords; // that he has made of others by moving them, or otherwise
    AnnotationsMerge::OtherChange untold{};
};
