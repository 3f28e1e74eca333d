#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <string>
#include <vector>

class DMWindowLevel;

// Edits one window level preset.
class DMWindowLevelDialog : public platform::Dialog {
public:
    // The other presets must have other names.
    DMWindowLevelDialog(const DMWindowLevel& preset, std::vector<std::string> otherNames, QWidget* parent);

    void ApplyTo(DMWindowLevel& preset) const;

private:
    void OnOK() override;

    const std::vector<std::string> otherNames;
    std::string name;
    double centre;
    double width;
};
