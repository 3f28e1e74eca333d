#include "StudyDataModel/Annotations/DMPositionOverlay.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/LoadedImage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ThrowsMessage;

namespace {

std::vector<std::string> GetTexts(const DMPositionOverlay& overlay) {
    std::vector<std::string> texts;
    for (const auto& label : overlay.GetAnnotationList())
        texts.push_back(dynamic_cast<const DMTextAnnotation&>(*label).GetText());
    return texts;
}

std::vector<POINT> GetPositions(const DMPositionOverlay& overlay) {
    std::vector<POINT> positions;
    for (const auto& label : overlay.GetAnnotationList())
        positions.push_back(dynamic_cast<const DMTextAnnotation&>(*label).GetPosition());
    return positions;
}

} // namespace

TEST(DMPositionOverlay, LettersTellWhereTheEdgesLie) {
    struct Case {
        const char *patientOrientation, *cosines;
        std::vector<std::string> leftRightTopBottom;
    };
    const Case cases[] = {
        {"A\\F", "", {"P", "A", "H", "F"}},
        {"AF\\HL", "1\\0\\0\\0\\1\\0", {"PH", "AF", "FR", "HL"}},
        {"", "1\\0\\0\\0\\1\\0", {"R", "L", "A", "P"}},
        {"", "0\\1\\0\\0\\0\\-1", {"A", "P", "H", "F"}},
        {"", "-0.98\\0.19\\0.02\\0.05\\0.1\\0.99", {"LA", "RP", "FA", "HP"}}, // oblique
        {"", "0.7071\\0.7071\\0\\0\\0\\1", {"RA", "LP", "F", "H"}},           // as much to the left as to the back
        {"A", "", {"", "", "", ""}},
        {"", "", {"", "", "", ""}},
    };
    for (const auto& [patientOrientation, cosines, texts] : cases) {
        const auto image =
            LoadedImage({{tag::PatientOrientation, patientOrientation}, {tag::ImageOrientationPatient, cosines}});
        EXPECT_EQ(GetTexts(DMPositionOverlay({image.get(), 1}, {}, {})), texts) << patientOrientation << cosines;
    }
    const auto invalid = ThrowsMessage<DMException>(testing::HasSubstr("Invalid image.\n"));
    DMImage notLoaded;
    EXPECT_THAT([] { DMPositionOverlay(DMFrame(), {}, {}); }, invalid);
    EXPECT_THAT([&] { DMPositionOverlay({&notLoaded, 1}, {}, {}); }, invalid);
}

// Left, right, top and bottom label: each keeps clear of what the view shows at its right and at its bottom.
TEST(DMPositionOverlay, LabelsFollowTheShownArea) {
    const auto image = LoadedImage({{tag::PatientOrientation, "A\\F"}});
    DMPositionOverlay overlay({image.get(), 1}, {0, 0, 400, 200}, {});
    EXPECT_THAT(GetPositions(overlay), ElementsAre(POINT{0, 100}, POINT{380, 100}, POINT{200, 0}, POINT{200, 190}));
    overlay.Update({image.get(), 1}, {100, 100, 500, 300}, {90, false});
    EXPECT_THAT(GetPositions(overlay), ElementsAre(POINT{100, 210}, POINT{480, 210}, POINT{300, 110}, POINT{300, 300}));
    overlay.Update({image.get(), 1}, {0, 0, 400, 200}, {180, true});
    EXPECT_THAT(GetPositions(overlay), ElementsAre(POINT{0, 110}, POINT{380, 110}, POINT{200, 10}, POINT{200, 200}));
    overlay.Update({image.get(), 1}, {0, 0, 400, 200}, {270, true});
    EXPECT_THAT(GetPositions(overlay), ElementsAre(POINT{20, 110}, POINT{400, 110}, POINT{220, 10}, POINT{220, 200}));
}

TEST(DMPositionOverlay, NeverKeepsTheLettersOfAnotherImage) {
    const auto first = LoadedImage({{tag::PatientOrientation, "L\\F"}});
    const auto mirrored = LoadedImage({{tag::PatientOrientation, "R\\F"}}), unknown = LoadedImage({});
    DMPositionOverlay overlay({first.get(), 1}, {}, {});
    overlay.Update({mirrored.get(), 1}, {}, {});
    EXPECT_THAT(GetTexts(overlay), ElementsAre("L", "R", "H", "F"));
    overlay.Update({unknown.get(), 1}, {}, {});
    EXPECT_THAT(GetTexts(overlay), ElementsAre("", "", "", ""));
}
