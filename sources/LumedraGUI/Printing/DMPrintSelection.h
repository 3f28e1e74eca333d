#pragma once

#include <memory>
#include <vector>

class DMFrame;
class DMViewPortPresentationState;

// What one print or export is to contain: frames as they are shown, each in its place of a common layout.
class DMPrintSelection {
public:
    struct Area {
        double left = 0;
        double top = 0;
        double right = 0;
        double bottom = 0;
    };
    struct Item {
        const DMFrame* frame;                                    // null: the place stays empty
        std::shared_ptr<const DMViewPortPresentationState> look; // as a view shows it; null: none does
        Area area;
    };

    void Add(const Item& item);
    const std::vector<Item>& GetItems() const { return items; }

    // The box around all areas.
    double GetLeft() const { return box.left; }
    double GetTop() const { return box.top; }
    double GetWidth() const { return box.right - box.left; }
    double GetHeight() const { return box.bottom - box.top; }

    // The first image is wider than high, so the page is to be turned.
    bool IsLandscape() const;

private:
    std::vector<Item> items;
    Area box;
};
