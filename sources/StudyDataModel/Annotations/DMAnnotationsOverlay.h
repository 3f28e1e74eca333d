#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/RecordCoordinates.h"

#include <functional>

// The user's annotations and measurements of an image.
class DMAnnotationsOverlay : public DMOverlay {
public:
    explicit DMAnnotationsOverlay(const RecordCoordinates& coordinates = RecordCoordinates())
        : DMOverlay(OverlayType::Annotations), coordinates(coordinates) {}

    const RecordCoordinates& GetRecordCoordinates() const { return coordinates; }

    void WriteAnnotations(std::string& text) const; // appends the record of each annotation
    // Appends the records of the stored text that belong to other programs; true when there were any.
    static bool CarryOverForeignRecords(std::string_view storedText, std::string& text);

    std::string GetText() const; // to be stored; empty without annotations
    // What the archive has, or is to get, as far as this workstation knows. Only what differs from it was changed here.
    const std::string& GetKnownText() const { return knownText; }
    void SetKnownText(std::string text) { knownText = std::move(text); }

    struct News {
        bool hasProsthesis = false;
        std::vector<std::string> messages; // about what cannot be seen
    };
    News FollowArchive(std::string_view present); // which has this text now; what was changed here since stays
    // What could not be read may be readable by now, such as a template whose key the workstation has got since.
    News ReadUnreadableAgain();

    // Gives each measurement its calibration.
    void ApplyCalibration(const std::function<DMCalibrationInfo(const DMMeasurementAnnotation&)>& getCalibration);

    // The selected one if it is there, else the newest, which lies on top.
    DMAnnotation* AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                               int frame = 0) const override;

    bool Contains(const DMAnnotation* annotation) const; // also as a component of a prosthesis
    // A component that was removed goes back to its prosthesis; false when that has gone or has another one.
    bool AddAnnotation(std::unique_ptr<DMAnnotation> annotation) override;
    // Instead of its last component the prosthesis
    std::unique_ptr<DMAnnotation> RemoveAnnotation(const DMAnnotation* annotation) override;
    std::vector<DMAnnotation*> FindAnnotations(AnnotationKind kind, int frame = 0) const; // that are seen on the frame

private:
    std::string MakeRecord(const DMAnnotation& annotation) const;
    std::string WriteRecord(const DMAnnotation& annotation) const;
    News Show(std::string_view text);

    RecordCoordinates coordinates;
    std::string knownText;
};
