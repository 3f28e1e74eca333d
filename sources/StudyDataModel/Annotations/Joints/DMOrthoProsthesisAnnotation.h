#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateAnnotation.h"

// A prosthesis that is planned on an image: the templates of its two components, each of which the user moves by
// itself. Templates that are missing, or cannot be loaded, throw a DMOrthoTemplateErrorCode.
class DMOrthoProsthesisAnnotation : public DMMeasurementAnnotation {
public:
    explicit DMOrthoProsthesisAnnotation(bool isMirrored);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    // The index of a component is 0 or 1; any other throws.
    static constexpr int GetComponentCount() { return 2; }
    DMOrthoTemplateAnnotation* GetComponent(int index) const; // null when it is not chosen yet
    void SetComponent(int index, const DMOrthoTemplateDataId& id);
    void SetComponentData(int index, const DMOrthoTemplateData& data); // the outline is loaded into a copy
    void SetComponentPlacement(int index, POINT position, float angle);
    bool HasComponent(const DMAnnotation* annotation) const;
    std::unique_ptr<DMAnnotation> RemoveComponent(const DMAnnotation* component); // null: none of this prosthesis
    bool TakeBack(std::unique_ptr<DMOrthoTemplateAnnotation> component);          // false when it has another by now
    OrthoArthroplastyType GetArthroplastyType() const;
    bool IsForJointOf(const DMOrthoTemplateData& data) const; // and its side

    void WriteRecord(std::string& text, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT, int /*tolerance*/) const override { return false; }
    DMAnnotation* HitTestAnnotation(POINT point, int tolerance, const TextPlaces&) override; // a component
    void Move(int dx, int dy) override;
    RECT GetBoundingRect() const override;
    void ApplyCalibration() override;

private:
    std::array<std::unique_ptr<DMOrthoTemplateAnnotation>, 2> components;
    bool mirrored;
};
