#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMUnsupportedAnnotation.h"

std::vector<std::string_view> DMAnnotationsOverlayParser::SplitRecords(std::string_view text) {
    std::vector<std::string_view> records;
    while (!text.empty()) {
        const auto lineFeed = text.find('\n');
        std::string_view record = text.substr(0, lineFeed);
        text.remove_prefix(lineFeed == text.npos ? text.size() : lineFeed + 1);
        if (lineFeed != text.npos && record.ends_with('\r'))
            record.remove_suffix(1);
        if (!record.empty())
            records.push_back(record);
    }
    return records;
}

bool DMAnnotationsOverlayParser::IsForeignRecord(std::string_view record) {
    return record.starts_with('P') || record.starts_with('Q');
}

void DMAnnotationsOverlayParser::Parse(std::string_view text) {
    prosthesisRead = false;
    for (const std::string_view record : SplitRecords(text)) {
        auto annotation = ParseRecord(record);
        prosthesisRead |= annotation && annotation->GetType() == AnnotationType::OrthoProsthesis;
        overlay.AddAnnotation(std::move(annotation));
    }
}

std::unique_ptr<DMAnnotation> DMAnnotationsOverlayParser::ParseRecord(std::string_view record) const {
    if (record == "N" || IsForeignRecord(record))
        return nullptr;
    return std::make_unique<DMUnsupportedAnnotation>(record);
}
