#include "Integration/Dictation/SpeechFactory.h"

#include "Integration/Dictation/DMSelectionLindmoor.h"
#include "Integration/Dictation/DMSelectionOstvale.h"
#include "Integration/Dictation/DMSelectionQvarn.h"
#include "Integration/Dictation/DMSelectionRefreshWorkListOption.h"
#include "Integration/Dictation/DMSpeechMessage.h"
#include "Integration/Dictation/DictationSystems.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/FrameWindow.h"

namespace {

template <class Behaviour>
std::unique_ptr<DMSelection> MakeBehaviour(DMLumedraDoc& document) {
    return std::make_unique<Behaviour>(document);
}

struct BehaviourChoice {
    const char* trace;
    std::unique_ptr<DMSelection> (*make)(DMLumedraDoc& document);
};
constexpr int startedByInformationSystem = 2;
constexpr BehaviourChoice behaviours[] = {
    {"Normal behavior", MakeBehaviour<DMSelection>},
    {"Ostvale behavior", MakeBehaviour<DMSelectionOstvale>},
    {"Lindmoor behavior", MakeBehaviour<DMSelectionLindmoor>},
    {"Qvarn behavior", MakeBehaviour<DMSelectionQvarn>},
    {"Brenmark behavior", MakeBehaviour<DMSelectionRefreshWorkListOption>},
};
static_assert(std::size(behaviours) == DMSpeechConfiguration::highestBehaviour + 1);

template <class System>
std::shared_ptr<DMSpeechSystem> MakeSystem(DMSelection& selection, DMLumedraDoc& document) {
    return std::make_shared<System>(selection, document);
}

struct SystemChoice {
    const char* type;
    int version; // 0: any
    const char* trace;
    std::shared_ptr<DMSpeechSystem> (*make)(DMSelection& selection, DMLumedraDoc& document);
};
constexpr SystemChoice systems[] = {
    {"NONE", 0, "no speeh system", MakeSystem<DMSpeechSystemNone>},
    {"G2", 2, "G2 version2 system", MakeSystem<DMSpeechSystemG2Version2>},
    {"G2", 3, "G2 version3 system", MakeSystem<DMSpeechSystemG2Version3>},
    {"DICTAPHONE", 0, "Dictaphone system", MakeSystem<DMSpeechSystemDictaphone>},
    {"INS", 0, "INS system", MakeSystem<DMSpeechSystemINS>},
    {"TEST", 0, "Test system", MakeSystem<DMSpeechSystemTest>},
};

} // namespace

std::optional<DMSpeechConfiguration> ReadSpeechSettings() {
    DMSpeechConfiguration configuration;
    const std::string undecided = configuration.type;
    std::ignore = DMSpeechSetting(configuration).Load();
    return configuration.type == undecided ? std::nullopt : std::optional(configuration);
}

int ProbeG2Version() {
    std::string version;
    std::string versie; // as older products call it
    ReadMachineString("Version", "update", "SOFTWARE\\G2Speech\\g2flow\\", version);
    ReadMachineString("Versie", "update", "SOFTWARE\\G2Speech\\g2flow\\", versie);
    return version == "2.2" || versie == "2.2" ? 2 : 3;
}

DMSpeechSystem* SpeechFactory::GetSpeechSystem() {
    auto configuration = ReadSpeechSettings();
    if (!configuration) {
        platform::FrameWindow* const window = platform::GetMainFrame();
        if (!window)
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "Viewer is invalid.\n");
        window->OnCmdMsg(command::ConfigureDictation);
        configuration = ReadSpeechSettings();
    }
    const DMSpeechConfiguration wanted = configuration.value_or(DMSpeechConfiguration());
    if (!system || wanted != used) {
        system.reset();
        MakeSpeechSystem(wanted);
        used = wanted;
    }
    return system.get();
}

void SpeechFactory::MakeSpeechSystem(const DMSpeechConfiguration& configuration) {
    const bool isStartedElsewhere = configuration.behaviour == startedByInformationSystem;
    const std::string type = isStartedElsewhere ? "NONE" : configuration.type;
    if (type == "NO_SPEECH_SYSTEM")
        return DMSpeechMessage::Trace("No speech configured");
    const auto choice = std::ranges::find_if(systems, [&](const SystemChoice& candidate) {
        return candidate.type == type && (candidate.version == 0 || candidate.version == ProbeG2Version());
    });
    if (choice == std::end(systems)) {
        platform::ShowMessageBox("There is no dictation without a dictation system.\n"
                                 "Choose one with \"Dictation system\" in the menu \"Configuration\".");
        return;
    }
    const BehaviourChoice& behaviour = behaviours[configuration.behaviour];
    DMSpeechMessage::Trace(behaviour.trace);
    selection = behaviour.make(document);
    DMSpeechMessage::Trace(choice->trace);
    system = choice->make(*selection, document);
}
