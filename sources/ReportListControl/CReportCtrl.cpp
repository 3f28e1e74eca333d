#include "ReportListControl/CReportCtrl.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/CutText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "ReportListControl/CReportSubItemListCtrl.h"
#include "ReportListControl/CReportTipCtrl.h"

#include <QScrollBar>

#include <algorithm>

// Rows, columns and their order. How they are laid out and what the user does to them is in the files beside this one.

namespace {

constexpr std::size_t maximalCellText = 255; // bytes

// Only what the cell has.
std::optional<int> IfPresent(int index) {
    return index >= 0 ? std::optional(index) : std::nullopt;
}

std::optional<std::string> ToString(std::optional<std::string_view> text) {
    return text ? std::optional<std::string>(*text) : std::nullopt;
}

} // namespace

CReportCtrl::CReportCtrl(QWidget* parent, DWORD reportStyle)
    : QAbstractScrollArea(parent),
      reportStyle(reportStyle),
      header(new CReportHeaderCtrl(*this)),
      tip(std::make_unique<CReportTipCtrl>(*this)) {
    options.emptyText = platform::LoadString(text::EmptyList);
    options.sortTip = platform::LoadString(text::SortBy);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    UpdateLayout();
}

CReportCtrl::~CReportCtrl() {
    AttachColumnChooser(nullptr);
    DeleteAllRows();
}

void CReportCtrl::ModifyReportStyle(DWORD remove, DWORD add) {
    EndEdit(true);
    reportStyle = (reportStyle & ~remove) | add;
    if (!HasStyle(ReportCellFocus))
        focusColumn = -1;
    UpdateLayout();
}

void CReportCtrl::SetReportOptions(const ReportOptions& newOptions) {
    options = newOptions;
    UpdateLayout();
}

void CReportCtrl::SetEmptyText(std::string text) {
    options.emptyText = std::move(text);
    viewport()->update();
}

bool CReportCtrl::SetImageLists(unsigned images, unsigned checkImages) {
    const auto exists = [](unsigned number) { return number == 0 || platform::Picture::CountImages(number) > 0; };
    if (!exists(images) || !exists(checkImages))
        return false;
    imageList = images;
    checkImageList = checkImages;
    UpdateLayout();
    return true;
}

int CReportCtrl::InsertColour(int index, COLORREF colour) {
    if (index < 0)
        return -1;
    if (index > static_cast<int>(colours.size()))
        colours.resize(index);
    colours.insert(colours.begin() + index, colour);
    viewport()->update();
    return index;
}

int CReportCtrl::DefineColumn(int index, structSUBITEM column) {
    if (index < 0 || index > columns.GetCount())
        return -1;
    columns.Define(index, std::move(column));
    rows.InsertColumn(index, options.separator);
    focusColumn += focusColumn >= index;
    RefreshColumns();
    return index;
}

int CReportCtrl::ActivateColumn(int definition, int position) {
    if (definition < 0 || definition >= columns.GetCount() || columns.GetPosition(definition) >= 0)
        return -1;
    const auto& column = columns[definition];
    columns.SetWidth(definition, column.fitsCaption ? header->GetCaptionWidth(definition) : column.width);
    position = columns.Show(definition, position);
    RefreshColumns();
    return position;
}

bool CReportCtrl::DeactivateColumn(int definition) {
    const int position = columns.GetPosition(definition);
    if (position < 0)
        return false;
    columns.Hide(definition);
    if (focusColumn == definition)
        focusColumn = columns.GetDefinition(std::min(position, columns.GetShownCount() - 1));
    RefreshColumns();
    return true;
}

bool CReportCtrl::SetColumnWidth(int definition, int width) {
    if (definition < 0 || definition >= columns.GetCount())
        return false;
    const int oldWidth = columns[definition].width;
    columns.SetWidth(definition, width);
    if (columns[definition].width == oldWidth || columns.GetPosition(definition) < 0)
        return true;
    header->update();
    viewport()->update();
    if (!header->IsLayoutBatch())
        UpdateScrollBars();
    Notify(ReportNotifyColumnChanged, &ReportListener::OnColumnChanged, definition);
    return true;
}

void CReportCtrl::RefreshColumns() {
    header->OnColumnsChanged();
    viewport()->update();
    UpdateScrollBars();
    if (chooser)
        chooser->Refill();
}

void CReportCtrl::AttachColumnChooser(CReportSubItemListCtrl* list) {
    if (chooser)
        chooser->Bind(nullptr);
    chooser = list;
    if (chooser)
        chooser->Bind(this);
}

ReportLayout CReportCtrl::GetLayout() const {
    ReportLayout layout;
    for (int definition = 0; definition < columns.GetCount(); ++definition)
        layout.widths.push_back(columns[definition].width);
    layout.shown = columns.GetShown();
    return layout;
}

void CReportCtrl::ApplyLayout(const ReportLayout& layout) {
    int position = 0;
    for (const int definition : layout.shown)
        ActivateColumn(definition, position++);
    for (int definition = 0; definition < columns.GetCount(); ++definition) // whatever they were first shown with
        SetColumnWidth(definition, layout.widths[definition]);
}

bool CReportCtrl::SaveLayout(const std::string& section, const std::string& entry) const {
    DMStringSetting setting(entry, GetLayout().ToText());
    return DMRegistryString(section, setting, true).Write();
}

