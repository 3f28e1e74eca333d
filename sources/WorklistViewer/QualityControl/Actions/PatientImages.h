#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"

#include <functional>
#include <set>

// What the images say that the archive has of a patient. Some may have come under another ID or name.
class PatientImages {
public:
    using Owners = std::vector<DMDicomAttributesContainer>;

    PatientImages() = default;
    PatientImages(std::string id, std::string name) : id(std::move(id)), name(std::move(name)) {}

    // The images of a study. Whose it is gets asked for only when some are under another ID.
    void Add(std::unique_ptr<DMDicomTreeElement> images, const std::function<Owners()>& findOwners);

    std::vector<DMDicomTreeElement*> GetAll() const;
    std::vector<DMDicomTreeElement*> FindBeyondId() const; // that a change of his ID does not reach
    std::set<std::string> FindOtherNames() const;
    const std::string& GetRemarks() const { return remarks; } // lines about those that may be somebody else's

private:
    bool IsUnderOtherId(const DMDicomAttributesContainer& answer) const;

    std::string id, name, remarks;
    DMDicomTreeElement::Children studies;
};
