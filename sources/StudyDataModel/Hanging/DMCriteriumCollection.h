#pragma once

#include "StudyDataModel/Hanging/DMCriterium.h"

#include <vector>

// Criteria that belong together, in an order of their own. Where a tag occurs more than once, its first criterium
// counts. Operations that need a criterium throw when there is none.
class DMCriteriumCollection : public DMNamedObject {
public:
    // An empty name becomes "UnspecifiedCriteriumCollection".
    explicit DMCriteriumCollection(std::string name = {}, std::vector<DMCriterium> criteria = {});

    const std::vector<DMCriterium>& GetCriteria() const { return mCriteriumVector; }
    std::vector<DMCriterium>& GetCriteria() { return mCriteriumVector; }
    void SetCriteria(std::vector<DMCriterium> criteria) { mCriteriumVector = std::move(criteria); }
    std::size_t GetNumberOfCriteria() const { return mCriteriumVector.size(); }

    bool HasCriterium(std::uint32_t tag) const { return IndexOfTag(tag) >= 0; }
    int IndexOfTag(std::uint32_t tag) const;                  // -1 when there is none
    const DMCriterium* GetCriterium(std::uint32_t tag) const; // null when there is none
    DMCriterium& GetCriteriumByTag(std::uint32_t tag) { return GetCriteriumAt(IndexOfTag(tag)); }
    const DMCriterium& GetCriteriumByTag(std::uint32_t tag) const { return GetCriteriumAt(IndexOfTag(tag)); }
    DMCriterium& GetCriteriumAt(int index);
    const DMCriterium& GetCriteriumAt(int index) const;

    void AddCriterium(DMCriterium criterium) { mCriteriumVector.push_back(std::move(criterium)); }
    // These do nothing when there is no such criterium.
    void RemoveCriteriumAt(int index);
    void RemoveCriterium(std::uint32_t tag) { RemoveCriteriumAt(IndexOfTag(tag)); }

private:
    std::vector<DMCriterium> mCriteriumVector;
};
