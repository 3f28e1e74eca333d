#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMVoxarSetting.h"

#include <vector>

class DMDicomTreeElement;
class DMImage;

// Hands images to Voxar, a program that shows volumes, as files in a folder. One object serves one hand-over.
class DMVoxar {
public:
    virtual ~DMVoxar() = default;

    // Returns when the program has started. The user sees how the images are copied, and may cancel it, which throws as
    // every failure does.
    void ShowImages(const std::vector<DMImage*>& images);

private:
    void ReadSettings();

    DMVoxarConfiguration configuration;
};
