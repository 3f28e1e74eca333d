#pragma once

#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/DealDisplaySets.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include <algorithm>
#include <map>
#include <set>

// What a viewport may begin with, or an empty place
struct Choice {
    DealtImages images;
    const DMFrame* radiograph = nullptr; // that is seen first; null for stacks, and before any has come

    bool IsEmpty() const { return !images.displaySet; }
    const DMDicomTreeElement& GetSeries() const { return *images.displaySet->GetSeries(); }
    const DMDicomTreeElement* GetStudy() const { return IsEmpty() ? nullptr : GetSeries().GetParent(); }
    const DMDicomTreeElement* GetShown() const { return radiograph ? radiograph->GetImage() : &GetSeries(); }
    bool IsStack() const { return IsStackModality(GetSeries().GetAttributeValue(tag::Modality).value_or("")); }
    MammographyView GetView() const {
        return radiograph ? GetMammographyView(*radiograph->GetImage()) : MammographyView();
    }
};
using Choices = std::vector<Choice>;

// Each series, then the radiographs that viewports with these do not show at first
Choices CollectChoices(const DMDisplaySetManager::DisplaySets& displaySets,
                       const DMHangingProtocolMonitorViewPort& viewPort);
// Images, as they are seen at first, or the series of a stack
std::set<const DMDicomTreeElement*> FindShown(const DealtImages& images,
                                              const DMHangingProtocolMonitorViewPort& viewPort);
// "CC" or "MLO" for further views of a breast, which are almost from there
std::string GetDirection(const Choice& choice);

// In which order images hang. The rules stand in DealDisplaySets.cpp.
class HangingOrder {
public:
    explicit HangingOrder(const DMDisplaySetManager& opened);

    enum class Rank { Usual, WithContrastAgent, Special, Repeated }; // the last two come behind all others
    enum class First { InOrder, Compared };                          // those of today for which there is an earlier one

    void Sort(Choices& choices, First first = First::InOrder) const;
    Rank GetRank(const Choice& choice) const;
    bool IsSpecial(const Choice& choice) const { return GetRank(choice) >= Rank::Special; }
    std::size_t GetDay(const Choice& choice) const { return days.at(choice.GetStudy()); } // 0: today
    bool ShowsPartOfToday(const Choice& choice) const;       // the same part of the body, and side
    bool IsTodayThere() const { return !today.empty(); }     // any radiograph of it
    bool AreSidesTold() const;                               // by any of today's
    std::set<std::string> GetBreasts(std::size_t day) const; // "" when one does not tell it

private:
    void FindRepeatedMammograms(const DMDisplaySetManager::DisplaySets& displaySets);

    std::map<const DMDicomTreeElement*, std::size_t> days; // by studies
    std::set<const DMDicomTreeElement*> repeated;          // radiographs, for another one of their day shows the same
    Choices today, earlier;                                // all radiographs that have come
};
