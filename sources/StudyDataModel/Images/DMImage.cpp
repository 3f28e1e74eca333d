#include "StudyDataModel/Images/DMImage.h"

#include "DicomDataModel/Codecs/PixelRefusal.h"
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/DMImageTransformation.h"
#include "StudyDataModel/Images/DMVector3d.h"
#include "StudyDataModel/Images/ReconstructedSlices.h"
#include "StudyDataModel/Images/Slice.h"
#include "StudyDataModel/Images/UltrasoundRegions.h"
#include "StudyDataModel/Looks/DMPresentationState.h"
#include "StudyDataModel/WorkList/LettersOfNames.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

// The height of a pixel divided by its width, which are given as "0.4\0.2"; 0 when they make no sense.
double ParseAspectRatio(const std::string& text) {
    const auto numbers = ParseNumbers(text);
    if (!numbers || numbers->size() < 2)
        return 0;
    const double height = numbers->at(0), width = numbers->at(1), ratio = height / width;
    return height > 0 && width > 0 && std::isfinite(ratio) ? ratio : 0;
}

constexpr unsigned templatesTooSmall = 3286;

// What the user should hear of annotations that have just been read
void AddMessages(const DMAnnotationsOverlay::News& news, const DMImage& image, std::vector<std::string>& messages) {
    DMCalibrationInfo calibration;
    image.GetCalibration(calibration);
    for (const std::string& message : news.messages) // also about what has been there before
        if (std::ranges::find(messages, message) == messages.end())
            messages.push_back(message);
    if (news.hasProsthesis && !calibration.IsCalibrated())
        messages.push_back(platform::LoadString(text::TemplateNotCalibrated));
    else if (news.hasProsthesis && calibration.noLengthUnit)
        messages.push_back(platform::LoadString(text::TemplateCalibrationWithoutUnit));
    else if (news.hasProsthesis && calibration.atDetector)
        messages.push_back(platform::LoadString(templatesTooSmall));
}

constexpr double greatestPixelSize = 10; // in millimetres; a greater number is a scale without a unit

// The width of a pixel, given as "0.3", "0.3\0.3" or, without a unit, as a scale of 100 to it.
DMCalibrationInfo ParseCalibration(const std::string& text) {
    const double value = LeadingNumber(text);
    const bool isScale = value > greatestPixelSize && text.find('\\') == text.npos;
    const double width = isScale ? 100 / value : value;
    return {width, width, isScale};
}

struct PlacedFrame {
    double place; // along the normal of the first one, in millimetres
    int number;
};

// The slices of a volume may be stored as they were made, such as every other one first. They are shown in the
// direction in which most follow each other. Frames of which several lie at one place, as in a movie, stay as they are
// stored.
std::vector<PlacedFrame> GetFramesInOrder(const DMImage& image, int count) {
    constexpr double leastDistance = 0.01, nearlyParallel = 0.99;
    std::vector<PlacedFrame> frames;
    bool isVolume = true;
    for (int number = 1; number <= count; ++number) {
        const Slice &first = image.GetSlice(1), &slice = image.GetSlice(number);
        const double place = slice.position.value_or(DMVector3d()).Dot(first.normal);
        isVolume &= std::isfinite(place) && slice.normal.Dot(first.normal) > nearlyParallel;
        frames.push_back({place, number});
    }
    auto sorted = frames;
    std::ranges::sort(sorted, {}, &PlacedFrame::place);
    const auto isRepeated = [](const PlacedFrame& a, const PlacedFrame& b) {
        return b.place - a.place < leastDistance;
    };
    if (!isVolume || std::ranges::adjacent_find(sorted, isRepeated) != sorted.end())
        return frames;
    int steps = 0; // upwards, less those downwards
    for (std::size_t i = 1; i < frames.size(); ++i)
        steps += frames[i].place > frames[i - 1].place ? 1 : -1;
    if (steps < 0)
        std::ranges::reverse(sorted);
    return sorted;
}

} // namespace

