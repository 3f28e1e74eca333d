#include "StudyDataModel/Images/DMImage.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRectAreaMeasurementAnnotation.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/DMImageTransformation.h"
#include "StudyDataModel/LoggedText.h"
#include "StudyDataModel/Looks/DMPresentationState.h"
#include "Support/Sandbox.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <array>
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

using Values = std::vector<std::pair<std::uint32_t, const char*>>;

const Values ctSlice = {{tag::SOPInstanceUID, "1.2.3"}, {tag::Modality, "CT"}};
const Values layout = {
    {tag::Rows, "50"}, {tag::Columns, "100"}, {tag::BitsAllocated, "8"}, {tag::BitsStored, "8"}, {tag::HighBit, "7"}};

std::unique_ptr<DMDataset> MakeDataset(const Values& values, bool withPixels = true) {
    auto dataset = std::make_unique<DMDataset>();
    for (const Values& all : {layout, values})
        for (const auto& [tag, value] : all)
            dataset->SetValue(tag, value);
    const std::vector<Uint16> pixels(withPixels ? 5000 : 0);
    dataset->GetDcmDataset()->putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
    return dataset;
}

Values operator+(Values values, const Values& more) {
    values.insert(values.end(), more.begin(), more.end());
    return values;
}

void Load(DMImage& image, const Values& values, bool withPixels = true) {
    image.SetDataset(MakeDataset(values, withPixels));
    image.ValidateDataset();
}

void AddRegion(DMImage& image, const char* left, const char* right, const Values& values) {
    DMDataset region;
    const Values place = {{tag::RegionLocationMinX0, left},
                          {tag::RegionLocationMinY0, "0"},
                          {tag::RegionLocationMaxX1, right},
                          {tag::RegionLocationMaxY1, "99"}};
    for (const auto& [tag, value] : place + values)
        region.SetValue(tag, value);
    image.GetDataset()->AddSequenceItem(tag::SequenceOfUltrasoundRegions, region);
}

Values MakeScale(const char* unitsX, const char* deltaX, const char* unitsY, const char* deltaY) {
    return {{tag::PhysicalUnitsXDirection, unitsX},
            {tag::PhysicalDeltaX, deltaX},
            {tag::PhysicalUnitsYDirection, unitsY},
            {tag::PhysicalDeltaY, deltaY}};
}

std::string Measure(const DMImage& image, auto&& measurement) {
    measurement.SetCalibration(image.GetCalibrationOf(measurement));
    return measurement.GetLabel().GetText();
}

constexpr const char *noUnit = "0", *centimetres = "3", *seconds = "4", *centimetresPerSecond = "7";

} // namespace

TEST(DMImage, ValuesOfTheAnswerWinOverTheDataset) {
    DMDicomTreeElement series(level::Series);
    series.SetAttributeValue(tag::SeriesDescription, "of the series");
    DMImage image(&series);
    image.SetAttributeValue(tag::PatientID, "A");
    image.SetAttributeValue(tag::PatientName, "");
    Load(image, ctSlice + Values{{tag::PatientID, "B"}, {tag::PatientName, "N"}, {tag::SeriesDescription, "D"}});

    EXPECT_EQ(image.GetAttributeValue(tag::PatientID), "A");
    EXPECT_EQ(image.GetAttributeValue(tag::PatientName), "N");
    EXPECT_EQ(image.GetAttributeValue(tag::SeriesDescription), "D");
    EXPECT_EQ(image.GetAttributeValue(tag::SeriesDescription, Relatives::Ancestors), "of the series");
    EXPECT_EQ(image.GetAttributeValue(tag::AccessionNumber), std::nullopt);

    std::string name = "old";
    image.GetInstanceProperty(tag::PatientName, name, "none");
    EXPECT_EQ(name, "") << "what the archive has cleared stays cleared";
}

TEST(DMImage, MissingPropertiesHaveADefault) {
    DMImage image;
    std::uint16_t rows = 7;
    std::string text = "old";
    image.GetInstanceProperty(tag::Rows, rows, 1);
    EXPECT_EQ(rows, 7) << "numbers come from the data set alone";

    Load(image, {{tag::WindowCenter, "40.5\\400"}});
    image.GetInstanceProperty(tag::SamplesPerPixel, rows, 1);
    EXPECT_EQ(rows, 1);
    image.GetInstanceProperty(tag::Modality, text, "none");
    EXPECT_EQ(text, "none");
}

