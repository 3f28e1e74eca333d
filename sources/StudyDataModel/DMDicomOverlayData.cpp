#include "StudyDataModel/DMDicomOverlayData.h"

#include "DicomDataModel/DicomFormat.h"
#include "DicomDataModel/DicomStrings.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/Numbers.h"
#include "Platform/StringTable.h"
#include "StudyDataModel/DMDicomOverlayMetaModel.h"
#include "StudyDataModel/DMFrameViewSetting.h"
#include "StudyDataModel/DMImage.h"

namespace {

constexpr int mostDigits = 16; // of a decimal string

bool IsGreyImage(const DMDicomTreeElement& element) {
    const auto* image = dynamic_cast<const DMImage*>(&element);
    return image && !image->IsColor();
}

} // namespace

DMDicomOverlayData::DMDicomOverlayData(std::uint32_t dicomTag) : dicomTag(dicomTag) {
    const auto defaults = DMFrameViewSetting::Read();
    font = defaults.font;
    color = defaults.annotationColor;
    fontOutline = defaults.overlayOutlining;
}

void DMDicomOverlayData::SetPrefixFromResource(unsigned stringId) {
    prefix = platform::LoadString(stringId);
}

void DMDicomOverlayData::SetSuffixFromResource(unsigned stringId) {
    suffix = platform::LoadString(stringId);
}

std::string DMDicomOverlayData::GetText(const DMDicomTreeElement& image) const {
    const bool isWindow = dicomTag == tag::WindowCenter || dicomTag == tag::WindowWidth;
    const std::string value = image.GetAttributeValue(dicomTag, Relatives::All).value_or("");
    if (value.empty() && !(isWindow && IsGreyImage(image)))
        return {};
    const std::string label =
        prefix.empty() ? DMDicomOverlayMetaModel::GetInstance().GetTagName(dicomTag).value_or("") : prefix;
    return label + ": " + FormatValue(value) + " " + suffix;
}

std::string DMDicomOverlayData::FormatValue(const std::string& value) const {
    if (DMDicomOverlayMetaModel::GetInstance().GetTagValueRepresentation(dicomTag) == DMValueRepresentation::DA)
        return FormatDicomDate(value);
    const auto number = roundedOff && IsDecimalOverlayTag(dicomTag) ? ParseNumber(value) : std::nullopt;
    return number ? FormatNumber(*number, std::clamp(roundOffDigits, 0, mostDigits)) : value;
}
