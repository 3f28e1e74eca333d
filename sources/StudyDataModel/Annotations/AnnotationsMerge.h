#pragma once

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
// Of annotations that no change is told for, which other programs or older versions have stored, the archive knows
// best, but for those that the reader has deleted. Records of other programs are always as the archive has them.
// Workstations that do not know the records of names keep them.
struct AnnotationsMerge {
    std::string written; // as NameChange has made it
    std::string known;   // all records that he has ever read or written

    // What is to be stored. None: the archive has just that.
    std::optional<std::string> operator()(std::string_view present) const;

    // The text that a reader has made of the former one, which he has read or written before.
    static std::string NameChange(std::string_view text, std::string_view former, const std::string& name);

    static bool HaveSameAnnotations(std::string_view text, std::string_view other);
};
