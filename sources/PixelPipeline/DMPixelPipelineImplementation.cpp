#include "PixelPipeline/DMPixelPipelineImplementation.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/FrameRenderer.h"
#include "PixelPipeline/Values/DMHologicLUTSetting.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/DMImage.h"

#include <algorithm>
#include <array>
#include <iostream>
#include <limits>

namespace {

std::string GetText(const DMDataset& dataset, std::uint32_t tag) {
    std::string text;
    dataset.FindString(tag, text);
    return text;
}

bool IsHologicMammogram(const DMDataset& dataset) {
    const auto startsWith = [&](std::uint32_t tag, std::string_view start) {
        return platform::ToUpper(GetText(dataset, tag)).starts_with(start);
    };
    return startsWith(tag::Manufacturer, "LORAD") && startsWith(tag::BodyPartExamined, "BREAST") &&
           platform::ToUpper(GetText(dataset, tag::Modality)) == "MG";
}

// Angiographic images are windowed over their stored values; the table in them is for other uses.
bool HasUsableModalityLut(const DMDataset& dataset) {
    constexpr std::string_view angiographicClasses[] = {"1.2.840.10008.5.1.4.1.1.12.1", "1.2.840.10008.5.1.4.1.1.12.2",
                                                        "1.2.840.10008.5.1.4.1.1.12.3"};
    return std::ranges::find(angiographicClasses, GetText(dataset, tag::SOPClassUID)) == std::end(angiographicClasses);
}

// The element is of one representation or the other, depending on who wrote it; the pixels tell how to take it.
std::optional<int> FindPixelValue(const DMDataset& dataset, std::uint32_t tag, bool isSigned) {
    std::uint16_t word = 0;
    std::int16_t number = 0;
    if (dataset.FindSint16(tag, number) == DMBasicErrorCode::SUCCESS)
        word = static_cast<std::uint16_t>(number);
    else if (dataset.FindUint16(tag, word) != DMBasicErrorCode::SUCCESS)
        return std::nullopt;
    return isSigned ? static_cast<std::int16_t>(word) : word;
}

DMWindowLevel ReadStoredWindow(const DMDataset& dataset) {
    double centre = 0, width = 0;
    dataset.FindFloat64(tag::WindowCenter, centre);
    dataset.FindFloat64(tag::WindowWidth, width);
    return {centre, width};
}

} // namespace

DMPixelPipelineImplementation::DMPixelPipelineImplementation(DMImage& image, int frameNumber)
    : image(image),
      dataset(image.GetDataset()->GetFrame(frameNumber)),
      pixels(dataset, frameNumber),
      sopInstanceUid(GetText(dataset, tag::SOPInstanceUID)),
      overlays(dataset, pixels, frameNumber) {
    if (pixels.CountWholeRows() < pixels.GetRows())
        LogTrace(LogLevel::Warn, "Image " + sopInstanceUid + " has fewer pixels than it says.");
    const std::string interpretation = GetText(dataset, tag::PhotometricInterpretation);
    ReadColours(interpretation);
    ReadGrayStages(interpretation);
    ReadShutters();
}

void DMPixelPipelineImplementation::ReadColours(const std::string& interpretation) {
    hasLuminance = interpretation == "YBR_FULL" || interpretation == "YBR_FULL_422";
    if (interpretation != "PALETTE COLOR")
        return;
    palette = {{tag::RedPaletteColorLookupTableDescriptor, tag::RedPaletteColorLookupTableData},
               {tag::GreenPaletteColorLookupTableDescriptor, tag::GreenPaletteColorLookupTableData},
               {tag::BluePaletteColorLookupTableDescriptor, tag::BluePaletteColorLookupTableData}};
    for (DMDicomLUT& colour : palette)
        colour.Read(dataset);
}

void DMPixelPipelineImplementation::ReadGrayStages(const std::string& interpretation) {
    dataset.FindFloat64(tag::RescaleSlope, stages.rescaleSlope);
    dataset.FindFloat64(tag::RescaleIntercept, stages.rescaleIntercept);
    stages.presentationLut.Read(dataset);
    if (!IsHologicMammogram(dataset)) {
        isInherentlyInverted =
            interpretation == "MONOCHROME1" || GetText(dataset, tag::PresentationLUTShape) == "INVERSE";
        if (HasUsableModalityLut(dataset))
            stages.modalityLut.Read(dataset);
        stages.voiLut.Read(dataset);
    } else if (GetText(dataset, tag::PresentationIntentType) == "FOR PROCESSING") {
        isHologicProcessingImage = true;
        const auto settings = DMHologicLUTSetting::Read();
        stages.modalityLut.BuildHologicDisplayLUT(pixels, settings.level, settings.contrast);
    }
}

void DMPixelPipelineImplementation::ReadShutters() {
    const std::string shape = GetText(dataset, tag::ShutterShape);
    if (shape.find("BITMAP") != std::string::npos)
        return;
    std::uint16_t shade = 0;
    dataset.FindUint16(tag::ShutterPresentationValue, shade);
    shutterShade = static_cast<std::uint8_t>(shade);
    circularShutter.Initialize(shape, dataset);
    rectangularShutter.Initialize(shape, dataset);
}

double DMPixelPipelineImplementation::GetModalityValue(int row, int column) const {
    if (!pixels.HasPixel(row, column))
        return 0;
    const std::uint16_t sample = pixels.GetSample(row, column);
    if (pixels.IsColor() && !hasLuminance)
        return platform::ToGray(RGB(sample, pixels.GetSample(row, column, 1), pixels.GetSample(row, column, 2))) & 0xFF;
    return stages.ToModality(pixels.ToValue(sample), pixels.IsSigned());
}

