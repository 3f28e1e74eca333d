#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMUnsupportedAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMLongitudinalAxisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMMediaReferenceLineAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateErrorCode.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateCircleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCircAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCurveMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRectAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMArrowAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMCircleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMEllipseAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMParallelAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMPerpendicularAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMRectangleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

#include <algorithm>
#include <cctype>

namespace {

struct Kind {
    char letter;
    RecordReader read;
};

constexpr Kind kinds[] = {
    {'@', &DMEllipseAnnotation::ReadRecord},
    {'A', &DMArrowAnnotation::ReadRecord},
    {'B', &DMCalibrateMeasurementAnnotation::ReadRecord},
    {'C', &DMCircleAnnotation::ReadRecord},
    {'D', &DMCurveMeasurementAnnotation::ReadRecord},
    {'F', &DMCalibrateCircleMeasurementAnnotation::ReadRecord},
    {'G', &DMLongitudinalAxisAnnotation::ReadRecord},
    {'H', &DMTotalHipMeasurementAnnotation::ReadRecord},
    {'I', &DMCircAreaMeasurementAnnotation::ReadRecord},
    {'J', &DMLengthMeasurementAnnotation::ReadRecord},
    {'K', &DMParallelAnnotation::ReadRecord},
    {'L', &DMLineAnnotation::ReadRecord},
    {'M', &DMMediaReferenceLineAnnotation::ReadRecord},
    {'O', &DMRatioMeasurementAnnotation::ReadRecord},
    {'R', &DMRectangleAnnotation::ReadRecord},
    {'S', &DMRectAreaMeasurementAnnotation::ReadRecord},
    {'T', &DMTextAnnotation::ReadRecord},
    {'U', &DMPerpendicularAnnotation::ReadRecord},
    {'V', &DMAngleMeasurementAnnotation::ReadRecord},
    {'W', &DMHipMeasurementAnnotation::ReadRecord},
    {'X', &DMExtendedLineAnnotation::ReadRecord},
    {'Y', &DMOrthoProsthesisAnnotation::ReadRecord},
};

// Null when the text is no record of a known kind. Old versions stored texts with their line ends, which parted them
// into records: such a line may begin with one of the letters, but then comes no number.
RecordReader FindReader(std::string_view record) {
    if (record.size() < 3 || record[1] != ' ' ||
        !(std::isdigit(static_cast<unsigned char>(record[2])) || record[2] == '-'))
        return nullptr;
    const auto kind = std::ranges::find(kinds, record.front(), &Kind::letter);
    return kind == std::end(kinds) ? nullptr : kind->read;
}

} // namespace

std::vector<std::string_view> DMAnnotationsOverlayParser::SplitRecords(std::string_view text) {
    std::vector<std::string_view> records;
    while (!text.empty()) {
        const auto lineFeed = text.find('\n');
        std::string_view record = text.substr(0, lineFeed);
        text.remove_prefix(lineFeed == text.npos ? text.size() : lineFeed + 1);
        if (lineFeed != text.npos && record.ends_with('\r'))
            record.remove_suffix(1);
        if (!record.empty() && !record.starts_with("~ ")) // earlier builds named changes there
            records.push_back(record);
    }
    return records;
}

std::vector<std::string_view> DMAnnotationsOverlayParser::SplitAnnotations(std::string_view text) {
    std::vector<std::string_view> annotations;
    for (const std::string_view record : SplitRecords(text)) {
        if (record == "N")
            continue;
        if (!annotations.empty() && ReadFrame(record, annotations.back()) > 0)
            annotations.back() = {annotations.back().begin(), record.end()};
        else
            annotations.push_back(record);
    }
    return annotations;
}

bool DMAnnotationsOverlayParser::IsForeignRecord(std::string_view record) {
    return record.starts_with('P') || record.starts_with('Q');
}

std::string DMAnnotationsOverlayParser::MakeFrameRecord(int frame, std::string_view record) {
    return "# " + std::to_string(frame) + ' ' + std::string(record);
}

int DMAnnotationsOverlayParser::ReadFrame(std::string_view record, std::string_view former) {
    const int frame = record.starts_with("# ") ? LeadingInteger(record.substr(2)) : 0;
    return frame > 0 && record == MakeFrameRecord(frame, former) ? frame : 0;
}

void DMAnnotationsOverlayParser::Parse(std::string_view text) {
    prosthesisRead = false;
    messages.clear();
    std::string_view former; // record, and what it has become
    DMAnnotation* formerAnnotation = nullptr;
    for (const std::string_view record : SplitRecords(text)) {
        if (const int frame = ReadFrame(record, former); frame > 0 && formerAnnotation) {
            formerAnnotation->SetFrameNumber(frame);
            continue;
        }
        auto annotation = ParseRecord(record);
        prosthesisRead |= annotation && annotation->GetType() == AnnotationType::OrthoProsthesis;
        former = record;
        formerAnnotation = annotation.get();
        overlay.AddAnnotation(std::move(annotation));
    }
}

// Null for a record that stands for no annotation.
std::unique_ptr<DMAnnotation> DMAnnotationsOverlayParser::ParseRecord(std::string_view record) {
    if (record == "N" || IsForeignRecord(record))
        return nullptr;
    const RecordReader read = FindReader(record);
    if (!read) {
        LogTrace(LogLevel::Warn, "Unknown annotation type: " + std::string(record));
        return std::make_unique<DMUnsupportedAnnotation>(record);
    }
    try {
        return read(AnnotationRecord(record, overlay.GetRecordCoordinates()));
    } catch (const DMException& exception) {
        ReportUnreadable(exception);
        return std::make_unique<DMUnsupportedAnnotation>(record);
    }
}

void DMAnnotationsOverlayParser::ReportUnreadable(const DMException& exception) {
    const DMErrorCode& code = exception.GetErrorCode();
    if (code.GetModule() != DMOrthoTemplateErrorCode::module)
        return LogException(LogLevel::Error, exception);
    const bool tellsWhatIsMissing =
        code == DMOrthoTemplateErrorCode::NOT_INSTALLED || code == DMOrthoTemplateErrorCode::INVALID_ANNOTATION;
    messages.push_back((tellsWhatIsMissing ? "" : "A planned prosthesis of this image is not shown.\n\n") +
                       code.GetText() + "\n" + exception.GetDescription());
}
