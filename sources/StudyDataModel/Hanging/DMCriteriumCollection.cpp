#include "StudyDataModel/Hanging/DMCriteriumCollection.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

DMCriteriumCollection::DMCriteriumCollection(std::string name, std::vector<DMCriterium> criteria)
    : DMNamedObject(name.empty() ? platform::LoadString(text::UnspecifiedCriteria) : std::move(name)),
      mCriteriumVector(std::move(criteria)) {}

int DMCriteriumCollection::IndexOfTag(std::uint32_t tag) const {
    const auto found = std::ranges::find(mCriteriumVector, tag, &DMCriterium::mTag);
    return found == mCriteriumVector.end() ? -1 : static_cast<int>(found - mCriteriumVector.begin());
}

const DMCriterium* DMCriteriumCollection::GetCriterium(std::uint32_t tag) const {
    const auto found = std::ranges::find(mCriteriumVector, tag, &DMCriterium::mTag);
    return found == mCriteriumVector.end() ? nullptr : &*found;
}

const DMCriterium& DMCriteriumCollection::GetCriteriumAt(int index) const {
    if (index < 0 || static_cast<std::size_t>(index) >= mCriteriumVector.size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Criterium does not exist.\n");
    return mCriteriumVector[static_cast<std::size_t>(index)];
}

DMCriterium& DMCriteriumCollection::GetCriteriumAt(int index) {
    return const_cast<DMCriterium&>(std::as_const(*this).GetCriteriumAt(index));
}

void DMCriteriumCollection::RemoveCriteriumAt(int index) {
    if (index >= 0 && static_cast<std::size_t>(index) < mCriteriumVector.size())
        mCriteriumVector.erase(mCriteriumVector.begin() + index);
}
