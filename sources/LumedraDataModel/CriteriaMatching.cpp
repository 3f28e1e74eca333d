#include "LumedraDataModel/CriteriaMatching.h"

#include "DicomDataModel/DicomTags.h"
#include "Platform/TextCase.h"
#include "StudyDataModel/DMImage.h"

namespace {

std::string GetPlaneName(DMDicomTreeElement& element) {
    auto* image = dynamic_cast<DMImage*>(&element);
    if (!image)
        return {};
    if (image->GetImagePlane() == ImagePlane::Unknown)
        image->ComputeImagePlane();
    return GetPlaneName(image->GetImagePlane());
}

std::string GetValue(DMDicomTreeElement& element, std::uint32_t tag) {
    return tag == tag::ImagePlane ? GetPlaneName(element) : element.GetAttributeValue(tag, Relatives::All).value_or("");
}

// None when the element does not count.
std::optional<bool> MatchElement(const DMCriterium& criterium, DMDicomTreeElement& element, bool skipEmpty) {
    std::string value = GetValue(element, criterium.mTag);
    if (value.empty()) {
        if (skipEmpty)
            return std::nullopt;
        if (criterium.mTag == tag::StudyTime || criterium.mTag == tag::NumberOfFrames)
            value = "NULL";
        else if (criterium.mOperator == CriteriumOperator::NotEqual)
            return true;
    }
    return criterium.Matches(DMDicomAttribute(criterium.mTag, platform::ToLower(value)), false);
}

bool MatchCriterium(const DMCriterium& criterium, const std::vector<DMDicomTreeElement*>& elements, bool skipEmpty) {
    const bool oneSuffices =
        criterium.mOperator == CriteriumOperator::Contains || criterium.mOperator == CriteriumOperator::ContainsNot;
    bool isAnyTested = false;
    for (auto* element : elements) {
        const auto matches = MatchElement(criterium, *element, skipEmpty);
        if (matches == oneSuffices)
            return oneSuffices;
        isAnyTested |= matches.has_value();
    }
    return !oneSuffices || !isAnyTested;
}

bool HasModality(const DMDicomTreeElement& element, const std::vector<std::string>& modalities) {
    const auto modality = platform::ToLower(element.GetAttributeValue(tag::Modality, Relatives::All).value_or(""));
    return !modality.empty() &&
           std::ranges::any_of(modalities, [&](const auto& name) { return platform::ToLower(name) == modality; });
}

} // namespace

bool MatchCriteria(const std::vector<DMCriterium>& criteria, const std::vector<DMDicomTreeElement*>& elements,
                   MatchOptions options) {
    const auto counts = [&](const DMCriterium& criterium) {
        return !criterium.HasRecencyValue() &&
               (options.ignoreSubCriteria ||
                MatchCriteria(criterium.GetSubCriteria(), elements, {.skipEmpty = true, .ignoreSubCriteria = true}));
    };
    return std::ranges::all_of(criteria, [&](const DMCriterium& criterium) {
        return !counts(criterium) || MatchCriterium(criterium, elements, options.skipEmpty);
    });
}

void KeepModalities(std::vector<DMDicomTreeElement*>& elements, const std::vector<std::string>& modalities) {
    std::erase_if(elements, [&](const auto* element) { return !element || !HasModality(*element, modalities); });
}

void RemoveModalities(std::vector<DMDicomTreeElement*>& elements, const std::vector<std::string>& modalities) {
    std::erase_if(elements, [&](const auto* element) { return !element || HasModality(*element, modalities); });
}
