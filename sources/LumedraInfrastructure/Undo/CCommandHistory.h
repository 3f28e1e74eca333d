#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"

#include <memory>
#include <vector>

// The actions that can be undone and redone, latest last. Belongs to the user-interface thread.
class CCommandHistory {
public:
    static CCommandHistory& Instance();

    // Runs the command and records it. What had been undone can no longer be redone. A command that throws is not
    // recorded, and one that throws while it is undone or redone stays where it was.
    void Execute(std::unique_ptr<CCommand> command);
    int AddCommand(std::unique_ptr<CCommand> command); // records only; returns how many can be undone

    void Undo();
    void Redo();

    // Not what the user would not see.
    bool CanUndo() const { return FindUndone() && FindUndone()->IsSeen(); }
    bool CanRedo() const { return !redoStack.empty() && redoStack.back()->IsSeen(); }
    std::string GetUndoText() const; // empty when there is nothing to undo
    std::string GetRedoText() const;
    int GetCount() const { return static_cast<int>(undoStack.size()); }
    int GetRedoCount() const { return static_cast<int>(redoStack.size()); }

    void Clear();

private:
    using Stack = std::vector<std::unique_ptr<CCommand>>;

    const CCommand* FindUndone() const; // by the next Undo
    void RunTop(void (CCommand::*action)(), Stack& from, Stack& to);

    Stack undoStack;
    Stack redoStack;
    int clears = 0; // how often the history was cleared
};
