#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"
#include "StudyDataModel/Annotations/TemplateFolder.h"

#include <array>
#include <gmock/gmock.h>
#include <random>
#include <thread>

using testing::SizeIs;

namespace {

// The image as its archive has it
struct Archive {
    std::string text;
    double size = 1; // of a pixel
};

// One who has the image open
class Planner {
public:
    explicit Planner(Archive& archive) : archive(archive) { Look(); }

    void Look() {
        const DMCalibrationInfo calibration(archive.size, archive.size);
        overlay.FollowArchive(overlay.MergeInto(archive.text), calibration);
        overlay.ApplyCalibration([&](const auto&) { return calibration; });
    }
    // Either reaches the archive some time after.
    void Move(int component, int distance) {
        GetComponent(component).Move(distance, 0);
        written = overlay.WriteChange(archive.text);
    }
    void Calibrate(double size) {
        Look();
        archive.size = size;
        Look();
        written = overlay.WriteChange(archive.text);
    }
    void Deliver() {
        if (!written.empty())
            archive.text = AnnotationsMerge{written, overlay.GetKnownRecords()}(archive.text).value_or(archive.text);
        written.clear();
    }
    POINT GetJoint(int component) const {
        const RECT rect = GetComponent(component).GetBoundingRect();
        return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    }
    const auto& GetAnnotations() const { return overlay.GetAnnotationList(); }

private:
    DMOrthoTemplateAnnotation& GetComponent(int component) const {
        return *dynamic_cast<DMOrthoProsthesisAnnotation&>(*GetAnnotations().front()).GetComponent(component);
    }

    Archive& archive;
    DMAnnotationsOverlay overlay;
    std::string written;
};

} // namespace

TEST(PlanOfSeveralReaders, EachComponentIsOnceWhereTheLastOneHasPutItHoweverTheImageIsCalibratedMeanwhile) {
    const TemplateFolder folder;
    folder.Write("both", "*points\r\npolygons=1\r\nrot.x=1000\r\nrot.y=1000\r\n"
                         "0.x=0\r\n0.y=0\r\n1.x=2000\r\n1.y=0\r\n2.x=2000\r\n2.y=2000\r\n");
    for (const auto type : {OrthoComponentType::Cup, OrthoComponentType::Stem})
        DMOrthoTemplateManager::GetInstance().AddTemplate(std::make_unique<DMOrthoTemplateData>(
            DMOrthoTemplateDataId{"both", "X200", type, OrthoSide::Left, OrthoImageOrientation::AP}));
    constexpr int inaccuracy = 5; // of pixels, which are counted anew with each size
    for (unsigned seed = 1; seed <= 20; ++seed) {
        std::mt19937 random(seed);
        Archive archive{"N\r\nY 100 200 0.000000 'X200,c,l,a,both' 100 900 0.000000 'X200,s,l,a,both' 0"};
        std::array planners{Planner(archive), Planner(archive), Planner(archive)};
        std::array joints{planners[0].GetJoint(0), planners[0].GetJoint(1)};
        for (int step = 0; step < 30; ++step) {
            Planner& planner = planners.at(random() % planners.size());
            const auto choice = random() % 6;
            if (choice < 2) {
                const int component = static_cast<int>(choice);
                planner.Move(component, 50 + static_cast<int>(random() % 50));
                joints.at(choice) = planner.GetJoint(component);
                std::this_thread::sleep_for(std::chrono::milliseconds(10)); // the later one is the last
            } else if (choice == 2) {
                planner.Calibrate(0.2 + static_cast<double>(random() % 10) / 10);
            } else if (choice == 3) {
                planner.Look();
            } else {
                planner.Deliver();
            }
        }
        for (Planner& planner : planners)
            planner.Deliver();
        for (const Planner& planner : {Planner(archive), Planner(archive)}) {
            ASSERT_THAT(planner.GetAnnotations(), SizeIs(1)) << "seed " << seed << ": " << archive.text;
            for (const int component : {0, 1}) {
                const POINT joint = planner.GetJoint(component), last = joints.at(static_cast<std::size_t>(component));
                EXPECT_NEAR(joint.x, last.x, inaccuracy) << "seed " << seed << ": " << archive.text;
                EXPECT_NEAR(joint.y, last.y, inaccuracy) << "seed " << seed;
            }
        }
    }
}
