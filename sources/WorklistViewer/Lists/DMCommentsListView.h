#pragma once

#include "WorklistViewer/Lists/DMDicomAttributesListView.h"

#include <map>

// The technologist's comments on the selected studies, which are stored with them as key object documents. A click
// unfolds a comment, a double click shows it in a window of its own. They are loaded when the list is seen.
class DMCommentsListView : public DMDicomAttributesListView {
    Q_OBJECT

public:
    DMCommentsListView(const platform::CreateContext& context, QWidget* parent);

    void OnUpdate(View* sender, int hint, platform::Payload* payload) override;

private:
    bool AcceptsChangeHint(int) const override { return true; }
    Elements CollectRows() const override;
    std::vector<std::uint32_t> GetDefaultColumns() const override;
    void FillRow(ElementColumns::Row& row, int item) override;
    void SyncSelection() override {} // a click marks a comment, but selects nothing

    void showEvent(QShowEvent* event) override;
    void SortAnew();
    void LoadComments();
    std::string Describe(int item, const std::string& heading) const; // author, place and text
    QRect GetPreviewPart(const QRect& preview);

    bool OnLButtonDown(const structREPORTNOTIFY& click) override;
    bool OnLButtonDblClk(const structREPORTNOTIFY& click) override;
    bool OnRButtonDown(const structREPORTNOTIFY&) override { return false; }
    void OnItemChanged(const structREPORTNOTIFY&) override {}
    void OnSelectionDone() override {}
    void OnDrawPreview(const structDRAWNOTIFY& preview) override;

    std::vector<std::map<std::uint32_t, std::string>> comments; // by item; empty where one is not loaded
};
