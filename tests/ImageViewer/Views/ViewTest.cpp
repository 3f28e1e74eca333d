#include "ImageViewer/Views/DMEmptyView.h"
#include "ImageViewer/Views/PictureWindow.h"
#include "PixelPipeline/LoadedFrame.h"
#include "PixelPipeline/Painters/AnnotationSheet.h"
#include "StudyDataModel/Images/DMDicomOverlay.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"
#include "Support/Desktop.h"
#include "samples/Header.h"

#include <gtest/gtest.h>

namespace {

// Squares of black and white, and ramps between them
std::unique_ptr<DcmDataset> MakeTestPattern(int size) {
    auto dataset = samples::MakeDataset({}, {1, "OT", "Pattern", UID_SecondaryCaptureImageStorage, "TEST"}, 1);
    std::vector<std::uint8_t> pixels;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            pixels.push_back(static_cast<std::uint8_t>(y % 100 < 50 ? x / 100 % 2 * 255 : x * 255 / size));
    samples::PutPixels(*dataset, {size, size, 8}, pixels);
    dataset->putAndInsertString(DCM_WindowCenter, "128");
    dataset->putAndInsertString(DCM_WindowWidth, "256");
    return dataset;
}

std::shared_ptr<DMOverlay> MakeTexts(const DMImage& image) {
    DMDicomOverlayConfiguration configuration("Corners");
    for (const auto& [tag, alignment, x, y] : {std::tuple{tag::PatientName, TextAlignment::Left, 0.0F, 0.0F},
                                               {tag::StudyDate, TextAlignment::Right, 1.0F, 0.0F},
                                               {tag::Modality, TextAlignment::Centered, 0.5F, 0.0F},
                                               {tag::WindowCenter, TextAlignment::Left, 0.0F, 1.0F},
                                               {tag::WindowWidth, TextAlignment::Right, 1.0F, 1.0F}}) {
        DMDicomOverlayData item(tag);
        item.alignment = alignment;
        item.x = x;
        item.y = y;
        item.color = RGB(255, 255, 0);
        configuration.AddDicomOverlayData(item);
    }
    return std::make_shared<DMDicomOverlay>(&configuration, &image);
}

// With this point of the image in the middle
void CentreOn(DMPresentationStateManager& state, float zoom, PointF centre) {
    state.SetZoom(zoom);
    const PointF place = state.GetTransformation().ImageToDisplay(centre);
    const SIZE view = state.GetViewPortSize();
    state.PanBy(static_cast<float>(view.cx) / 2 - place.x, static_cast<float>(view.cy) / 2 - place.y);
}

// Of about this colour
int CountPixels(const QImage& image, const QColor& color) {
    const auto isNear = [](int value, int other) { return std::abs(value - other) < 80; };
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QColor pixel = image.pixelColor(x, y);
            count += isNear(pixel.red(), color.red()) && isNear(pixel.green(), color.green()) &&
                     isNear(pixel.blue(), color.blue());
        }
    return count;
}

} // namespace

// With LUMEDRA_PICTURES set, this is the place to see how annotations look on dark and bright ground.
TEST(View, ShowsAnnotationsOnAnyGroundAtAnyZoom) {
    LoadedFrame thorax(
        samples::CrThorax({.patient = {.name = "Иванов^山田^김^שלום", .characterSet = "ISO_IR 192"}, .matrix = 1000})
            .at(0)());
    LoadedFrame pattern(MakeTestPattern(1000));
    AnnotationSheet sheet(200);
    for (const auto& [name, frame] : {std::pair<std::string, LoadedFrame*>{"thorax", &thorax}, {"pattern", &pattern}}) {
        PictureWindow view({1000, 1000}, frame->GetFrame());
        view.state.SetOverlay(OverlayType::Dicom, MakeTexts(frame->GetImage()));
        for (const auto& [kind, overlay] :
             {std::pair<std::string, std::shared_ptr<DMOverlay>>{"shapes", sheet.ShareOverlay()},
              {"lines", MakeEndlessLines(1000)}}) {
            view.state.SetOverlay(OverlayType::Annotations, overlay);
            for (const float zoom : {0.3F, 1.0F, 8.0F}) {
                CentreOn(view.state, zoom, zoom > 1 ? PointF{100, 80} : PointF{500, 500});
                const QImage shown = view.Show();
                EXPECT_GT(CountPixels(shown, Qt::green), 500) << name << kind << zoom;
                EXPECT_GT(CountPixels(shown, Qt::yellow), 100) << name << kind << zoom;
                test::SavePicture(view, name + "-" + kind + "-" + std::to_string(zoom).substr(0, 3));
            }
        }
    }
}

TEST(View, ShowsTheWholeMammogramInItsWindow) {
    LoadedFrame mammogram(samples::Mammography({.matrix = 1024}).at(0)());
    for (const auto type : {VideoOutputType::Gdi, VideoOutputType::Gdiplus, VideoOutputType::Fast}) {
        PictureWindow view({512, 640}, mammogram.GetFrame());
        view.pixels.SetVideoOutputType(type);
        const auto countBright = [&] {
            const QImage shown = view.Show().convertToFormat(QImage::Format_Grayscale8);
            return std::count_if(shown.constBits(), shown.constBits() + shown.sizeInBytes(),
                                 [](int shade) { return shade > 128; });
        };
        const auto before = countBright();
        const DMWindowLevel window = view.state.GetWindowLevel();
        view.state.SetWindowLevel(window.GetCenter() / 2, window.GetWidth());
        EXPECT_GT(countBright(), before * 11 / 10);
        test::SavePicture(view, "mammogram-" + std::to_string(static_cast<int>(type)));
    }
}

TEST(DMEmptyView, IsBlackAndTakesTheFocus) {
    DMEmptyView view({}, nullptr);
    view.show();
    EXPECT_EQ(view.grab().toImage().pixelColor(5, 5), QColor(Qt::black));
    EXPECT_EQ(view.focusPolicy(), Qt::StrongFocus);
}
