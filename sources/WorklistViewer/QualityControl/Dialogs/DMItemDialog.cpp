#include "WorklistViewer/QualityControl/Dialogs/DMItemDialog.h"

#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"

#include <QScrollArea>
#include <QScrollBar>

namespace {

// As large as its content, as long as the screen has room for that. It scrolls up and down only.
class RowArea : public QScrollArea {
public:
    using QScrollArea::QScrollArea;

private:
    QSize sizeHint() const override { return widget()->sizeHint() + GetMargin(); }
    QSize minimumSizeHint() const override {
        return {(widget()->minimumSizeHint() + GetMargin()).width(), QScrollArea::minimumSizeHint().height()};
    }
    QSize GetMargin() const { return {verticalScrollBar()->sizeHint().width(), 0}; }

    void showEvent(QShowEvent* event) override {
        QScrollArea::showEvent(event);
        if (QWidget* const control = window()->focusWidget(); control && isAncestorOf(control))
            ensureWidgetVisible(control);
    }
};

} // namespace

DMItemDialog::DMItemDialog(const std::string& caption, DMQCActionEdit& action, QWidget* parent)
    : Dialog(caption, parent), action(action) {
    const DMImage& image = action.GetFirstSource();
    for (const DMDicomTag* const definition : action.GetEditableAttributes()) {
        const auto original = image.GetAttributeValue(definition->tag, Relatives::All, ValueForm::Stored).value_or("");
        const auto* const modified = action.GetModifiedAttributes().FindAttribute(definition->tag);
        items.push_back({.tag = definition->tag,
                         .name = definition->name,
                         .level = DMPACSMetaModel::GetInstance().FindLevelOfTag(definition->tag).value(),
                         .original = original,
                         .newValue = modified ? modified->GetValue() : original});
    }
}

QWidget* DMItemDialog::MakeScrollable(QLayout* rows) {
    auto* const content = new QWidget;
    content->setLayout(rows);
    auto* const area = new RowArea(this);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setWidget(content);
    return area;
}

int DMItemDialog::GetControlId(int first, std::size_t row) {
    return first + static_cast<int>(row % 14 + row / 14 * 1000);
}

void DMItemDialog::End(Result newResult, int modalResult) {
    result = newResult;
    EndDialog(modalResult);
}
