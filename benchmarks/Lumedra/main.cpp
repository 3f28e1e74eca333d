#include "Crowd.h"
#include "InformationSystem.h"
#include "LongDay.h"
#include "OpenStudy.h"
#include "Platform/System/Memory.h"
#include "Platform/Windows/Application.h"
#include "RandomWork.h"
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
    const std::string_view option = argc > 1 ? argv[1] : "";
    const auto getNumber = [&](int index, unsigned otherwise) {
        return argc > index ? static_cast<unsigned>(std::stoul(argv[index])) : otherwise;
    };
    const auto getTime = [&] { return std::chrono::seconds(getNumber(2, 600)); };
    const auto getSeed = [&] { return getNumber(3, std::random_device()()); };
    if (option == "--two-workstations")
        return LetTwoWork(getTime(), getSeed()) ? 0 : 1;
    platform::Application application(argc, argv);
    if (option == "--random-work")
        return WorkAtRandom(application, getTime(), getSeed()) ? 0 : 1;
    for (const auto& measurement : measurements)
        if (measurement.option == option)
            return measurement.measure(application) ? 0 : 1;
    std::cerr << "Options: --open-studies, --steady-speed [PART...], --all-day, --information-system, --crowd,\n"
                 "         --two-workstations [SECONDS [SEED]], --random-work [SECONDS [SEED]]\n";
    return 2;
}
