#include "ImageViewer/Views/ViewportTexts.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "ImageViewer/Views/OrthoOrientation.h"
#include "ImageViewer/Views/SeriesStatus.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraDataModel/Hanging/RepeatedRadiographs.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "PixelPipeline/Values/EvenUptake.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Images/DetectorView.h"
#include "StudyDataModel/Images/Slice.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <cmath>
#include <ranges>
#include <set>

namespace {

constexpr unsigned sizesAtDetector = 6227, studyText = 6231, seriesNotLoadedText = 6232, nameInImageText = 6235,
                   notShownText = 6237, undatedStudiesText = 6239, otherPatientsOfStudyText = 6241,
                   timeTakenText = 6242, commentsText = 6244, leftSideText = 6245, rightSideText = 6246,
                   newerStudyText = 6247, hipsExchangedText = 6248, prosthesisOnOtherSideText = 6249,
                   compressedWithLossText = 6250, magnifiedText = 6255, incomparableCountsText = 6257;
constexpr ViewportTexts::Style note{-9, RGB(0xc0, 0xc0, 0xc0)}, identity{-11, RGB(0xff, 0xff, 0xff)},
    warning{-11, RGB(0xff, 0xb0, 0x30)};

float GetLineHeight(const ViewportTexts::Style& style) {
    constexpr float pictureHeight = 400, spacing = 1.1F;
    return -spacing * static_cast<float>(style.fontHeight) / pictureHeight;
}

// Above what the configuration has at the bottom left, which is who the patient is
float FindFreePlace(const DMDicomOverlayConfiguration* configuration) {
    constexpr float bottomPart = 0.7F;
    float place = 1;
    if (configuration)
        for (const auto& item : configuration->GetItems())
            if (item.alignment == TextAlignment::Left && item.x < 0.5F && item.y > bottomPart)
                place = std::min(place, item.y);
    return place;
}

bool Shows(const DMDicomOverlayConfiguration* configuration, std::uint32_t tag) {
    return configuration && std::ranges::any_of(configuration->GetItems(),
                                                [=](const DMDicomOverlayData& item) { return item.dicomTag == tag; });
}

// In lines that fit into most viewports
std::vector<std::string> WrapText(const std::string& text) {
    constexpr std::size_t lineLength = 60;
    std::vector<std::string> lines(1);
    for (const auto& word : SplitString(text, ' ')) {
        if (!lines.back().empty() && lines.back().size() + word.size() > lineLength)
            lines.emplace_back();
        lines.back() += (lines.back().empty() ? "" : " ") + word;
    }
    return lines;
}

bool HasLengthsAtDetector(const DMFrame& frame) {
    DMCalibrationInfo calibration;
    frame.GetCalibration(calibration);
    const auto isMeasurement = [&](const auto& annotation) {
        return annotation->IsOnFrame(frame.GetFrameNumber()) &&
               dynamic_cast<const DMMeasurementAnnotation*>(annotation.get()) != nullptr;
    };
    return calibration.atDetector &&
           std::ranges::any_of(frame.GetAnnotationsOverlay()->GetAnnotationList(), isMeasurement);
}

// The sides of an image may be corrected after hips were measured or a prosthesis was planned in it.
std::set<std::string> DescribeWrongSides(const DMFrame& frame) {
    std::set<std::string> texts;
    for (const auto& annotation : frame.GetAnnotationsOverlay()->GetAnnotationList()) {
        if (!annotation->IsOnFrame(frame.GetFrameNumber()))
            continue;
        const auto* const hips = dynamic_cast<const DMTotalHipMeasurementAnnotation*>(annotation.get());
        const auto* const prosthesis = dynamic_cast<const DMOrthoProsthesisAnnotation*>(annotation.get());
        if (hips && AreHipsExchanged(frame, *hips))
            texts.insert(platform::LoadString(hipsExchangedText));
        if (prosthesis && IsOnOtherSide(frame, *prosthesis))
            texts.insert(platform::LoadString(prosthesisOnOtherSideText));
    }
    return texts;
}

std::unique_ptr<DMAnnotation> MakeText(const std::string& text, PointF place, const ViewportTexts::Style& style,
                                       std::uint32_t tag = 0) {
    auto annotation = std::make_unique<DMFixedTextAnnotation>(text, TextAlignment::Left, place, tag, true);
    LOGFONT font = DMFrameViewSetting::GetCurrent().font;
    font.lfHeight = style.fontHeight;
    annotation->SetLogFont(font);
    annotation->SetColor(style.color);
    annotation->SetOutlined(true);
    return annotation;
}

// "Image: 30 / 75", with what a comment calls it where that is not its place in the stack.
std::string DescribePlace(const DMFrame& frame, const DMFrameList& frames) {
    const auto place = std::to_string(frames.IndexOf(frame) + 1);
    DMImage& image = *frame.GetImage();
    const bool hasFrames = image.GetFrameList()->GetFrameCount() > 1;
    const std::string number = DescribeNumber(hasFrames ? frame.GetFrameNumber() : 0, image);
    const bool isTold = number.empty() || number == "image " + place || !(hasFrames || frame.IsStackModality());
    return platform::FormatString(text::ShownImage, {place, std::to_string(frames.GetFrameCount())}) +
           (isTold ? "" : " (" + number + ")");
}

// By name and, where that is another one's, by ID: he may be a namesake.
std::string DescribeOtherPatient(const DMImage& image) {
    const std::string name = image.FindNameOfOtherPatient();
    if (name.empty())
        return "";
    const std::string id = image.GetDataset()->FindValue(tag::PatientID).value_or("");
    const bool isListed = image.GetAttributeValue(tag::PatientID, Relatives::Ancestors, ValueForm::Stored) == id;
    return FormatPatient(name, isListed ? "" : id);
}

// "Right side"; empty when the image does not tell it, or cannot be mistaken for one of the other side. Of one breast
// alone, a further view may hang in the place of the other one.
std::string DescribeSide(DMImage& image, bool areBothSidesOpen) {
    const std::string side = areBothSidesOpen || IsMammogram(image) ? GetMammographyView(image).side : "";
    return side.empty() ? "" : platform::LoadString(side == "L" ? leftSideText : rightSideText);
}

// "Compressed with loss 80:1": fine structures may be missing. Empty when there is no loss, as far as the image tells.
std::string DescribeLoss(const DMImage& image) {
    const auto read = [&](std::uint32_t tag) { return image.GetDataset()->FindValue(tag).value_or(""); };
    if (read(tag::LossyImageCompression) != "01")
        return "";
    const double ratio = LeadingNumber(read(tag::LossyImageCompressionRatio));
    return platform::FormatString(compressedWithLossText, {ratio > 1 ? " " + FormatNumber(ratio, 0) + ":1" : ""});
}

// "Magnified 1.8 times": beside an ordinary mammogram a lesion would seem to have grown or shrunk.
std::string DescribeMagnification(const DMImage& image) {
    const double factor = image.GetMagnification();
    return factor > 1 ? platform::FormatString(magnifiedText, {FormatNumber(factor, 1)}) : "";
}

} // namespace