DMImage::DMImage(DMDicomTreeElement* parent, Children children, bool selected)
    : DMDicomTreeElement(level::Image, parent, std::move(children), selected) {}

DMImage::~DMImage() = default;

std::span<const std::uint16_t> DMImage::GetPixelData() const {
    std::span<const std::uint16_t> pixels;
    if (dataset)
        GetDataset()->FindPixelData(pixels);
    return pixels;
}

std::unique_ptr<DMDataset> DMImage::SetDataset(std::unique_ptr<DMDataset> received) {
    if (!received)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Passed data-set file is invalid.\n");
    if (!dataset) {
        dataset = std::move(received);
        slices.clear();
    }
    return received;
}

void DMImage::ValidateDataset() {
    try {
        if (dataset)
            CheckDatasetAgreement(tag::SOPInstanceUID);
        ReadTextsOfAnswers();
        valid = Validate();
    } catch (const std::exception& exception) {
        DiscardDataset(exception.what());
    }
}

// The values stay the archive's: they may have been corrected there.
void DMImage::ReadTextsOfAnswers() {
    std::string characterSet;
    if (!dataset || dataset->FindString(tag::SpecificCharacterSet, characterSet) != SUCCESS)
        return;
    const auto formerName = GetAttributeValue(tag::PatientName, Relatives::Ancestors, ValueForm::Stored);
    for (DMDicomTreeElement* element = this; element; element = element->GetParent())
        element->ReadTextsAnew(characterSet);
    if (formerName && GetAttributeValue(tag::PatientName, Relatives::Ancestors, ValueForm::Stored) != formerName)
        RememberCharacterSet(*formerName, characterSet);
    if (const auto* const patient = GetAncestor(level::Patient))
        for (const auto& study : patient->GetChildren())
            if (study->GetAttributeValue(tag::PatientName, Relatives::None, ValueForm::Stored) == formerName)
                study->ReadTextsAnew(characterSet);
}

void DMImage::CheckDatasetAgreement(std::uint32_t tag) const {
    const std::string expected = GetText(tag);
    const std::string received = FindDatasetValue(tag).value_or("");
    if (received != expected)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "The data-set file does not belong to this DICOM image.\n"
                          "Data-set file does not match the archive's database information.\n"
                          "The value for a DICOM attribute with tag (" +
                              std::to_string(tag >> 16) + "," + std::to_string(tag & 0xFFFF) +
                              ") is:\nArchive's database: " + expected + ",\nData-set file: " + received + ".\n");
}

void DMImage::DiscardDataset(const std::string& reason) {
    dataset.reset();
    valid = false;
    loadFailure = reason;
    LogTrace(LogLevel::Error, platform::LoadString(text::DatasetProblem) + reason);
}

bool DMImage::IsNoPicture() const {
    return dataset && !FindDatasetValue(tag::Rows);
}

std::string DMImage::GetInvalidReason() const {
    if (!IsSupportedForProcessing())
        return platform::LoadString(text::ImageNotSupported);
    if (!dataset)
        return loadFailure;
    return IsStructuredReport() || IsKeyObject() ? "" : FindPixelRefusal(*dataset);
}

bool DMImage::Validate(std::string* reason) const {
    const std::string refusal = GetInvalidReason();
    if (reason)
        *reason = refusal;
    if (dataset && refusal.empty())
        return true;
    LogException(LogLevel::Error, DMException(DMBasicErrorCode::OBJECT_INVALID,
                                              "The following image is invalid:\n" + Describe() + refusal));
    return false;
}

std::string DMImage::Describe() const {
    const std::string fileName = GetText(tag::FileName);
    return "\tPatient ID: " + GetText(tag::PatientID) + ",\n\tStudy date: " + GetText(tag::StudyDate) +
           ",\n\tSOP Instance UID: " + GetText(tag::SOPInstanceUID) +
           ",\n\tFile name: " + (fileName.empty() ? "Unknown" : fileName) + "\n";
}

