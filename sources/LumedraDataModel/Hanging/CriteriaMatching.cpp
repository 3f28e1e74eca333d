#include "LumedraDataModel/Hanging/CriteriaMatching.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Images/DMImage.h"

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

// The view alone and with the side in front: mammograms have the two apart, "CC" and "R", while criteria name them
// together, "RCC", as some detectors do.
std::vector<std::string> GetViewsOfBreast(const DMDicomTreeElement& element) {
    const auto [side, view] = GetMammographyView(element);
    return view.empty() ? std::vector{view} : std::vector{view, side + view};
}

// Criteria for computed radiographs know a view by the protocol of one maker. Those of others are named as theirs, too,
// or else by the view itself where the protocol has no name.
std::vector<std::string> GetNamesOfProtocol(const DMDicomTreeElement& element) {
    const auto name = GetValue(element, tag::ProtocolName);
    std::vector names{name.empty() ? GetValue(element, tag::ViewPosition) : name};
    if (const auto shown = GetMammographyView(element); IsMammogram(element) && shown.IsStandard())
        names.push_back(shown.view + " (" + shown.side + ") " + (shown.view == "CC" ? "Cr-Ca" : shown.view));
    return names;
}

// In all forms in which criteria ask for it.
std::vector<std::string> GetValues(DMDicomTreeElement& element, std::uint32_t tag) {
    if (tag == tag::ImagePlane)
        return {GetPlaneName(element)};
    if (tag == tag::ViewPosition && IsMammogram(element))
        return GetViewsOfBreast(element);
    if (tag == tag::ProtocolName && (HasModality(element, {"CR"}) || IsMammogram(element)))
        return GetNamesOfProtocol(element);
    return {GetValue(element, tag)};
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

std::vector<DMDicomTreeElement*> FindSeriesToCompare(const DMHangingProtocol& protocol,
                                                     const std::vector<DMDicomTreeElement*>& series) {
    auto found = FindSeriesFor(protocol, series);
    const auto isOther = [](const auto* element) { return !IsMammogram(*element); };
    if (std::ranges::none_of(found, isOther)) {
        found = series;
        std::erase_if(found, isOther);
    }
    return found;
}

bool HasModality(const DMDicomTreeElement& element, const std::vector<std::string>& modalities) {
    const auto modality = platform::ToLower(element.GetAttributeValue(tag::Modality, Relatives::All).value_or(""));
    return !modality.empty() &&
           std::ranges::any_of(modalities, [&](const auto& name) { return platform::ToLower(name) == modality; });
}

std::size_t CountScintigrams(const DMDicomTreeElement& series) {
    constexpr std::size_t mostSides = 8; // of the lungs
    const auto& images = series.GetChildren();
    if (images.size() > mostSides || !HasModality(series, {"NM"}))
        return 0;
    std::size_t frames = 0;
    for (const auto& image : images)
        frames += static_cast<std::size_t>(
            std::max(1, LeadingInteger(image->GetAttributeValue(tag::NumberOfFrames).value_or(""))));
    return frames <= mostSides ? frames : 0;
}

void RemoveModalities(std::vector<DMDicomTreeElement*>& elements, const std::vector<std::string>& modalities) {
    std::erase_if(elements, [&](const auto* element) { return !element || HasModality(*element, modalities); });
}
