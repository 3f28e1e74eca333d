#pragma once

#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"
#include "DicomDataModel/DataSets/DicomTags.h"

// What tells who somebody is, besides his ID
inline constexpr std::uint32_t identityTags[] = {tag::PatientName, tag::PatientBirthDate, tag::PatientSex};

// Whom the archive has under the ID that images get, by his studies.
class TargetPatient {
public:
    using Attributes = DMDicomAttributesContainer;

    explicit TargetPatient(std::vector<Attributes> studies) : studies(std::move(studies)) {}

    bool Exists() const { return !studies.empty(); }
    const Attributes* FindStudyOfOther(const Attributes& person) const; // than that person
    std::string WriteName(const std::string& name) const;               // as his studies do
    std::string CollectValues(std::uint32_t tag) const;                 // not each study need tell of all his allergies

    struct Order {
        std::string accessionNumber, date;
        std::string foundStudy, ownStudy; // UIDs: the user has found the one, the images are of the other
    };
    // Of those with the accession number the one that the user has found, else the images' own, else one of their day:
    // old images would be read as new ones. Null: they become a study of their own.
    const Attributes* ChooseStudy(const Order& order) const;

private:
    std::vector<Attributes> studies;
};
