#pragma once

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/FindByName.h"
#include "Platform/Dialogs/MessageBox.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>
#include <vector>

// What a list that the machine and the user fill together remembers from its loading to its saving.
template <class Object>
struct ListMemory {
    void RememberMachine(const DMVectorManager<Object>& list) {
        machine.RemoveAll();
        for (const auto& object : list)
            if (object->IsReadOnly())
                machine.Add(std::make_unique<Object>(*object));
    }

    // What another administrator has stored for the machine since
    void TakeOver(DMVectorManager<Object>& list, const Object& stored) {
        if (const auto* const own = FindByName(list, stored.GetName()); own && !own->IsReadOnly())
            hidden.Add(std::make_unique<Object>(*own));
        for (auto* const objects : {&list, &machine}) {
            if (auto* const former = FindByName(*objects, stored.GetName()))
                *former = stored;
            else
                objects->Add(std::make_unique<Object>(stored));
        }
    }

    // The name of a hidden one stands for the machine's. So that the user knows, and still has his own, his gets
    // another name. But who has had the same as the machine goes with it when it changes, and a built-in one, which
    // nobody has set up, takes the place of none. Answers those that are hidden no more.
    template <class IsSame, class IsBuiltIn>
    std::vector<Object*> ShowHidden(DMVectorManager<Object>& list, IsSame isSame, IsBuiltIn isBuiltIn) {
        std::vector<Object*> shown;
        const auto former = std::exchange(hidden, {});
        for (const auto& own : former) {
            const std::string name = own->GetName();
            auto* const others = FindByName(list, name);
            if (others && isSame(*own, *others))
                copies.insert(name);
            if (!others || copies.contains(name) || isBuiltIn(*own)) {
                hidden.Add(std::make_unique<Object>(*own));
                continue;
            }
            if (isBuiltIn(*others) && !GetPermission().IsAdministrator()) { // who would change it for all
                *others = *own;
                shown.push_back(others);
                continue;
            }
            while (FindByName(list, own->GetName()))
                own->SetName(own->GetName() + " (own)");
            shown.push_back(list[list.Add(std::make_unique<Object>(*own))]);
            platform::ShowMessageBox(
                "An administrator has set up another \"" + name +
                "\" for all users. This name now stands for that one, wherever it is used. Your own "
                "is still there, and is now called \"" +
                own->GetName() + "\".");
        }
        return shown;
    }

    DMVectorManager<Object> hidden;  // the user's whose names the machine's have
    std::set<std::string> copies;    // the names of those that were the same as the machine's
    DMVectorManager<Object> machine; // the machine's, as they were when this program last loaded or saved them
};

// Several administrators may change the machine's list at the same time. This is what is stored by now, with what was
// added, changed and removed here since it was last seen. Entries are told apart by their names. One with a new name
// stays before those that follow it here: the first of a list may count more than others.
template <class Entry>
std::vector<Entry> MergeEntries(const std::vector<Entry>& lastSeen, const std::vector<Entry>& mine,
                                const std::vector<Entry>& stored) {
    const auto find = [](const std::vector<Entry>& entries, const Entry& entry) {
        return std::ranges::find(entries, entry.GetName(), &Entry::GetName);
    };
    const auto isUntouched = [&](const Entry& entry) {
        const auto former = find(lastSeen, entry);
        const auto own = find(mine, entry);
        return former == lastSeen.end() ? own == mine.end() : own != mine.end() && *own == *former;
    };
    std::vector<Entry> merged;
    for (const Entry& entry : stored) {
        if (isUntouched(entry))
            merged.push_back(entry);
        else if (const auto own = find(mine, entry); own != mine.end())
            merged.push_back(*own);
    }
    auto next = merged.end();
    for (auto own = mine.rbegin(); own != mine.rend(); ++own)
        if (const auto known = std::ranges::find(merged, own->GetName(), &Entry::GetName); known != merged.end())
            next = known;
        else if (!isUntouched(*own))
            next = merged.insert(next, *own);
    return merged;
}
