#include "Platform/Commands/CommandTarget.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

struct Image {
    int number = 0;
};
struct Mammogram : Image {};

constexpr command::WithObject<Image> showImage{36030};

class Base : public CommandTarget {
public:
    std::vector<std::string> calls;

protected:
    const CommandMap& GetCommandMap() const override {
        static const CommandMap map(CommandTarget::GetCommandMap(), {
                                                                        {57643, &Base::Undo, &Base::OnUpdateUndo},
                                                                        {37090, &Base::FullScreen},
                                                                        {{37231, 37332}, &Base::SelectProtocol},
                                                                        {36016, &Base::IsVisible},
                                                                        {showImage, &Base::ShowImage},
                                                                    });
        return map;
    }

private:
    void Undo() { calls.push_back("undo"); }
    void OnUpdateUndo(CommandState& state) {
        state.text = "Undo Draw Line";
        state.enabled = false;
    }
    void FullScreen() { calls.push_back("full screen"); }
    void SelectProtocol(unsigned id) { calls.push_back("protocol " + std::to_string(id - 37231)); }
    bool IsVisible() { return false; }
    void ShowImage(const Image& image) { calls.push_back("image " + std::to_string(image.number)); }
};

class Derived : public Base {
protected:
    const CommandMap& GetCommandMap() const override {
        static const CommandMap map(Base::GetCommandMap(), {
                                                               {37090, &Derived::OwnFullScreen},
                                                               {57665, nullptr, &Derived::OnUpdateExit},
                                                           });
        return map;
    }

private:
    void OwnFullScreen() { calls.push_back("own full screen"); }
    void OnUpdateExit(CommandState& state) { state.checked = true; }
};

} // namespace

TEST(CommandTarget, FindsHandlersOfSingleCommandsAndRanges) {
    Derived target;
    EXPECT_TRUE(target.OnCmdMsg(57643));
    EXPECT_TRUE(target.OnCmdMsg(37231));
    EXPECT_TRUE(target.OnCmdMsg(37332));
    EXPECT_FALSE(target.OnCmdMsg(37333));
    EXPECT_TRUE(target.OnCmdMsg(37090)) << "A derived class replaces commands of its base.";
    EXPECT_EQ(target.calls, (std::vector<std::string>{"undo", "protocol 0", "protocol 101", "own full screen"}));
}

TEST(CommandTarget, TheApplicationAnswersWhatTheHandlerAnswersAndGetsTheObjectOfACommand) {
    Derived application;
    CommandTarget* const former = SetApplicationTarget(&application);
    Mammogram image{7};
    EXPECT_FALSE(RunApplicationCommand(36016));
    EXPECT_TRUE(RunApplicationCommand(showImage, image));
    EXPECT_FALSE(RunApplicationCommand(showImage.id)) << "Nobody can carry it out without an image.";
    EXPECT_EQ(application.calls, std::vector<std::string>{"image 7"});
    SetApplicationTarget(former);
}

TEST(CommandTarget, StateComesFromTheUpdateHandlerElseFromWhetherThereIsAHandler) {
    Derived target;
    const CommandState undo = GetCommandState(target, 57643);
    EXPECT_FALSE(undo.enabled);
    EXPECT_EQ(undo.text, "Undo Draw Line");
    EXPECT_TRUE(GetCommandState(target, 37090).enabled);
    EXPECT_FALSE(GetCommandState(target, 39015).enabled);
    EXPECT_EQ(GetCommandState(target, 57665).checked, true);
    EXPECT_TRUE(target.calls.empty()) << "Asking for the state carries nothing out.";
}
