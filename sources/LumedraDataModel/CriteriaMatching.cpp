#include "LumedraDataModel/CriteriaMatching.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DicomTags.h"
#include "Platform/TextCase.h"
#include "StudyDataModel/DMHangingProtocol.h"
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

std::string GetValue(const DMDicomTreeElement& element, std::uint32_t tag) {
    return element.GetAttributeValue(tag, Relatives::All).value_or("");
}

// "CC" or "MLO", from the code of the view.
std::string GetCodedView(const DMDicomTreeElement& element) {
    constexpr std::pair<std::string_view, const char*> views[] = {
        {"R-10242", "CC"}, {"399162004", "CC"}, {"R-10226", "MLO"}, {"399368009", "MLO"}};
    const auto* image = dynamic_cast<const DMImage*>(&element);
    std::string code;
    if (image && image->GetDataset())
        image->GetDataset()->GetSequenceItemString(tag::ViewCodeSequence, tag::CodeValue, code);
    const auto* found = std::ranges::find(views, code, &std::pair<std::string_view, const char*>::first);
    return found == std::end(views) ? "" : found->second;
}

// The view alone and with the side in front: mammograms have the two apart, "CC" and "R", while criteria name them
// together, "RCC", as some detectors do.
std::vector<std::string> GetMammographyViews(const DMDicomTreeElement& element) {
    auto view = GetValue(element, tag::ViewPosition);
    if (view.empty())
        view = GetCodedView(element);
    auto side = GetValue(element, tag::ImageLaterality);
    if (side.empty())
        side = GetValue(element, tag::Laterality);
    return view.empty() ? std::vector{view} : std::vector{view, side + view};
}

// In all forms in which criteria ask for it.
std::vector<std::string> GetValues(DMDicomTreeElement& element, std::uint32_t tag) {
    if (tag == tag::ImagePlane)
        return {GetPlaneName(element)};
    if (tag == tag::ViewPosition && HasModality(element, {"MG"}))
        return GetMammographyViews(element);
    const auto value = GetValue(element, tag);
    // Where a CR image does not name its protocol, which tells frontal from lateral views, the view itself does.
    const bool isUnnamed = tag == tag::ProtocolName && value.empty() && HasModality(element, {"CR"});
    return {isUnnamed ? GetValue(element, tag::ViewPosition) : value};
}

bool MatchValue(const DMCriterium& criterium, std::string value) {
    if (value.empty()) {
        if (criterium.mTag == tag::StudyTime || criterium.mTag == tag::NumberOfFrames)
            value = "NULL";
        else if (criterium.mOperator == CriteriumOperator::NotEqual)
            return true;
    }
    return criterium.Matches(DMDicomAttribute(criterium.mTag, platform::ToLower(value)), false);
}

// None when the element does not count.
std::optional<bool> MatchElement(const DMCriterium& criterium, DMDicomTreeElement& element, bool skipEmpty) {
    const auto values = GetValues(element, criterium.mTag);
    if (skipEmpty && values.front().empty())
        return std::nullopt;
    const auto matches = [&](const auto& value) { return MatchValue(criterium, value); };
    const bool excludes =
        criterium.mOperator == CriteriumOperator::NotEqual || criterium.mOperator == CriteriumOperator::ContainsNot;
    return excludes ? std::ranges::all_of(values, matches) : std::ranges::any_of(values, matches);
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

bool IsMeantFor(const DMHangingProtocol& protocol, const std::vector<DMDicomTreeElement*>& series) {
    return MatchCriteria(protocol.mMatchingCriteria.GetCriteria(), series, {.ignoreSubCriteria = true});
}

std::vector<DMDicomTreeElement*> FindSeriesFor(const DMHangingProtocol& protocol,
                                               const std::vector<DMDicomTreeElement*>& series) {
    auto found = series;
    std::erase_if(found, [&](auto* element) { return !IsMeantFor(protocol, {element}); });
    return found.empty() ? series : found;
}

bool HasModality(const DMDicomTreeElement& element, const std::vector<std::string>& modalities) {
    const auto modality = platform::ToLower(element.GetAttributeValue(tag::Modality, Relatives::All).value_or(""));
    return !modality.empty() &&
           std::ranges::any_of(modalities, [&](const auto& name) { return platform::ToLower(name) == modality; });
}

void RemoveModalities(std::vector<DMDicomTreeElement*>& elements, const std::vector<std::string>& modalities) {
    std::erase_if(elements, [&](const auto* element) { return !element || HasModality(*element, modalities); });
}
