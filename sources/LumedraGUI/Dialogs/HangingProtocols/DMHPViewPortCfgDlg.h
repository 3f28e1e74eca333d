#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMonitorViewPort.h"

class DMLumedraDoc;
class QListWidget;

// Edits how a viewport of a hanging protocol shows its images. The document has the window presets and the overlay
// configurations to choose from.
class DMHPViewPortCfgDlg : public platform::Dialog {
public:
    DMHPViewPortCfgDlg(DMLumedraDoc& document, DMHangingProtocolMonitorViewPort viewPort, QWidget* parent);

    const DMHangingProtocolMonitorViewPort& GetViewPort() const { return viewPort; } // after OK as the user wants it

private:
    // Each shows its part of the state.
    QWidget* NewDisplayGroup();
    QWidget* NewWindowLevelGroup();
    QWidget* NewTransformationGroup();
    QWidget* NewProcessingGroup();
    QWidget* NewSortingGroup();
    QWidget* NewTilingGroup();
    QWidget* NewOverlayGroup();

    bool OnInitDialog() override;
    void EnableChoices();
    void SetTileMatrix();
    void ShowTileMatrix();
    void OnOverlaysChanged();
    bool IsChecked(int row) const; // of the overlays
    bool AreMostOverlaysShown() const;

    void OnOK() override;
    void ReadWindowLevel();
    void ReadTransformation();
    void ReadOverlays();

    DMLumedraDoc& document;
    DMHangingProtocolMonitorViewPort viewPort;
    DMViewPortPresentationState& state; // its own

    // As the controls show them.
    int zoomChoice;
    int zoomPercent;
    bool isCine;
    int windowChoice;
    double centre;
    double width;
    int transformationChoice;
    bool isMirrored;
    bool isFlipped;
    bool isRotated;
    bool isInverted;
    int isDescending;
    QListWidget* overlays;
};