DMWindowLevel DMPixelPipelineImplementation::ComputeDefaultWindow() const {
    if (const double count = stages.voiLut.GetCount(); count > 0)
        return {stages.voiLut.GetFirstMapped() + count / 2, count};

    if (const DMWindowLevel stored = ReadStoredWindow(dataset); stored.GetWidth() > 0 && image.HasUsefulWindow())
        return stored;

    if (const DMDicomLUT& table = stages.modalityLut; table.GetLargest() > table.GetSmallest())
        return {(table.GetSmallest() + table.GetLargest()) / 2.0, double(table.GetLargest() - table.GetSmallest())};
    return FindWindowOfStack();
}

// With a window of its own for each slice, scrolling would flicker. The first and the last one may show only air. Where
// PET has the same stored window in all slices, the middle one tells it, too.
DMWindowLevel DMPixelPipelineImplementation::FindWindowOfStack() const {
    for (DMImage* const other : image.GetStackFromMiddle()) {
        if (!other->IsLoaded() || !other->IsSameKindAs(image))
            continue;
        if (!other->GetWindowOfPixels()) {
            const int middleFrame = static_cast<int>(other->GetFrameList()->GetFrameCount() / 2 + 1);
            const DMPixelPipelineImplementation pipeline(*other, middleFrame);
            const DMWindowLevel stored = ReadStoredWindow(pipeline.dataset);
            other->SetWindowOfPixels(stored.GetWidth() > 0 ? stored
                                                           : pipeline.SpanValues(pipeline.pixels.FindSamples()));
        }
        if (other->GetWindowOfPixels()->GetWidth() > 0) // else all its pixels are equal
            return *other->GetWindowOfPixels();
    }
    return SpanValues(std::vector<char>(pixels.GetValueMask() + 1, true));
}

// From the lowest to the highest value of these samples, but for those that only fill up the edges of the picture.
DMWindowLevel DMPixelPipelineImplementation::SpanValues(const std::vector<char>& samples) const {
    const auto padding = FindPixelValue(dataset, tag::PixelPaddingValue, pixels.IsSigned());
    const auto paddingEnd = FindPixelValue(dataset, tag::PixelPaddingRangeLimit, pixels.IsSigned());
    const auto [firstPadding, lastPadding] =
        std::minmax({padding.value_or(0), paddingEnd.value_or(padding.value_or(0))});

    double lowest = std::numeric_limits<float>::max(), highest = -lowest;
    for (std::size_t sample = 0; sample < samples.size(); ++sample) {
        const int value = pixels.ToValue(static_cast<std::uint16_t>(sample));
        if (!samples[sample] || (padding && value >= firstPadding && value <= lastPadding))
            continue;
        const double modalityValue = stages.ToModality(value, pixels.IsSigned());
        lowest = std::min(lowest, modalityValue);
        highest = std::max(highest, modalityValue);
    }
    return {(lowest + highest) / 2, highest - lowest};
}

const DMPixelLUT& DMPixelPipelineImplementation::GetTable(const DMWindowLevel& window, bool invert) {
    if (!table || !(window == windowOfTable) || invert != invertOfTable) {
        table = std::make_unique<DMPixelLUT>(pixels, stages, window.GetWidth() > 0 ? window : ComputeDefaultWindow(),
                                             invert != isInherentlyInverted);
        windowOfTable = window;
        invertOfTable = invert;
    }
    return *table;
}

std::vector<const DMShutter*> DMPixelPipelineImplementation::GetShownShutters(bool areShown) const {
    const DMShutter* const all[] = {&circularShutter, &rectangularShutter};
    std::vector<const DMShutter*> shown;
    for (const DMShutter* shutter : all)
        if (areShown && shutter->IsEnabled())
            shown.push_back(shutter);
    return shown;
}

void DMPixelPipelineImplementation::Process(const DMPixelPipeline::View& view, DMGdiplusBitmap& bitmap) {
    const RECT& area = view.displayedArea;
    const int distance = 1 << view.reduction;
    ShownLines columns{std::max(area.left, 0), std::min(area.right, pixels.GetColumns()) - 1, distance};
    const ShownLines rows{std::max(area.top, 0), std::min(area.bottom, pixels.GetRows()) - 1, distance};
    if (columns.GetCount() == 0 || rows.GetCount() == 0) {
        bitmap = {};
        return;
    }
    if (view.orientation.ReversesColumns()) // then the last one is always shown
        columns.first += (columns.last - columns.first) % distance;

    const PictureContent content{.pixels = pixels,
                                 .shades = GetTable(view.window, view.invert),
                                 .palette = palette,
                                 .hasLuminance = hasLuminance,
                                 .overlays = view.showOverlays ? &overlays : nullptr,
                                 .shutters = GetShownShutters(view.showShutters),
                                 .shutterShade = shutterShade};
    const bool isUpright = view.orientation.IsUpright();
    bitmap.Create((isUpright ? rows : columns).GetCount(), (isUpright ? columns : rows).GetCount(),
                  content.GetSamplesPerPixel());
    FrameRenderer(content, columns).Draw(rows, TurnedBitmap(bitmap, view.orientation, columns.GetCount()));
    if (pixels.CountPixels(rows.last) < pixels.GetColumns())
        ReportMissingPixels();
}

void DMPixelPipelineImplementation::ReportMissingPixels() const {
    std::cerr << "Win32 Exception in DMPixelPipelineImplementation::Process\nImage: " << sopInstanceUid
              << "\nRow: " << pixels.CountWholeRows() << '\n';
}
