#pragma once

#include "Integration/PacsConnect/DMErrorCodePacsConnect.h"
#include "Platform/CommandIds.h"

#include <set>

// What an information system wants done to the program and its windows. Of several wishes only one is carried out.
class DMPCAGUI {
public:
    void RequestExit() { commands.insert(command::ExitWithoutQuestion); }
    void RequestHideViewers() { commands.insert(command::CloseImages); }
    void RequestLock() { commands.insert(command::StartLockedMode); }
    void RequestUnlock() { commands.insert(command::EndLockedMode); }
    void RequestMinimise() { commands.insert(command::MinimiseImageViewers); }
    void RequestRestore() { commands.insert(command::RestoreImageViewers); }

    bool IsAnyRequested() const { return !commands.empty(); }
    unsigned GetCommand() const; // the one that is carried out; 0 when there is none
    DMErrorCode Execute() const;

private:
    std::set<unsigned> commands;
};
