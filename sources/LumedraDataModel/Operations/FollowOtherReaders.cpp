#include "LumedraDataModel/Operations/FollowOtherReaders.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Images/Corrections.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <chrono>
#include <set>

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
    Answers(DMLumedraDoc& document, std::function<void()> onHangingOutdated)
        : document(document), onHangingOutdated(std::move(onHangingOutdated)) {
        const DMWorkList& workList = document.GetWorkList();
        for (const auto* const study : workList.GetSelectedStudies())
            known[study] = {GetValues(*study)};
        for (const DMImage* const image : workList.GetSelectedImages())
            known[image] = {GetValues(*image), image->IsSeen()};
    }

    void Take(DMDicomTreeElement& study, DMDicomTreeElement& present) const {
        TakeValues(study, GetValues(present));
        auto corrections = TakeCorrections(study, present);
        for (const int level : {level::Series, level::Image}) {
            const auto uid = DMPACSMetaModel::GetUniqueKeyTag(level);
            std::map<std::string, const DMDicomTreeElement*> elements;
            for (const auto* const element : present.GetDescendants(level))
                elements[element->GetAttributeValue(uid).value_or("")] = element;
            for (auto* const element : study.GetDescendants(level))
                if (const auto same = elements.find(element->GetAttributeValue(uid).value_or(""));
                    same != elements.end()) {
                    TakeValues(*element, GetValues(*same->second));
                    corrections.merge(TakeCorrections(*element, *same->second));
                }
        }
        if (!corrections.empty())
            ShowCorrections(study, corrections);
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

    std::set<std::string> TakeCorrections(DMDicomTreeElement& element, const DMDicomTreeElement& present) const {
        std::set<std::string> corrections;
        for (const auto& [tag, value] : GetCorrectableValues(element)) {
            const auto* const attribute = present.FindAttribute(tag);
            if (auto correction =
                    DescribeCorrection(tag, value, attribute ? std::optional(attribute->GetValue()) : std::nullopt)) {
                Correct(element, *attribute);
                corrections.insert(std::move(*correction));
            }
        }
        if (!corrections.empty() && element.GetLevel() == level::Image && onHangingOutdated)
            onHangingOutdated();
        return corrections;
    }

    // Also in the images that are there: they may go on a disc.
    static void Correct(DMDicomTreeElement& element, const DMDicomAttribute& present) {
        element.SetAttribute(present);
        auto images = element.GetDescendants(level::Image);
        images.push_back(&element);
        for (auto* const each : images)
            if (const auto* const image = dynamic_cast<const DMImage*>(each); image && image->IsLoaded())
                image->GetDataset()->SetValue(present.GetTag(), present.GetValue());
    }

    void ShowCorrections(DMDicomTreeElement& study, const std::set<std::string>& corrections) const {
        for (auto* const element : study.GetDescendants(level::Image))
            if (auto* const image = dynamic_cast<DMImage*>(element); image && image->IsLoaded())
                ShowAnew(*image);
        ShowStudies();
        const bool isAnySeen = std::ranges::any_of(known, [](const auto& each) { return each.second.isSeen; });
        if (!IsRead(isAnySeen))
            return;
        std::string text =
            DescribeStudy(study) + "\nThis has been corrected in the archive since you opened the study:";
        for (const std::string& correction : corrections)
            text += "\n" + correction;
        platform::PostToUserInterfaceThread([text] { platform::ShowMessageBox(text); });
    }

    bool IsRead(bool wasSeen) const {
        constexpr auto timeToRead = 1s;
        return wasSeen || Clock::now() - begin > timeToRead;
    }

    void TakeOpened(DMImage& image, const StoredValues& present, bool wasSeen) const {
        if (const auto turn = present.find(tag::Transforms);
            turn != present.end() && image.FollowOrientation(turn->second))
            ShowAnew(image);
        if (FollowArchive(image, present, document) && IsRead(wasSeen))
            TellNewCalibration(image, document);
    }

    void ShowAnew(DMImage& image) const {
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
    const std::function<void()> onHangingOutdated;
    std::map<const DMDicomTreeElement*, Known> known;
    const Clock::time_point begin = Clock::now();
};

} // namespace

std::unique_ptr<PresentStudies> FollowOtherReaders(DMLumedraDoc& document, std::function<void()> onEnd,
                                                   std::function<void()> onHangingOutdated) {
    return std::make_unique<PresentStudies>(
        document,
        [answers = Answers(document, std::move(onHangingOutdated))](auto& listed, auto& present) {
            answers.Take(listed, present);
        },
        std::move(onEnd));
}
