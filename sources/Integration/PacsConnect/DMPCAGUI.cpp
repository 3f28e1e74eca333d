#include "Integration/PacsConnect/DMPCAGUI.h"

#include "Platform/Commands/CommandTarget.h"

unsigned DMPCAGUI::GetCommand() const {
    for (const unsigned id : mostImportantFirst)
        if (commands.contains(id))
            return id;
    return 0;
}

DMErrorCode DMPCAGUI::Execute() const {
    return IsAnyRequested() && platform::RunApplicationCommand(GetCommand()) ? DMErrorCodePacsConnect::OK
                                                                             : DMErrorCodePacsConnect::LumedraUnknown;
}
