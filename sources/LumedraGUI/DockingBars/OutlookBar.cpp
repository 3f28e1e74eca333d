#include "LumedraGUI/DockingBars/OutlookBar.h"

#include "Platform/Commands/KeyCodes.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QStylePainter>
#include <QVBoxLayout>

#include <algorithm>

namespace {

constexpr int iconSize = 32;

// "&" is a letter like any other in the names that users give.
QString ToButtonText(const std::string& name) {
    return QString::fromStdString(name).replace('&', "&&");
}

QString FromButtonText(const QPushButton& button) {
    return button.text().replace("&&", "&");
}

// The name of a folder. Where the bar is too narrow for it, one sees how it begins, and the rest under the mouse.
class FolderHeader : public QPushButton {
public:
    using QPushButton::QPushButton;

private:
    void paintEvent(QPaintEvent*) override {
        QStyleOptionButton option;
        initStyleOption(&option);
        const int width = style()->subElementRect(QStyle::SE_PushButtonContents, &option, this).width();
        option.text = fontMetrics().elidedText(text(), Qt::ElideRight, width, Qt::TextShowMnemonic);
        setToolTip(option.text == text() ? QString() : FromButtonText(*this));
        QStylePainter(this).drawControl(QStyle::CE_PushButton, option);
    }
};

} // namespace

OutlookBar::OutlookBar(QWidget* parent) : QWidget(parent) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(1);
    column->addStretch();
}

int OutlookBar::AddFolder(const std::string& name) {
    auto* header = new FolderHeader(ToButtonText(name), this);
    header->setCheckable(true);
    header->setAutoDefault(false);
    header->installEventFilter(this);
    connect(header, &QPushButton::clicked, this, [this, header] { OnHeaderClicked(header); });

    auto* items = new QListWidget(this);
    items->setIconSize({iconSize, iconSize});
    items->setWordWrap(true);
    items->setSelectionMode(QAbstractItemView::NoSelection); // by the user: only the highlight is selected
    items->setContextMenuPolicy(Qt::CustomContextMenu);
    items->hide();
    const auto click = [this, items](QListWidgetItem* item) {
        if (onItemClicked)
            onItemClicked(items->row(item));
    };
    connect(items, &QListWidget::itemClicked, this, click);
    items->installEventFilter(this); // Enter does the same as a click
    connect(items, &QWidget::customContextMenuRequested, this,
            [this, items](const QPoint& position) { ShowItemMenu(*items, position); });

    auto* column = static_cast<QVBoxLayout*>(layout());
    const int end = column->count() - 1; // the stretch stays last
    column->insertWidget(end, header);
    header->show();                             // the bar may be visible already
    column->insertWidget(end + 1, items, 1000); // the open folder has all the room
    folders.push_back({header, items});
    return GetFolderCount() - 1;
}

void OutlookBar::AddItem(int folder, const std::string& text, const QIcon& icon) {
    QListWidget& items = *folders.at(static_cast<std::size_t>(folder)).items;
    items.addItem(new QListWidgetItem(icon, QString::fromStdString(text)));
}

void OutlookBar::RemoveAllFolders() {
    // What is hidden hands the focus on, and that brings the work list to the front of the images that are being
    // opened.
    if (QWidget* const focused = focusWidget(); focused && isAncestorOf(focused))
        focused->clearFocus();
    for (const Folder& folder : folders)
        for (QWidget* part : {static_cast<QWidget*>(folder.header), static_cast<QWidget*>(folder.items)}) {
            part->hide();
            part->disconnect(this);
            part->deleteLater(); // this may be the answer to a click on it
        }
    folders.clear();
    openFolder = none;
}

void OutlookBar::OpenFolder(int folder) {
    openFolder = folder >= 0 && folder < GetFolderCount() ? folder : none;
    for (int index = 0; index < GetFolderCount(); ++index) {
        const Folder& each = folders[static_cast<std::size_t>(index)];
        each.header->setChecked(index == openFolder);
        each.items->setVisible(index == openFolder);
    }
}

void OutlookBar::HighlightItem(int folder, int item) {
    for (int index = 0; index < GetFolderCount(); ++index) {
        QListWidget& items = *folders[static_cast<std::size_t>(index)].items;
        items.setCurrentRow(index == folder ? item : none, QItemSelectionModel::ClearAndSelect);
    }
}

int OutlookBar::IndexOf(const QPushButton* header) const {
    const auto found = std::ranges::find(folders, header, &Folder::header);
    return found == folders.end() ? none : static_cast<int>(found - folders.begin());
}

void OutlookBar::OnHeaderClicked(const QPushButton* header) {
    const int folder = IndexOf(header);
    const bool isOther = folder != openFolder;
    OpenFolder(folder);
    if (isOther && onFolderOpened)
        onFolderOpened(folder);
}

void OutlookBar::StartRenaming(QPushButton& header) {
    auto* edit = new QLineEdit(FromButtonText(header), this);
    nameEdit = edit;
    edit->setGeometry(header.geometry());
    edit->selectAll();
    edit->show();
    edit->setFocus();
    edit->installEventFilter(this);
    connect(edit, &QLineEdit::editingFinished, this, [this, edit, header = QPointer<QPushButton>(&header)] {
        if (nameEdit != edit)
            return;
        nameEdit.clear();
        edit->deleteLater();
        const QString typed = edit->text().trimmed();
        const std::string name = typed.toStdString();
        if (header && !name.empty() && typed != FromButtonText(*header)) {
            header->setText(ToButtonText(name));
            onFolderRenamed(IndexOf(header), name);
        }
    });
}

void OutlookBar::ShowItemMenu(QListWidget& items, const QPoint& position) {
    const QListWidgetItem* item = items.itemAt(position);
    if (!item || !onEditItem)
        return;
    const int row = items.row(item);
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(QString::fromStdString(platform::LoadString(text::Edit)), this, [this, row] { onEditItem(row); });
    menu->popup(items.viewport()->mapToGlobal(position));
}

// Of a folder's header or list, also when a command has the same key.
bool OutlookBar::UsesKey(const QKeyEvent& event) const {
    return platform::IsListKey(event) || (event.key() == Qt::Key_F2 && onFolderRenamed);
}

bool OutlookBar::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride && object != nameEdit &&
        UsesKey(static_cast<const QKeyEvent&>(*event))) {
        event->accept();
        return true;
    }
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (object == nameEdit && key == Qt::Key_Escape) {
        nameEdit.clear(); // the name stays
        object->deleteLater();
        return true;
    }
    if (auto* items = qobject_cast<QListWidget*>(object)) {
        const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
        if (isEnter && items->currentRow() != none && onItemClicked) {
            onItemClicked(items->currentRow());
            return true;
        }
    } else if (auto* header = qobject_cast<QPushButton*>(object)) {
        if (onFolderRenamed && (key == Qt::Key_F2 || event->type() == QEvent::MouseButtonDblClick)) {
            StartRenaming(*header);
            return true;
        }
    }
    return QWidget::eventFilter(object, event);
}