TEST(DMImage, DatasetOfAnotherImageIsDropped) {
    DMImage image;
    image.SetAttributeValue(tag::SOPInstanceUID, "1.2.4");
    const std::string log = LoggedBy([&] { Load(image, ctSlice); });
    EXPECT_EQ(image.GetDataset(), nullptr);
    EXPECT_FALSE(image.IsLoaded());
    EXPECT_THAT(log, HasSubstr("<ERROR>"));
    EXPECT_THAT(log, HasSubstr("tag (8,24) is:\nArchive's database: 1.2.4,\nData-set file: 1.2.3.\n"));

    image.SetAttributeValue(tag::SOPInstanceUID, "1.2.3");
    Load(image, ctSlice);
    EXPECT_TRUE(image.IsLoaded());
    const auto* first = image.GetDataset();
    EXPECT_NE(image.SetDataset(MakeDataset(ctSlice)), nullptr) << "a second data set is handed back";
    EXPECT_EQ(image.GetDataset(), first);
}

TEST(DMImage, IsValidWithPixelsThatMayBeProcessed) {
    const Values forProcessing = {{tag::PresentationIntentType, "FOR PROCESSING"}, {tag::BodyPartExamined, "BREAST"}};
    const std::string refusal = "Lumedra Suite does not support the processing of this image.\n";
    struct Case {
        const char* what;
        Values values;
        bool withPixels, isValid;
        std::string reason;
    };
    const Case cases[] = {
        {"pixels", {{tag::Modality, "CT"}}, true, true, ""},
        {"no pixels", {{tag::Modality, "CT"}}, false, false, "The image has no pixels.\n"},
        {"structured report", {{tag::Modality, "SR"}}, false, true, ""},
        {"key object", {{tag::Modality, "KO"}}, false, true, ""},
        {"LORAD", forProcessing + Values{{tag::Modality, "MG"}, {tag::Manufacturer, "LORAD"}}, true, true, ""},
        {"Lorad", forProcessing + Values{{tag::Modality, "MG"}, {tag::Manufacturer, "Lorad"}}, true, false, refusal},
        {"CR", forProcessing + Values{{tag::Modality, "CR"}, {tag::Manufacturer, "LORAD"}}, true, false, refusal},
    };
    for (const auto& [what, values, withPixels, isValid, reason] : cases) {
        DMImage image;
        std::string told;
        const std::string log = LoggedBy([&] {
            Load(image, values, withPixels);
            told = image.GetInvalidReason();
        });
        EXPECT_EQ(image.IsLoaded(), isValid) << what;
        EXPECT_EQ(told, reason) << what;
        EXPECT_EQ(log.find("The following image is invalid:\n") == log.npos, isValid) << what;
        EXPECT_NE(image.GetDataset(), nullptr) << what;
    }
}

TEST(DMImage, IsValidWithPixelsOfAKnownLayout) {
    const std::string refusal = "The pixels of the image are stored in a way that cannot be shown: ";
    const auto colours = [](const char* interpretation, const char* samples = "3", const char* bits = "8") {
        return Values{{tag::PhotometricInterpretation, interpretation},
                      {tag::SamplesPerPixel, samples},
                      {tag::BitsAllocated, bits}};
    };
    const std::pair<Values, std::string> cases[] = {
        {{{tag::BitsAllocated, "1"}}, ""},
        {{{tag::BitsAllocated, "16"}}, ""},
        {{{tag::BitsAllocated, "12"}}, refusal + "1 x 12 bits, .\n"},
        {colours("MONOCHROME2", "1", "32"), refusal + "1 x 32 bits, MONOCHROME2.\n"},
        {{{tag::HighBit, ""}}, "The image does not tell how its pixels are stored.\n"},
        {colours("RGB"), ""},
        {colours("YBR_FULL"), ""},
        {colours("YBR_FULL_422"), ""},
        {colours("HSV"), refusal + "3 x 8 bits, HSV.\n"},
        {colours("CMYK", "4"), refusal + "4 x 8 bits, CMYK.\n"},
        {colours("PALETTE COLOR", "1"), "The image has a palette without colours.\n"},
        {{{tag::Rows, "65535"}, {tag::Columns, "65535"}}, "Nearly all of the image is missing.\n"},
        {{{tag::Rows, "8000"}, {tag::Columns, "8000"}}, ""}, // what has arrived of a large one is shown
    };
    for (const auto& [values, reason] : cases) {
        DMImage image;
        Load(image, values);
        EXPECT_EQ(image.GetInvalidReason(), reason);
        EXPECT_EQ(image.IsLoaded(), reason.empty()) << reason;
    }
}

