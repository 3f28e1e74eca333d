#include "StudyDataModel/Images/DMFrame.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/Images/DMImageTransformation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

namespace {

bool Contains(const DMDataset& dataset, std::uint32_t tag) {
    return dataset.ContainsTag(tag) == DMBasicErrorCode::SUCCESS;
}

// There may be 16 planes, in the even groups from 6000 on.
bool HasOverlayPlane(const DMDataset& dataset) {
    constexpr std::uint32_t firstBitPosition = 0x60000102, lastBitPosition = 0x601E0102, step = 0x00020000;
    for (std::uint32_t tag = firstBitPosition; tag <= lastBitPosition; tag += step)
        if (Contains(dataset, tag))
            return true;
    return false;
}

} // namespace

DMFrame::DMFrame() = default;

DMFrame::DMFrame(DMImage* image, int number) : mpImage(image), mFrameNumber(number) {}

DMFrame::DMFrame(const DMFrame& other) {
    *this = other;
}

DMFrame& DMFrame::operator=(const DMFrame& other) {
    if (this == &other)
        return *this;
    mpImage = other.mpImage;
    mFrameNumber = other.mFrameNumber;
    mpPresentationState.reset();
    if (other.mpPresentationState)
        SetPresentationState(*other.mpPresentationState);
    return *this;
}

DMFrame::~DMFrame() = default;

SIZE DMFrame::GetImageSize() const {
    std::uint16_t columns = 0, rows = 0;
    GetInstanceProperty(tag::Columns, columns, 1);
    GetInstanceProperty(tag::Rows, rows, 1);
    return {columns, rows};
}

std::optional<std::string> DMFrame::GetAttributeValue(std::uint32_t tag, Relatives relatives) const {
    return mpImage ? mpImage->GetFrameValue(mFrameNumber, tag, relatives) : std::nullopt;
}

DMImageTransformation DMFrame::GetImageTransformation() const {
    return DMImageTransformation(mpImage);
}

DMTransformation DMFrame::GetTransformation() const {
    return CheckParentImage().GetTransformation();
}

DMPresentationState* DMFrame::GetImagePresentationState() const {
    return mpImage ? mpImage->GetPresentationState() : nullptr;
}

DMWindowLevel DMFrame::GetWindowLevel() const {
    return CheckParentImage().GetWindowOfFrame(mFrameNumber);
}

void DMFrame::SetPresentationState(const DMViewPortPresentationState& state) {
    mpPresentationState = std::make_unique<DMViewPortPresentationState>(state);
}

bool IsStackModality(std::string_view modality) {
    constexpr std::string_view stackModalities[] = {"US", "CT", "MR", "XA", "NM", "PT"};
    return std::ranges::find(stackModalities, platform::ToUpper(modality)) != std::end(stackModalities);
}

std::string DescribeNumber(int frame, const DMDicomTreeElement& image) {
    const int number = LeadingInteger(image.GetAttributeValue(tag::InstanceNumber).value_or(""));
    const std::string numbered = number > 0 ? "image " + std::to_string(number) : "";
    if (frame < 1)
        return numbered;
    return "frame " + std::to_string(frame) + (numbered.empty() ? "" : " of " + numbered);
}

std::string DescribeSeries(const DMDicomTreeElement& image) {
    const auto getValue = [&](std::uint32_t tag) {
        return image.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    };
    return getValue(tag::SeriesNumber) + " " + getValue(tag::SeriesDescription);
}

std::string DescribePlace(int frame, const DMDicomTreeElement& image) {
    const std::string number = DescribeNumber(frame, image);
    return DescribeSeries(image) + (number.empty() ? "" : ", " + number);
}

bool DMFrame::IsStackModality() const {
    std::string modality;
    GetInstanceProperty(tag::Modality, modality, "");
    return ::IsStackModality(modality);
}

bool DMFrame::HasModalityOverlay() const {
    return IsValid() && HasOverlayPlane(*GetDataset());
}

bool DMFrame::HasShutters() const {
    return IsValid() && Contains(*GetDataset(), tag::ShutterShape);
}

void DMFrame::ForgetPresentationState() {
    mpPresentationState.reset();
}

DMImage& DMFrame::CheckParentImage() const {
    if (!mpImage)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image-frame does not have a parent image.\n");
    return *mpImage;
}
