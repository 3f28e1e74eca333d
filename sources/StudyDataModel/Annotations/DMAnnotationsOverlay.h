#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/RecordCoordinates.h"

#include <map>
#include <optional>

class DMCalibrationInfo;

// The user's annotations and measurements of an image.
class DMAnnotationsOverlay : public DMOverlay {
public:
    explicit DMAnnotationsOverlay(const RecordCoordinates& coordinates = RecordCoordinates())
        : DMOverlay(OverlayType::Annotations), coordinates(coordinates) {}

    const RecordCoordinates& GetRecordCoordinates() const { return coordinates; }

    void WriteAnnotations(std::string& text) const; // appends the record of each annotation
    // Appends the records of the stored text that belong to other programs; true when there were any.
    static bool CarryOverForeignRecords(std::string_view storedText, std::string& text);

    // Several readers may change the annotations of an image at the same time. What is to be stored then: what this one
    // has written, without what others have deleted since the archive had the former text, and with what they have
    // added. That is what he has never known; what he has known but not written he has deleted. Records of other
    // programs are as the archive has them. None: the archive has just that.
    static std::optional<std::string> MergeRecords(std::string_view presentText, std::string_view writtenText,
                                                   std::string_view knownText, std::string_view formerText);

    // What the reader has known since the archive had what it has now: that, and what he has written.
    const std::string& GetKnownRecords() const { return knownRecords; }
    void AddWrittenRecords(std::string_view text) { knownRecords.append("\r\n").append(text); }
    // The archive has this text now. Annotations that others have deleted are gone afterwards, but for the one that he
    // works with at the moment; the records of those that they have added come back.
    std::string FollowArchive(std::string_view text);

    void ApplyCalibration(const DMCalibrationInfo& calibration); // to all measurements

    // The selected one if it is there, else the newest, which lies on top.
    DMAnnotation* AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                               int frame = 0) const override;

    bool Contains(const DMAnnotation* annotation) const;      // also as a component of a prosthesis
    bool RemoveAnnotation(DMAnnotation* annotation) override; // a prosthesis goes with its last component
    // All that are seen on the frame; true when there were any.
    bool DeleteAllPureAnnotations(AnnotationKind kind, int frame = 0);
    bool DeleteAllPlainAnnotations(int frame = 0) { return DeleteAllPureAnnotations(AnnotationKind::Plain(), frame); }
    bool DeleteAllMeasurements(int frame = 0) {
        return DeleteAllPureAnnotations(AnnotationKind::Measurements(), frame);
    }

private:
    std::string WriteRecord(const DMAnnotation& annotation) const;
    void KeepFormsOf(std::string_view text);

    RecordCoordinates coordinates;
    std::string knownRecords;
    std::map<std::string, std::string> storedForms; // by what is written today
};
