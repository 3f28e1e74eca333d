#include "LumedraGUI/DockingBars/DMOutlookBarView.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <QVBoxLayout>

DMOutlookBarView::DMOutlookBarView(const platform::CreateContext& context, QWidget* parent) : View(context, parent) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(&bar);
    setFocusProxy(&bar);
}

DMLumedraDoc& DMOutlookBarView::GetLumedraDocument() const {
    auto* document = dynamic_cast<DMLumedraDoc*>(GetDocument());
    if (!document)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Document pointer is invalid.\n");
    return *document;
}