TEST(DMImage, TellsWhyItHasNoPixels) {
    DMImage image;
    EXPECT_EQ(image.GetInvalidReason(), "") << "not loaded yet";
    image.SetLoadFailure("The archive is off.\n");
    EXPECT_EQ(image.GetInvalidReason(), "The archive is off.\n");

    auto fractions = MakeDataset({}, false);
    fractions->GetDcmDataset()->insert(new DcmFloatingPointSingle(DCM_FloatPixelData));
    image.SetDataset(std::move(fractions));
    EXPECT_EQ(image.GetInvalidReason(), "The pixels of the image are numbers with fractions, which cannot be shown.\n");
}

TEST(DMImage, TellsThatItIsCompressedInAnUnknownWay) {
    const auto path = test::SandboxFolder() / "compressed.dcm";
    samples::Save(*samples::CtThorax({.matrix = 64, .images = 1}).back()(), path, samples::Encoding::Jpeg2000Lossless);
    std::stringstream file;
    file << std::ifstream(path).rdbuf();
    std::string bytes = file.str();
    const std::string_view jpeg2000 = "1.2.840.10008.1.2.4.90", unknown = "1.2.840.10008.1.2.4.99";
    bytes.replace(bytes.find(jpeg2000), jpeg2000.size(), unknown);
    std::ofstream(path) << bytes;

    DMImage image;
    image.SetDataset(std::make_unique<DMDataset>(path));
    EXPECT_EQ(image.GetInvalidReason(), "The image is compressed in an unknown way. Only JPEG 2000 can be shown.\n");
}

TEST(DMImage, PresentationStateFollowsTheDataset) {
    const Values windows = {{tag::WindowCenter, "40\\400"}, {tag::WindowWidth, "80\\1500"}};
    DMImage image;
    Load(image, ctSlice + windows);
    auto* state = image.GetPresentationState();
    EXPECT_EQ(state->GetWindowLevel(), DMWindowLevel(40, 80));
    EXPECT_EQ(state->GetDisplayedImageArea(), (RECT{0, 0, 100, 50}));

    DMDataset table;
    table.SetValue(tag::LUTExplanation, "lungs");
    image.GetDataset()->AddSequenceItem(tag::VOILUTSequence, table);
    state->SetAngle(90);
    image.CreatePresentationState();
    EXPECT_EQ(image.GetPresentationState(), state) << "views may hold it";
    EXPECT_TRUE(state->GetTransformation() == DMTransformation());
    EXPECT_EQ(state->GetWindowLevel(), DMWindowLevel(-2, -2));

    DMImage notLoaded;
    EXPECT_EQ(notLoaded.GetPresentationState()->GetDisplayedImageArea(), RECT{});
}

TEST(DMImage, HasTheFramesOfItsDataset) {
    struct Case {
        Values values;
        std::size_t frames;
    };
    const Case cases[] = {{{}, 1},
                          {{{tag::NumberOfFrames, "3"}}, 3},
                          {{{tag::NumberOfFrames, "0"}}, 1},
                          {{{tag::NumberOfFrames, "-1"}}, 1},
                          // no header makes more frames than there are pixels
                          {{{tag::NumberOfFrames, "2147483647"}}, 10000}};
    for (const auto& [values, frames] : cases) {
        DMImage image;
        EXPECT_EQ(image.GetFrameList(), nullptr);
        Load(image, values);
        ASSERT_EQ(image.GetFrameList()->GetFrameCount(), frames);
        for (std::size_t index = 0; index < frames; ++index)
            ASSERT_EQ(image.GetFrameList()->GetFrame(index)->GetFrameNumber(), index + 1);
    }
}

TEST(DMImage, PrivateAttributesSurviveAFile) {
    const std::string records = "N\r\nT 3 4 'Größe'\r\nP 1 2";
    const auto path = test::SandboxFolder() / "private.dcm";
    {
        auto dataset = MakeDataset(ctSlice);
        dataset->SetValue(tag::GraphAttribute, records);
        dataset->SetValue(tag::Transforms, "5");
        dataset->SetValue(tag::PixPm, "0.300000\\0.300000");
        dataset->PutPrivateCreators();
        dataset->SaveToFile(path);
    }
    DMImage image;
    image.SetDataset(std::make_unique<DMDataset>(path));
    image.ValidateDataset();
    std::string read;
    image.GetInstanceProperty(tag::GraphAttribute, read, "");
    EXPECT_EQ(read, records);
    EXPECT_EQ(DMImageTransformation(&image), DMImageTransformation(90, true));
    DMCalibrationInfo calibration;
    EXPECT_TRUE(image.GetCalibration(calibration));
    EXPECT_EQ(calibration, DMCalibrationInfo(0.3, 0.3));
}

