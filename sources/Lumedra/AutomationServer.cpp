#include "Lumedra/AutomationServer.h"

#include "Integration/PacsConnect/DMCommandLineParser.h"
#include "Integration/PacsConnect/DMPCASpeechStarter.h"
#include "Lumedra/DMViewerManager.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/UserWait.h"

#include <QCoreApplication>

#include <iostream>

namespace {

constexpr const char* busName = "org.lumedra.Workstation";
constexpr const char* objectPath = "/org/lumedra/Workstation";

// Programs call these, too, but nothing depends on what they do.
std::vector<platform::DBusMethod> GetMethodsWithoutEffect() {
    return {
        {"CreateObject", "i", "i"},
        {"DeleteObject", "i", ""},
        {"SetObjectInt", "iiii", ""},
        {"GetObjectInt", "iii", "i"},
        {"GetObjectString", "iii", "s"},
        {"SetObjectString", "iiis", ""},
        {"ObjectAction", "iii", "i"},
        {"Advise", "", ""},
        {"Unadvise", "", ""},
        {"CreateDicomObject", "", "i"},
        {"ReadDicomObject", "s", "i"},
        {"SetDicomObjectElementLong", "iiii", ""},
        {"GetDicomObjectElementLong", "iii", "i"},
        {"SetDicomObjectElementString", "iiis", ""},
        {"GetDicomObjectElementString", "iii", "s"},
        {"AddDicomObjectElementObject", "iiii", ""},
        {"GetDicomObjectElementObject", "iiii", "i"},
        {"SetDicomObjectElementDataFromFile", "iiisii", ""},
        {"SaveDicomObjectElementDataToFile", "iiis", ""},
        {"SaveDicomObject", "is", ""},
        {"DestroyDicomObject", "i", ""},
        {"GetLastError", "", "i"},
        {"CreateMessage", "i", "i"},
        {"SendMessage", "iii", ""},
        {"SendMessageAndObject", "iiii", ""},
        {"ReceiveMessage", "ii", "i"},
        {"DeleteMessage", "i", ""},
        {"SetMessageEventMask", "ii", ""},
        {"GetMessageEventMask", "i", "i"},
        {"GetMessageLong", "ii", "i"},
        {"SetMessageLong", "iii", ""},
        {"GetMessageString", "ii", "s"},
        {"SetMessageString", "iis", ""},
        {"AddGetMessageRequest", "iii", ""},
        {"HasMessageOptionalItem", "ii", "i"},
        {"GetAcceptedPresentationContextID", "is", "i"},
        {"GetDicomElementString", "ii", "s"},
        {"SetDicomElementString", "iis", ""},
        {"GetDicomElementLong", "ii", "i"},
        {"SetDicomElementLong", "iii", ""},
        {"GetDicomObjectLong", "iii", "i"},
        {"AddDicomObjectLong", "iii", ""},
        {"AddEmptyElement", "ii", ""},
        {"LogLine", "s", ""},
        {"LogDumpObject", "i", ""},
        {"LogDumpMessage", "i", ""},
        {"LogDumpQueue", "i", ""},
        {"GetDicomObjectElementCount", "i", "i"},
        {"GetTagOfDicomObjectElementAtIndex", "ii", "i"},
        {"GetElementVR", "i", "s"},
        {"GetDicomObjectElementLength", "ii", "i"},
        {"GetElementDescription", "i", "s"},
        {"WindowLevel", "iii", ""},
        {"SendMsg", "ss", "s"},
        {"HasDicomElement", "ii", "i"},
        {"Plugin", "sss", ""},
        {"SendEvent", "iss", ""},
    };
}

// In the window that the user is at, if it has images.
void ShowNextImage(const DMViewerManager& viewerManager) {
    if (platform::IsAnyHandlerWaiting())
        return;
    const std::initializer_list<platform::FrameWindow*> windows{platform::GetMainFrame(),
                                                                viewerManager.GetFirstVisibleImageViewer()};
    const auto hasImages = [](auto* window) { return window && GetCommandState(*window, command::NextImage).enabled; };
    if (const auto* const found = std::ranges::find_if(windows, hasImages); found != windows.end())
        (*found)->GetActions().Execute(command::NextImage);
}

std::string ToText(const QVariant& argument) {
    return argument.toString().toStdString();
}

} // namespace

AutomationServer::AutomationServer() : service(busName, objectPath, GetMethods()) {
    service.Hold();
    if (!service.Start())
        LogTrace(LogLevel::Warn, "There is no session bus, or somebody else has our name there: no information system "
                                 "can call this program.");
}

void AutomationServer::Serve(DMLumedraDoc& newDocument, DMViewerManager& newViewerManager) {
    document = &newDocument;
    viewerManager = &newViewerManager;
    service.Release();
}

void AutomationServer::Refuse() {
    document = nullptr;
    viewerManager = nullptr;
}

std::vector<platform::DBusMethod> AutomationServer::GetMethods() {
    auto methods = GetMethodsWithoutEffect();
    // Archives have to answer in time. Only the radiologist has not: he may be asked whether and what to dictate, when
    // the study is open.
    methods.push_back({.name = "PCACommand",
                       .inputs = "s",
                       .outputs = "i",
                       .handler =
                           [this](const QVariantList& inputs) {
                               return QVariantList{document ? PacsConnectCommand(ToText(inputs[0]), *document)
                                                            : DMErrorCodePacsConnect::LumedraUnknown.GetCode()};
                           },
                       .lateAnswer = {DMErrorCodePacsConnect::OK.GetCode()}});
    methods.push_back({"DictationFinished", "si", "", [this](const QVariantList& inputs) {
                           if (document)
                               DictationFinished(ToText(inputs[0]), inputs[1].toInt(), *document);
                           return QVariantList();
                       }});
    methods.push_back({"Action", "sss", "", [this](const QVariantList& inputs) {
                           if (viewerManager && inputs[0] == "NEXT")
                               ShowNextImage(*viewerManager);
                           return QVariantList();
                       }});
    methods.push_back({"Exit", "", "", [this](const QVariantList&) {
                           if (viewerManager)
                               platform::RunApplicationCommand(command::ExitWithoutQuestion);
                           return QVariantList();
                       }});
    return methods;
}

bool AutomationServer::RegisterAsAsked() {
    const QString lastWord = QCoreApplication::arguments().mid(1).isEmpty() ? "" : QCoreApplication::arguments().last();
    const auto isWord = [&](const char* word) {
        return (lastWord.startsWith('-') || lastWord.startsWith('/')) &&
               lastWord.mid(1).compare(QLatin1String(word), Qt::CaseInsensitive) == 0;
    };
    const bool isWanted = isWord("RegServer");
    if (!isWanted && !isWord("UnregServer"))
        return false;
    const bool isDone =
        isWanted ? platform::RegisterDBusService(busName, QCoreApplication::applicationFilePath().toStdString())
                 : platform::UnregisterDBusService(busName);
    if (!isDone)
        std::cerr << "The file that tells the session bus of Lumedra could not be changed.\n";
    return true;
}
