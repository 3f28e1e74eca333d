#include "LumedraGUI/Controls/CommandList.h"

#include "LumedraGUI/Resources/CommandNames.h"
#include "Platform/Drawing/Picture.h"

CommandList::CommandList(QWidget* parent) : QListWidget(parent) {
    setIconSize({20, 20});
}

QSize CommandList::sizeHint() const {
    constexpr int shownCommands = 15; // fewer on a small screen
    return {QListWidget::sizeHint().width(), shownCommands * (iconSize().height() + 2)};
}

void CommandList::AddCommand(unsigned command) {
    const platform::Picture picture(command);
    QPixmap nothing(iconSize()); // of the same size, so that all names begin below each other
    nothing.fill(Qt::transparent);
    const QIcon icon = picture.IsNull() ? QIcon(nothing) : picture.GetIcon();
    auto* const item = new QListWidgetItem(icon, QString::fromStdString(GetFullCommandName(command)), this);
    item->setData(Qt::UserRole, command);
}

unsigned CommandList::GetSelectedCommand() const {
    return currentItem()->data(Qt::UserRole).toUInt();
}
