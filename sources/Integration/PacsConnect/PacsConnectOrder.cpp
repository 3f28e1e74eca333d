#include "Integration/PacsConnect/PacsConnectOrder.h"

#include "Integration/Dictation/Speech.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/UnawaitedMessageBoxes.h"
#include "Platform/UserWait.h"

namespace {

// While it waits for an archive, the next order may come.
bool isAnyCarriedOut = false;

struct CarryingOut {
    CarryingOut() { isAnyCarriedOut = true; }
    ~CarryingOut() { isAnyCarriedOut = false; }
};

} // namespace

DMErrorCode PacsConnectOrder::Execute() {
    if (!IsPossible())
        return DMErrorCodePacsConnect::LumedraUnknown;
    const CarryingOut current;
    const platform::UnawaitedMessageBoxes warnings; // the information system waits for the answer
    try {
        return CarryOut();
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        if (!connection.silent)
            platform::ShowMessageBox(exception.GetDescription());
    }
    return DMErrorCodePacsConnect::LumedraUnknown;
}

bool PacsConnectOrder::IsPossible() const {
    const bool replacesImages =
        !workLists.empty() ||
        (windowActions.IsAnyRequested() ? windowActions.GetCommand() == command::CloseImages : opensStudies);
    if (isAnyCarriedOut || (replacesImages && (document.IsWorkListInUse() || platform::IsAnyHandlerWaiting())))
        return false;
    return !startsDictation || !SpeechGetDictationPatient(); // whose images would go
}

DMErrorCode PacsConnectOrder::CarryOut() {
    for (const auto& text : workLists)
        connection.OpenWorkListFromXml(text);
    if (windowActions.IsAnyRequested())
        return windowActions.Execute();
    const auto accessionNumbers = connection.accessionNumbers; // it forgets those that it does not find
    DMErrorCode result = DMErrorCodePacsConnect::OK;
    if (opensStudies)
        result = connection.Execute();
    if (startsDictation && result == DMErrorCodePacsConnect::OK)
        result = speechStarter.Start(accessionNumbers);
    return result;
}
