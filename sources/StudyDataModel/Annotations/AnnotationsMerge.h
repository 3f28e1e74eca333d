#pragma once

#include <optional>
#include <string>
#include <string_view>

// What one reader has made of the annotations of an image, while others may change them at the same time.
//
// One rule decides on an annotation that only one of two texts has: when the other one names its change (or a later one
// of the same reader), it was deleted there, and goes; else it has never been there, and stays. What both have is as
// the later change has left it, each component of a prosthesis by itself. Both hold afterwards what either has named.
//
// Of annotations that no change is told for, the archive knows best, but for those that the reader has deleted. Records
// of other programs are always as the archive has them.
struct AnnotationsMerge {
    std::string written; // as it tells his change: see StoredAnnotations
    std::string known;   // all records that he has ever read or written

    // What is to be stored. None: the archive has just that.
    std::optional<std::string> operator()(std::string_view present) const;

    static bool HaveSameAnnotations(std::string_view text, std::string_view other);
    // For a text that tells no changes. The reader has made it of the former one.
    static std::string NameChange(std::string_view text, std::string_view former, const std::string& name);
};
