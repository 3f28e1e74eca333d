#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <string>

class DMImage;

// Asks for the text of an annotation.
class DMAnnotationTextDialog : public platform::Dialog {
public:
    DMAnnotationTextDialog(const DMImage& image, QWidget* parent);

    // In one line: a line's end inside would end the stored record.
    const std::string& GetText() const { return text; }

private:
    void OnOK() override;
    void OnInterrupted() override;
    std::string GetEntered() const;

    const std::string place; // where the text is to stand
    std::string text;
};
