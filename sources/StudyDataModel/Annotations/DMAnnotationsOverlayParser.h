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
    static std::vector<std::string_view> SplitAnnotations(std::string_view text); // each with the record of its frame
    static bool IsForeignRecord(std::string_view record); // of a program that keeps its own records in the same text
    // Such as "# 5 J 10 20 30 40": what the record before it tells, J 10 20 30 40, lies on the fifth frame alone.
    // Workstations that do not know it keep it, and show the annotation on all frames.
    static std::string MakeFrameRecord(int frame, std::string_view record);
    static int ReadFrame(std::string_view record, std::string_view former); // 0 when it tells none

private:
    std::unique_ptr<DMAnnotation> ParseRecord(std::string_view record);
    void ReportUnreadable(const DMException& exception);

    DMAnnotationsOverlay& overlay;
    bool prosthesisRead = false;
    std::vector<std::string> messages;
};
