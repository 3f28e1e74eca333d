#include "LumedraGUI/DockingBars/DMSizableControlBar.h"

#include "Platform/FrameWindow.h"

DMSizableControlBar::DMSizableControlBar(platform::FrameWindow& frame, const platform::ViewClass& viewClass,
                                         platform::Document* document, const std::string& caption, unsigned id)
    : QDockWidget(QString::fromStdString(caption), &frame), view(viewClass.Create({document, &frame}, this)) {
    setObjectName(QString::number(id));
    setWidget(view);
}
