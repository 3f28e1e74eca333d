#pragma once

#include <string>

// An action that the user can take back. CCommandHistory runs it and keeps it.
class CCommand {
public:
    // The description stands behind "Undo " and "Redo " in the menu.
    explicit CCommand(std::string description) : description(std::move(description)) {}
    virtual ~CCommand() = default;

    virtual void Execute() = 0; // also when the action is done again
    virtual void Unexecute() = 0;
    virtual bool IsThere() const { return true; } // to be taken back; something else may have done so
    virtual bool IsSeen() const { return true; }  // whether the user sees what it changes

    const std::string& GetDescription() const { return description; }

private:
    std::string description;
};