bool CReportCtrl::LoadLayout(const std::string& section, const std::string& entry) {
    DMStringSetting setting(entry);
    if (!DMRegistryString(section, setting, true).Read())
        return false;
    const auto layout = ReportLayout::FromText(setting.GetValue(), columns.GetCount());
    if (layout)
        ApplyLayout(*layout);
    return layout.has_value();
}

int CReportCtrl::InsertItemInfo(const structITEMINFO& info, std::span<const ReportCell> cells) {
    if (info.item < 0 || info.item > rows.GetCount())
        return noItem;
    structITEM item;
    for (std::size_t definition = 0; definition < static_cast<std::size_t>(columns.GetCount()); ++definition) {
        ReportCell cell = definition < cells.size() ? cells[definition] : ReportCell();
        for (auto* const text : {&cell.text, &cell.sortText})
            if (*text)
                *text = platform::CutText(**text, maximalCellText);
        cell.AppendTo(item.text, options.separator);
    }
    rows.Insert(info.item, std::move(item));
    for (int& selected : selection)
        selected += selected >= info.item;
    focusRow += focusRow >= info.item;
    editItem += editItem >= info.item;
    SetItemInfo(info);
    UpdateScrollBars();
    if (info.item < rows.GetCount() - 1 || rows.GetCount() == 1)
        viewport()->update();
    return info.item;
}

bool CReportCtrl::SetItemInfo(const structITEMINFO& info) {
    if (!rows.HasItem(info.item) || info.subitem >= columns.GetCount())
        return false;
    tip->Hide();
    if (info.subitem >= 0)
        rows.ChangeCell(info.item, info.subitem, options.separator, [&info](ReportCell& cell) {
            if (info.text)
                cell.text = platform::CutText(*info.text, maximalCellText);
            if (info.sortText)
                cell.sortText = platform::CutText(*info.sortText, maximalCellText);
            cell.textColour = info.textColour.value_or(cell.textColour);
            cell.image = info.image.value_or(cell.image);
            cell.overlayImage = info.overlayImage.value_or(cell.overlayImage);
            cell.check = info.check.value_or(cell.check);
        });

    constexpr unsigned ownStates = ReportFocused | ReportSelected | ReportReservedStates;
    structITEM& row = rows[info.item];
    row.backgroundColour = info.backgroundColour.value_or(row.backgroundColour);
    row.indent = info.indent.value_or(row.indent);
    row.itemData = info.itemData.value_or(row.itemData);
    row.key = info.key.value_or(row.key);
    row.state = (row.state & ownStates) | (info.state.value_or(row.state) & ~ownStates);
    if (info.previewHeight && *info.previewHeight != row.previewHeight) {
        row.previewHeight = std::max(*info.previewHeight, 0);
        UpdateScrollBars();
        viewport()->update(); // the rows below move
    }
    UpdateRow(rows.GetRowOfItem(info.item));
    return true;
}

bool CReportCtrl::SetCellText(int item, int definition, std::optional<std::string_view> text) {
    if (text)
        return SetItemInfo({.item = item, .subitem = definition, .text = std::string(*text)});
    if (!rows.HasItem(item) || definition < 0 || definition >= columns.GetCount())
        return false;
    rows.ChangeCell(item, definition, options.separator, [](ReportCell& cell) { cell.text.reset(); });
    return SetItemInfo({.item = item});
}

std::optional<structITEMINFO> CReportCtrl::GetItemInfo(int item, int definition) const {
    if (!rows.HasItem(item) || definition >= columns.GetCount())
        return std::nullopt;
    const structITEM& row = rows[item];
    const ReportCell cell = rows.GetCell(item, definition);
    structITEMINFO info{.item = item, .subitem = definition};
    info.text = ToString(cell.text);
    info.sortText = ToString(cell.sortText);
    info.textColour = IfPresent(cell.textColour);
    info.image = IfPresent(cell.image);
    info.overlayImage = IfPresent(cell.overlayImage);
    info.check = IfPresent(cell.check);
    info.backgroundColour = IfPresent(row.backgroundColour);
    info.previewHeight = row.previewHeight ? std::optional(row.previewHeight) : std::nullopt;
    info.indent = IfPresent(row.indent);
    info.state = row.state;
    info.itemData = row.itemData;
    return info;
}

std::optional<std::string> CReportCtrl::GetCellText(int item, int definition) const {
    if (item < 0 || item >= rows.GetCount())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Item index out of range\n");
    if (definition < 0 || definition >= columns.GetCount())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Subitem index out of range\n");
    return ToString(rows.GetCell(item, definition).text);
}

std::intptr_t CReportCtrl::GetItemParam(int item) const {
    return rows.HasItem(item) ? rows[item].itemData : 0;
}

void CReportCtrl::DeleteAllRows() {
    EndEdit(false);
    RememberSeenRows();
    for (int item = 0; item < rows.GetCount(); ++item)
        Notify(ReportNotifyItemDeleted, &ReportListener::OnItemDeleted,
               {.item = item, .subitem = 0, .itemData = rows[item].itemData});
    ++clearings;
    rows.Clear();
    rows[fixedItem].state &= ~(ReportFocused | ReportSelected);
    selection.clear();
    focusRow = noItem;
    anchorRow = 0;
    verticalScrollBar()->setValue(0);
    UpdateScrollBars();
    viewport()->update();
}

unsigned CReportCtrl::GetRowState(int row) const {
    const int item = rows.GetItemAtRow(row);
    return rows.HasItem(item) ? rows[item].state : 0;
}
