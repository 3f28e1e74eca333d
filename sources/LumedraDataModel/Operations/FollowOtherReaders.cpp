#include "LumedraDataModel/Operations/FollowOtherReaders.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <chrono>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

// As the archive has told them, or the user has changed them since.
StoredValues GetValues(const DMDicomTreeElement& element) {
    StoredValues values;
    for (const auto tag : {tag::PixPm, tag::GraphAttribute, tag::Transforms, tag::Diagnosed})
        if (const auto* const attribute = element.FindAttribute(tag); attribute && !attribute->GetValue().empty())
            values[tag] = attribute->GetValue();
    return values;
}

// What the archive answers about the selected studies. What the user has changed since it was asked stays.
class Answers {
public:
    explicit Answers(DMLumedraDoc& document) : document(document) {
        const DMWorkList& workList = document.GetWorkList();
        for (const auto* const study : workList.GetSelectedStudies())
            known[study] = {GetValues(*study)};
        for (const DMImage* const image : workList.GetSelectedImages())
            known[image] = {GetValues(*image), image->IsSeen()};
    }

    void Take(DMDicomTreeElement& study, DMDicomTreeElement& present) const {
        TakeValues(study, GetValues(present));
        std::map<std::string, StoredValues> images;
        for (const auto* const image : present.GetDescendants(level::Image))
            images[image->GetAttributeValue(tag::SOPInstanceUID).value_or("")] = GetValues(*image);
        for (auto* const image : study.GetDescendants(level::Image))
            TakeValues(*image, images[image->GetAttributeValue(tag::SOPInstanceUID).value_or("")]);
    }

private:
    struct Known {
        StoredValues values;
        bool isSeen = false;
    };

    void TakeValues(DMDicomTreeElement& element, const StoredValues& present) const {
        const AttributeWriter& writer = document.GetOperations().GetAttributeWriter();
        const auto isStoring = [&](const auto& value) { return writer.IsStoring(element, value.first); };
        const StoredValues values = GetValues(element);
        const auto isNew = [&](const auto& value) {
            const auto found = values.find(value.first);
            return found == values.end() || found->second != value.second;
        };
        const auto asked = known.find(&element);
        if (asked == known.end() || asked->second.values != values || std::ranges::any_of(present, isStoring) ||
            std::ranges::none_of(present, isNew))
            return;
        auto* const image = dynamic_cast<DMImage*>(&element);
        if (image && image->IsLoaded())
            return TakeOpened(*image, present, asked->second.isSeen);
        for (const auto& [tag, value] : present)
            element.SetAttributeValue(tag, value);
        if (!image)
            ShowStudies();
    }

    void TakeOpened(DMImage& image, const StoredValues& present, bool wasSeen) const {
        if (const auto turn = present.find(tag::Transforms);
            turn != present.end() && image.FollowOrientation(turn->second))
            ShowTurned(image);
        constexpr auto timeToRead = 1s;
        const bool areLengthsRead = wasSeen || Clock::now() - begin > timeToRead;
        if (FollowArchive(image, present, document) && areLengthsRead)
            TellNewCalibration(image, document);
    }

    void ShowTurned(DMImage& image) const {
        std::vector<DMFrame*> frames;
        for (const auto& frame : *image.GetFrameList())
            frames.push_back(frame.get());
        DMFrameVectorHint hint(std::move(frames));
        document.UpdateAllViews(nullptr, hint::FramesChanged, &hint);
    }

    void ShowStudies() const {
        DMDicomHint hint(level::Patient);
        document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
    }

    DMLumedraDoc& document;
    std::map<const DMDicomTreeElement*, Known> known;
    const Clock::time_point begin = Clock::now();
};

} // namespace

std::unique_ptr<PresentStudies> FollowOtherReaders(DMLumedraDoc& document, std::function<void()> onEnd) {
    return std::make_unique<PresentStudies>(
        document, [answers = Answers(document)](auto& listed, auto& present) { answers.Take(listed, present); },
        std::move(onEnd));
}
