#include "PixelPipeline/Values/EvenUptake.h"

#include "PixelPipeline/SmallImage.h"

#include <gtest/gtest.h>

// Of 300 MBq in 75 kg, with a half-life of 100 minutes
TEST(EvenUptake, IsWhatIsLeftOfTheDoseWhenTheScanBegins) {
    struct Case {
        std::string injected, series, acquisition, decayCorrection;
        double uptake; // 0: it is not known
        std::uint32_t timeTag = tag::RadiopharmaceuticalStartTime;
    };
    for (const auto& [injected, series, acquisition, decayCorrection, uptake, timeTag] :
         {Case{"100000.00", "114000", "114500", "START", 2000},
          {"100000", "132000", "114000", "START", 2000}, // reconstructed later
          {"233000", "011000.50", "011000", "START", 2000},
          {"114015", "114000", "114000", "START", 4007}, // into a scan that has begun
          {"100000", "114000", "114000", "ADMIN", 4000},
          {"20261231100000.00", "114000", "114000", "START", 2000, tag::RadiopharmaceuticalStartDateTime},
          {"", "114000", "114000", "START", 0}}) {
        const auto image = GrayImage(1, 1, {0},
                                     {{tag::Units, "BQML"},
                                      {tag::PatientWeight, "75"},
                                      {tag::SeriesTime, series},
                                      {tag::AcquisitionTime, acquisition},
                                      {tag::DecayCorrection, decayCorrection}});
        DMDataset injection;
        injection.SetValue(timeTag, injected);
        injection.SetValue(tag::RadionuclideTotalDose, "300000000");
        injection.SetValue(tag::RadionuclideHalfLife, "6000");
        image->AddSequenceItem(tag::RadiopharmaceuticalInformationSequence, injection);
        EXPECT_NEAR(FindEvenUptake(*image).value_or(0), uptake, 1) << series << decayCorrection;
    }
}

// Of 300 MBq in 75 kg
TEST(EvenUptake, KnowsTheDaysOfInjectionScanAndReconstruction) {
    struct Case {
        std::string injected, scanned, series, halfLife;
        double uptake; // 0: it is not known
    };
    const std::string fluorine = "6600", copper = "45720"; // which last for hours, and for days
    for (const auto& [injected, scanned, series, halfLife, uptake] :
         {Case{"20261230100000", "20261230115000", "20261231083000", fluorine, 2000},
          {"20261231233000", "20270101012000", "20270101012000", fluorine, 2000},
          {"20261231100000", "20261231224200", "20261231224200", copper, 2000},
          {"20261231100000", "20270101112400", "20270101112400", copper, 1000},
          {"19000101100000", "20261231115000", "20261231115000", fluorine, 2000}, // names were hidden
          {"19000101100000", "20261231115000", "20261231115000", copper, 0}}) {
        const auto image = GrayImage(1, 1, {0},
                                     {{tag::Units, "BQML"},
                                      {tag::PatientWeight, "75"},
                                      {tag::SeriesDate, series.substr(0, 8)},
                                      {tag::SeriesTime, series.substr(8)},
                                      {tag::AcquisitionDate, scanned.substr(0, 8)},
                                      {tag::AcquisitionTime, scanned.substr(8)},
                                      {tag::DecayCorrection, "START"}});
        DMDataset injection;
        injection.SetValue(tag::RadiopharmaceuticalStartDateTime, injected);
        injection.SetValue(tag::RadionuclideTotalDose, "300000000");
        injection.SetValue(tag::RadionuclideHalfLife, halfLife);
        image->AddSequenceItem(tag::RadiopharmaceuticalInformationSequence, injection);
        EXPECT_NEAR(FindEvenUptake(*image).value_or(0), uptake, 1) << injected << ' ' << scanned << ' ' << halfLife;
    }
}

TEST(EvenUptake, NeedsDoseAndWeight) {
    const Values withWeight{{tag::Units, "BQML"}, {tag::PatientWeight, "75"}};
    EXPECT_FALSE(FindEvenUptake(*GrayImage(1, 1, {0}, withWeight)));
    for (const Values& values : {Values{{tag::Units, "BQML"}}, {{tag::Units, "CNTS"}, {tag::PatientWeight, "75"}}}) {
        const auto image = GrayImage(1, 1, {0}, values);
        image->SetSequenceItemString(tag::RadiopharmaceuticalInformationSequence, tag::RadionuclideTotalDose, "3e8");
        EXPECT_FALSE(FindEvenUptake(*image));
    }
}

TEST(EvenUptake, IsOneWherePixelsTellSuvs) {
    EXPECT_EQ(FindEvenUptake(*GrayImage(1, 1, {0}, {{tag::Units, "GML"}})), 1);
    EXPECT_EQ(FindEvenUptake(*GrayImage(1, 1, {0}, {{tag::Units, "GML"}, {tag::SUVType, "BW"}})), 1);
    EXPECT_FALSE(FindEvenUptake(*GrayImage(1, 1, {0}, {{tag::Units, "GML"}, {tag::SUVType, "LBM"}}))) << "of lean mass";
}

TEST(EvenUptake, OfCountsFollowsFromTheFactorOfTheScanner) {
    const std::string creator = "Philips PET Private Group";
    for (const auto& [units, owner, factor, uptake] :
         {std::tuple<std::string, std::string, std::string, double>{"CNTS", creator, "0.004", 250},
          {"CNTS", creator, "0", 0}, // the scanner was not told the weight
          {"CNTS", "ANOTHER", "0.004", 0},
          {"PROPCPS", creator, "0.004", 0}}) {
        const auto image =
            GrayImage(1, 1, {0}, {{tag::Units, units}, {tag::PrivateCreator7053, owner}, {tag::SUVFactor, factor}});
        EXPECT_NEAR(FindEvenUptake(*image).value_or(0), uptake, 1e-9) << units << owner << factor;
        EXPECT_EQ(HasIncomparableCounts(*image), uptake == 0) << units << owner << factor;
    }
}
