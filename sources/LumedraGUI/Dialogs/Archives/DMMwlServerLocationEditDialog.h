#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <string>

// Edits where the server of the modality work list is.
class DMMwlServerLocationEditDialog : public platform::Dialog {
public:
    DMMwlServerLocationEditDialog(const DMArchiveLocation& edited, QWidget* parent);

    const DMArchiveLocation& GetLocation() const { return location; } // after OK as the user wants it

private:
    void OnOK() override;

    DMArchiveLocation location;
    int port;
    std::string aeTitle;
};
