#include "Reporting/FindingsReports.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Images/DMImage.h"

namespace {

// Numbers of their texts
enum Title : unsigned { mammography = 5190, totalHip = 5292, cupWear = 5295 };
enum Heading : unsigned {
    proposedAction = 5116,
    mammographyComments = 5132,
    leftBreast = 5175,
    proposedNextRound = 5223,
    rightBreast = 5252,
    hipComments = 5283,
    cupWearComments = 5284,
    leftLeg = 5288,
    legLengthDifference = 5289,
    rightLeg = 5294,
    wearLength = 5297,
    wearAngle = 5339,
    femoralHeadCentre = 5340,
    metalBackedCupCentre = 5341,
    metalRingCentre = 5342,
};

} // namespace

FindingsReport::FindingsReport(const DMImage& image, unsigned title, const std::vector<unsigned>& headings)
    : DMSRDataset(image), title(platform::LoadString(title)) {
    for (const unsigned heading : headings)
        this->headings.push_back(platform::LoadString(heading));
}

std::string FindingsReport::DescribeContent() const {
    std::string all;
    for (std::size_t i = 0; i < headings.size(); ++i)
        if (const std::string& text = GetTexts().at(i); !text.empty())
            all += headings[i] + ":\n" + text + "\n";
    return all;
}

void FindingsReport::AddContent() {
    ContentItem findings("CONTAINS", "CONTAINER", {{"DCM", "121070", title}});
    for (std::size_t i = 0; i < headings.size(); ++i)
        if (const std::string& text = GetTexts().at(i); !text.empty()) // which would not be valid
            AddTextItem(findings, headings[i], text);
    AddSequenceItem(tag::ContentSequence, findings);
}

DMOrthoSRDataset::DMOrthoSRDataset(const DMImage& image)
    : FindingsReport(image, totalHip, {leftLeg, rightLeg, legLengthDifference, hipComments}) {}

DMCupWearSRDataset::DMCupWearSRDataset(const DMImage& image, bool isMetalBacked)
    : FindingsReport(image, cupWear,
                     {isMetalBacked ? metalBackedCupCentre : metalRingCentre, femoralHeadCentre, wearLength, wearAngle,
                      cupWearComments}) {}

DMMammoSRDataset::DMMammoSRDataset(const DMImage& image)
    : FindingsReport(image, mammography,
                     {rightBreast, leftBreast, mammographyComments, proposedAction, proposedNextRound}) {}
