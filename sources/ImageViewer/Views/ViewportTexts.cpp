#include "ImageViewer/Views/ViewportTexts.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "ImageViewer/Views/OrthoOrientation.h"
#include "ImageViewer/Views/SeriesStatus.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Images/DetectorView.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <cmath>
#include <set>

namespace {

constexpr unsigned sizesAtDetector = 6227, studyText = 6231, notLoadedText = 6232, nameInImageText = 6235,
                   notShownText = 6237, leftSideText = 6245, rightSideText = 6246, wrongSideText = 6249,
                   compressedWithLossText = 6250;
constexpr ViewportTexts::Style note{-9, RGB(0xc0, 0xc0, 0xc0)}, identity{-11, RGB(0xff, 0xff, 0xff)};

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
            texts.insert(platform::FormatString(wrongSideText, {"Hips"}));
        if (prosthesis && IsOnOtherSide(frame, *prosthesis))
            texts.insert(platform::FormatString(wrongSideText, {"Prosthesis"}));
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
    const int place = frames.IndexOf(frame) + 1;
    DMImage& image = *frame.GetImage();
    const bool hasFrames = image.GetFrameList()->GetFrameCount() > 1;
    const std::string number = DescribeNumber(hasFrames ? frame.GetFrameNumber() : 0, image);
    const bool isTold = hasFrames
                            ? frame.GetFrameNumber() == place
                            : number.empty() || number == "image " + std::to_string(place) || !frame.IsStackModality();
    return platform::FormatString(text::ShownImage, {std::to_string(place), std::to_string(frames.GetFrameCount())}) +
           (isTold ? "" : " (" + number + ")");
}

// "Name in the image: Braun, Berta", and where that is another one's, his ID: he may be a namesake.
std::string DescribeOtherPatient(const DMImage& image) {
    const std::string name = image.FindNameOfOtherPatient();
    if (name.empty())
        return "";
    const std::string id = image.GetDataset()->FindValue(tag::PatientID).value_or("");
    const bool isListed = image.GetAttributeValue(tag::PatientID, Relatives::Ancestors, ValueForm::Stored) == id;
    return platform::FormatString(nameInImageText, {FormatPatient(name, isListed ? "" : id)});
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

bool IsFirstWithImage(const DMFrameViewBase& viewport) {
    const auto& views = viewport.GetDocument()->GetViews();
    return std::ranges::none_of(views, [&](platform::View* const each) {
        auto* const other = dynamic_cast<DMFrameViewBase*>(each);
        return other && other->GetPlace() && other->window() == viewport.window() &&
               other->GetFrameList().HasFrames() && other->GetPlace()->position < viewport.GetPlace()->position;
    });
}

} // namespace

std::string DescribeImagesWithoutPlace(const DMFrameViewBase& viewport, const SeriesStatus& status) {
    if (!viewport.GetPlace() || !IsFirstWithImage(viewport))
        return "";
    std::string text = status.notShown.empty() ? "" : platform::FormatString(notShownText, {status.notShown});
    if (status.unloadedSeries > 0)
        text +=
            (text.empty() ? "" : " ") + platform::FormatString(notLoadedText, {std::to_string(status.unloadedSeries)});
    return text;
}

void AddNotesForPaper(DMDicomOverlay& texts, const DMDicomOverlayConfiguration* configuration, const DMFrame& frame,
                      bool hasLengths, bool areBothSidesOpen) {
    float line = FindFreePlace(configuration);
    const auto add = [&](const std::string& text, const ViewportTexts::Style& style) {
        if (text.empty())
            return;
        line -= GetLineHeight(style);
        texts.AddAnnotation(MakeText(text, {0, line}, style));
    };
    if (hasLengths && HasLengthsAtDetector(frame))
        add(platform::LoadString(sizesAtDetector), note);
    if (hasLengths)
        for (const std::string& text : DescribeWrongSides(frame))
            add(text, ViewportTexts::warning);
    if (!configuration)
        return;
    add(DescribeLoss(*frame.GetImage()), note);
    add(DescribeSide(*frame.GetImage(), areBothSidesOpen), identity);
    add(DescribeDetectorView(*frame.GetImage(), frame.GetFrameNumber()), identity);
    add(DescribeOtherPatient(*frame.GetImage()), ViewportTexts::warning);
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
    const auto [bValue, echoTime] = frame.GetSlice().weighting;
    if (status.hasSeveralBValues && bValue)
        AddLine("b " + FormatNumber(*bValue, 0), identity);
    if (status.hasSeveralEchoTimes && echoTime && !Shows(configuration, tag::EchoTime))
        AddLine("TE " + FormatExactly(std::round(*echoTime * 100) / 100), identity);
    AddWarning(DescribeLoss(*frame.GetImage()), note);
    if (AreViewportsLinked())
        AddLine(platform::LoadString(text::ViewportsLinked), note);
    if (HasLengthsAtDetector(frame))
        AddWarning(platform::LoadString(sizesAtDetector), note);
    for (const std::string& text : DescribeWrongSides(frame))
        AddWarning(text);
    if (!Shows(configuration, tag::StudyDescription))
        AddLine(status.studyDescription, identity);
    if (status.missingImages > 0)
        AddWarning(platform::FormatString(status.isLoading ? text::ImagesToCome : text::ImagesMissing,
                                          {std::to_string(status.missingImages)}));
    AddWarning(DescribeImagesWithoutPlace(view, status));
    if (!status.priorDate.empty())
        AddWarning(platform::FormatString(text::PriorStudy, {status.priorDate}));
    if (!status.sharedDate.empty())
        AddLine(platform::FormatString(studyText, {status.sharedDate}), identity);
    const std::string side = DescribeSide(*frame.GetImage(), status.hasBothSides);
    if (status.priorDate.empty())
        AddLine(side, identity);
    else
        AddWarning(side); // it may be there for want of the other one
    AddLine(DescribeDetectorView(*frame.GetImage(), frame.GetFrameNumber()), identity);
    AddWarning(DescribeOtherPatient(*frame.GetImage()));
}

// They are painted as they are at that time.
void ViewportTexts::AddWindow() {
    constexpr float column = 0.17F;
    line -= GetLineHeight(note);
    AddAnnotation(MakeText("WW", {0, line}, note, tag::WindowWidth));
    AddAnnotation(MakeText("WC", {column, line}, note, tag::WindowCenter));
}

void ViewportTexts::AddLine(const std::string& text, const Style& style) {
    if (text.empty())
        return;
    line -= GetLineHeight(style);
    AddAnnotation(MakeText(text, {0, line}, style));
}

void ViewportTexts::AddWarning(const std::string& text, const Style& style) {
    if (text.empty())
        return;
    AddLine(text, style);
    warnings.push_back(GetAnnotationList().back().get());
}
