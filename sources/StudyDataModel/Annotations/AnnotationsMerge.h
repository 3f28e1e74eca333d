#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What one reader has made of the annotations of an image, while others may change them at the same time. What is to be
// stored then: what he has written, without what others have deleted, and with what they have added. Records of other
// programs are as the archive has them.
//
// Each stored text names the last change of each reader that went into it, as in "~ 3f9a.12 77b2.5", the newest at the
// end. So it can be told which of his texts the others have seen: what they have not seen they have not deleted. They
// may have stored at the same moment, or it has not arrived. Workstations that do not know this record keep it.
struct AnnotationsMerge {
    struct Change {
        std::string name; // "3f9a.12": the twelfth one of this reader
        std::string text;
    };

    std::vector<Change> changes; // the newest at the end; those before may have arrived or not
    std::string known;           // all records that he has ever read or written
    std::string former;          // what the archive had before these changes

    // None: the archive has just that.
    std::optional<std::string> operator()(std::string_view present) const;

    static bool HaveSameAnnotations(std::string_view text, std::string_view other);
};
