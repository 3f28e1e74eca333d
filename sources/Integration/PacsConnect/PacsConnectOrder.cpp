#include "Integration/PacsConnect/PacsConnectOrder.h"

#include "Integration/Dictation/Speech.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Dialogs/UnawaitedMessageBoxes.h"
#include "Platform/Windows/UserWait.h"

#include <QApplication>
#include <QWidget>

namespace {

// While it waits for an archive, the next order may come.
bool isAnyCarriedOut = false;

struct CarryingOut {
    CarryingOut() { isAnyCarriedOut = true; }
    ~CarryingOut() { isAnyCarriedOut = false; }
};

// Warnings and menus that are about the images before.
void CloseOutdatedWindows() {
    platform::UnawaitedMessageBoxes::CloseAll();
    while (QWidget* const menu = QApplication::activePopupWidget())
        menu->close();
}

} // namespace

DMErrorCode PacsConnectOrder::Execute() {
    if (!IsPossible())
        return DMErrorCodePacsConnect::LumedraUnknown;
    const CarryingOut current;
    if (ReplacesImages())
        CloseOutdatedWindows();
    const platform::UnawaitedMessageBoxes warnings; // the information system waits for the answer
    try {
        return CarryOut();
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        if (!connection.silent)
            platform::ShowMessageBox(exception.GetDescription());
        if (exception.GetErrorCode().GetModule() == DMErrorCodePacsConnect::LumedraUnknown.GetModule())
            return exception.GetErrorCode();
    } catch (const std::bad_alloc&) {
        throw; // nothing goes on after it
    } catch (const std::exception& exception) {
        LogTrace(LogLevel::Error, std::string("A command has failed: ") + exception.what());
    }
    return DMErrorCodePacsConnect::LumedraUnknown;
}

bool PacsConnectOrder::ReplacesImages() const {
    const bool isAboutWindows = windowActions.IsAnyRequested();
    return !workLists.empty() || (isAboutWindows ? windowActions.GetCommand() == command::CloseImages : opensStudies);
}

bool PacsConnectOrder::IsPossible() const {
    if (isAnyCarriedOut || (ReplacesImages() && (document.IsWorkListInUse() || platform::IsAnyHandlerWaiting())))
        return false;
    if (!startsDictation || !SpeechGetDictationPatient())
        return true;
    SpeechOfferToGiveUp(); // perhaps nobody will ever tell its end
    return false;
}

DMErrorCode PacsConnectOrder::CarryOut() {
    for (const auto& text : workLists)
        connection.OpenWorkListFromXml(text);
    if (windowActions.IsAnyRequested())
        return windowActions.Execute();
    DMErrorCode result = DMErrorCodePacsConnect::OK;
    if (opensStudies)
        result = connection.Execute();
    if (startsDictation && result == DMErrorCodePacsConnect::OK)
        result = speechStarter.Start(connection.accessionNumbers);
    return result;
}
