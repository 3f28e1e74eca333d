#include "LumedraDataModel/DefaultWindowLevels.h"

#include "Platform/StringTable.h"
#include "StudyDataModel/DMWindowLevel.h"
#include "StudyDataModel/DMWindowLevelManager.h"

namespace {

struct DefaultWindowLevel {
    unsigned nameId;
    double centre;
    double width;
};

constexpr DefaultWindowLevel defaults[] = {
    {4029, 40, 120},    // cerebellum
    {4030, 40, 80},     // cerebrum
    {4079, 40, 500},    // mediastinum
    {4028, 40, 400},    // abdomen
    {4033, 75, 150},    // liver
    {4038, 75, 150},    // pancreas
    {4039, 40, 400},    // pelvis
    {4041, 200, 2000},  // sinus
    {4037, 40, 350},    // orbita
    {4036, 40, 400},    // neck
    {4032, 700, 3000},  // inner ear
    {4040, 40, 400},    // shoulder
    {4043, 70, 350},    // spine muscle
    {4034, -500, 1500}, // lungs 1
    {4035, -800, 800},  // lungs 2
    {4042, 200, 4000},  // spine bone
    {4031, 400, 1600},  // extremity
};

} // namespace

void CreateDefaultWindowLevels(DMWindowLevelManager& windowLevels) {
    for (const auto& [nameId, centre, width] : defaults) {
        auto windowLevel = std::make_unique<DMWindowLevel>(centre, width);
        windowLevel->SetName(platform::LoadString(nameId));
        windowLevels.AddManagedObject(std::move(windowLevel));
    }
}