void AddNotesForPaper(DMDicomOverlay& texts, const DMDicomOverlayConfiguration* configuration, const DMFrame& frame,
                      bool hasLengths, bool areBothSidesOpen) {
    float line = FindFreePlace(configuration);
    const auto add = [&](const std::string& text, const ViewportTexts::Style& style) {
        line -= GetLineHeight(style);
        texts.AddAnnotation(MakeText(text, {0, line}, style));
    };
    if (hasLengths && HasLengthsAtDetector(frame))
        add(platform::LoadString(sizesAtDetector), note);
    if (hasLengths)
        for (const std::string& text : DescribeWrongSides(frame))
            add(text, warning);
    if (!configuration)
        return;
    if (const std::string loss = DescribeLoss(*frame.GetImage()); !loss.empty())
        add(loss, note);
    if (const std::string side = DescribeSide(*frame.GetImage(), areBothSidesOpen); !side.empty())
        add(side, identity);
    if (const std::string magnification = DescribeMagnification(*frame.GetImage()); !magnification.empty())
        add(magnification, identity);
    if (const std::string detectorView = DescribeDetectorView(*frame.GetImage(), frame.GetFrameNumber());
        !detectorView.empty())
        add(detectorView, identity);
    if (const std::string owner = DescribeOtherPatient(*frame.GetImage()); !owner.empty())
        add(platform::FormatString(nameInImageText, {owner}), warning);
    if (const std::string time = DescribeTimeAmongStudiesOfSameDay(*frame.GetImage()); !time.empty())
        add(platform::FormatString(studyText, {time}), identity);
}

