#include "StudyDataModel/Hanging/DMSeriesDisplaySetContainer.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextCase.h"

namespace {

bool HasValue(const DMCriterium& criterium, std::string_view text) {
    const auto folded = platform::ToLower(text);
    return std::ranges::any_of(criterium.GetValues(),
                               [&](const auto& value) { return platform::ToLower(value) == folded; });
}

// Each value of a, or one of its parts between backslashes, is a value of b.
bool CriteriaEqual(const DMCriterium& a, const DMCriterium& b) {
    return a.mOperator == b.mOperator && a.GetValueCount() == b.GetValueCount() &&
           std::ranges::all_of(a.GetValues(), [&](const auto& value) {
               return HasValue(b, value) || std::ranges::any_of(SplitString(value, '\\'),
                                                                [&](const auto& part) { return HasValue(b, part); });
           });
}

bool CriteriaCollectionsEqual(const DMCriteriumCollection& a, const DMCriteriumCollection& b) {
    return a.GetNumberOfCriteria() == b.GetNumberOfCriteria() &&
           std::ranges::all_of(a.GetCriteria(), [&](const auto& criterium) {
               const auto* other = b.GetCriterium(criterium.mTag);
               return other && CriteriaEqual(criterium, *other);
           });
}

// A series date that names none of the studies chooses nothing.
bool IsWithoutMeaning(const DMCriterium& criterium) {
    return (criterium.mTag == tag::SeriesDate || criterium.mTag == tag::SeriesTime) &&
           HasValue(criterium, invalidCriteriumValue);
}

bool DisplaySetMatchesCriteria(DMCriteriumCollection criteria, const DMDisplaySet& displaySet) {
    std::erase_if(criteria.GetCriteria(), IsWithoutMeaning);
    return std::ranges::any_of(displaySet.GetCriteriaVector(),
                               [&](const auto& own) { return CriteriaCollectionsEqual(own, criteria); });
}

template <class Condition>
std::vector<DMDisplaySet*> Select(const std::vector<std::shared_ptr<DMDisplaySet>>& displaySets, Condition condition) {
    std::vector<DMDisplaySet*> selected;
    for (const auto& displaySet : displaySets)
        if (condition(*displaySet))
            selected.push_back(displaySet.get());
    return selected;
}

template <class Condition>
DMDisplaySet* FindFirst(const std::vector<std::shared_ptr<DMDisplaySet>>& displaySets, Condition condition) {
    const auto found =
        std::ranges::find_if(displaySets, [&](const auto& displaySet) { return condition(*displaySet); });
    return found == displaySets.end() ? nullptr : found->get();
}

} // namespace

DMSeriesDisplaySetContainer::DMSeriesDisplaySetContainer(DMDicomTreeElement* series) {
    displaySets.push_back(std::make_shared<DMDisplaySet>(series));
    GetLeftOverDisplaySet()->SetLeftOver(true);
    SetSeries(series);
}

DMSeriesDisplaySetContainer::DMSeriesDisplaySetContainer(const DMSeriesDisplaySetContainer& other)
    : series(other.series), expectedImages(other.expectedImages) {
    for (const auto& displaySet : other.displaySets)
        displaySets.push_back(std::make_shared<DMDisplaySet>(*displaySet));
}

DMSeriesDisplaySetContainer& DMSeriesDisplaySetContainer::operator=(const DMSeriesDisplaySetContainer& other) {
    if (this != &other)
        *this = DMSeriesDisplaySetContainer(other);
    return *this;
}

void DMSeriesDisplaySetContainer::ReleaseElementsBelow(const DMDicomTreeElement& ancestor,
                                                       std::vector<DMSeriesDisplaySetContainer>& containers) {
    std::erase_if(containers, [&](const auto& container) { return container.series->IsDescendantOf(ancestor); });
    for (auto& container : containers) {
        std::erase_if(container.expectedImages, [&](const auto* image) { return image->IsDescendantOf(ancestor); });
        container.knownToBeThere = 0;
        for (const auto& displaySet : container.displaySets)
            displaySet->GetFrameList().ReleaseElementsBelow(ancestor);
    }
}

void DMSeriesDisplaySetContainer::SetSeries(DMDicomTreeElement* element) {
    if (!element)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Passed Dicom tree-element is not valid.\n");
    if (element->GetLevel() != level::Series)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Dicom tree-element is not a series.\n");
    series = element;
    expectedImages = series->GetSelectedChildren();
    knownToBeThere = 0;
    for (const auto& displaySet : displaySets)
        displaySet->SetSeries(series);
}

std::vector<DMDisplaySet*> DMSeriesDisplaySetContainer::GetAllDisplaySets() const {
    return Select(displaySets, [](const auto&) { return true; });
}

std::vector<DMDisplaySet*> DMSeriesDisplaySetContainer::GetAllFilledDisplaySets() const {
    return Select(displaySets, [](const auto& displaySet) { return displaySet.GetFrameCount() > 0; });
}

std::vector<DMDisplaySet*>
DMSeriesDisplaySetContainer::GetMatchingDisplaySets(const DMCriteriumCollection& resolvedCriteria) const {
    return Select(displaySets,
                  [&](const auto& displaySet) { return DisplaySetMatchesCriteria(resolvedCriteria, displaySet); });
}

bool DMSeriesDisplaySetContainer::Contains(const DMDisplaySet* displaySet) const {
    return displaySet &&
           std::ranges::find(displaySets, displaySet, &std::shared_ptr<DMDisplaySet>::get) != displaySets.end();
}

bool DMSeriesDisplaySetContainer::HasAllImages() const {
    const auto isThere = [this](const DMDicomTreeElement* element) {
        const auto* image = dynamic_cast<const DMImage*>(element);
        return image && FindFirst(displaySets, [=](const auto& displaySet) { return displaySet.ContainsImage(image); });
    };
    while (knownToBeThere < expectedImages.size() && isThere(expectedImages[knownToBeThere]))
        ++knownToBeThere;
    return knownToBeThere == expectedImages.size();
}

DMDisplaySet* DMSeriesDisplaySetContainer::FindDisplaySet(const DMCriteriumCollection& resolvedCriteria) const {
    return FindFirst(displaySets,
                     [&](const auto& displaySet) { return DisplaySetMatchesCriteria(resolvedCriteria, displaySet); });
}

DMDisplaySet* DMSeriesDisplaySetContainer::CreateDisplaySet(const DMCriteriumCollection& resolvedCriteria) {
    displaySets.push_back(std::make_shared<DMDisplaySet>(resolvedCriteria, series));
    return displaySets.back().get();
}

bool DMSeriesDisplaySetContainer::MergeDisplaySets() {
    const std::size_t count = displaySets.size();
    for (std::size_t i = 0; i < displaySets.size(); ++i) {
        auto& kept = *displaySets[i];
        const auto merge = [&](const auto& other) {
            const bool hasSameFrames = other.get() != &kept && kept.GetFrameCount() > 0 && other->FramesEqual(kept);
            if (hasSameFrames)
                kept.AddCriteria(other->GetCriteria());
            return hasSameFrames;
        };
        std::erase_if(displaySets, merge);
    }
    return displaySets.size() != count;
}