std::optional<std::string> DMImage::GetFrameValue(int frame, std::uint32_t tag, Relatives relatives,
                                                  ValueForm form) const {
    const bool searchAncestors = relatives == Relatives::Ancestors || relatives == Relatives::All;
    auto text =
        DMDicomTreeElement::GetAttributeValue(tag, searchAncestors ? Relatives::Ancestors : Relatives::None, form);
    if (text && !text->empty())
        return text;
    text = FindDatasetValue(tag, frame);
    const bool isName = DMDicomDictionary::FindValueRepresentation(tag) == DMValueRepresentation::PN;
    return text && isName && form == ValueForm::Display ? FormatPersonName(*text) : text;
}

std::string DMImage::FindNameOfOtherPatient() const {
    const auto getListed = [&](std::uint32_t tag) {
        return GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
    };
    const auto getOwn = [&](std::uint32_t tag) { return FindDatasetValue(tag).value_or(""); };
    const std::string listed = getListed(tag::PatientName), own = getOwn(tag::PatientName);
    if (own.empty() || listed.empty())
        return "";
    if (DoNamesAgree(listed, own)) {
        const auto isOther = [&](std::uint32_t tag) {
            return !getListed(tag).empty() && !getOwn(tag).empty() && getListed(tag) != getOwn(tag);
        };
        const bool isNamesake = isOther(tag::PatientID) && isOther(tag::PatientBirthDate);
        return isNamesake ? own : "";
    }
    const Person patient(getListed(tag::PatientID), listed, getListed(tag::PatientBirthDate));
    return patient.IsSameAs({getOwn(tag::PatientID), own, getOwn(tag::PatientBirthDate)}) ? "" : own;
}

std::optional<std::string> DMImage::FindDatasetValue(std::uint32_t tag, int frame) const {
    std::string text;
    try {
        if (dataset && dataset->GetFrame(frame).GetValueString(tag, text) != SUCCESS)
            return FindPlaneOfReconstructedSlice(tag, *dataset, frame);
    } catch (const DMException& exception) {
        LogException(LogLevel::Debug, exception); // a value that has no text, such as pixels
    }
    return text.empty() ? std::nullopt : std::optional(text);
}

std::string DMImage::GetText(std::uint32_t tag) const {
    return GetAttributeValue(tag, Relatives::Ancestors).value_or("");
}

bool DMImage::FindProperty(int frame, std::uint32_t tag, double& value) const {
    return !dataset || dataset->GetFrame(frame).FindFloat64(tag, value) == SUCCESS;
}

bool DMImage::FindProperty(int frame, std::uint32_t tag, std::uint16_t& value) const {
    return !dataset || dataset->GetFrame(frame).FindUint16(tag, value) == SUCCESS;
}

bool DMImage::FindProperty(int frame, std::uint32_t tag, std::int32_t& value) const {
    return !dataset || dataset->GetFrame(frame).FindSint32(tag, value) == SUCCESS;
}

bool DMImage::FindProperty(int frame, std::uint32_t tag, std::string& value) const {
    auto text = DMDicomTreeElement::GetAttributeValue(tag);
    if (!text)
        text = FindDatasetValue(tag, frame);
    if (text)
        value = std::move(*text);
    return text.has_value();
}

DMPresentationState* DMImage::GetPresentationState() {
    if (!presentationState)
        CreatePresentationState();
    return presentationState.get();
}

void DMImage::CreatePresentationState() {
    if (!presentationState)
        presentationState = std::make_unique<DMPresentationState>();
    // In its place, since views may hold it.
    presentationState->SetLook({.window = ReadWindowLevel(1), .displayedImageArea = {0, 0, GetColumns(), GetRows()}});
}