ViewportTexts::ViewportTexts(DMFrameViewBase& view, const SeriesStatus& status)
    : DMDicomOverlay(view.GetOverlayConfiguration(), view.GetState().GetFrame().GetImage(),
                     view.GetState().GetFrame().GetFrameNumber()),
      line(FindFreePlace(view.GetOverlayConfiguration())) {
    const DMDicomOverlayConfiguration* const configuration = view.GetOverlayConfiguration();
    const DMFrame& frame = view.GetState().GetFrame();
    const DMFrameList& frames = view.GetNavigator().GetFrameList();
    if (!Shows(configuration, tag::WindowWidth) && !frame.IsColor())
        AddWindow();
    AddLine(DescribePlace(frame, frames), note);
    if (!Shows(configuration, tag::SeriesDescription))
        AddLine(platform::FormatString(text::ShownSeries, {DescribeSeries(*frame.GetImage())}), note);
    const auto [bValue, echoTime, phase] = frame.GetSlice().weighting;
    if (status.hasSeveralBValues && bValue)
        AddLine("b " + FormatNumber(*bValue, 0), identity);
    if (status.hasSeveralEchoTimes && echoTime && !Shows(configuration, tag::EchoTime))
        AddLine("TE " + FormatExactly(std::round(*echoTime * 100) / 100), identity);
    if (status.hasSeveralPhases && phase)
        AddLine("Phase " + FormatNumber(*phase, 0), identity);
    if (const std::string loss = DescribeLoss(*frame.GetImage()); !loss.empty())
        warnings.push_back(&AddLine(loss, note));
    if (AreViewportsLinked())
        AddLine(platform::LoadString(text::ViewportsLinked), note);
    if (HasLengthsAtDetector(frame))
        warnings.push_back(&AddLine(platform::LoadString(sizesAtDetector), note));
    for (const std::string& text : DescribeWrongSides(frame))
        warnings.push_back(&AddLine(text, warning));
    if (!status.studyDescription.empty() && !Shows(configuration, tag::StudyDescription))
        AddLine(status.studyDescription, identity);
    AddWarnings(status);
    if (const std::string side = DescribeSide(*frame.GetImage(), status.hasBothSides); !side.empty()) {
        if (status.priorDate.empty())
            AddLine(side, identity);
        else
            warnings.push_back(&AddLine(side, warning)); // it may be there for want of the other one
    }
    if (const std::string magnification = DescribeMagnification(*frame.GetImage()); !magnification.empty())
        warnings.push_back(&AddLine(magnification, warning));
    if (HasIncomparableCounts(*frame.GetImage()->GetDataset()))
        warnings.push_back(&AddLine(platform::LoadString(incomparableCountsText), warning));
    if (const std::string detectorView = DescribeDetectorView(*frame.GetImage(), frame.GetFrameNumber());
        !detectorView.empty())
        AddLine(detectorView, identity);
    if (const std::string owner = DescribeOtherPatient(*frame.GetImage()); !owner.empty())
        warnings.push_back(&AddLine(platform::FormatString(nameInImageText, {owner}), warning));
    if (const std::string time = DescribeTimeAmongRepeated(*frame.GetImage()); !time.empty())
        AddLine(platform::FormatString(timeTakenText, {time}), identity, tag::AcquisitionTime);
}

void ViewportTexts::AddWarnings(const SeriesStatus& status) {
    const auto addWarning = [this](const std::string& text) { warnings.push_back(&AddLine(text, warning)); };
    const auto addWrapped = [&](const std::string& text) {
        for (const auto& part : std::views::reverse(WrapText(text)))
            addWarning(part);
    };
    if (!status.missingReason.empty())
        addWrapped(status.missingReason);
    if (status.missingImages > 0)
        addWarning(platform::FormatString(status.isLoading ? text::ImagesToCome : text::ImagesMissing,
                                          {std::to_string(status.missingImages)}));
    if (status.unloadedSeries > 0)
        addWarning(platform::FormatString(seriesNotLoadedText, {std::to_string(status.unloadedSeries)}));
    if (!status.notShown.empty())
        addWarning(platform::FormatString(notShownText, {status.notShown}));
    if (!status.newerStudy.empty())
        addWarning(platform::FormatString(newerStudyText, {status.newerStudy}));
    if (status.undatedStudies > 0)
        addWarning(platform::FormatString(undatedStudiesText, {std::to_string(status.undatedStudies)}));
    if (status.mayHaveMoreStudies)
        addWrapped(platform::LoadString(text::MayHaveMoreStudies));
    if (!status.otherPatients.empty())
        addWrapped(platform::FormatString(otherPatientsOfStudyText, {status.otherPatients}));
    if (status.comments > 0)
        addWarning(platform::FormatString(commentsText, {std::to_string(status.comments)}));
    if (!status.priorDate.empty())
        addWarning(platform::FormatString(text::PriorStudy, {status.priorDate}));
    if (!status.sharedDate.empty())
        AddLine(platform::FormatString(studyText, {status.sharedDate}), identity);
}

// They are painted as they are at that time.
void ViewportTexts::AddWindow() {
    constexpr float column = 0.17F;
    line -= GetLineHeight(note);
    AddText("WW", {0, line}, note, tag::WindowWidth);
    AddText("WC", {column, line}, note, tag::WindowCenter);
}

const DMAnnotation& ViewportTexts::AddLine(const std::string& text, const Style& style, std::uint32_t tag) {
    line -= GetLineHeight(style);
    return AddText(text, {0, line}, style, tag);
}

const DMAnnotation& ViewportTexts::AddText(const std::string& text, PointF place, const Style& style,
                                           std::uint32_t tag) {
    AddAnnotation(MakeText(text, place, style, tag));
    return *GetAnnotationList().back();
}
