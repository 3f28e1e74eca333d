#include "LumedraInfrastructure/Undo/CCommandHistory.h"

#include <algorithm>
#include <functional>

CCommandHistory& CCommandHistory::Instance() {
    // Never destroyed: commands may hold on to windows, which are gone by then.
    static auto& history = *new CCommandHistory;
    return history;
}

void CCommandHistory::Execute(std::unique_ptr<CCommand> command) {
    command->Execute();
    AddCommand(std::move(command));
}

int CCommandHistory::AddCommand(std::unique_ptr<CCommand> command) {
    redoStack.clear();
    undoStack.push_back(std::move(command));
    return GetCount();
}

const CCommand* CCommandHistory::FindUndone() const {
    const auto latest = std::find_if(undoStack.rbegin(), undoStack.rend(), std::mem_fn(&CCommand::IsThere));
    return latest == undoStack.rend() ? nullptr : latest->get();
}

void CCommandHistory::Undo() {
    while (!undoStack.empty() && !undoStack.back()->IsThere())
        undoStack.pop_back();
    RunTop(&CCommand::Unexecute, undoStack, redoStack);
}

void CCommandHistory::Redo() {
    RunTop(&CCommand::Execute, redoStack, undoStack);
}

// The command is on neither stack while it runs, because what it changes may lead to Clear. Then it has to go as well.
void CCommandHistory::RunTop(void (CCommand::*action)(), Stack& from, Stack& to) {
    if (from.empty())
        return;
    auto command = std::move(from.back());
    from.pop_back();
    const int clearsBefore = clears;
    const auto keepIn = [&](Stack& stack) {
        if (clears == clearsBefore)
            stack.push_back(std::move(command));
    };
    try {
        (*command.*action)();
    } catch (...) {
        keepIn(from);
        throw;
    }
    keepIn(to);
}

std::string CCommandHistory::GetUndoText() const {
    return FindUndone() ? FindUndone()->GetDescription() : std::string();
}

std::string CCommandHistory::GetRedoText() const {
    return redoStack.empty() ? std::string() : redoStack.back()->GetDescription();
}

void CCommandHistory::Clear() {
    ++clears;
    undoStack.clear();
    redoStack.clear();
}
