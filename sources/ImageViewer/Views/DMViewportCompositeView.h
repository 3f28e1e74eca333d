#pragma once

#include "ImageViewer/Views/DMFrameViewBase.h"

#include <vector>

// A viewport that shows several frames of its display set at once, each in a tile. The tiles are viewports of their own
// for all that the user does with a picture. Stepping through the frames, and which display set is shown, is up to the
// view around them. The tiles of a stack always look alike.
class DMViewportCompositeView : public DMFrameViewBase {
    Q_OBJECT

public:
    DMViewportCompositeView(const platform::CreateContext& context, QWidget* parent);
    ~DMViewportCompositeView() override;

    void SetViewPort(std::size_t monitor, std::size_t position) override; // also makes the tiles
    void ScrollBy(int notches) override;                                  // by rows
    void ResetView() override;
    bool ShowFrame() override; // the current one of the list in the first tile, and those after it
    bool ReapplyZoom() override;
    bool TakesCommands() const override; // only while there is no tile to do so
    DMViewPortPresentationState* FindState(const DMDisplaySet* set, const DMFrame& frame) override;
    QString GetCaption() const; // the line below the tiles

private:
    class Tile;

    void ShowArrivedFrames();
    void MoveTilesWithFrames();
    void PlaceTiles();
    void ShareLook(Tile& tile);
    void KeepLook(const DMPresentationStateManager& state); // of a radiograph
    void KeepTiles();
    bool AreTilesHeld() const;
    void StepByPages(int count);
    void Activate(Tile& tile);
    void ActivateTile();         // in place of the view itself, or of a tile that has become empty
    Tile& GetActiveTile() const; // else the first one
    QRect GetCaptionPlace() const;

    void OnDisplaySetsMerged() override;
    void OnImagesPlaced() override;
    void OnUpdate(platform::View* sender, int hint, platform::Payload* payload) override;
    void OnActivateView(bool activate, platform::View* activated, platform::View* deactivated) override;
    void TellPrintArea(DMPrintAreaHint&) override {} // the tiles do
    bool IsInUse() const override { return DMFrameViewBase::IsInUse() || AreTilesHeld(); }
    void LeaveFrame() override;
    void FollowList() override;
    std::size_t GetLastIndex() override;
    void UpdateTexts() override;

    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

    DMTileMatrix matrix;
    std::vector<Tile*> tiles; // row by row
    bool isSharingLook = false;
    QTimer arrivalTimer; // runs while images arrive that have not been shown yet
};
