#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include <algorithm>
#include <map>

std::string MergeAnnotations(std::string_view written, std::string_view known, std::string_view present) {
    const auto writtenRecords = DMAnnotationsOverlayParser::SplitAnnotations(written);
    const auto presentRecords = DMAnnotationsOverlayParser::SplitAnnotations(present);
    std::map<std::string_view, int> changes, missing;
    for (const std::string_view record : writtenRecords)
        ++changes[record];
    for (const std::string_view record : DMAnnotationsOverlayParser::SplitAnnotations(known))
        --changes[record];
    for (const std::string_view record : writtenRecords)
        missing[record] += changes[record] != 0;
    for (const std::string_view record : presentRecords)
        missing[record] += changes[record] == 0;

    std::string merged;
    for (const auto& records : {writtenRecords, presentRecords})
        for (const std::string_view record : records)
            if (missing[record]-- > 0)
                merged.append("\r\n").append(record);
    return merged.empty() ? merged : "N" + merged;
}

bool HaveSameAnnotations(std::string_view text, std::string_view other) {
    auto annotations = DMAnnotationsOverlayParser::SplitAnnotations(text);
    auto others = DMAnnotationsOverlayParser::SplitAnnotations(other);
    std::ranges::sort(annotations);
    std::ranges::sort(others);
    return annotations == others;
}
