#include "ImageViewer/Views/DMEmptyView.h"

DMEmptyView::DMEmptyView(const platform::CreateContext& context, QWidget* parent) : View(context, parent) {
    setPalette(Qt::black);
    setAutoFillBackground(true);
}
