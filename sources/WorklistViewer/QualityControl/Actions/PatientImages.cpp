#include "WorklistViewer/QualityControl/Actions/PatientImages.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"

#include <algorithm>

void PatientImages::Add(std::unique_ptr<DMDicomTreeElement> images, const std::function<Owners()>& findOwners) {
    const auto isUnderOtherId = [this](const auto& answer) { return IsUnderOtherId(answer); };
    std::map<std::string, std::size_t> others;
    for (const auto& image : images->GetChildren())
        if (IsUnderOtherId(*image))
            ++others[DMQCAction::DescribePatient(*image)];
    if (!others.empty()) {
        const auto owners = findOwners();
        const auto stranger = std::ranges::find_if(owners, isUnderOtherId);
        if (stranger != owners.end()) { // whose late images are under this ID
            others = {};
            images->RemoveChildren(isUnderOtherId);
            remarks += '\n' + std::to_string(images->GetChildren().size()) + " of them came into a study of " +
                       DMQCAction::DescribePatient(*stranger) + ". If they are his, cancel, and correct him first.";
        }
    }
    for (const auto& [person, count] : others)
        remarks += '\n' + std::to_string(count) + " of them came for " + person +
                   ". If that is somebody else, cancel, and move them away first.";
    studies.push_back(std::move(images));
}

std::vector<DMDicomTreeElement*> PatientImages::GetAll() const {
    std::vector<DMDicomTreeElement*> images;
    for (const auto& study : studies)
        for (const auto& image : study->GetChildren())
            images.push_back(image.get());
    return images;
}

std::vector<DMDicomTreeElement*> PatientImages::FindBeyondId() const {
    auto images = GetAll();
    std::erase_if(images, [this](const auto* image) { return !id.empty() && !IsUnderOtherId(*image); });
    return images;
}

std::set<std::string> PatientImages::FindOtherNames() const {
    std::set<std::string> names;
    for (const auto* const image : GetAll()) {
        const std::string told = GetStoredValue(*image, tag::PatientName);
        if (!told.empty() && !IsUnderOtherId(*image) && !DoNamesAgree(told, name))
            names.insert(told);
    }
    return names;
}

bool PatientImages::IsUnderOtherId(const DMDicomAttributesContainer& answer) const {
    const auto* const told = answer.FindAttribute(tag::PatientID); // which not all archives tell
    return told && !told->GetValue().empty() && told->GetValue() != id;
}
