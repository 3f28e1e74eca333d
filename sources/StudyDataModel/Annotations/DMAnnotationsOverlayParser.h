#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"

#include <memory>
#include <string_view>
#include <vector>

class DMAnnotationsOverlay;
class DMException;

// Turns the text in which an image keeps its annotations back into annotations. The text holds a record for each,
// parted by line ends; its first letter names the kind. What cannot be read is kept as it is, so that saving loses
// nothing.
class DMAnnotationsOverlayParser {
public:
    explicit DMAnnotationsOverlayParser(DMAnnotationsOverlay& target) : overlay(target) {}

    void Parse(std::string_view text); // adds the annotations to the overlay
    // Of the last text. The templates of a prosthesis are shown on calibrated images only; why others are not to be
    // seen is for the user to know.
    bool IsProsthesisRead() const { return prosthesisRead; }
    const std::vector<std::string>& GetMessages() const { return messages; }

    static std::vector<std::string_view> SplitRecords(std::string_view text);
    static bool IsForeignRecord(std::string_view record); // of a program that keeps its own records in the same text

private:
    std::unique_ptr<DMAnnotation> ParseRecord(std::string_view record);
    void ReportUnreadable(const DMException& exception);

    DMAnnotationsOverlay& overlay;
    bool prosthesisRead = false;
    std::vector<std::string> messages;
};