TEST(DMImage, AnnotationsAreReadOnceAndOutliveTheImageWhereTheyAreShown) {
    const std::string records = "\r\nZ 1 2 3";
    DMPresentationState shown;
    {
        DMImage image;
        EXPECT_THROW(image.GetAnnotationsOverlay(), DMException) << "not loaded";
        Load(image, ctSlice + Values{{tag::PixelAspectRatio, "2\\1"}});
        image.SetAttributeValue(tag::GraphAttribute, "N" + records);
        const auto overlay = image.GetAnnotationsOverlay();
        EXPECT_EQ(overlay->GetRecordCoordinates().ToOverlay('L', {1, 1}), (POINT{1, 2}));
        EXPECT_EQ(DMFrame(&image, 1).GetAnnotationsOverlay(), overlay);
        image.CreatePresentationState();
        shown = *image.GetPresentationState();
    }
    std::string written;
    static_cast<DMAnnotationsOverlay*>(shown.GetOverlay(OverlayType::Annotations))->WriteAnnotations(written);
    EXPECT_EQ(written, records);
}

TEST(DMImage, TellsOnceWhyTemplatesCannotBeSeenOrTrusted) {
    const std::string shown = "N\r\nY 0 0 0.0 '' 0 0 0.0 '' 0", missing = "N\r\nY 0 0 0.0 'X200,c,l,a,x' 0 0 0.0 '' 0";
    const struct {
        const char *spacing, *calibration;
        std::string records;
        testing::Matcher<std::vector<std::string>> messages;
    } cases[] = {
        {"", "", shown, ElementsAre(HasSubstr("no calibration information"))},
        {"", "50", shown, ElementsAre(HasSubstr("does not specify a length unit"))},
        {"", "0.3", shown, IsEmpty()},
        {"0.3", "", shown, ElementsAre(HasSubstr("too small"))},
        {"", "", missing, ElementsAre(HasSubstr("Template has not been installed."))},
        {"", "", missing + missing.substr(1), ElementsAre(HasSubstr("Template has not been installed."))},
    };
    for (const auto& [spacing, calibration, records, messages] : cases) {
        DMImage image;
        Load(image, {{tag::Modality, "DX"},
                     {tag::PixelSpacing, spacing},
                     {tag::PixPm, calibration},
                     {tag::GraphAttribute, records.c_str()}});
        image.GetAnnotationsOverlay();
        image.GetAnnotationsOverlay();
        EXPECT_THAT(image.TakeMessages(), messages);
        EXPECT_THAT(image.TakeMessages(), IsEmpty());
    }
}

TEST(DMImage, OrientationIsThatOfAllItsFrames) {
    DMImage image;
    const DMImageTransformation turned(270, true);
    EXPECT_THROW(image.SetOrientation(turned), DMException);
    EXPECT_FALSE(image.HasAttribute(tag::Transforms));
    Load(image, {{tag::NumberOfFrames, "2"}});
    const DMFrame shown(*image.GetFrameList()->GetLastFrame()); // in a display set or a view
    image.SetOrientation(turned);
    EXPECT_EQ(image.GetAttributeValue(tag::Transforms), "7");
    EXPECT_EQ(DMImageTransformation(image.GetPresentationState()), turned);
    EXPECT_EQ(shown.GetImageTransformation(), turned);
}

TEST(DMImageTransformation, OrientationHasACode) {
    for (int code = 0; code < 8; ++code) {
        DMImageTransformation orientation;
        orientation.SetFromOrientationCode(code);
        EXPECT_EQ(orientation.GetAngle(), code % 4 * 90);
        EXPECT_EQ(orientation.IsFlipped(), code >= 4);
        EXPECT_EQ(orientation.GetOrientationCode(), code);
    }
    for (const int unknown : {-1, 8, 9}) {
        DMImageTransformation orientation(90, true);
        orientation.SetFromOrientationCode(unknown);
        EXPECT_EQ(orientation, DMImageTransformation());
    }
}

