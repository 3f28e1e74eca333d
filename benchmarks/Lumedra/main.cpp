#include "Crowd.h"
#include "InformationSystem.h"
#include "LongDay.h"
#include "OpenStudy.h"
#include "Platform/System/Memory.h"
#include "Platform/Windows/Application.h"
#include "Responsiveness.h"
#include "SteadySpeed.h"
#include "Support/Desktop.h"
#include "Support/Sandbox.h"
#include "TwoWorkstations.h"

#include <iostream>
#include <random>

// What the whole program is like in use, without a display and with archives of its own. Ends with 1 when that is worse
// than it has to be. The header of each function tells what it does.
int main(int argc, char** argv) {
    const struct {
        std::string_view option;
        bool (*measure)(platform::Application& application);
    } measurements[] = {{"", MeasureResponsiveness},
                        {"--open-studies", MeasureOpening},
                        {"--steady-speed", MeasureSteadySpeed},
                        {"--all-day", ReadAllDay},
                        {"--information-system", WorkThroughWorkList},
                        {"--crowd", ReadInCrowd}};

    test::UseTestDesktop();
    std::filesystem::current_path(test::SandboxFolder() / "work"); // where the log goes
    platform::KeepLittleFreeMemory();                              // as the program does
    if (argc > 1 && argv[1] == std::string_view("--two-workstations")) {
        const int seconds = argc > 2 ? std::stoi(argv[2]) : 600;
        const unsigned seed = argc > 3 ? static_cast<unsigned>(std::stoul(argv[3])) : std::random_device()();
        return LetTwoWork(std::chrono::seconds(seconds), seed) ? 0 : 1;
    }
    platform::Application application(argc, argv);
    for (const auto& [option, measure] : measurements)
        if (option == (argc > 1 ? argv[1] : ""))
            return measure(application) ? 0 : 1;
    std::cerr << "Options: --open-studies, --steady-speed [PART...], --all-day, --information-system, --crowd,\n"
                 "         --two-workstations [SECONDS [SEED]]\n";
    return 2;
}
