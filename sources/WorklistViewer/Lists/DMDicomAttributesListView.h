#pragma once

#include "WorklistViewer/Lists/DMListViewEx.h"
#include "WorklistViewer/Lists/ElementColumns.h"

#include <optional>
#include <vector>

class DMDicomTreeElement;

// A list of the patients, or of the studies, series or images below what is selected in the lists above it. What is
// marked here is selected in the work list.
//
// The rows stay as the user sees them until others take their place. Whatever he does means the row that he sees, or
// nothing when its element has gone.
class DMDicomAttributesListView : public DMListViewEx, protected ReportListener {
    Q_OBJECT

public:
    using Elements = std::vector<DMDicomTreeElement*>;

    DMDicomAttributesListView(const platform::CreateContext& context, QWidget* parent);
    ~DMDicomAttributesListView() override;

    // The level of the elements that it lists, and its place in the window; to be told once, before the first update.
    void InitializePane(int listedLevel, int layoutMode, int row, int column, int nestedIndex);
    int GetLevel() const { return level; }

    void OnInitialUpdate() override;
    void OnUpdate(View* sender, int hint, platform::Payload* payload) override;

protected:
    // For lists that are always the same. Their columns are those of these levels.
    DMDicomAttributesListView(const platform::CreateContext& context, QWidget* parent, int level, unsigned title,
                              unsigned icon, std::vector<int> columnLevels);

    // Whether a hint about elements of this level concerns the list.
    virtual bool AcceptsChangeHint(int changedLevel) const { return level < changedLevel; }
    virtual Elements CollectRows() const;
    virtual std::vector<std::uint32_t> LoadColumnTags() const;
    virtual std::vector<std::uint32_t> GetDefaultColumns() const;
    // The level of what changes when the user marks another row here.
    virtual int GetSelectionLevel() const { return level; }
    virtual void SelectMarked(const std::vector<int>& marked); // and nothing else
    // What it belongs to is not selected: its row is in italics.
    virtual bool IsBesideSelection(const DMDicomTreeElement& element) const;
    virtual void FillRow(ElementColumns::Row& /*row*/, int /*item*/) {} // with what the elements do not tell

    void RefreshRows();
    virtual void SyncSelection(); // marks the rows of what is selected, or asked for
    std::vector<int> GetChosenItems() const;
    void ApplySelection(const Elements& toSelect, const Elements& toDeselect);

    bool OnCmdMsg(unsigned id, int code, const std::any& extra) override;
    const platform::CommandMap& GetCommandMap() const override;
    void OnLeave() override;
    void OnItemChanged(const structREPORTNOTIFY& change) override;
    void OnSelectionDone() override;
    bool OnLButtonDblClk(const structREPORTNOTIFY& click) override;
    bool OnRButtonDown(const structREPORTNOTIFY& click) override;
    bool OnColumnClick(int definition) override;

    const Elements& GetRows() const { return rows; } // by the items of the list; null where one has gone
    const ElementColumns& GetColumns() const { return columns; }

private:
    void ApplyLevel(const std::string& headerText);
    std::optional<std::string> ReadStoredTitle() const;
    void CreateColumns();
    void SaveSettings();
    void SortWorkList();

    void RefreshChosenRows();
    void ShowNotice(); // what the list does not have
    void ClearList(const std::string& emptyText);
    void ForgetElementsBelow(const DMDicomTreeElement& ancestor);
    std::vector<int> GetMarkedItems();

    void OnConfigureWorkListArea();
    void OnUpdateConfigureWorkListArea(platform::CommandState& state);
    void OnSelectAll();
    void OnUpdateSelectAll(platform::CommandState& state);

    int level;
    const bool isConfigurable;
    std::vector<int> columnLevels;
    ElementColumns columns;
    Elements rows;
    bool isInitialized = false;
    bool areOthersCleared = false; // since the user has begun to mark other rows
};