TEST(DMImage, PlaneLiesAcrossTheAxisThatItDoesNotFollow) {
    struct Case {
        const char* cosines;
        ImagePlane plane;
    };
    const Case cases[] = {
        {"1\\0\\0\\0\\1\\0", ImagePlane::Axial},
        {"0\\1\\0\\0\\0\\-1", ImagePlane::Sagittal},
        {"1\\0\\0\\0\\0\\-1", ImagePlane::Coronal},
        {"1\\0\\0\\0\\0.7071\\0.7071", ImagePlane::Axial},    // as much coronal
        {"0\\1\\0\\0.7071\\0\\-0.7071", ImagePlane::Axial},   // as much sagittal
        {"0.7071\\0.7071\\0\\0\\0\\-1", ImagePlane::Coronal}, // as much sagittal
        {"unknown", ImagePlane::Unknown},
    };
    for (const auto& [cosines, plane] : cases) {
        DMImage image;
        image.SetAttributeValue(tag::ImageOrientationPatient, cosines);
        image.ComputeImagePlane();
        EXPECT_EQ(image.GetImagePlane(), plane) << cosines;
    }
}

TEST(DMImage, ColorIsToldByInterpretationAndSamples) {
    struct Case {
        const char *interpretation, *samples;
        bool isColor;
    };
    for (const auto& [interpretation, samples, isColor] : {Case{"RGB ", "3", true},
                                                           {"RGB", "1", false},
                                                           {"YBR_FULL", "3", true},
                                                           {"PALETTE COLOR", "1", true},
                                                           {"MONOCHROME2", "1", false}}) {
        DMImage image;
        Load(image, {{tag::PhotometricInterpretation, interpretation}, {tag::SamplesPerPixel, samples}});
        EXPECT_EQ(image.IsColor(), isColor) << interpretation;
    }
}

TEST(DMImage, PixelAspectRatioIsHeightByWidth) {
    struct Case {
        Values values;
        double ratio;
        bool isReadable = true;
    };
    const Case cases[] = {
        {{}, 1},
        {{{tag::PixelAspectRatio, "2\\1"}}, 2},
        {{{tag::PixelAspectRatio, "1\\2"}}, 0.5},
        {{{tag::PixelAspectRatio, "3\\3"}}, 1},
        {{{tag::PixelAspectRatio, "5\\0"}}, 1, false},
        {{{tag::PixelAspectRatio, "2"}}, 1, false},
        {{{tag::PixelAspectRatio, "-1\\1"}}, 1, false},
        {{{tag::PixelSpacing, "0.4\\0.2"}}, 2},
        {{{tag::PixelSpacing, "0.4\\0.2"}, {tag::PixelAspectRatio, "1\\1"}}, 1},
        {{{tag::PixelSpacing, "0.4\\0.4001"}}, 1},
        {{{tag::PixelSpacing, "0.4"}}, 1},
        {{{tag::ImagerPixelSpacing, "0.1\\0.2"}}, 0.5},
    };
    for (const auto& [values, ratio, isReadable] : cases) {
        DMImage image;
        EXPECT_THROW(image.GetPixelAspectRatio(), DMException) << "not loaded";
        Load(image, values);
        const std::string log = LoggedBy([&] { EXPECT_EQ(image.GetPixelAspectRatio(), ratio); });
        EXPECT_EQ(log.find("Unable to read the pixel aspect ratio") == log.npos, isReadable) << ratio;
        EXPECT_EQ(LoggedBy([&] { image.GetPixelAspectRatio(); }), "") << "told once";
    }
    DMImage image;
    Load(image, {{tag::PixelAspectRatio, "2\\1"}});
    EXPECT_EQ(image.GetTransformation().ImageToDisplayIntRect({1, 2, 3, 4}), (RECT{1, 4, 3, 8}));
}

// Its records hold pixels of the image, as if nothing stretched it.
TEST(DMImage, MeasurementsKeepTheirPlaceOnPixelsOfUnequalSpacing) {
    const std::string records = "\r\nJ 10 10 10 60\r\nJ 10 10 60 10\r\nL 10 10 10 60\r\nF 20 30 5";
    DMImage image;
    Load(image, {{tag::PixelSpacing, "0.4\\0.2"}, {tag::GraphAttribute, records.c_str()}});
    const auto getLengths = [&] {
        std::vector<std::string> lengths;
        for (const auto& annotation : image.GetAnnotationsOverlay()->GetAnnotationList())
            if (const auto* length = dynamic_cast<const DMLengthMeasurementAnnotation*>(annotation.get()))
                lengths.push_back(length->GetLabel().GetText());
        return lengths;
    };
    EXPECT_THAT(getLengths(), ElementsAre("20.0 mm", "10.0 mm"));

    image.SetCalibration({0.2, 0.2});
    image.CalibrateMeasurements();
    EXPECT_THAT(getLengths(), ElementsAre("20.0 mm", "10.0 mm"));

    std::string written;
    image.GetAnnotationsOverlay()->WriteAnnotations(written);
    EXPECT_EQ(written, records);
}

