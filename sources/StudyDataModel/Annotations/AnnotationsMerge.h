#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

// What one reader has made of the annotations of an image, while others may change them at the same time.
//
// Every change has a name: "3f9a.12" is the twelfth one of a reader since he has opened the image, and has his earlier
// ones in it. A stored text tells which change has brought each annotation, and at its end the last change of each
// reader that went into it:
//
//   L 10 20 30 40
//   ~ =77b2.5
//   ~ 3f9a.12 77b2.6
//
// So one rule decides on an annotation that only one of two texts has: when the other one names the change that has
// brought it (or a later one of the same reader), it was deleted there, and goes; else it has never been there, and
// stays. Both hold afterwards what either has named.
//
// An annotation that has been moved, or changed otherwise, also tells what it was at first, when that was done, and
// which change of somebody else the reader had seen there. So of one that two readers have moved, before either has
// seen the other's change, only the later one stays:
//
//   L 10 20 30 50
//   ~ =77b2.7 =9e107d9d372b =1798680000000 =3f9a.12 =0.139000
//
// The cup and the stem of a prosthesis, or what a knee gets, are one annotation, but each has a last change of its own:
// it stays as the last one has left it who has changed just that. Both are told, with a comma, where they differ. At
// the end stands the size of a pixel that their places were told for: of two sizes both stay.
//
// Of annotations that no change is told for, which other programs or older versions have stored, the archive knows
// best, but for those that the reader has deleted. Records of other programs are always as the archive has them.
// Workstations that do not know the records of names keep them.
struct AnnotationsMerge {
    std::string written; // as NameChange has made it
    std::string known;   // all records that he has ever read or written

    // What is to be stored. None: the archive has just that.
    std::optional<std::string> operator()(std::string_view present) const;

    struct Origin {
        std::string formerRecord;
        std::int64_t time; // when the user has changed it, in milliseconds; 0: it only had to be written anew
    };
    using Origins = std::map<std::string, Origin, std::less<>>; // by the records that have been made of others

    // The text that a reader has made of the former one, which he has read or written before.
    static std::string NameChange(std::string_view text, std::string_view former, const std::string& name,
                                  const Origins& origins = {}, const std::string& pixelSize = {});

    // Whether somebody else has changed an annotation since a reader has read or written the former text, and if so,
    // whether he had seen it as it was there. Or it was only the other component of a prosthesis than he has changed
    // himself, later.
    enum class OtherChange { None, OfThis, OfOtherComponent, OfEarlier };
    static OtherChange FindOtherChange(std::string_view record, std::string_view former, std::string_view present);

    static bool HaveSameAnnotations(std::string_view text, std::string_view other);
};