DMWindowLevel DMImage::GetWindowOfFrame(int frame) {
    const DMWindowLevel own = ReadWindowLevel(frame);
    return own.IsValid() ? own : GetPresentationState()->GetWindowLevel();
}

DMWindowLevel DMImage::ReadWindowLevel(int frame) const {
    double centre = DMWindowLevel::NoStoredWindow, width = DMWindowLevel::NoStoredWindow;
    if (!dataset || !HasUsefulWindow())
        return {centre, width};
    const DMDataset content = GetDataset()->GetFrame(frame);
    if (DMDataset voiLut; content.GetSequenceItem(tag::VOILUTSequence, 0, voiLut) != SUCCESS) {
        content.FindFloat64(tag::WindowCenter, centre);
        content.FindFloat64(tag::WindowWidth, width);
    }
    return {centre, width};
}

bool DMImage::HasUsefulWindow() const {
    return GetText(tag::Modality) != "PT";
}

void DMImage::SetWindowOfPixels(const DMWindowLevel& window) {
    windowOfPixels = std::make_unique<DMWindowLevel>(window);
}

std::vector<DMImage*> DMImage::GetStackFromMiddle() {
    const bool isRadiograph = IsXRayShadow() && !IsStackModality(GetText(tag::Modality));
    if (!GetParent() || isRadiograph)
        return {this};
    std::vector<std::pair<int, DMImage*>> stack; // by number
    for (const auto& sibling : GetParent()->GetChildren())
        if (auto* const other = dynamic_cast<DMImage*>(sibling.get()))
            stack.emplace_back(LeadingInteger(other->GetAttributeValue(tag::InstanceNumber).value_or("")), other);
    std::ranges::stable_sort(stack, {}, &std::pair<int, DMImage*>::first);

    std::vector<DMImage*> fromMiddle;
    for (std::size_t i = 0; i < stack.size(); ++i) {
        const std::size_t middle = stack.size() / 2, distance = (i + 1) / 2;
        fromMiddle.push_back(stack[i % 2 == 0 ? middle + distance : middle - distance].second);
    }
    return fromMiddle;
}

bool DMImage::IsSameKindAs(const DMImage& other) const {
    const auto getBits = [](const DMImage& image) {
        std::uint16_t bits = 0;
        image.GetInstanceProperty(tag::BitsStored, bits, 0);
        return bits;
    };
    return getBits(other) == getBits(*this) && other.IsColor() == IsColor() && other.IsXRayShadow() == IsXRayShadow();
}

DMFrameList* DMImage::GetFrameList() {
    if (frameList || !dataset)
        return frameList.get();
    frameList = std::make_unique<DMFrameList>();
    for (const auto& [place, number] : GetFramesInOrder(*this, CountFrames()))
        frameList->AddFrameCopy(DMFrame(this, number));
    return frameList.get();
}

int DMImage::CountFrames() const {
    std::int32_t count = 1;
    GetInstanceProperty(tag::NumberOfFrames, count, 1);
    // Frames are counted in 16 bits and have a byte of pixels at least: a header that speaks of more lies.
    const auto most = static_cast<int>(std::clamp<std::size_t>(GetPixelData().size_bytes(), 1, 0xFFFF));
    return std::clamp(count, 1, most);
}

const Slice& DMImage::GetSlice(int frame) const {
    if (slices.empty()) {
        const bool differ = dataset && (dataset->ContainsTag(tag::PerFrameFunctionalGroupsSequence) == SUCCESS ||
                                        dataset->ContainsTag(tag::DetectorInformationSequence) == SUCCESS);
        const int count = differ ? CountFrames() : 1;
        for (int number = 1; number <= count; ++number)
            slices.push_back(ReadSlice(*this, number));
    }
    return slices[std::min(static_cast<std::size_t>(std::max(frame, 1)), slices.size()) - 1];
}

