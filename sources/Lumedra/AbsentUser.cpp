#include "Lumedra/AbsentUser.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"

AbsentUser::AbsentUser() : previous(platform::SetMessageBoxPresenter(this)) {}

AbsentUser::~AbsentUser() {
    platform::SetMessageBoxPresenter(previous);
    KeepMissedMessages(missed);
}

int AbsentUser::Show(const platform::MessageBoxRequest& request) {
    LogTrace(LogLevel::Error, "Nobody has read this message: " + request.text);
    missed.push_back(request.text);
    return platform::GetCautiousAnswer(request.buttons);
}
