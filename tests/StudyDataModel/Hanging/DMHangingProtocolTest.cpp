#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(DMHangingProtocolMonitor, FillsItsGridWithDefaultViewPorts) {
    DMHangingProtocolMonitor monitor(true, 2, 3, true);
    ASSERT_EQ(monitor.GetNumberOfViewPorts(), 6u);
    EXPECT_EQ(&monitor.GetViewPort(1, 0), &monitor.GetViewPortAt(3));
    for (const auto& viewPort : monitor.GetViewPorts()) {
        ASSERT_EQ(viewPort.mDisplayCriteria.GetNumberOfCriteria(), 1u);
        const auto& criterium = viewPort.mDisplayCriteria.GetCriteriumByTag(tag::StudyDate);
        EXPECT_EQ(criterium.mOperator, CriteriumOperator::IsEqual);
        EXPECT_EQ(criterium.GetValues(), std::vector<std::string>{"MostRecent"});
        EXPECT_FALSE(viewPort.IsTiled());
    }
    for (const auto& [row, column] : {std::pair(2, 0), {-1, 0}, {0, -1}, {2'000'000'000, 2'000'000'000}})
        EXPECT_THROW(monitor.GetViewPort(row, column), DMException) << row << " " << column;

    monitor.GetViewPortAt(0).mDisplayCriteria.SetCriteria({});
    EXPECT_TRUE(monitor.HasViewPortWithoutDisplayCriteria());
    monitor.SetMatrix(1, 1);
    EXPECT_EQ(monitor.GetNumberOfViewPorts(), 1u);
    EXPECT_FALSE(monitor.HasViewPortWithoutDisplayCriteria());
    for (const auto& [rows, columns, count] : {std::tuple(0, 3, 0u), {-5, -5, 0u}, {2'000'000'000, 1, 16u}}) {
        monitor.SetMatrix(rows, columns);
        EXPECT_EQ(monitor.GetNumberOfViewPorts(), count) << rows << " " << columns;
    }
}

TEST(DMTileMatrix, HasOneToSixteenRowsAndColumns) {
    EXPECT_EQ(DMTileMatrix(16, 16).GetColumns(), 16);
    struct Case {
        int rows, columns;
        const char* message;
    };
    const Case cases[] = {{17, 1, "Too many rows.\n"},
                          {20, 20, "Too many columns.\n"},
                          {1, -1, "Too many columns.\n"},
                          {0, 20, "Zero rows or columns is not allowed.\n"}};
    for (const auto& [rows, columns, message] : cases)
        EXPECT_THAT([=] { DMTileMatrix(rows, columns); }, ThrowsMessage<DMException>(HasSubstr(message)));
}

TEST(DMHangingProtocolMonitorViewPort, KnowsWhetherItShowsAPriorStudy) {
    const std::pair<std::vector<std::string>, bool> cases[] = {
        {{"mostrecent"}, false},
        {{"SecondMostRecent"}, true},
        {{"SecondMostRecent", "MostRecent"}, false},
        {{"Recent"}, false},
        {{""}, false},
        {{}, true},
    };
    for (const auto& [values, usesPrior] : cases) {
        const DMCriterium studyDate(tag::StudyDate, CriteriumOperator::IsEqual, values);
        const DMHangingProtocolMonitorViewPort viewPort(DMCriteriumCollection("", {studyDate}));
        EXPECT_EQ(viewPort.UsesPriorStudy(), usesPrior) << testing::PrintToString(values);
        const DMHangingProtocol protocol({DMHangingProtocolMonitor(false, 1, 1, true, {viewPort})}, "");
        EXPECT_EQ(protocol.UsesPriorStudy(), usesPrior) << "also on a monitor that is not enabled";
    }
    const DMCriterium modality(tag::Modality, "CT");
    EXPECT_FALSE(DMHangingProtocolMonitorViewPort(DMCriteriumCollection("", {modality})).UsesPriorStudy());
}

TEST(DMHangingProtocolMonitorViewPort, ForgetsADisplaySetThatIsGone) {
    auto displaySet = std::make_shared<DMDisplaySet>(nullptr);
    DMHangingProtocolMonitorViewPort viewPort;
    EXPECT_EQ(viewPort.GetDisplaySet(), nullptr);
    viewPort.SetDisplaySet(displaySet.get());
    const auto copy = viewPort;
    EXPECT_EQ(copy.GetDisplaySet(), displaySet.get());
    displaySet.reset();
    EXPECT_EQ(copy.GetDisplaySet(), nullptr);
}

TEST(DMHangingProtocol, ShowsReportsOnTheSameMonitorWhenAnotherIsRemoved) {
    DMHangingProtocol protocol;
    for (int number = 0; number < 4; ++number)
        protocol.AddMonitor(DMHangingProtocolMonitor(false, 1, 1, true));
    protocol.mReportViewerMonitorNumber = 2;
    protocol.RemoveMonitor(3);
    EXPECT_EQ(protocol.mReportViewerMonitorNumber, 2);
    protocol.RemoveMonitor(0);
    EXPECT_EQ(protocol.mReportViewerMonitorNumber, 1);
    protocol.RemoveMonitor(1);
    EXPECT_EQ(protocol.mReportViewerMonitorNumber, 0) << "its own has gone";
}

TEST(DMHangingProtocol, CountsItsMonitors) {
    DMHangingProtocol protocol;
    EXPECT_EQ(protocol.GetName(), "UnNamedHangingProtocol");
    protocol.AddMonitor(DMHangingProtocolMonitor(true, 1, 1, true));
    protocol.AddMonitor(DMHangingProtocolMonitor(false, 1, 2, true));
    EXPECT_EQ(protocol.GetNumberOfMonitors(), 2u);
    EXPECT_EQ(protocol.GetNumberOfEnabledMonitors(), 1u);
    protocol.RemoveMonitor(0);
    EXPECT_EQ(protocol.GetMonitor(0).GetNumberOfViewPorts(), 2u);
    const auto isRefused = ThrowsMessage<DMException>(HasSubstr("HP Monitor index too large.\n"));
    EXPECT_THAT([&] { protocol.GetMonitor(1); }, isRefused);
    EXPECT_THAT([&] { protocol.RemoveMonitor(1); }, isRefused);
}
