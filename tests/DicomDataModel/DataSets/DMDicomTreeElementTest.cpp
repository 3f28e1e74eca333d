#include "DicomDataModel/DataSets/DMDicomTreeElement.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "Support/Failures.h"

#include <gtest/gtest.h>

namespace {

using Elements = std::vector<DMDicomTreeElement*>;

DMDicomTreeElement& Add(DMDicomTreeElement& parent, std::uint32_t tag = 0, const std::string& value = "") {
    auto child = std::make_unique<DMDicomTreeElement>(parent.GetLevel() - 1);
    if (tag != 0)
        child->SetAttributeValue(tag, value);
    parent.AddChild(std::move(child));
    return *parent.GetChildren().back();
}

// A work list with one patient who has two studies, the first with two series of one image each.
struct Tree {
    DMDicomTreeElement root{level::WorkList};
    DMDicomTreeElement& patient = Add(root, tag::PatientName, "GOLDSMITH^ANN");
    DMDicomTreeElement& study = Add(patient, tag::StudyDate, "20040630");
    DMDicomTreeElement& otherStudy = Add(patient, tag::StudyDate, "20031231");
    DMDicomTreeElement& series = Add(study, tag::Modality, "CT");
    DMDicomTreeElement& otherSeries = Add(study, tag::Modality, "MR");
    DMDicomTreeElement& image = Add(series, tag::InstanceNumber, "1");
    DMDicomTreeElement& otherImage = Add(otherSeries, tag::InstanceNumber, "2");
};

} // namespace

TEST(DMDicomTreeElement, AttributesAreFoundInRelatives) {
    Tree tree;
    tree.series.SetAttributeValue(tag::PatientName, "");

    EXPECT_EQ(tree.study.GetAttributeValue(tag::PatientName), std::nullopt);
    EXPECT_EQ(tree.study.GetAttributeValue(tag::PatientName, Relatives::Ancestors), "Goldsmith, Ann");
    EXPECT_EQ(tree.study.GetAttributeValue(tag::PatientName, Relatives::Ancestors, ValueForm::Stored), "GOLDSMITH^ANN");
    EXPECT_EQ(tree.image.GetAttributeValue(tag::PatientName, Relatives::All), ""); // the nearest, though empty
    EXPECT_EQ(tree.patient.GetAttributeValue(tag::InstanceNumber, Relatives::Descendants), "00001");
    EXPECT_EQ(tree.patient.GetAttributeValue(tag::InstanceNumber, Relatives::Ancestors), std::nullopt);
    EXPECT_TRUE(tree.study.HasAttribute(tag::InstanceNumber, Relatives::All));
    EXPECT_FALSE(tree.study.HasAttribute(tag::InstanceNumber));
}

TEST(DMDicomTreeElement, SelectionReachesUpAndDown) {
    Tree tree;
    tree.image.SetSelected(true, true, false);
    EXPECT_TRUE(tree.series.IsSelected() && tree.study.IsSelected() && tree.root.IsSelected());
    EXPECT_FALSE(tree.otherSeries.IsSelected());

    EXPECT_EQ(tree.root.GetSelectedDescendants(level::Image), Elements{&tree.image});
    EXPECT_EQ(tree.root.GetSelectedDescendants(level::Series), (Elements{&tree.series, &tree.otherSeries}));

    tree.image.SetSelected(false, true, false);
    EXPECT_FALSE(tree.series.IsSelected() || tree.study.IsSelected() || tree.root.IsSelected());

    tree.study.SetSelected(true, true, true);
    EXPECT_TRUE(tree.otherImage.IsSelected() && tree.patient.IsSelected());
    EXPECT_FALSE(tree.otherStudy.IsSelected());
    EXPECT_EQ(tree.patient.GetSelectedChildren(), Elements{&tree.study});
}

TEST(DMDicomTreeElement, LevelsAreFoundAndChecked) {
    Tree tree;
    EXPECT_EQ(tree.image.GetAncestor(level::Study), &tree.study);
    EXPECT_EQ(DMDicomTreeElement(level::Image).GetAncestor(level::Study), nullptr);
    EXPECT_EQ(tree.root.GetDescendants(level::Image), (Elements{&tree.image, &tree.otherImage}));
    EXPECT_EQ(tree.study.GetDescendants(level::Study), Elements{&tree.study});

    EXPECT_EQ(test::FailureOf([&] { tree.study.GetAncestor(level::Series); }), "Ancestor level is out of range.\n");
    EXPECT_EQ(test::FailureOf([&] { tree.study.GetSelectedDescendants(1); }), "Descendent level is out of range.\n");
    EXPECT_EQ(test::FailureOf([&] { tree.study.GetSelectedDescendants(level::Study); }),
              "Descendent level is to high.\n");
    EXPECT_EQ(test::FailureOf([&] { tree.study.GetSelectedDescendants(level::Image); }),
              "Tree-element is not selected.\n");
    EXPECT_EQ(test::FailureOf([&] { tree.study.AddChild(nullptr); }), "Child element is invalid.\n");
}