std::shared_ptr<DMAnnotationsOverlay> DMImage::GetAnnotationsOverlay() {
    if (!annotationsOverlay) {
        const bool isRatioOfSpacing = GetText(tag::PixelAspectRatio).empty();
        annotationsOverlay =
            std::make_shared<DMAnnotationsOverlay>(RecordCoordinates(GetTransformation(), isRatioOfSpacing));
        ReadNewAnnotations();
    }
    GetPresentationState()->SetOverlay(OverlayType::Annotations, annotationsOverlay);
    return annotationsOverlay;
}

void DMImage::ReadNewAnnotations() {
    if (!annotationsOverlay)
        return;
    std::string records;
    GetInstanceProperty(tag::GraphAttribute, records, "");
    const auto news = annotationsOverlay->FollowArchive(records);
    CalibrateMeasurements();
    AddMessages(news, *this, messages);
}

void DMImage::ReadUnreadableAnnotationsAgain() {
    if (!annotationsOverlay)
        return;
    const auto news = annotationsOverlay->ReadUnreadableAgain();
    CalibrateMeasurements();
    AddMessages(news, *this, messages);
}

void DMImage::SetOrientation(const DMImageTransformation& orientation) {
    if (!GetFrameList())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid framelist pointer.\n");
    if (!formerOrientation)
        formerOrientation = GetAttributeValue(tag::Transforms).value_or("");
    SetAttributeValue(tag::Transforms, std::to_string(orientation.GetOrientationCode()));
    ShowOrientation();
}

void DMImage::RestoreOrientation() {
    if (!formerOrientation)
        return;
    SetAttributeValue(tag::Transforms, *std::exchange(formerOrientation, {}));
    ShowOrientation();
}

void DMImage::ShowOrientation() {
    const DMImageTransformation orientation(this);
    GetPresentationState()->SetAngle(orientation.GetAngle());
    GetPresentationState()->GetTransformation().SetMirrorFlag(orientation.IsFlipped());
    mammoOrientationKnown = false; // it is that of the picture
}

std::uint16_t DMImage::GetRows() const {
    std::uint16_t rows = 0;
    GetInstanceProperty(tag::Rows, rows, 1);
    return rows;
}

std::uint16_t DMImage::GetColumns() const {
    std::uint16_t columns = 0;
    GetInstanceProperty(tag::Columns, columns, 1);
    return columns;
}

void DMImage::ComputeImagePlane() {
    const std::string cosines = GetText(tag::ImageOrientationPatient);
    if (cosines.empty())
        return;
    const DMVector3d row(cosines), column(cosines, 3);
    const double x = std::abs(row.x) + std::abs(column.x);
    const double y = std::abs(row.y) + std::abs(column.y);
    const double z = std::abs(row.z) + std::abs(column.z);
    // The plane lies across the axis that rows and columns follow least. Of two, as in slices tilted by 45 degrees, the
    // first one here counts.
    if (x + y + z > 0)
        plane = z <= x && z <= y ? ImagePlane::Axial : y <= x ? ImagePlane::Coronal : ImagePlane::Sagittal;
}

bool DMImage::IsStructuredReport() const {
    return GetText(tag::Modality) == "SR";
}

bool DMImage::IsKeyObject() const {
    return GetText(tag::Modality) == "KO";
}

bool DMImage::IsMammoTechnicianReport() const {
    return GetText(tag::SeriesDescription) == "Mammo technician's report";
}

bool DMImage::IsBreast() const {
    return GetText(tag::BodyPartExamined) == "BREAST";
}

bool DMImage::IsColor() const {
    const std::string interpretation = GetText(tag::PhotometricInterpretation), samples = GetText(tag::SamplesPerPixel);
    const bool hasColours = interpretation == "RGB" || interpretation.starts_with("YBR_");
    return (hasColours && samples == "3") || (interpretation == "PALETTE COLOR" && samples == "1");
}

