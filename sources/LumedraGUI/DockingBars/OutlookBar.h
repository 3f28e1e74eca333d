#pragma once

#include <QIcon>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <string>
#include <vector>

class QListWidget;
class QListWidgetItem;
class QPushButton;

// Folders that open like drawers, one at a time, each with a list of items. Folders and items are known by their
// places; what they stand for is its owner's business.
class OutlookBar : public QWidget {
public:
    static constexpr int none = -1;

    explicit OutlookBar(QWidget* parent = nullptr);

    // What the user does. Changes by the program raise nothing.
    std::function<void(int item)> onItemClicked; // in the open folder
    std::function<void(int item)> onEditItem;
    std::function<void(int folder)> onFolderOpened;
    std::function<void(int folder, const std::string& name)> onFolderRenamed; // null: names are fixed

    int AddFolder(const std::string& name);
    void AddItem(int folder, const std::string& text, const QIcon& icon);
    void RemoveAllFolders();
    int GetFolderCount() const { return static_cast<int>(folders.size()); }

    int GetOpenFolder() const { return openFolder; }
    void OpenFolder(int folder);
    // Marks the item that is in use, and no other one; none removes the mark. No click or key of the user moves it.
    void HighlightItem(int folder, int item);

private:
    struct Folder {
        QPushButton* header;
        QListWidget* items;
    };

    void OnHeaderClicked(const QPushButton* header);
    void StartRenaming(QPushButton& header);
    int IndexOf(const QPushButton* header) const;
    bool UsesKey(const QKeyEvent& event) const;
    void ShowItemMenu(QListWidget& items, const QPoint& position);
    bool eventFilter(QObject* object, QEvent* event) override;

    std::vector<Folder> folders;
    int openFolder = none;
    QPointer<QWidget> nameEdit;
};
