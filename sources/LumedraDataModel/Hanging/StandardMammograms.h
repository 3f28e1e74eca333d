#pragma once

#include "LumedraDataModel/Hanging/MammographyView.h"

#include <map>
#include <optional>
#include <vector>

class DMDisplaySet;
class DMImage;

// Of each day one mammogram for each standard view, the newest, and of the same kind for both breasts where there is
// one. The others have been taken besides: magnifications, displaced implants, tomosynthesis, repeated views. Those of
// the newest day that both breasts have hang in pairs, too. An earlier day has no magnified part or the like where a
// day before has the whole view: whoever was called back is compared with the screening.
class StandardMammograms {
public:
    // What the newest day has to compare one with
    enum class NewOne { OfSameView, OfSameBreast, None };

    // Where one hangs among the others: days from the newest on, the views of each in their order. When the newest one
    // is about one breast, views that it does not have come last, those of the other breast after all.
    struct Place {
        NewOne newOne = NewOne::OfSameView;
        std::size_t day = 0;
        std::size_t kind = 0; // 0: a standard view; else one of a pair that was taken besides
        MammographyView view;
        bool isRepeated = false; // of a pair besides, before a later study of that day

        bool IsStandard() const { return kind == 0; }
        bool operator<(const Place& other) const;
    };

    explicit StandardMammograms(const std::vector<DMDisplaySet*>& displaySets); // those of the newest study first

    std::optional<Place> FindPlace(const DMImage& image) const; // none when it is neither
    bool AreOfBothBreasts() const { return areOfBothBreasts; }  // on the newest day

private:
    std::map<const DMImage*, Place> places;
    bool areOfBothBreasts = false;
};