bool DMImage::IsInverse() const {
    return GetText(tag::PresentationLUTShape) == "INVERSE" && GetText(tag::PhotometricInterpretation) == "MONOCHROME1";
}

bool DMImage::IsSupportedForProcessing() const {
    return GetText(tag::PresentationIntentType) != "FOR PROCESSING" ||
           (GetText(tag::Modality) == "MG" && IsBreast() && GetText(tag::Manufacturer) == "LORAD");
}

void DMImage::SetMammoOrientation(int code) {
    mammoOrientation = code;
    mammoOrientationKnown = true;
}

double DMImage::GetPixelAspectRatio() const {
    if (pixelAspectRatio > 0)
        return pixelAspectRatio;
    if (!valid)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "No valid frame present to calculate pixel aspect ratio.\n");
    pixelAspectRatio = 1;
    const std::string text = GetText(tag::PixelAspectRatio);
    if (text.empty())
        pixelAspectRatio = FindRatioOfSpacing();
    else if (const double ratio = ParseAspectRatio(text); ratio > 0)
        pixelAspectRatio = ratio;
    else
        LogTrace(LogLevel::Error, "Unable to read the pixel aspect ratio [" + text + "].\n");
    return pixelAspectRatio;
}

double DMImage::FindRatioOfSpacing() const {
    constexpr double greatestDifference = 0.001; // some pixels in a large image, which nobody sees
    double ratio = 0;
    for (const auto spacing : {tag::PixelSpacing, tag::ImagerPixelSpacing, tag::NominalScannedPixelSpacing})
        if (ratio == 0)
            ratio = ParseAspectRatio(GetText(spacing));
    if (ratio == 0)
        ratio = FindRatioOfRegions(*dataset);
    return std::abs(ratio - 1) < greatestDifference ? 1 : ratio;
}

bool DMImage::GetPixelSpacing(double& row, double& column, int frame) const {
    const auto numbers = ParseNumbers(GetFrameValue(frame, tag::PixelSpacing, Relatives::Ancestors).value_or(""));
    if (!numbers)
        return false;
    row = numbers->front();
    column = numbers->size() > 1 ? numbers->at(1) : row;
    return true;
}

std::optional<double> DMImage::GetToldHeight() const {
    std::array spacings{tag::ImagerPixelSpacing, tag::NominalScannedPixelSpacing, tag::PixelSpacing};
    if (!IsXRayShadow())
        std::ranges::reverse(spacings); // a slice has pixels of its own, whatever the detector's are
    for (const auto spacing : spacings)
        if (const auto numbers = ParseNumbers(GetText(spacing)); numbers && numbers->front() > 0)
            return GetRows() * numbers->front();
    const auto scale = dataset ? FindCommonScale(*dataset) : std::nullopt;
    return scale && scale->spacingY > 0 ? std::optional(GetRows() * scale->spacingY) : std::nullopt;
}

bool DMImage::IsXRayShadow() const {
    constexpr std::string_view modalities[] = {"CR", "DX", "IO", "MG", "OT", "PX", "RF", "RG", "XA"};
    constexpr std::string_view volumes = "1.2.840.10008.5.1.4.1.1.13.1."; // tomosynthesis, rotating arms
    return std::ranges::find(modalities, GetText(tag::Modality)) != std::end(modalities) &&
           !GetText(tag::SOPClassUID).starts_with(volumes);
}

// What lies above the detector throws a larger shadow. Some devices make up for that in the pixel spacing, others
// repeat that of the detector there.
bool DMImage::IsPixelSpacingAtDetector() const {
    if (!IsXRayShadow() || !GetText(tag::PixelSpacingCalibrationType).empty())
        return false;
    constexpr double rounding = 0.995;
    const auto detector = ParseNumbers(GetText(tag::ImagerPixelSpacing));
    double row = 0, column = 0;
    return !detector || !GetPixelSpacing(row, column) || row > rounding * detector->front();
}

