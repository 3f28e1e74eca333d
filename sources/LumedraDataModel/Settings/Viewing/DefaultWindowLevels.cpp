#include "LumedraDataModel/Settings/Viewing/DefaultWindowLevels.h"

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

namespace {

struct DefaultWindowLevel {
    unsigned nameId;
    double centre;
    double width;
};

constexpr DefaultWindowLevel defaults[] = {
    {text::CtCerebellum, 40, 120},  {text::CtCerebrum, 40, 80},     {text::CtMediastinum, 40, 500},
    {text::CtAbdomen, 40, 400},     {text::CtLiver, 75, 150},       {text::CtPancreas, 75, 150},
    {text::CtPelvis, 40, 400},      {text::CtSinus, 200, 2000},     {text::CtOrbita, 40, 350},
    {text::CtNeck, 40, 400},        {text::CtInnerEar, 700, 3000},  {text::CtShoulder, 40, 400},
    {text::CtSpineMuscle, 70, 350}, {text::CtLungs1, -500, 1500},   {text::CtLungs2, -800, 800},
    {text::CtSpineBone, 200, 4000}, {text::CtExtremity, 400, 1600},
};

} // namespace

void CreateDefaultWindowLevels(DMWindowLevelManager& windowLevels) {
    for (const auto& [nameId, centre, width] : defaults) {
        auto windowLevel = std::make_unique<DMWindowLevel>(centre, width);
        windowLevel->SetName(platform::LoadString(nameId));
        windowLevels.AddManagedObject(std::move(windowLevel));
    }
}
