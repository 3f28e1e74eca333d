#include "LumedraInfrastructure/CCommandHistory.h"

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

void CCommandHistory::Undo() {
    RunTop(&CCommand::Unexecute, undoStack, redoStack);
}

void CCommandHistory::Redo() {
    RunTop(&CCommand::Execute, redoStack, undoStack);
}

// The command is on neither stack while it runs, because what it changes may lead to Clear.
void CCommandHistory::RunTop(void (CCommand::*action)(), Stack& from, Stack& to) {
    if (from.empty())
        return;
    auto command = std::move(from.back());
    from.pop_back();
    try {
        (*command.*action)();
    } catch (...) {
        from.push_back(std::move(command));
        throw;
    }
    to.push_back(std::move(command));
}

std::string CCommandHistory::GetUndoText() const {
    return undoStack.empty() ? std::string() : undoStack.back()->GetDescription();
}

std::string CCommandHistory::GetRedoText() const {
    return redoStack.empty() ? std::string() : redoStack.back()->GetDescription();
}

void CCommandHistory::Clear() {
    undoStack.clear();
    redoStack.clear();
}
