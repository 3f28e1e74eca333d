#include "PixelPipeline/DMPixelPipeline.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "PixelPipeline/DMPixelPipelineImplementation.h"
#include "StudyDataModel/Images/DMFrame.h"

namespace {

DMImage& CheckImage(const DMFrame& frame) {
    if (!frame.GetDataset())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Dataset pointer is 0.\n");
    return *frame.GetImage();
}

} // namespace

DMPixelPipeline::DMPixelPipeline(const DMFrame& frame)
    : implementation(std::make_unique<DMPixelPipelineImplementation>(CheckImage(frame), frame.GetFrameNumber())) {}

DMPixelPipeline::~DMPixelPipeline() = default;

void DMPixelPipeline::Process(const View& view, DMGdiplusBitmap& bitmap) {
    if (view.reduction < 0 || view.reduction > 2)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID,
                          "Invalid reduction factor in DMPixelPipeline::SetReduction.\n");
    implementation->Process(view, bitmap);
}

double DMPixelPipeline::GetModalityValue(int row, int column) const {
    return implementation->GetModalityValue(row, column);
}

int DMPixelPipeline::CountDecimals() const {
    return implementation->CountDecimals();
}

DMWindowLevel DMPixelPipeline::ComputeDefaultWindow() const {
    return implementation->ComputeDefaultWindow();
}

bool DMPixelPipeline::IsHologicProcessingImage() const {
    return implementation->IsHologicProcessingImage();
}
