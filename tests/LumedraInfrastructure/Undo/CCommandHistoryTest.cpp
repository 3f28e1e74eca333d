#include "LumedraInfrastructure/Undo/CCommandHistory.h"

#include "LumedraInfrastructure/Undo/DMReversableCommand.h"

#include <functional>
#include <gtest/gtest.h>
#include <stdexcept>

namespace {

// Notes what is done to it: "+A" and "-A".
class NotedCommand : public CCommand {
public:
    NotedCommand(std::string name, std::string& notes) : CCommand(std::move(name)), notes(notes) {}
    ~NotedCommand() override { notes += "~" + GetDescription(); }
    void Execute() override { notes += "+" + GetDescription(); }
    void Unexecute() override { notes += "-" + GetDescription(); }

private:
    std::string& notes;
};

class Flip : public DMReversableCommand {
public:
    explicit Flip(std::function<void()> action) : DMReversableCommand("Flip"), action(std::move(action)) {}
    void Unexecute() override { action(); }

private:
    std::function<void()> action;
};

} // namespace

TEST(CCommandHistory, NewCommandDropsWhatWasUndone) {
    std::string notes;
    CCommandHistory history;
    history.Undo();
    history.Redo();
    history.Execute(std::make_unique<NotedCommand>("A", notes));
    history.Execute(std::make_unique<NotedCommand>("B", notes));
    history.Undo();
    EXPECT_EQ(history.GetUndoText(), "A");
    EXPECT_EQ(history.GetRedoText(), "B");

    history.Execute(std::make_unique<NotedCommand>("C", notes));
    EXPECT_EQ(notes, "+A+B-B+C~B");
    EXPECT_EQ(history.GetCount(), 2);
    EXPECT_EQ(history.GetRedoCount(), 0);
    EXPECT_EQ(history.GetRedoText(), "");

    history.Undo();
    history.Undo();
    history.Redo();
    EXPECT_EQ(notes, "+A+B-B+C~B-C-A+A");
    history.Clear();
    EXPECT_EQ(history.GetCount() + history.GetRedoCount(), 0);
}

TEST(CCommandHistory, ReversableCommandActsEachTime) {
    int flips = 0;
    CCommandHistory history;
    history.Execute(std::make_unique<Flip>([&] { ++flips; }));
    history.Undo();
    history.Redo();
    EXPECT_EQ(flips, 3);
    EXPECT_EQ(history.GetCount(), 1);
}

TEST(CCommandHistory, CommandThatFailsStaysWhereItWas) {
    bool fails = false;
    CCommandHistory history;
    history.Execute(std::make_unique<Flip>([&] {
        if (fails)
            throw std::runtime_error("no");
    }));
    fails = true;
    EXPECT_THROW(history.Undo(), std::runtime_error);
    EXPECT_EQ(history.GetCount(), 1);
    EXPECT_EQ(history.GetRedoCount(), 0);
}

TEST(CCommandHistory, MayBeClearedByWhatACommandDoes) {
    CCommandHistory history;
    history.Execute(std::make_unique<Flip>([&] { history.Clear(); }));
    history.Undo();
    EXPECT_EQ(history.GetCount(), 0);
    EXPECT_EQ(history.GetRedoCount(), 0);
}
