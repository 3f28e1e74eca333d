#include "ImageViewer/VideoOutputs/DMDirectDrawVideoOutput.h"

#include "ImageViewer/VideoOutputs/MemoryDirectDraw.h"
#include "ImageViewer/VideoOutputs/SmallFrame.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <QWidget>

#include <gtest/gtest.h>

namespace {

constexpr RECT client{0, 0, 200, 100};

class DirectDrawTest : public testing::Test {
protected:
    DirectDrawTest() {
        window.setGeometry(30, 40, 200, 100);
        card.screen.fill(Qt::magenta);
    }

    std::unique_ptr<DMDirectDrawVideoOutput> MakeOutput(bool onPrimaryMonitor = true) {
        auto output = std::make_unique<DMDirectDrawVideoOutput>(window, onPrimaryMonitor);
        output->SetScale(2, 1);
        output->CreateBackBuffer(client);
        return output;
    }

    // A frame of one shade, stretched over the whole window
    void Draw(DMVideoOutput& output, int shade, SIZE size = {50, 25}) {
        output.DrawBitmap(MakeFrame(size.cx, size.cy, 1, [=](int, int) { return shade; }), client);
        Present(output);
    }

    void Present(DMVideoOutput& output) {
        QImage nothing(1, 1, QImage::Format_RGB32);
        QPainter painter(&nothing);
        output.Present(painter, client);
    }

    int GetShade(int x, int y) const { return qGreen(card.screen.pixel(x, y)); }

    MemoryDirectDraw card;
    QWidget window;
};

} // namespace

TEST(DMDirectDrawVideoOutput, IsNotValidWithoutDriver) {
    QWidget window;
    EXPECT_FALSE(DMDirectDrawVideoOutput(window, true).IsValid());
    MemoryDirectDraw card;
    EXPECT_TRUE(DMDirectDrawVideoOutput(window, true).IsValid());
    card.hasHardware = false;
    EXPECT_FALSE(DMDirectDrawVideoOutput(window, true).IsValid());
}

TEST_F(DirectDrawTest, ShowsTheBackBufferWhereTheWindowIs) {
    const auto output = MakeOutput();
    Draw(*output, 77);
    EXPECT_EQ(GetShade(30, 40), 77);
    EXPECT_EQ(GetShade(229, 139), 77);
    EXPECT_EQ(card.screen.pixelColor(230, 139), Qt::magenta);
    EXPECT_EQ(card.screen.pixelColor(29, 40), Qt::magenta);

    window.move(1700, 50); // 100 pixels into the second monitor
    Draw(*MakeOutput(false), 88);
    EXPECT_EQ(GetShade(100, 50), 88);
    EXPECT_EQ(GetShade(299, 149), 88);
}

TEST_F(DirectDrawTest, KeepsTheSurfaceOfFramesOfOneSize) {
    const auto output = MakeOutput();
    Draw(*output, 1);
    const int count = card.surfaceCount;
    Draw(*output, 2);
    EXPECT_EQ(card.surfaceCount, count);
    EXPECT_EQ(GetShade(100, 100), 2);
}

TEST_F(DirectDrawTest, FramesTooLargeForTheCardAreScaledBefore) {
    card.videoMemory = 200 * 100;
    const auto output = MakeOutput();
    Draw(*output, 50, {1000, 900});
    EXPECT_NEAR(GetShade(100, 100), 50, 1);
    output->ReleaseScaledBitmap();
    Draw(*output, 60, {2000, 2000}); // larger than the monitor
    EXPECT_NEAR(GetShade(100, 100), 60, 1);

    card.videoMemory = 100;
    EXPECT_THROW(Draw(*MakeOutput(), 70, {300, 300}), DMException);
    EXPECT_TRUE(MakeOutput()->IsBackBufferValid()) << "in system memory";
    card.systemMemory = 100;
    EXPECT_THROW(MakeOutput(), DMException);
}

TEST_F(DirectDrawTest, WaitsForABusyCardAndRestoresLostSurfaces) {
    const auto output = MakeOutput();
    card.busyCount = 2;
    Draw(*output, 33);
    EXPECT_EQ(GetShade(100, 100), 33);
    card.isLost = true;
    Draw(*output, 44);
    EXPECT_EQ(GetShade(100, 100), 44);
    card.isBroken = true;
    EXPECT_THROW(Present(*output), DMException);
    EXPECT_THROW(output->DrawViewportBorder(0, 2), DMException);
}

TEST_F(DirectDrawTest, ClearsAlsoWithoutHelpOfTheCard) {
    const auto output = MakeOutput();
    for (const bool canFill : {true, false}) {
        Draw(*output, 99);
        card.canFill = canFill;
        output->Clear();
        Present(*output);
        EXPECT_EQ(card.screen.pixelColor(100, 100), Qt::black);
    }
}

TEST(DirectDrawErrors, HaveTexts) {
    EXPECT_EQ(platform::GetDirectDrawErrorText(0x88760005), "The object has already been initialized.");
    EXPECT_EQ(platform::GetDirectDrawErrorText(0x8876023F), "No blitter hardware is present. ");
    EXPECT_EQ(platform::GetDirectDrawErrorText(1), "");
}
