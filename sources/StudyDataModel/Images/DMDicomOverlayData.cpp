#include "StudyDataModel/Images/DMDicomOverlayData.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Looks/DMDicomOverlayMetaModel.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

namespace {

constexpr int mostDigits = 16; // of a decimal string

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

std::string DMDicomOverlayData::GetText(const DMDicomTreeElement& element, int frameNumber) const {
    const auto name = DMDicomOverlayMetaModel::GetInstance().GetTagName(dicomTag);
    if (!name)
        return {}; // a damaged setting costs this item, not the whole overlay
    const bool isWindow = dicomTag == tag::WindowCenter || dicomTag == tag::WindowWidth;
    const auto* const image = dynamic_cast<const DMImage*>(&element);
    const auto found = image ? image->GetFrameValue(frameNumber, dicomTag, Relatives::All)
                             : element.GetAttributeValue(dicomTag, Relatives::All);
    const std::string value = found.value_or("");
    if (value.empty() && !(isWindow && image && !image->IsColor()))
        return {};
    return (prefix.empty() ? *name : prefix) + ": " + FormatValue(value) + " " + suffix;
}

std::string DMDicomOverlayData::FormatValue(const std::string& value) const {
    if (DMDicomOverlayMetaModel::GetInstance().GetTagValueRepresentation(dicomTag) == DMValueRepresentation::DA)
        return FormatDicomDate(value);
    const auto number = roundedOff && IsDecimalOverlayTag(dicomTag) ? ParseNumber(value) : std::nullopt;
    return number ? FormatNumber(*number, std::clamp(roundOffDigits, 0, mostDigits)) : value;
}
