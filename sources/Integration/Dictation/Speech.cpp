#include "Integration/Dictation/Speech.h"

#include "Integration/Dictation/DMSpeechMessage.h"
#include "Integration/Dictation/SpeechFactory.h"
#include "Integration/Dictation/SpeechState.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Dialogs/UnawaitedMessageBoxes.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"

#include <QScopeGuard>

#include <deque>

namespace {

// The dictations of a document, one after the other.
class Speech {
public:
    explicit Speech(DMLumedraDoc& document) : factory(document) {}
    ~Speech();

    bool Start(const std::string& commandText);
    void OfferToGiveUp();
    void OnFinished(const std::string& accessionNumber, int resultCode);
    std::optional<DictationPatient> GetPatient() const;

private:
    bool StartUnlessStarting(const std::function<bool()>& start);
    bool MayStart();
    void PostHandleNotices();
    void HandleNotices();

    SpeechFactory factory;
    DMSpeechSystem* system = nullptr; // null until there is a dictation
    bool isStarting = false;          // perhaps the user has a question to answer

    struct FinishedNotice {
        std::string accessionNumber;
        int resultCode;
    };
    std::deque<FinishedNotice> notices; // that have not been looked at yet
};

std::unique_ptr<Speech> speech;

Speech& GetSpeech(DMLumedraDoc& document) {
    if (!speech)
        speech = std::make_unique<Speech>(document);
    return *speech;
}

Speech::~Speech() {
    SetDictationInProgress(false);
    SetDictationCommandFlag(true);
    SetWorkListCommandFlag(true);
}

bool Speech::Start(const std::string& commandText) {
    return StartUnlessStarting([&] {
        if (!MayStart())
            return false;
        system = nullptr; // the former one may go, and the user be told something meanwhile
        system = factory.GetSpeechSystem();
        return system && system->StartDictation(commandText);
    });
}

void Speech::OfferToGiveUp() {
    StartUnlessStarting([this] { return MayStart(); });
}

bool Speech::StartUnlessStarting(const std::function<bool()>& start) {
    if (isStarting)
        return false;
    isStarting = true;
    const auto end = qScopeGuard([this] {
        isStarting = false;
        PostHandleNotices();
    });
    return start();
}

// A dictation system that has crashed never tells that its dictation has ended. The user can give it up.
bool Speech::MayStart() {
    HandleNotices();
    if (!IsDictationInProgress())
        return true;
    const bool isGivenUp = DMSpeechMessage::AskToGiveUp(system->GetDictationPatient().person.Describe());
    HandleNotices(); // perhaps it has ended meanwhile
    if (isGivenUp && IsDictationInProgress())
        system->GiveUpDictation();
    return !IsDictationInProgress();
}

// The dictation system does not wait for what the user is told then, and nothing changes below a step that holds parts
// of the work list.
void Speech::OnFinished(const std::string& accessionNumber, int resultCode) {
    notices.push_back({accessionNumber, resultCode});
    PostHandleNotices();
}

// One that comes during a start may be about it, but not before the dictation system has been called.
void Speech::PostHandleNotices() {
    platform::PostToUserInterfaceThread([] {
        if (!speech || (speech->isStarting && !(speech->system && speech->system->IsAskingUser())))
            return;
        std::optional<platform::UnawaitedMessageBoxes> beside; // the next study, which the information system may open
        if (!platform::IsAnyHandlerWaiting())
            beside.emplace();
        speech->HandleNotices();
    });
}

void Speech::HandleNotices() {
    while (!notices.empty()) {
        const FinishedNotice notice = std::move(notices.front());
        notices.pop_front();
        if (!system && ReadSpeechSettings())
            system = factory.GetSpeechSystem();
        if (system)
            system->HandleDictationFinished(notice.accessionNumber, notice.resultCode);
    }
}

std::optional<DictationPatient> Speech::GetPatient() const {
    const bool isThereOne = system && (isStarting || IsDictationInProgress());
    if (!isThereOne || system->GetDictationPatient().GetStudies().empty())
        return {};
    const DMSpeechPatient& patient = system->GetDictationPatient();
    return DictationPatient{patient.person.id, patient.person.name};
}

} // namespace

bool SpeechStartDictation(DMLumedraDoc& document, const std::string& commandText) {
    return GetSpeech(document).Start(commandText);
}

void SpeechDictationFinished(DMLumedraDoc& document, const std::string& accessionNumber, int resultCode) {
    GetSpeech(document).OnFinished(accessionNumber, resultCode);
}

std::optional<DictationPatient> SpeechGetDictationPatient() {
    return speech ? speech->GetPatient() : std::nullopt;
}

bool CanStartDictation() {
    std::string type;
    DMEasyPersist::ReadString("SPEECH", "TYPE", type, false);
    return SpeechGetDictationPatient() || (IsDictationCommandEnabled() && type != "NO_SPEECH_SYSTEM");
}

void SpeechOfferToGiveUp() {
    platform::PostToUserInterfaceThread([] {
        if (speech)
            speech->OfferToGiveUp();
    });
}

void DeleteSpeech() {
    speech.reset();
}
