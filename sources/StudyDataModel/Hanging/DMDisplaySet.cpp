#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

DMDisplaySet::DMDisplaySet(DMDicomTreeElement* series) : DMDisplaySet(DMCriteriumCollection(), series) {}

DMDisplaySet::DMDisplaySet(DMCriteriumCollection resolvedCriteria, DMDicomTreeElement* series)
    : criteria{std::move(resolvedCriteria)}, series(series) {}

DMImage* DMDisplaySet::GetImage(std::size_t frameIndex) const {
    const auto* frame = frames.GetFrame(frameIndex);
    return frame ? frame->GetImage() : nullptr;
}

bool DMDisplaySet::AddImage(DMImage* image) {
    const auto* imageFrames = image ? image->GetFrameList() : nullptr;
    if (!imageFrames) // it must have its data set
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid image pointer.\n");
    const bool wasEmpty = frames.IsEmpty();
    frames.AddFrames(*imageFrames);
    return wasEmpty;
}

bool DMDisplaySet::ContainsImage(const DMImage* image) const {
    if (!image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid image pointer.\n");
    return frames.ContainsImage(*image);
}

DMDicomTreeElement* DMDisplaySet::GetSeries() const {
    if (!series)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid pointer to the series of this display-set.\n");
    return series;
}

std::string DMDisplaySet::GetDescription() const {
    const auto getValue = [&](std::uint32_t tag) {
        return GetSeries()->GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    };
    std::string description;
    const auto addLine = [&](unsigned labelId, const std::string& text) {
        if (!description.empty())
            description += '\n';
        description += platform::LoadString(labelId) + text;
    };
    if (const auto date = getValue(tag::StudyDate); !date.empty())
        addLine(text::StudyDate, FormatDicomDate(date));
    if (const auto time = getValue(tag::StudyTime); !time.empty())
        addLine(text::StudyTime, time);
    if (leftOver)
        addLine(text::LeftOverImages, {});
    return description;
}
