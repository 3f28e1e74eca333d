#include "Support/ForeignArchive.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gtest/gtest.h>

TEST(SharedArchive, GivesTwoWorkstationsTheSameSeriesWhole) {
    constexpr int slices = 40, maximalAssociations = 3; // each workstation would like to have five
    const auto series = test::SandboxFolder() / "series";
    std::filesystem::create_directory(series);
    for (int number = 0; const auto& makeSlice : samples::CtThorax({.matrix = 16, .images = slices}))
        samples::Save(*makeSlice(), series / std::to_string(++number));

    const test::ForeignArchive::Workstations workstations{{"WS1", test::FreePort()}, {"WS2", test::FreePort()}};
    const test::ForeignArchive archive(test::ForeignArchive::Maker::Dcmqrscp, workstations, series,
                                       maximalAssociations);
    std::vector<std::unique_ptr<test::ServerProcess>> running;
    for (const auto& workstation : workstations)
        running.push_back(test::StartPracticeWorkstation(workstation, archive));
    for (const auto& workstation : running)
        EXPECT_EQ(workstation->WaitForEnd(), 0) << workstation->Output();
}
