#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Looks/DMPresentationState.h"

class DMFrameSelection;
class DMPrinterConfiguration;
class DMPrinterList;

// Asks what is to be printed or exported, where, and what is to be seen on it.
class DMPrintDlg : public platform::Dialog {
public:
    enum class Mode { CurrentImage = 0, SelectedImages = 1, Monitor = 2 };

    // The printer of this type is proposed; without a type the default one.
    DMPrintDlg(const DMPrinterList& printers, const std::string& type, const ShownOverlays& shownOverlays,
               const DMFrameSelection& selection, QWidget* parent);

    // After OK
    const DMPrinterConfiguration& GetPrinter() const;
    Mode GetMode() const { return static_cast<Mode>(mode); }
    int GetColumns() const { return columns; }
    int GetRows() const { return rows; }
    const ShownOverlays& GetShownOverlays() const { return shownOverlays; }

private:
    void OnOK() override;

    const DMPrinterList& printers;
    ShownOverlays shownOverlays;
    int mode;
    int columns = 1;
    int rows = 1;
};
