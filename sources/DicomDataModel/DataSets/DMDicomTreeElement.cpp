#include "DicomDataModel/DataSets/DMDicomTreeElement.h"

#include "DicomDataModel/DataSets/CharacterSet.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextCase.h"

#include <algorithm>

namespace {

bool IsDateOrTime(std::uint32_t tag) {
    return tag == tag::StudyDate || tag == tag::SeriesDate || tag == tag::StudyTime || tag == tag::SeriesTime;
}

bool MatchesRange(const std::string& value, const std::string& pattern) {
    const auto separator = pattern.find('-');
    if (separator == pattern.npos)
        return false;
    const auto lower = pattern.substr(0, separator);
    const auto upper = pattern.substr(separator + 1);
    return value >= lower && value <= (upper.empty() ? "999999999" : upper);
}

bool MatchesText(const std::string& value, const std::string& pattern) {
    return platform::ToUpper(value).find(platform::ToUpper(pattern.substr(0, pattern.find_first_of("*?")))) !=
           value.npos;
}

bool MatchesValue(const DMDicomAttribute& attribute, std::string pattern) {
    std::string value = attribute.GetDisplayValue();
    if (!IsDateOrTime(attribute.GetTag()))
        return MatchesText(value, pattern);
    std::erase_if(value, [](char character) { return character < '0' || character > '9'; }); // separators
    std::string ignoredTime;
    ExpandRelativeDate(pattern, ignoredTime);
    return MatchesRange(value, pattern) || MatchesText(value, pattern);
}

// A descendant that holds the tag decides for all below it.
bool AnyDescendantMatches(const DMDicomTreeElement& element, std::uint32_t tag, const std::string& pattern) {
    return std::ranges::any_of(element.GetChildren(), [&](const auto& child) {
        const auto* attribute = child->FindAttribute(tag);
        return attribute ? MatchesValue(*attribute, pattern) : AnyDescendantMatches(*child, tag, pattern);
    });
}

void CheckChild(const std::unique_ptr<DMDicomTreeElement>& child, const DMDicomTreeElement* parent) {
    if (!child)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Child element is invalid.\n");
    if (child->GetParent() && child->GetParent() != parent)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Parent was already set.\n");
}

} // namespace

DMDicomTreeElement::DMDicomTreeElement(int level, DMDicomTreeElement* parent, Children children, bool selected)
    : treeLevel(level), parent(parent), selected(selected) {
    SetChildren(std::move(children));
}

DMDicomTreeElement::~DMDicomTreeElement() = default;

void DMDicomTreeElement::SetChildren(Children elements) {
    for (const auto& element : elements)
        CheckChild(element, this);
    RemoveAllChildren();
    children = std::move(elements);
    for (const auto& child : children)
        child->parent = this;
}

void DMDicomTreeElement::AddChild(std::unique_ptr<DMDicomTreeElement> element) {
    CheckChild(element, this);
    children.push_back(std::move(element));
    children.back()->parent = this;
}

std::unique_ptr<DMDicomTreeElement> DMDicomTreeElement::ReleaseChild(const DMDicomTreeElement& child) {
    const auto found = std::ranges::find(children, &child, &std::unique_ptr<DMDicomTreeElement>::get);
    if (found == children.end())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "The element is no child of this one.\n");
    auto released = std::move(*found);
    children.erase(found);
    released->parent = nullptr;
    return released;
}

void DMDicomTreeElement::RemoveAllChildren() {
    RemoveChildren([](const auto&) { return true; });
}

void DMDicomTreeElement::RemoveChildren(const std::function<bool(const DMDicomTreeElement&)>& isUnwanted) {
    const auto goes = [&](const auto& child) { return isUnwanted(*child); };
    if (std::ranges::none_of(children, goes))
        return;
    auto* root = this;
    while (root->parent)
        root = root->parent;
    root->BeforeRemoval(*this);
    std::erase_if(children, goes);
}

bool DMDicomTreeElement::IsDescendantOf(const DMDicomTreeElement& element) const {
    return parent && (parent == &element || parent->IsDescendantOf(element));
}

DMDicomTreeElement* DMDicomTreeElement::GetAncestor(int ancestorLevel) const {
    for (const auto* element = this;; element = element->parent) {
        if (ancestorLevel > level::WorkList || ancestorLevel <= element->treeLevel)
            throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Ancestor level is out of range.\n");
        if (!element->parent || element->parent->treeLevel == ancestorLevel)
            return element->parent;
    }
}

std::vector<DMDicomTreeElement*> DMDicomTreeElement::GetDescendants(int descendantLevel) {
    if (treeLevel == descendantLevel)
        return {this};
    std::vector<DMDicomTreeElement*> descendants;
    for (const auto& child : children)
        std::ranges::copy(child->GetDescendants(descendantLevel), std::back_inserter(descendants));
    return descendants;
}

void DMDicomTreeElement::SetSelected(bool select, bool updateAncestors, bool applyToDescendants) {
    selected = select;
    if (applyToDescendants)
        for (const auto& child : children)
            child->SetSelected(select, false, true);
    if (updateAncestors)
        for (auto* ancestor = parent; ancestor; ancestor = ancestor->parent)
            ancestor->selected = select || ancestor->HasSelectedChild();
}

std::vector<DMDicomTreeElement*> DMDicomTreeElement::GetSelectedChildren() const {
    std::vector<DMDicomTreeElement*> elements;
    for (const auto& child : children)
        if (child->selected)
            elements.push_back(child.get());
    return elements;
}

// Long lists are deselected from their beginning, so those still selected are found soonest from the end.
bool DMDicomTreeElement::HasSelectedChild() const {
    return std::any_of(children.rbegin(), children.rend(), [](const auto& child) { return child->selected; });
}

