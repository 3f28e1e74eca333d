#pragma once

#include "WorklistViewer/QualityControl/Actions/DMQCActionEditExpert.h"

// Moves images, a series or a study to another study or patient, or a patient's studies to another patient. Also
// corrects the patient and study of images, which any user may do.
class DMQCActionMove : public DMQCActionEditExpert {
public:
    DMQCActionMove(const std::string& description, const DMArchiveLocation& location, DMImage& image, int level,
                   bool anyUser);
    DMQCActionMove(const std::string& description, const DMArchiveLocation& location, const Images& images,
                   bool anyUser);

    bool IsAllowed(bool expertUser) const override; // never for images of several studies
    void SetHint(int targetLevel, bool newPatient) override;

    void SetModifiedAttributes(const Attributes& values) override;
    std::string DescribeDocuments() const override;

    bool MovesImages() const override { return GetLevel() != level::Patient; }
    int GetSourceSpreadLevel() const; // of the smallest element that a move of the sources concerns

protected:
    bool NeedsTargetCheck() const override { return true; }
    bool MayBeForAnotherPerson() const override { return true; }
    void RemoveUnchangedAttributes() override;
    void ListTransactions() override;
    void RunTransaction() override;

private:
    void SetOwnBegin();

    bool hasMadeStudy = false; // for the images that went first
    bool joinsOtherStudy = false;
};
