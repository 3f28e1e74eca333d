#pragma once

#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"
#include "Platform/Windows/WeakPointer.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Levels of the tree, as numbers because settings and archives' answers hold them so.
namespace level {
inline constexpr int WorkList = 6;
inline constexpr int Patient = 5;
inline constexpr int Study = 4;
inline constexpr int Series = 3;
inline constexpr int Image = 2;
} // namespace level

// Where an attribute is looked for besides the element itself: first upwards, the nearest ancestor first, then
// downwards, child by child.
enum class Relatives { None, Ancestors, Descendants, All };

// Whether the archive has told all that is right below an element.
enum class Completeness {
    Complete,
    Limited, // it tells only so much
    Unknown  // it was asked and has not answered, or not yet
};

enum class ValueForm {
    Display, // as the user reads it
    Stored   // as the archive sent it
};

// A patient, study, series or image in the tree of query results, or its root. An element owns its children.
class DMDicomTreeElement : public DMDicomAttributesContainer, public platform::WeakTarget {
public:
    using Children = std::vector<std::unique_ptr<DMDicomTreeElement>>;

    explicit DMDicomTreeElement(int level, DMDicomTreeElement* parent = nullptr, Children children = {},
                                bool selected = false);
    ~DMDicomTreeElement() override;
    DMDicomTreeElement(const DMDicomTreeElement&) = delete;
    DMDicomTreeElement& operator=(const DMDicomTreeElement&) = delete;

    int GetLevel() const { return treeLevel; }
    DMDicomTreeElement* GetParent() const { return parent; }

    const Children& GetChildren() const { return children; }
    void SetChildren(Children elements); // deletes those it had, as RemoveAllChildren does
    void AddChild(std::unique_ptr<DMDicomTreeElement> element);
    std::unique_ptr<DMDicomTreeElement> ReleaseChild(const DMDicomTreeElement& child); // for another tree
    void RemoveAllChildren(); // the root of the tree is told before
    void RemoveChildren(const std::function<bool(const DMDicomTreeElement&)>& isUnwanted); // likewise
    bool IsDescendantOf(const DMDicomTreeElement& element) const;

    // The nearest ancestor of the level, if there is one. The level must lie above this element's.
    DMDicomTreeElement* GetAncestor(int ancestorLevel) const;
    // This element when it has the level, else all of that level below it.
    std::vector<DMDicomTreeElement*> GetDescendants(int descendantLevel);

    Completeness GetCompleteness() const { return completeness; }
    void SetCompleteness(Completeness newCompleteness) { completeness = newCompleteness; }

    bool IsSelected() const { return selected; }
    // With ancestors updated, each of them is selected exactly when one of its children is.
    void SetSelected(bool select, bool updateAncestors, bool applyToDescendants);
    std::vector<DMDicomTreeElement*> GetSelectedChildren() const;
    bool HasSelectedChild() const;
    // Reached through selected elements only; those of the level itself count whether selected or not when it is the
    // one right below. This element must be selected.
    std::vector<DMDicomTreeElement*> GetSelectedDescendants(int descendantLevel) const;

    // These take the place of the container's own look-ups.
    const DMDicomAttribute* FindAttribute(std::uint32_t tag, Relatives relatives = Relatives::None) const;
    bool HasAttribute(std::uint32_t tag, Relatives relatives = Relatives::None) const;

    // None when the tag is found nowhere; an empty value is a value.
    virtual std::optional<std::string> GetAttributeValue(std::uint32_t tag, Relatives relatives = Relatives::None,
                                                         ValueForm form = ValueForm::Display) const;

    // That of the answer, which may leave it out. Its texts are read as UTF-8 or Latin-1 then, and anew once an image
    // tells the set.
    void SetCharacterSet(const std::string& answered);
    const std::string& GetCharacterSet() const { return characterSet; }
    void ReadTextsAnew(const std::string& toldByImage); // does nothing when the set was not missing
    std::string FindMissingCharacterSet() const;        // that an image here or of an ancestor has told; or empty

    // The value contains the pattern up to its first '*' or '?', in any letter case. Dates and times may also lie in a
    // range "from-to", and dates may be relative ("TODAY", "DAYS7"). With relatives searched, descendants decide before
    // ancestors.
    bool MatchAttribute(std::uint32_t tag, const std::string& pattern, bool checkRelatives) const;

    // The elements whose own value of the tag is the greatest. An unknown one is less than any other.
    static std::vector<DMDicomTreeElement*>
    GetElementsWithHighestValue(std::uint32_t tag, const std::vector<DMDicomTreeElement*>& elements);

    // "Patient", "Study", "Series", "Image"; any other level is "Unknown".
    static std::string GetLevelName(int treeLevel);

    // The element itself, without its children.
    void WriteXml(std::string& out) const override;
    void ReadXml(std::string_view text) override;
    // The element with its selected descendants.
    void WriteXmlTree(std::string& out) const;

protected:
    // Called on the root of a tree before everything below an element of it is deleted.
    virtual void BeforeRemoval(const DMDicomTreeElement& /*ancestor*/) {}

private:
    int treeLevel;
    DMDicomTreeElement* parent = nullptr;
    Children children;
    bool selected;
    Completeness completeness = Completeness::Complete;
    std::string characterSet;
    bool isCharacterSetMissing = false;
    std::string missingCharacterSet;
};