TEST(DMImage, CalibrationIsThatOfTheStretchedImage) {
    struct Case {
        const char *aspectRatio, *pixelSpacing, *stored;
        bool isFound;
        DMCalibrationInfo expected;
    };
    const Case cases[] = {
        {"", "", "", false, {}},
        {"1\\1", "0.2\\0.1", "", true, {0.1, 0.2}},
        {"", "0.2", "", true, {0.2, 0.2}},
        {"", "0.2\\", "", false, {}},
        {"", "0\\0.1", "", true, {}},
        {"", " 0.2 \\0.1 ", "", true, {0.1, 0.1}},
        // Other notations must not be read in part.
        {"", "1,25\\1,25", "", false, {}},
        {"", "0.2 mm\\0.2 mm", "", false, {}},
        {"", "inf\\inf", "", false, {}},
        // A pixel of 0.2 mm by 0.1 mm is stretched over two squares.
        {"", "0.2\\0.1", "", true, {0.1, 0.1}},
        {"", "0.2\\0.1", "0.3", true, {0.3, 0.3}},
        {"2\\1", "0.2\\0.1", "", true, {0.1, 0.1}},
        {"1\\2", "0.1\\0.2", "", true, {0.1, 0.1}},
        {"", "0.2\\0.2", "5000", true, {0.2, 0.2}},     // only repeats the pixel spacing, in pixels by metre
        {"", "0.35\\0.35", "2857", true, {0.35, 0.35}}, // rounded
        {"", "0.2\\0.2", "5100", true, {100 / 5100.0, 100 / 5100.0, true}},
        {"", "", "50", true, {2, 2, true}},
        {"", "", "10", true, {10, 10}},
        {"", "0.2\\0.2", "0.300000\\0.300000", true, {0.3, 0.3}},
        {"", "", "50\\50", true, {50, 50}},
        {"2\\1", "", "0.3", true, {0.3, 0.3}},
        {"1\\2", "", "0.6", true, {0.3, 0.3}},
    };
    for (const auto& [aspectRatio, pixelSpacing, stored, isFound, expected] : cases) {
        DMImage image;
        Load(image, {{tag::PixelAspectRatio, aspectRatio}, {tag::PixelSpacing, pixelSpacing}, {tag::PixPm, stored}});
        DMCalibrationInfo calibration(7, 7, true);
        EXPECT_EQ(image.GetCalibration(calibration), isFound) << pixelSpacing << " " << stored;
        EXPECT_DOUBLE_EQ(calibration.spacingX, expected.spacingX) << pixelSpacing << " " << stored;
        EXPECT_DOUBLE_EQ(calibration.spacingY, expected.spacingY) << pixelSpacing << " " << stored;
        EXPECT_EQ(calibration.noLengthUnit, expected.noLengthUnit) << pixelSpacing << " " << stored;
    }
}

TEST(DMImage, UltrasoundOfSeveralScalesHasNoCalibrationOfItsOwn) {
    const struct {
        const char* what;
        Values besideTissue;
        bool isCalibrated;
        const char* pixelSpacing = "0.2";
    } cases[] = {
        {"the same depth", MakeScale(centimetres, "0.02", centimetres, "0.02"), true},
        {"another depth", MakeScale(centimetres, "0.05", centimetres, "0.05"), false},
        {"movement over time", MakeScale(seconds, "0.01", centimetres, "0.04"), false},
        {"a spectrum", MakeScale(seconds, "0.01", centimetresPerSecond, "-0.5"), true},
        {"the same, but not as Pixel Spacing says", MakeScale(centimetres, "0.02", centimetres, "0.02"), false, "0.3"},
    };
    for (const auto& [what, besideTissue, isCalibrated, pixelSpacing] : cases) {
        DMImage image;
        Load(image, {{tag::PixelSpacing, pixelSpacing}});
        AddRegion(image, "0", "99", MakeScale(centimetres, "0.02", centimetres, "0.02"));
        AddRegion(image, "100", "199", besideTissue);
        DMCalibrationInfo calibration;
        image.GetCalibration(calibration);
        EXPECT_EQ(calibration.IsCalibrated(), isCalibrated) << what;
        image.SetCalibration({0.3, 0.3}); // by the user, for the part that he has measured
        image.GetCalibration(calibration);
        EXPECT_EQ(calibration.IsCalibrated(), isCalibrated) << what;
        EXPECT_EQ(image.HasOneScale(), isCalibrated) << what;
    }
}

