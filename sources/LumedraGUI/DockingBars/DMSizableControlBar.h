#pragma once

#include "Platform/Windows/View.h"

#include <QDockWidget>

// A bar at the side of a frame window that shows one view. It keeps its place in the window's saved state under its
// number.
class DMSizableControlBar : public QDockWidget {
public:
    DMSizableControlBar(platform::FrameWindow& frame, const platform::ViewClass& viewClass,
                        platform::Document* document, const std::string& caption, unsigned id);

    platform::View* GetView() const { return view; }

private:
    bool eventFilter(QObject* object, QEvent* event) override;

    platform::View* view;
};
