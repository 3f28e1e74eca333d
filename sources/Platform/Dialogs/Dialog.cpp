#include "Platform/Dialogs/Dialog.h"

#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/WaitCursor.h"

#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>
#include <QVBoxLayout>

#include <algorithm>

namespace platform {

namespace {

QDialogButtonBox::ButtonRole GetRole(int id) {
    switch (id) {
    case IDOK:
        return QDialogButtonBox::AcceptRole;
    case IDCANCEL:
        return QDialogButtonBox::RejectRole;
    default:
        return QDialogButtonBox::ActionRole;
    }
}

// The window manager draws the caption between its buttons, in a font of its own.
int GetCaptionWidth(const QWidget& dialog) {
    constexpr int buttonsWidth = 110;
    return dialog.fontMetrics().horizontalAdvance(dialog.windowTitle()) * 6 / 5 + buttonsWidth;
}

// Of a group of radio buttons the one that is on gets the focus.
bool IsPassedOver(const QWidget& widget) {
    const auto* const radio = qobject_cast<const QRadioButton*>(&widget);
    const auto others = widget.parentWidget()->findChildren<QRadioButton*>(Qt::FindDirectChildrenOnly);
    return radio && !radio->isChecked() && std::ranges::any_of(others, &QRadioButton::isChecked);
}

bool CanHaveFocus(const QWidget& widget) {
    return (widget.focusPolicy() & Qt::TabFocus) && widget.isEnabled() && !widget.isHidden() && !IsPassedOver(widget);
}

// What stands above the buttons moves into an area that scrolls, and follows the focus there.
void ScrollContent(QWidget& dialog) {
    QWidget* const focused = dialog.focusWidget(); // would lose it on the way
    auto* const area = new QScrollArea(&dialog);
    auto* const content = new QWidget(area); // in the dialog from the start, so that the controls keep their order
    auto* const inner = new QVBoxLayout(content);
    inner->setContentsMargins({});
    auto* const column = static_cast<QVBoxLayout*>(dialog.layout());
    constexpr int itemsBelow = 2; // a space and the buttons
    while (column->count() > itemsBelow) {
        std::unique_ptr<QLayoutItem> item(column->takeAt(0));
        if (item->widget())
            inner->addWidget(item->widget());
        else if (item->layout())
            inner->addLayout(static_cast<QLayout*>(item.release()));
        else
            inner->addItem(item.release());
    }
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidget(content);
    column->insertWidget(0, area);
    QObject::connect(qApp, &QApplication::focusChanged, area, [area](const QWidget*, QWidget* focused) {
        if (focused && area->isAncestorOf(focused))
            area->ensureWidgetVisible(focused);
    });
    if (focused)
        focused->setFocus();
}

// As large as the content asks for, where the screen has room; the toolkit would stop at two thirds of it. What has
// changed deep inside since the layout was made counts, too.
void FitToScreen(QWidget& dialog) {
    for (QWidget* const control : dialog.findChildren<QWidget*>())
        control->updateGeometry();
    QSize wanted = dialog.testAttribute(Qt::WA_Resized) ? dialog.size() : dialog.sizeHint();
    constexpr QSize decoration(10, 40); // what the window manager draws around it
    const QSize room = dialog.screen()->availableSize() - decoration;
    const QSize least = dialog.minimumSizeHint();
    if (least.width() > room.width() || least.height() > room.height()) {
        ScrollContent(dialog);
        const int bar = dialog.style()->pixelMetric(QStyle::PM_ScrollBarExtent);
        wanted += QSize(bar, bar);
    }
    dialog.resize(wanted.boundedTo(room));
}

} // namespace

Dialog::Dialog(const std::string& caption, QWidget* parent) : QDialog(parent), Form(static_cast<QWidget&>(*this)) {
    SetCaption(caption);
}

int Dialog::DoModal() {
    if (QWidget* const parent = parentWidget(); parent && !parent->isWindow())
        setParent(parent->window(), windowFlags()); // a viewport may go meanwhile, and what belongs to it
    Initialize();
    const WaitCursorPause pause;
    modalResult.reset();
    exec();
    if (!modalResult)
        OnInterrupted();
    return modalResult.value_or(IDCANCEL);
}

void Dialog::EndDialog(int result) {
    modalResult = result;
    done(result);
}

void Dialog::MarkReadOnly() {
    readOnly = true;
    setWindowTitle(windowTitle() + " - " + QString::fromStdString(LoadString(text::ReadOnly)));
    auto* const column = static_cast<QVBoxLayout*>(layout());
    column->insertWidget(column->count() - 1,
                         Explanation("Only an administrator of this workstation can change this."));
    auto* const close = Control<QPushButton>(Control(IDCANCEL) ? IDCANCEL : IDOK);
    for (auto* const edit : findChildren<QLineEdit*>())
        edit->setReadOnly(true); // its text can still be copied
    for (auto* const list : findChildren<QComboBox*>())
        list->setEnabled(false);
    for (auto* const button : findChildren<QAbstractButton*>())
        button->setEnabled(button == close);
    close->setText("&Close");
    close->setDefault(true);
}

bool Dialog::OnInitDialog() {
    WriteControls();
    return true;
}

void Dialog::OnOK() {
    if (ReadControls())
        EndDialog(IDOK);
}

void Dialog::SetContent(const FormItem& content, std::initializer_list<DialogButton> buttons) {
    auto* const column = static_cast<QVBoxLayout*>(Column({content}));
    if (!column->expandingDirections().testFlag(Qt::Vertical))
        column->addStretch();
    column->addStrut(GetCaptionWidth(*this));
    auto* const box = new QDialogButtonBox(this);
    for (const DialogButton& button : buttons) {
        auto* const control = New<QPushButton>(button.id, button.text);
        control->setDefault(button.id == buttons.begin()->id);
        box->addButton(control, GetRole(button.id));
    }
    column->addSpacing(style()->pixelMetric(QStyle::PM_LayoutVerticalSpacing));
    column->addWidget(box);
    SetLayout(column);
}

void Dialog::OnNewControl(int id, QWidget& control) {
    auto* const button = qobject_cast<QPushButton*>(&control);
    if (button && id == IDOK)
        connect(button, &QPushButton::clicked, this, Guarded([this] { OnOK(); }));
    else if (button && id == IDCANCEL)
        connect(button, &QPushButton::clicked, this, Guarded([this] { OnCancel(); }));
}

void Dialog::setVisible(bool visible) {
    if (visible)
        Initialize();
    QDialog::setVisible(visible);
    setAttribute(Qt::WA_KeyboardFocusChange); // else boxes do not show the focus before the first Tab
}

// The keys of the windows do not reach it.
void Dialog::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_F1 && event->modifiers() == Qt::NoModifier)
        RunApplicationCommand(command::HelpTopics);
    else
        QDialog::keyPressEvent(event);
}

void Dialog::Initialize() {
    if (std::exchange(initialized, true))
        return;
    const bool hasFocus = !OnInitDialog();
    FitToScreen(*this);
    if (hasFocus)
        return;
    for (QWidget* next = nextInFocusChain(); next != this; next = next->nextInFocusChain()) {
        if (CanHaveFocus(*next)) {
            next->setFocus();
            return;
        }
    }
}

} // namespace platform
