#include "PixelPipeline/DMPixelPipeline.h"

#include "LumedraInfrastructure/DMException.h"
#include "PixelPipeline/DMPixelPipelineImplementation.h"
#include "StudyDataModel/DMFrame.h"

namespace {

const DMDataset& CheckDataset(const DMFrame& frame) {
    if (!frame.GetDataset())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Dataset pointer is 0.\n");
    return *frame.GetDataset();
}

} // namespace

DMPixelPipeline::DMPixelPipeline(const DMFrame& frame)
    : implementation(std::make_unique<DMPixelPipelineImplementation>(CheckDataset(frame), frame.GetFrameNumber())) {}

DMPixelPipeline::~DMPixelPipeline() = default;

void DMPixelPipeline::SetWindowWidth(double width) {
    DMWindowLevel& window = implementation->GetView().window;
    window.Set(window.GetCenter(), width);
}

void DMPixelPipeline::SetWindowCenter(double centre) {
    DMWindowLevel& window = implementation->GetView().window;
    window.Set(centre, window.GetWidth());
}

void DMPixelPipeline::SetInvert(bool requested) {
    implementation->GetView().invert = requested;
}

void DMPixelPipeline::SetMirror(bool mirror) {
    implementation->GetView().orientation.mirror = mirror;
}

void DMPixelPipeline::SetRotation(int quarterTurns) {
    implementation->GetView().orientation.quarterTurns = quarterTurns;
}

void DMPixelPipeline::SetOverlayMask(int mask) {
    implementation->GetView().showOverlays = mask > 0;
}

void DMPixelPipeline::SetShuttersShown(bool shown) {
    implementation->GetView().showShutters = shown;
}

void DMPixelPipeline::SetReduction(int reduction) {
    if (reduction < 0 || reduction > 2)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID,
                          "Invalid reduction factor in DMPixelPipeline::SetReduction.\n");
    implementation->GetView().reduction = reduction;
}

void DMPixelPipeline::SetDisplayedArea(int left, int top, int right, int bottom) {
    implementation->GetView().displayedArea = {left, top, right, bottom};
}

void DMPixelPipeline::Process(DMGdiplusBitmap& bitmap, bool keepTable) {
    implementation->Process(bitmap, keepTable);
}

int DMPixelPipeline::GetModalityValue(int row, int column) const {
    return implementation->GetModalityValue(row, column);
}

DMWindowLevel DMPixelPipeline::ComputeDefaultWindow() const {
    return implementation->ComputeDefaultWindow();
}

bool DMPixelPipeline::IsInherentlyInverted() const {
    return implementation->IsInherentlyInverted();
}

bool DMPixelPipeline::IsHologicProcessingImage() const {
    return implementation->IsHologicProcessingImage();
}
