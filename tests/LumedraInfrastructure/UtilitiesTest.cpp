#include "LumedraInfrastructure/Errors/DMPerformanceTracker.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "LumedraInfrastructure/Values/DMDicomDateTime.h"
#include "LumedraInfrastructure/Values/DMLocalIP.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "LumedraInfrastructure/Values/UniqueNumberGenerator.h"
#include "Support/CommaLocale.h"
#include "Support/Sandbox.h"

#include <arpa/inet.h>
#include <cmath>
#include <cstring>
#include <gmock/gmock.h>
#include <net/if.h>
#include <regex>
#include <set>
#include <sys/ioctl.h>
#include <thread>
#include <unistd.h>

TEST(Numbers, HaveAFullStopUnderEveryLocale) {
    const test::CommaLocale locale;
    EXPECT_EQ(FormatNumber(-0.25), "-0.250000");
    EXPECT_EQ(FormatNumber(1234.567, 1), "1234.6");
    EXPECT_EQ(FormatNumber(1e300).size(), 308);
    EXPECT_EQ(FormatExactly(-0.1), "-0.1");
    EXPECT_EQ(FormatExactly(100000), "100000");
    EXPECT_EQ(LeadingNumber(FormatExactly(std::sqrt(2))), std::sqrt(2));
    EXPECT_EQ(LeadingNumber(FormatExactly(-5e-324)), -5e-324);
    EXPECT_EQ(LeadingNumber(" +12.5e1 mm"), 125);
    EXPECT_EQ(LeadingNumber("40,5"), 40);
    EXPECT_EQ(LeadingNumber("mm"), 0);
    EXPECT_EQ(LeadingInteger("-17px"), -17);
    EXPECT_EQ(LeadingInteger(" "), 0);
}

TEST(DMPerformanceTracker, ReportsWhatWasMeasured) {
    DMPerformanceTracker tracker("Render");
    tracker.Stop();
    EXPECT_EQ(tracker.GetReport(), "Render total time: 0\t executed 0 times\taverage time: 0\n");

    for (const int milliseconds : {1, 2, 2, 3}) {
        tracker.Start();
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        tracker.Stop();
    }
    const auto report = tracker.GetReport();
    std::smatch numbers;
    ASSERT_TRUE(std::regex_match(report, numbers,
                                 std::regex("Render total time: (\\d+)\t executed 4 times\taverage time: (\\d+)\n")));
    const int total = std::stoi(numbers[1]);
    EXPECT_GE(total, 8);
    EXPECT_EQ(std::stoi(numbers[2]), (total + 2) / 4); // half a one is rounded up
}

TEST(DMDicomDateTime, OrdersByDateThenTimeWhateverTheMarks) {
    EXPECT_EQ(DMDicomDateTime("20040115", "1015"), DMDicomDateTime("2004.01.15", "10:15:00"));
    EXPECT_EQ(DMDicomDateTime("20040115999", "101530.7599"), DMDicomDateTime("20040115", "101530.75"));

    const std::vector<DMDicomDateTime> ascending{
        {"", "NULL"},
        {"", "1200"},
        {"2004", ""},
        {"20040115", "NULL"},
        {"20040115", "1015"},
        {"20040115", "101530"},
        {"20040115", "101530.75"},
        {"20040116", ""},
    };
    EXPECT_TRUE(std::ranges::is_sorted(ascending));
    EXPECT_EQ(std::ranges::adjacent_find(ascending), ascending.end());
}

TEST(UniqueNumberGenerator, NumbersOfOneMomentDiffer) {
    std::set<std::int32_t> numbers;
    for (int call = 0; call < 42; ++call)
        numbers.insert(UniqueNumberGenerator::Next());
    EXPECT_EQ(numbers.size(), 42);
}

TEST(DMLocalIP, NamesTheAddressesThatOthersSee) {
    if (!test::HasOwnNetwork())
        GTEST_SKIP() << "it would change the network of this machine";
    DMLocalIP alone; // a test has nothing but loopback
    EXPECT_FALSE(alone.Next());

    ifreq second{};
    std::strcpy(second.ifr_name, "lo:1");
    auto& address = reinterpret_cast<sockaddr_in&>(second.ifr_addr);
    address.sin_family = AF_INET;
    inet_pton(AF_INET, "10.1.2.3", &address.sin_addr);
    const int control = socket(AF_INET, SOCK_DGRAM, 0);
    ASSERT_EQ(ioctl(control, SIOCSIFADDR, &second), 0);
    DMLocalIP addresses;
    EXPECT_TRUE(addresses.Next());
    EXPECT_EQ(addresses.GetAddress(), "10.1.2.3");
    EXPECT_FALSE(addresses.Next());

    second.ifr_flags = 0; // which takes it away again
    EXPECT_EQ(ioctl(control, SIOCSIFFLAGS, &second), 0);
    EXPECT_FALSE(DMLocalIP().Next());
    close(control);
}

TEST(Conversions, RoundHalvesAwayFromZeroAndEveryEdge) {
    EXPECT_EQ(PointFToPoint({2.5f, -2.5f}), (POINT{3, -3}));
    EXPECT_EQ(RectFToRect({1.5f, -1.5f, 1.0f, 1.0f}), (RECT{2, -2, 3, -1}));
    EXPECT_EQ(RectToRectF({1, 2, 4, 8}), (RectF{1, 2, 3, 6}));
}
