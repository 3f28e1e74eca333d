#include "LumedraDataModel/SaveAnnotations.h"

#include "LumedraDataModel/AttributeWriter.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMExtendedLineAnnotation.h"
#include "StudyDataModel/DMArchiveLocation.h"
#include "StudyDataModel/DMImage.h"
#include "StudyDataModel/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// A workstation that shows the only image of the archive.
class Reader {
public:
    explicit Reader(const test::PracticeArchive& archive) {
        workstation.UseArchive(
            {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
        if (!workstation.QueryProfile("Local All Archive") || !workstation.ExpandPatient("SAMPLE-00") ||
            !workstation.ViewImages("1 X 1"))
            throw std::runtime_error("The image does not come: " + testing::PrintToString(workstation.errors));
    }

    DMImage& GetImage() {
        return dynamic_cast<DMImage&>(*workstation.GetDocument().GetWorkList().GetSelectedImageElements().at(0));
    }
    void Draw(int x) {
        GetImage().GetAnnotationsOverlay()->AddAnnotation(
            std::make_unique<DMExtendedLineAnnotation>(POINT{x, 0}, POINT{x, 9}, true));
    }
    void DeleteFirst() {
        auto& overlay = *GetImage().GetAnnotationsOverlay();
        overlay.RemoveAnnotation(overlay.GetAnnotationList().front().get());
    }
    void Save() {
        SaveAnnotations(GetImage(), workstation.GetDocument());
        const auto& writer = workstation.GetDocument().GetAttributeWriter();
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return writer.IsIdle(); }));
    }
    std::vector<int> GetLines() {
        std::vector<int> lines;
        for (const auto& annotation : GetImage().GetAnnotationsOverlay()->GetAnnotationList())
            lines.push_back(annotation->GetAdjustmentPoint(0).x);
        return lines;
    }

private:
    Workstation workstation;
};

} // namespace

TEST(SaveAnnotations, TheMarksOfTwoReadersSurvive) {
    const auto folder =
        samples::Save({samples::CrThorax({.matrix = 16})}, test::SandboxFolder() / "image-of-two-readers");
    const test::PracticeArchive archive({.objects = {folder}});
    Reader first(archive), second(archive);
    first.Draw(1);
    first.Save();
    second.Draw(12);
    second.Save();
    EXPECT_THAT(second.GetLines(), ElementsAre(12, 1)) << "seen at once";
    first.DeleteFirst();
    first.Draw(3);
    first.Save();
    EXPECT_THAT(first.GetLines(), ElementsAre(3, 12));
    EXPECT_THAT(Reader(archive).GetLines(), ElementsAre(3, 12));
    for (int count = 0; count < 2; ++count)
        second.DeleteFirst();
    second.Save();
    EXPECT_THAT(second.GetLines(), ElementsAre(3));
}
