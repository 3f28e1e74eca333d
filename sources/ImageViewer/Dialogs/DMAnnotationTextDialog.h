#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <string>

// Asks for the text of an annotation.
class DMAnnotationTextDialog : public platform::Dialog {
public:
    explicit DMAnnotationTextDialog(QWidget* parent);

    // In one line: a line's end inside would end the stored record.
    const std::string& GetText() const { return text; }

private:
    void OnOK() override;

    std::string text;
};
