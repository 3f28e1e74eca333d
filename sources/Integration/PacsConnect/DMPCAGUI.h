#pragma once

#include "Integration/PacsConnect/DMErrorCodePacsConnect.h"
#include "Platform/Commands/ApplicationCommandIds.h"

#include <algorithm>
#include <set>

// What an information system wants done to the program and its windows. Of several wishes only one is carried out.
class DMPCAGUI {
public:
    void RequestExit() { Request<command::ExitWithoutQuestion>(); }
    void RequestHideViewers() { Request<command::CloseImages>(); }
    void RequestLock() { Request<command::StartLockedMode>(); }
    void RequestUnlock() { Request<command::EndLockedMode>(); }
    void RequestMinimise() { Request<command::MinimiseImageViewers>(); }
    void RequestRestore() { Request<command::RestoreImageViewers>(); }

    bool IsAnyRequested() const { return !commands.empty(); }
    unsigned GetCommand() const; // the one that is carried out; 0 when there is none
    DMErrorCode Execute() const;

private:
    static constexpr unsigned mostImportantFirst[] = {command::ExitWithoutQuestion, command::StartLockedMode,
                                                      command::EndLockedMode,       command::MinimiseImageViewers,
                                                      command::RestoreImageViewers, command::CloseImages};
    template <unsigned command>
    void Request() {
        static_assert(std::ranges::count(mostImportantFirst, command) == 1, "It would never be carried out.");
        commands.insert(command);
    }

    std::set<unsigned> commands;
};
