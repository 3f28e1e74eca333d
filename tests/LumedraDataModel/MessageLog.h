#pragma once

#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include <vector>

// A window that only notes the messages that it gets.
class MessageLog : public platform::MessageReceiver {
public:
    std::vector<unsigned> messages;
    std::vector<bool> wanted; // one for each message
    std::vector<DMDicomTreeElement*> results;
    std::string errorText;

private:
    std::intptr_t OnMessage(const platform::Message& message) override {
        messages.push_back(message.id);
        const auto& data = message.Payload<DMObserverNotificationData>();
        wanted.push_back(data.IsWanted());
        if (message.id == UWM_DOC_RESULT)
            results.push_back(data.element.Get());
        if (message.id == UWM_DOC_ERROR_TEXT)
            errorText = data.text;
        return 0;
    }
};
