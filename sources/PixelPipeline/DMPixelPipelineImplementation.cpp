#include "PixelPipeline/DMPixelPipelineImplementation.h"

#include "DicomDataModel/DicomTags.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMHologicLUTSetting.h"
#include "PixelPipeline/FrameRenderer.h"
#include "Platform/Drawing.h"
#include "Platform/TextCase.h"

#include <algorithm>
#include <iostream>
#include <limits>
#include <tuple>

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
int FindPixelValue(const DMDataset& dataset, std::uint32_t tag, bool isSigned, int missing) {
    std::uint16_t word = 0;
    std::int16_t number = 0;
    if (dataset.FindSint16(tag, number) == DMBasicErrorCode::SUCCESS)
        word = static_cast<std::uint16_t>(number);
    else if (dataset.FindUint16(tag, word) != DMBasicErrorCode::SUCCESS)
        return missing;
    return isSigned ? static_cast<std::int16_t>(word) : word;
}

} // namespace

DMPixelPipelineImplementation::DMPixelPipelineImplementation(const DMDataset& dataset, int frameNumber)
    : dataset(dataset.GetFrame(frameNumber)),
      pixels(dataset, frameNumber),
      sopInstanceUid(GetText(dataset, tag::SOPInstanceUID)),
      overlays(dataset, pixels) {
    if (pixels.CountWholeRows() < pixels.GetRows())
        LogTrace(LogLevel::Warn, "Image " + sopInstanceUid + " has fewer pixels than it says.");
    const std::string interpretation = GetText(dataset, tag::PhotometricInterpretation);
    ReadColours(interpretation);
    ReadGrayStages(interpretation);
    ReadShutters();
}

void DMPixelPipelineImplementation::ReadColours(const std::string& interpretation) {
    hasLuminance = interpretation == "YBR_FULL";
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

int DMPixelPipelineImplementation::GetModalityValue(int row, int column) const {
    if (!pixels.HasPixel(row, column))
        return 0;
    const std::uint16_t sample = pixels.GetSample(row, column);
    if (pixels.IsColor() && !hasLuminance)
        return static_cast<int>(
            platform::ToGray(RGB(sample, pixels.GetSample(row, column, 1), pixels.GetSample(row, column, 2))) & 0xFF);
    constexpr std::numeric_limits<int> limits;
    return static_cast<int>(
        std::clamp<double>(stages.ToModality(pixels.ToValue(sample), pixels.IsSigned()), limits.min(), limits.max()));
}

DMWindowLevel DMPixelPipelineImplementation::ComputeDefaultWindow() const {
    if (const double count = stages.voiLut.GetCount(); count > 0)
        return {stages.voiLut.GetFirstMapped() + count / 2, count};

    double width = 0, centre = 0;
    dataset.FindFloat64(tag::WindowWidth, width);
    dataset.FindFloat64(tag::WindowCenter, centre);
    if (width > 0)
        return {centre, width};

    const bool isSigned = pixels.IsSigned();
    const int valueCount = 1 << std::min(pixels.GetBitsStored(), 16);
    double lowest = stages.modalityLut.GetSmallest(), highest = stages.modalityLut.GetLargest();
    if (stages.modalityLut.IsEmpty()) {
        const int smallest =
            FindPixelValue(dataset, tag::SmallestImagePixelValue, isSigned, isSigned ? -valueCount / 2 : 0);
        const int largest =
            FindPixelValue(dataset, tag::LargestImagePixelValue, isSigned, isSigned ? valueCount - 1 : valueCount);
        std::tie(lowest, highest) =
            std::minmax({stages.ToModality(smallest, isSigned), stages.ToModality(largest, isSigned)});
    }
    if (highest > lowest)
        return {(lowest + highest) / 2, highest - lowest};
    return {isSigned ? 0 : valueCount / 2.0, double(valueCount)};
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