std::vector<DMDicomTreeElement*> DMDicomTreeElement::GetSelectedDescendants(int descendantLevel) const {
    if (descendantLevel < level::Image || descendantLevel > level::WorkList)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Descendent level is out of range.\n");
    if (descendantLevel >= treeLevel)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Descendent level is to high.\n");
    if (!selected)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Tree-element is not selected.\n");

    std::vector<DMDicomTreeElement*> descendants;
    if (descendantLevel == treeLevel - 1)
        std::ranges::transform(children, std::back_inserter(descendants), &std::unique_ptr<DMDicomTreeElement>::get);
    else
        for (const auto* child : GetSelectedChildren())
            std::ranges::copy(child->GetSelectedDescendants(descendantLevel), std::back_inserter(descendants));
    return descendants;
}

const DMDicomAttribute* DMDicomTreeElement::FindAttribute(std::uint32_t tag, Relatives relatives) const {
    const auto* attribute = DMDicomAttributesContainer::FindAttribute(tag);
    const bool searchAncestors = relatives == Relatives::Ancestors || relatives == Relatives::All;
    const bool searchDescendants = relatives == Relatives::Descendants || relatives == Relatives::All;
    if (!attribute && searchAncestors && parent)
        attribute = parent->FindAttribute(tag, Relatives::Ancestors);
    if (searchDescendants)
        for (auto child = children.begin(); !attribute && child != children.end(); ++child)
            attribute = (*child)->FindAttribute(tag, Relatives::Descendants);
    return attribute;
}

bool DMDicomTreeElement::HasAttribute(std::uint32_t tag, Relatives relatives) const {
    return FindAttribute(tag, relatives) != nullptr;
}

std::optional<std::string> DMDicomTreeElement::GetAttributeValue(std::uint32_t tag, Relatives relatives,
                                                                 ValueForm form) const {
    const auto* attribute = FindAttribute(tag, relatives);
    if (!attribute)
        return std::nullopt;
    return form == ValueForm::Stored ? attribute->GetValue() : attribute->GetDisplayValue();
}

void DMDicomTreeElement::SetCharacterSet(const std::string& answered) {
    characterSet = answered;
    isCharacterSetMissing = answered.empty();
}

void DMDicomTreeElement::ReadTextsAnew(const std::string& toldByImage) {
    if (toldByImage.empty() || !std::exchange(isCharacterSetMissing, false))
        return;
    const auto former = GetAttributes();
    for (const auto& [tag, attribute] : former)
        if (const auto bytes = EncodeText(attribute.GetValue(), "ISO_IR 100")) // as they came
            SetAttributeValue(tag, DecodeText(*bytes, toldByImage));
    missingCharacterSet = toldByImage;
}

std::string DMDicomTreeElement::FindMissingCharacterSet() const {
    return !missingCharacterSet.empty() || !parent ? missingCharacterSet : parent->FindMissingCharacterSet();
}

bool DMDicomTreeElement::MatchAttribute(std::uint32_t tag, const std::string& pattern, bool checkRelatives) const {
    if (const auto* attribute = FindAttribute(tag))
        return MatchesValue(*attribute, pattern);
    if (!checkRelatives)
        return false;
    if (AnyDescendantMatches(*this, tag, pattern))
        return true;
    const auto* attribute = FindAttribute(tag, Relatives::Ancestors);
    return attribute && MatchesValue(*attribute, pattern);
}

std::vector<DMDicomTreeElement*>
DMDicomTreeElement::GetElementsWithHighestValue(std::uint32_t tag, const std::vector<DMDicomTreeElement*>& elements) {
    std::vector<DMDicomTreeElement*> highest;
    std::string highestValue;
    const DMDicomAttribute unknown(tag);
    for (auto* element : elements) {
        const auto* known = element->FindAttribute(tag);
        const auto& attribute = known ? *known : unknown;
        const int comparison = highest.empty() ? 1 : attribute.Compare(highestValue);
        if (comparison > 0) {
            highest.clear();
            highestValue = attribute.GetDisplayValue();
        }
        if (comparison >= 0)
            highest.push_back(element);
    }
    return highest;
}

std::string DMDicomTreeElement::GetLevelName(int treeLevel) {
    switch (treeLevel) {
    case level::Patient:
        return "Patient";
    case level::Study:
        return "Study";
    case level::Series:
        return "Series";
    case level::Image:
        return "Image";
    default:
        return "Unknown";
    }
}

void DMDicomTreeElement::WriteXml(std::string& out) const {
    const std::string name = GetLevelName(treeLevel);
    AppendXmlStartTag(out, name, "Selected", selected ? "1" : "0");
    DMDicomAttributesContainer::WriteXml(out);
    AppendXmlEndTag(out, name);
}

void DMDicomTreeElement::WriteXmlTree(std::string& out) const {
    const std::string name = "SubDataSet" + GetLevelName(treeLevel);
    AppendXmlStartTag(out, name);
    WriteXml(out);
    for (const auto* child : GetSelectedChildren())
        child->WriteXmlTree(out);
    AppendXmlEndTag(out, name);
}

void DMDicomTreeElement::ReadXml(std::string_view text) {
    std::string_view content, flag;
    if (treeLevel == level::WorkList || ExtractXmlBlock(text, GetLevelName(treeLevel), content, 0) == XmlNotFound ||
        content.empty())
        return;
    DMDicomAttributesContainer::ReadXml(content);
    const auto openingTag = text.substr(0, static_cast<std::size_t>(content.data() - text.data()));
    if (GetXmlAttributeValue(openingTag, "Selected", flag) && flag == "1")
        SetSelected(true, true, true);
}
