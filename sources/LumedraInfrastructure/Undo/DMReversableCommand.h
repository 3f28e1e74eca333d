#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"

// An action that is its own reverse, such as a flip: subclasses perform it in Unexecute.
class DMReversableCommand : public CCommand {
public:
    using CCommand::CCommand;

    void Execute() override { Unexecute(); }
};