TEST(DMDicomTreeElement, MatchesPatternsAndRanges) {
    Tree tree;
    tree.study.SetAttributeValue(tag::StudyTime, "143000");
    struct Case {
        std::uint32_t tag;
        const char* pattern;
        bool matches;
    };
    const Case cases[] = {
        {tag::PatientName, "smi*", true},      {tag::PatientName, "*son", true},
        {tag::PatientName, "Smithers", false}, {tag::PatientName, "", true},
        {tag::StudyDate, "20040101-", true},   {tag::StudyDate, "-20031231", false},
        {tag::StudyDate, "20040630", true},    {tag::StudyDate, "20040601-20040629", false},
        {tag::StudyDate, "TODAY", false},      {tag::StudyTime, "1200-1500", true},
        {tag::StudyTime, "1500-", false},      {tag::AccessionNumber, "*", false},
        {tag::Modality, "MR", true}, // of the second series
    };
    for (const auto& [tag, pattern, matches] : cases)
        EXPECT_EQ(tree.study.MatchAttribute(tag, pattern, true), matches) << pattern;
    EXPECT_FALSE(tree.study.MatchAttribute(tag::PatientName, "smi*", false));
    tree.patient.SetAttributeValue(tag::PatientName, "MÜLLER");
    EXPECT_TRUE(tree.patient.MatchAttribute(tag::PatientName, "müll*", false));
}

TEST(DMDicomTreeElement, HighestValuesAreFoundByTheirKind) {
    Tree tree;
    EXPECT_EQ(DMDicomTreeElement::GetElementsWithHighestValue(tag::StudyDate, {&tree.otherStudy, &tree.study}),
              Elements{&tree.study});
    tree.image.SetAttributeValue(tag::SliceLocation, "9.5");
    tree.otherImage.SetAttributeValue(tag::SliceLocation, "10.0");
    EXPECT_EQ(DMDicomTreeElement::GetElementsWithHighestValue(tag::SliceLocation,
                                                              {&tree.patient, &tree.image, &tree.otherImage}),
              Elements{&tree.otherImage});
    EXPECT_EQ(DMDicomTreeElement::GetElementsWithHighestValue(tag::SliceLocation, {}), Elements{});
}

TEST(DMDicomTreeElement, IsWrittenAndReadLineForLine) {
    const std::string expected = "<SubDataSetPatient>\n"
                                 "<Patient Selected=\"1\">\n"
                                 "<00100010>Doe, John</00100010>\n"
                                 "<00100020>PID123</00100020>\n"
                                 "</Patient>\n"
                                 "<SubDataSetStudy>\n"
                                 "<Study Selected=\"1\">\n"
                                 "<00080020>2004-01-15</00080020>\n"
                                 "<0020000d>1.2.3.4</0020000d>\n"
                                 "</Study>\n"
                                 "<SubDataSetSeries>\n"
                                 "<Series Selected=\"1\">\n"
                                 "<0020000e>1.2.3.4.5</0020000e>\n"
                                 "</Series>\n"
                                 "<SubDataSetImage>\n"
                                 "<Image Selected=\"1\">\n"
                                 "<00080018>1.2.3.4.5.6</00080018>\n"
                                 "<00200013>00001</00200013>\n"
                                 "</Image>\n"
                                 "</SubDataSetImage>\n"
                                 "</SubDataSetSeries>\n"
                                 "</SubDataSetStudy>\n"
                                 "</SubDataSetPatient>\n";
    DMDicomTreeElement patient(level::Patient);
    patient.SetAttributeValue(tag::PatientName, "DOE^JOHN");
    patient.SetAttributeValue(tag::PatientID, "PID123");
    auto& study = Add(patient, tag::StudyDate, "20040115");
    study.SetAttributeValue(tag::StudyInstanceUID, "1.2.3.4");
    Add(patient, tag::StudyDate, "20031231"); // not selected
    auto& image = Add(Add(study, tag::SeriesInstanceUID, "1.2.3.4.5"), tag::SOPInstanceUID, "1.2.3.4.5.6");
    image.SetAttributeValue(tag::InstanceNumber, "1");
    image.SetSelected(true, true, false);
    std::string text;
    patient.WriteXmlTree(text);
    EXPECT_EQ(text, expected);

    // Reading takes each block apart as the document does.
    std::string_view content;
    ASSERT_NE(ExtractXmlBlock(text, "SubDataSetPatient", content, 0), XmlNotFound);
    DMDicomTreeElement copy(level::Patient);
    copy.ReadXml(content);
    auto* parent = &copy;
    for (const char* block : {"SubDataSetStudy", "SubDataSetSeries", "SubDataSetImage"}) {
        ASSERT_NE(ExtractXmlBlock(content, block, content, 0), XmlNotFound);
        parent = &Add(*parent);
        parent->ReadXml(content);
    }
    std::string again;
    copy.WriteXmlTree(again);
    EXPECT_EQ(again, expected);
}

TEST(DicomXml, ElementsAreFoundBySearch) {
    std::string_view value;
    EXPECT_TRUE(
        GetXmlElementValue("<a>1</a><HangingProtocol>Chest & more</HangingProtocol>", "HangingProtocol", value));
    EXPECT_EQ(value, "Chest & more");
    EXPECT_FALSE(GetXmlElementValue("<a>1</a>", "HangingProtocol", value));
    EXPECT_FALSE(GetXmlAttributeValue("<Study Selected=\"1>", "Selected", value));

    // Names that are no tags, and damaged ends, are passed over.
    DMDicomAttributesContainer attributes;
    attributes.ReadXml("<00080060>CT</00080060><Comment>x</Comment><00100020></00100020><00080050>A1</00080050><0010");
    EXPECT_EQ(attributes.GetValuesText(), "A1,CT");

    // The flag of a child is not that of an element without one.
    DMDicomTreeElement study(level::Study);
    study.ReadXml("<Study><0020000d>1</0020000d></Study><SubDataSetSeries><Series Selected=\"1\"></Series>");
    EXPECT_FALSE(study.IsSelected());
}
