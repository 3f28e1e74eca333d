#include "Integration/PacsConnect/DMCommandLineParser.h"

#include "Integration/PacsConnect/PacsConnectOrder.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"

#include <map>

using namespace std::chrono_literals;

namespace {

using Result = DMErrorCodePacsConnect;

constexpr std::size_t mostAccessionNumbers = 100;
constexpr auto answerTime = 20s; // who calls over the session bus waits for 25

struct Command {
    explicit Command(DMLumedraDoc& document) : document(document), order(document) {}

    DMLumedraDoc& document;
    PacsConnectOrder order;
    // When the information system wants to know
    bool isLoadingImages = false;
    bool haveImagesFailed = false; // all of them
};

struct Option {
    std::string text; // all of it, as "-aA123"
    std::string value = text.substr(2);
};

DMErrorCode AddAccessionNumber(Command& command, const Option& option) {
    auto& numbers = command.order.connection.accessionNumbers;
    if (numbers.size() == mostAccessionNumbers)
        return Result::AccessionNumbersOverflow;
    if (option.value.empty())
        return Result::AccessionNumberEmpty;
    numbers.push_back(option.value);
    command.order.opensStudies = true;
    return Result::OK;
}

DMErrorCode SetPatientId(Command& command, const Option& option) {
    auto& patientId = command.order.connection.patientId;
    if (!patientId.empty())
        return Result::PatientIDOverflow;
    if (option.value.empty())
        return Result::PatientIDEmpty;
    patientId = option.value;
    command.order.opensStudies = true;
    return Result::OK;
}

DMErrorCode AddWorkList(Command& command, const Option& option) {
    if (option.value.empty())
        return Result::PatientIDEmpty;
    command.order.workLists.push_back(option.text);
    command.order.opensStudies = false; // unless more options want it
    return Result::OK;
}

DMErrorCode SetLock(Command& command, const Option& option) {
    constexpr unsigned lockOption = 4017;
    if (option.value.empty())
        return Result::SyntaxError;
    if (option.text == platform::LoadString(lockOption))
        command.order.windowActions.RequestLock();
    else
        command.order.windowActions.RequestUnlock();
    return Result::OK;
}

DMErrorCode AddToOpenStudies(Command& command, const Option&) {
    command.order.connection.addToOpenStudies = command.order.opensStudies = true;
    return Result::OK;
}

DMErrorCode AskForImages(Command& command, const Option&) {
    command.isLoadingImages = !command.document.AreImagesShown();
    command.haveImagesFailed =
        command.document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Included).empty();
    return Result::OK;
}

DMErrorCode RefuseWithHelp(Command&, const Option&) {
    return Result::HelpRequest;
}

using Handler = std::function<DMErrorCode(Command&, const Option&)>;

Handler SetFlag(bool DMPacsConnection::*flag) {
    return [=](Command& command, const Option&) {
        command.order.connection.*flag = true;
        return Result::OK;
    };
}

Handler SetDictationText(std::string DMPCASpeechStarter::*text) {
    return [=](Command& command, const Option& option) {
        if (!option.value.empty())
            command.order.speechStarter.*text = option.text;
        return Result::OK;
    };
}

Handler Request(void (DMPCAGUI::*action)()) {
    return [=](Command& command, const Option&) {
        (command.order.windowActions.*action)();
        return Result::OK;
    };
}

DMErrorCode StartDictation(Command& command, const Option&) {
    command.order.startsDictation = true;
    return Result::OK;
}

const std::map<char, Handler>& GetHandlers() {
    static const std::map<char, Handler> handlers{
        {'a', AddAccessionNumber},
        {'b', AskForImages},
        {'c', SetDictationText(&DMPCASpeechStarter::firstText)},
        {'d', SetDictationText(&DMPCASpeechStarter::secondText)},
        {'e', Request(&DMPCAGUI::RequestExit)},
        {'h', RefuseWithHelp},
        {'i', Request(&DMPCAGUI::RequestHideViewers)},
        {'l', SetLock},
        {'m', AddToOpenStudies},
        {'n', Request(&DMPCAGUI::RequestMinimise)},
        {'p', SetPatientId},
        {'r', SetFlag(&DMPacsConnection::mostRecentStudy)},
        {'s', SetFlag(&DMPacsConnection::silent)},
        {'t', StartDictation},
        {'v', SetFlag(&DMPacsConnection::relevantPriors)},
        {'w', SetFlag(&DMPacsConnection::showWorkList)},
        {'x', Request(&DMPCAGUI::RequestRestore)},
        {'z', AddWorkList},
    };
    return handlers;
}

DMErrorCode Take(Command& command, const std::string& option) {
    if (!option.starts_with('-'))
        return Result::MissingMinusSign;
    const auto handler = option.size() > 1 ? GetHandlers().find(option[1]) : GetHandlers().end();
    return handler == GetHandlers().end() ? Result::SyntaxError : handler->second(command, {option});
}

} // namespace

int PacsConnectCommand(const std::string& command, DMLumedraDoc& document) {
    return ParsePacsConnectCommand(command, document).GetCode();
}

DMErrorCode ParsePacsConnectCommand(const std::string& text, DMLumedraDoc& document) {
    LogTrace(LogLevel::Debug, "PacsConnectApi command received: " + text + "\n");
    const auto options = SplitPacsConnectCommand(text);
    if (options.empty())
        return Result::NoParameters;
    Command command(document);
    command.order.connection.deadline = DMPacsConnection::Clock::now() + answerTime;
    for (const auto& option : options)
        if (const DMErrorCode result = Take(command, option); !(result == Result::OK))
            return result;
    const DMErrorCode result = command.order.IsEmpty() ? Result::OK : command.order.Execute();
    LogTrace(LogLevel::Debug, "PacsConnectApi command resulted in: " + result.GetText() + "\n");
    if (command.isLoadingImages)
        return Result::LoadingImages;
    return command.haveImagesFailed && !command.order.opensStudies ? Result::LumedraUnknown : result;
}

std::vector<std::string> SplitPacsConnectCommand(const std::string& command) {
    std::vector<std::string> options;
    for (std::string rest = command; !rest.empty();) {
        const auto endOfXml = rest.starts_with("-z") ? rest.rfind('>') : rest.npos;
        const auto end = rest.find(" -", endOfXml == rest.npos ? 0 : endOfXml);
        const bool isLast = end == rest.npos || end == 0;
        options.push_back(isLast ? rest : rest.substr(0, end));
        rest.erase(0, isLast ? rest.npos : end + 1);
    }
    return options;
}
