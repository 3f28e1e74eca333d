#pragma once

#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/Dialog.h"

// Lets the user choose how much is written to the log.
class DMSetLogLevelDialog : public platform::Dialog {
public:
    explicit DMSetLogLevelDialog(QWidget* parent);

    LogLevel GetLevel() const;
};