TEST(DMImage, AnUltrasoundTellsHowHighItIs) { // which a wrong calibration contradicts
    for (const char* const sideways : {centimetres, seconds}) {
        DMImage image;
        Load(image, {});
        EXPECT_FALSE(image.GetToldHeight());
        AddRegion(image, "0", "49", MakeScale(seconds, "0.01", centimetresPerSecond, "-0.5"));
        AddRegion(image, "50", "99", MakeScale(sideways, "0.02", centimetres, "0.02"));
        EXPECT_NEAR(image.GetToldHeight().value(), image.GetRows() * 0.2, 1e-6) << sideways;
    }
}

TEST(DMImage, ASliceIsAsHighAsItsOwnPixelsSayAndARadiographAsItsDetector) {
    for (const auto& [kind, spacing] : {std::pair{"1.2.840.10008.5.1.4.1.1.13.1.3", 0.07}, // tomosynthesis
                                        {"1.2.840.10008.5.1.4.1.1.1.2", 0.1}}) {
        DMImage image;
        Load(image, {{tag::Modality, "MG"},
                     {tag::SOPClassUID, kind},
                     {tag::PixelSpacing, "0.07\\0.07"},
                     {tag::ImagerPixelSpacing, "0.1\\0.1"}});
        EXPECT_NEAR(image.GetToldHeight().value(), image.GetRows() * spacing, 1e-6) << kind;
    }
}

TEST(DMImage, AnUltrasoundIsDrawnInTheProportionsOfItsScale) {
    for (const auto& [height, ratio] : {std::pair{"0.04", 2.0}, {"0.01", 0.5}, {"0.02001", 1.0}, {"20", 1.0}}) {
        DMImage image;
        Load(image, {});
        AddRegion(image, "0", "99", MakeScale(centimetres, "0.02", centimetres, height));
        EXPECT_DOUBLE_EQ(image.GetPixelAspectRatio(), ratio) << height;
    }
}

TEST(DMImage, UltrasoundIsMeasuredInMillimetresAtOneScaleAlone) {
    for (const bool isAtOtherDepth : {false, true}) {
        DMImage image;
        Load(image, {{tag::PixelSpacing, "0.2\\0.2"}});
        AddRegion(image, "0", "99", MakeScale(centimetres, "0.02", centimetres, "0.02"));
        AddRegion(image, "100", "199", MakeScale(seconds, "0.01", centimetres, isAtOtherDepth ? "0.04" : "0.02"));
        AddRegion(image, "200", "299", MakeScale(seconds, "0.01", centimetresPerSecond, "-0.5"));
        AddRegion(image, "300", "399", MakeScale(noUnit, "0", noUnit, "0"));
        const auto getLength = [&](int left) {
            return Measure(image, DMLengthMeasurementAnnotation({left + 10, 10}, {left + 40, 50}, true));
        };
        for (const int left : {0, 300})
            EXPECT_EQ(getLength(left), isAtOtherDepth ? "50.0 pix" : "10.0 mm") << left;
        for (const int left : {70, 100, 170, 200, 270}) // in the movement and the spectrum, and from beside into them
            EXPECT_EQ(getLength(left), "50.0 pix") << left;
        EXPECT_EQ(Measure(image, DMRatioMeasurementAnnotation({{{10, 10}, {50, 10}, {10, 20}, {30, 20}}}, true)),
                  isAtOtherDepth ? "? : 1" : "2.00 : 1");
    }
}

