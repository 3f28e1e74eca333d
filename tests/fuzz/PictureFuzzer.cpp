// An image as it is sent, shown in every way. The first byte tells whether its pixels are compressed.
#include "DicomDataModel/Codecs/DMPixelData.h"
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DicomInput.h"
#include "DicomDataModel/Network/ReceivedData.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMPipelineMediator.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

void Show(DMPipelineMediator& mediator, DMViewPortPresentationState state) {
    for (int step = 0; step < 12; ++step) {
        DMGdiplusBitmap bitmap;
        mediator.Render(state, bitmap, step % 3);
        state.GetTransformation().Rotate(90);
        if (step == 3)
            state.GetTransformation().SetMirrorFlag(true);
        if (step == 7)
            state.SetWindowLevel(40, 400);
    }
    mediator.ComputeRoiStatistics({-1, -1, 20, 20}, true);
    mediator.FindBreastSide();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0)
        return 0;
    auto received = std::make_unique<DcmDataset>();
    ReceivedData bytes(std::as_bytes(std::span(data + 1, size - 1)));
    const auto transferSyntax = data[0] % 2 == 0 ? EXS_LittleEndianExplicit : EXS_JPEG2000LosslessOnly;
    if (ReadDicomDataset(bytes, transferSyntax, *received).bad())
        return 0;
    try {
        DecodePixelData(*received);
    } catch (const DMException&) {
        return 0;
    }
    DMImage image;
    image.SetDataset(std::make_unique<DMDataset>(std::move(received)));
    image.ValidateDataset();
    constexpr int mostPixels = 1 << 20; // larger pictures only take longer
    if (!image.IsLoaded() || image.GetRows() * image.GetColumns() > mostPixels)
        return 0;
    try {
        DMPipelineMediator mediator(DMFrame(&image, 1));
        Show(mediator, DMViewPortPresentationState(*image.GetPresentationState()));
    } catch (const DMException&) {
    }
    return 0;
}