double DMImage::GetMagnification() const {
    constexpr double leastMagnified = 1.3; // a breast has some thickness
    const double factor = LeadingNumber(GetText(tag::EstimatedRadiographicMagnificationFactor));
    return factor >= leastMagnified && (IsBreast() || GetText(tag::Modality) == "MG") ? factor : 1;
}

// Archives may fill the calibration with the pixel spacing, as pixels in a metre.
bool DMImage::IsCalibrationFromPixelSpacing(const std::string& calibration) const {
    constexpr double tolerance = 0.01; // some archives round the number
    const double value = LeadingNumber(calibration);
    double row = 0, column = 0;
    return calibration.find('\\') == calibration.npos && value > greatestPixelSize && GetPixelSpacing(row, column) &&
           std::abs(value * row / 1000 - 1) <= tolerance;
}

bool DMImage::GetCalibration(DMCalibrationInfo& calibration, int frame) const {
    calibration = {};
    const std::string stored = GetText(tag::PixPm);
    const bool isStored = !stored.empty() && !IsCalibrationFromPixelSpacing(stored);
    if (isStored)
        calibration = ParseCalibration(stored);
    const bool isFound = isStored || GetPixelSpacing(calibration.spacingY, calibration.spacingX, frame);
    calibration.isMixed = !HasOneScale();
    if (!calibration.IsCalibrated() || calibration.isMixed) {
        calibration.spacingX = calibration.spacingY = 0;
        return isFound;
    }
    FollowAspectRatio(calibration);
    if (isStored)
        calibration.spacingY = calibration.spacingX;
    calibration.atDetector = !isStored && IsPixelSpacingAtDetector();
    if (const double magnification = GetMagnification(); calibration.atDetector && magnification > 1) {
        calibration.spacingX /= magnification;
        calibration.spacingY /= magnification;
        calibration.atDetector = false;
    }
    return true;
}

// It stretches wide pixels sideways and high ones downwards, so that each then covers less.
void DMImage::FollowAspectRatio(DMCalibrationInfo& calibration) const {
    const double ratio = GetPixelAspectRatio();
    calibration.spacingX *= std::min(ratio, 1.0);
    calibration.spacingY /= std::max(ratio, 1.0);
}

bool DMImage::HasOneScale() const {
    DMCalibrationInfo ofWhole;
    GetPixelSpacing(ofWhole.spacingY, ofWhole.spacingX);
    return !dataset || FindCommonScale(*dataset, ofWhole);
}

bool DMImage::ReachesTimeOrSpeed(const DMMeasurementAnnotation& measurement) const {
    std::vector<POINT> pixels;
    for (const POINT point : measurement.GetAdjustmentPoints())
        pixels.push_back(GetTransformation().DisplayToImagePoint(point));
    return dataset && ReachTimeOrSpeed(pixels, *dataset);
}

bool DMImage::SetCalibration(const DMCalibrationInfo& calibration) {
    const std::string width = FormatNumber(calibration.spacingX / std::min(GetPixelAspectRatio(), 1.0));
    return SetAttributeValue(tag::PixPm, width + "\\" + width);
}

DMCalibrationInfo DMImage::GetCalibrationOf(const DMMeasurementAnnotation& measurement) const {
    DMCalibrationInfo calibration;
    GetCalibration(calibration, std::max(measurement.GetFrameNumber(), 1)); // 0 stands for all frames
    if (ReachesTimeOrSpeed(measurement))
        calibration.spacingX = calibration.spacingY = 0;
    return calibration;
}

void DMImage::CalibrateMeasurements() {
    GetAnnotationsOverlay()->ApplyCalibration(
        [this](const DMMeasurementAnnotation& measurement) { return GetCalibrationOf(measurement); });
}

DMTransformation DMImage::GetTransformation() const {
    DMTransformation transformation;
    transformation.SetAspectRatio(static_cast<float>(GetPixelAspectRatio()));
    return transformation;
}