// The patient lies above the detector, and throws a shadow that is larger than he is.
TEST(DMImage, OnlyACorrectedSpacingTellsTheSizeOfAPatientInARadiograph) {
    const struct {
        Values values;
        bool isTrueSize;
    } cases[] = {
        {{{tag::Modality, "DX"}, {tag::PixelSpacing, "0.143\\0.143"}, {tag::ImagerPixelSpacing, "0.1430\\0.1430"}},
         false},
        {{{tag::Modality, "CR"}, {tag::PixelSpacing, "0.143\\0.143"}}, false},
        {{{tag::Modality, "DX"}, {tag::PixelSpacing, "0.124\\0.124"}, {tag::ImagerPixelSpacing, "0.143\\0.143"}}, true},
        {{{tag::Modality, "DX"}, {tag::PixelSpacing, "0.286\\0.286"}, {tag::ImagerPixelSpacing, "0.143\\0.143"}},
         false},
        {{{tag::Modality, "DX"}, {tag::PixelSpacing, "0.143\\0.143"}, {tag::PixelSpacingCalibrationType, "FIDUCIAL"}},
         true},
        {{{tag::Modality, "DX"}, {tag::PixelSpacing, "0.143\\0.143"}, {tag::PixPm, "0.143\\0.143"}}, true},
        {{{tag::Modality, "CT"}, {tag::PixelSpacing, "0.7\\0.7"}}, true},
        {{{tag::Modality, "MG"},
          {tag::PixelSpacing, "0.1\\0.1"},
          {tag::SOPClassUID, UID_BreastTomosynthesisImageStorage}},
         true},
        {{{tag::Modality, "DX"}, {tag::ImagerPixelSpacing, "0.143\\0.143"}}, false},
    };
    for (const auto& [values, isTrueSize] : cases) {
        DMImage image;
        Load(image, values);
        DMCalibrationInfo calibration;
        image.GetCalibration(calibration);
        EXPECT_EQ(calibration.TellsTrueSizes(), isTrueSize) << values.front().second << " " << values.at(1).second;
    }
}

// It lies far above the detector, so that lengths there would be almost twice those in the breast.
TEST(DMImage, AMagnifiedPartOfTheBreastIsMeasuredInItsTrueSize) {
    const struct {
        const char* factor;
        Values spacings;
        DMCalibrationInfo expected;
    } cases[] = {
        {"1.8", {{tag::PixelSpacing, "0.09\\0.09"}, {tag::ImagerPixelSpacing, "0.09\\0.09"}}, {0.05, 0.05}},
        {"1.05", {{tag::PixelSpacing, "0.09\\0.09"}, {tag::ImagerPixelSpacing, "0.09\\0.09"}}, {0.09, 0.09}},
        {"1.8", {{tag::PixelSpacing, "0.05\\0.05"}, {tag::ImagerPixelSpacing, "0.09\\0.09"}}, {0.05, 0.05}},
        {"1.8", {{tag::PixelSpacing, "0.09\\0.09"}, {tag::PixPm, "0.06\\0.06"}}, {0.06, 0.06}},
        {"1.8", {{tag::ImagerPixelSpacing, "0.09\\0.09"}}, {}},
    };
    for (const auto& [factor, spacings, expected] : cases) {
        DMImage image;
        Values values{{tag::Modality, "MG"}, {tag::EstimatedRadiographicMagnificationFactor, factor}};
        values.insert(values.end(), spacings.begin(), spacings.end());
        Load(image, values);
        DMCalibrationInfo calibration;
        image.GetCalibration(calibration);
        EXPECT_DOUBLE_EQ(calibration.spacingX, expected.spacingX) << factor << " " << spacings.front().second;
        EXPECT_DOUBLE_EQ(calibration.spacingY, expected.spacingY);
        EXPECT_EQ(calibration.TellsTrueSizes(), expected.IsCalibrated() && factor != std::string("1.05"));
    }
}

TEST(DMImage, CalibrationReadsBackAsItWasWritten) {
    for (const auto& [aspectRatio, stored] :
         {std::pair{"1\\1", "0.300000\\0.300000"}, {"1\\2", "0.600000\\0.600000"}, {"2\\1", "0.300000\\0.300000"}}) {
        DMImage image;
        Load(image, {{tag::PixelAspectRatio, aspectRatio}, {tag::PixelSpacing, "0.1\\0.1"}});
        EXPECT_FALSE(image.SetCalibration({0.3, 0.3}));
        EXPECT_EQ(image.GetAttributeValue(tag::PixPm), stored);
        DMCalibrationInfo calibration;
        EXPECT_TRUE(image.GetCalibration(calibration));
        EXPECT_EQ(calibration, DMCalibrationInfo(0.3, 0.3)) << aspectRatio;
        EXPECT_TRUE(image.SetCalibration({0.4, 0.4}));
    }
}
