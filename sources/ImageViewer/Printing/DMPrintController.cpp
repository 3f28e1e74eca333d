#include "ImageViewer/Printing/DMPrintController.h"

#include "ImageViewer/Views/DMFrameViewBase.h"
#include "ImageViewer/Views/SeriesStatus.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"
#include "Reporting/Exporters/DMWindowsPrinter.h"
#include "Reporting/Exporters/PaperPrinting.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

#include <QPainter>
#include <QPrinter>

#include <cmath>

namespace {

std::shared_ptr<DMViewPortPresentationState> CopyLook(const DMViewPortPresentationState& state) {
    auto copy = std::make_shared<DMViewPortPresentationState>(state);
    copy->ShareOverlays(state);
    return copy;
}

} // namespace

DMPrintController::DMPrintController(const DMPrinterConfiguration& printer, int columns, int rows,
                                     const ShownOverlays& shownOverlays, DMFrameViewBase& view)
    : configuration(printer),
      exporter(CreateExporter(configuration, columns, rows)),
      shownOverlays(shownOverlays),
      texts(view.GetLumedraDocument().GetDicomOverlayConfigurations().GetFirstDicomOverlayConfiguration()),
      areBothSidesOpen(HasBothSides(view.GetLumedraDocument().GetDisplaySets())),
      view(&view) {}

DMPrintController::~DMPrintController() = default;

// What is printed

void DMPrintController::AddFrame(DMPrintSelection::Item item) {
    if (item.frame)
        item.frame = frames.emplace_back(std::make_unique<const DMFrame>(*item.frame)).get();
    selection.Add(item);
}

void DMPrintController::AddCurrentFrame() {
    AddFrame({&view->GetState().GetFrame(), CopyLook(view->GetState()), {}});
}

void DMPrintController::AddSelectedFrames() {
    const auto displaySets =
        view->GetLumedraDocument().GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    for (const DMFrame& selected : view->GetLumedraDocument().GetFrameSelection().GetSelectedFrames()) {
        const DMFrame* frame = nullptr;
        for (const DMDisplaySet* const set : displaySets)
            if (!frame)
                frame = set->GetFrameList().FindFrame(selected);
        if (frame)
            AddFrame({frame, FindLook(*frame), {}});
        else
            ++missingFrames;
    }
}

// Whoever shows it knows best, then the printing view, which may have others of its series.
std::shared_ptr<const DMViewPortPresentationState> DMPrintController::FindLook(const DMFrame& frame) const {
    if (view->GetState().GetFrame() != frame)
        if (auto look = AskOtherViews(frame, true))
            return look;
    if (view->GetFrameList().FindFrame(frame))
        if (auto look = view->CopyLook(view->GetDisplaySet(), frame))
            return look;
    return AskOtherViews(frame, false);
}

std::shared_ptr<const DMViewPortPresentationState> DMPrintController::AskOtherViews(const DMFrame& frame,
                                                                                    bool isShown) const {
    DMLumedraDoc& document = view->GetLumedraDocument();
    for (const DMDisplaySet* const set :
         document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded)) {
        DMViewPortPresentationState state;
        DMGetPresentationStateHint wanted(set, frame, state, *view);
        wanted.isMeantForShownFrame = isShown;
        if (set->GetFrameList().FindFrame(frame))
            document.UpdateAllViews(view, hint::PresentationStateWanted, &wanted);
        if (wanted.found)
            return CopyLook(state);
    }
    return nullptr;
}

void DMPrintController::AddMonitorFrames() {
    DMPrintAreaHint hint(*view);
    view->GetLumedraDocument().UpdateAllViews(nullptr, hint::PrintAreaWanted, &hint);
    for (const auto& [frame, state, displaySet, place] : hint.areas)
        if (!place.IsEmpty()) // as behind an enlarged viewport
            AddFrame({frame,
                      frame ? CopyLook(*state) : nullptr,
                      {1.0 * place.left, 1.0 * place.top, 1.0 * place.right, 1.0 * place.bottom}});
    showsMonitor = true;
}

// Pages

std::size_t DMPrintController::CountFramesPerPage() const {
    return showsMonitor ? selection.GetItems().size()
                        : static_cast<std::size_t>(exporter->GetRows()) * exporter->GetColumns();
}

int DMPrintController::GetPageCount() const {
    const std::size_t frames = selection.GetItems().size();
    return showsMonitor || frames == 0 ? 1 : static_cast<int>((frames - 1) / CountFramesPerPage()) + 1;
}

std::string DMPrintController::DescribeProgress() const {
    return platform::FormatString(text::PageUnderWay, {std::to_string(pageUnderWay), std::to_string(GetPageCount())});
}

void DMPrintController::ExportPages() {
    platform::RunInBackground([this] { return DescribeProgress(); },
                              [this](const std::stop_token& stop) {
                                  for (int number = 1; number <= GetPageCount(); ++number) {
                                      QImage page(exporter->GetWidth(), exporter->GetHeight(), QImage::Format_RGB32);
                                      if (page.isNull())
                                          throw DMException(DMBasicErrorCode::NO_MEMORY,
                                                            "There is no room for a page of this size.\n");
                                      page.fill(Qt::black);
                                      constexpr int dotsPerMeter = 3780; // 96 dpi
                                      page.setDotsPerMeterX(dotsPerMeter);
                                      page.setDotsPerMeterY(dotsPerMeter);
                                      QPainter painter(&page);
                                      if (!DrawPage(painter, page.size(), number, stop))
                                          return;
                                      painter.end();
                                      Export(page);
                                  }
                              });
}

void DMPrintController::Export(const QImage& page) {
    try {
        exporter->StartJob();
        exporter->ExportBitmap(page);
        exporter->EndJob();
    } catch (const std::exception&) {
        exporter->AbortJob();
        throw;
    }
}

void DMPrintController::PrintPages(QPrinter& printer) {
    platform::RunInBackground([this] { return DescribeProgress(); },
                              [&](const std::stop_token& stop) { FinishPrinting(printer, Print(printer, stop)); });
}

bool DMPrintController::Print(QPrinter& printer, const std::stop_token& stop) {
    const int last = printer.toPage() > 0 ? std::min(printer.toPage(), GetPageCount()) : GetPageCount();
    const int first = std::clamp(printer.fromPage(), 1, last);
    const auto check = [](bool isPrinting) {
        if (!isPrinting)
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Nothing can be printed there.\n");
    };
    QPainter painter;
    check(painter.begin(&printer));
    painter.setRenderHint(QPainter::LosslessImageRendering);
    for (int number = first; number <= last; ++number) {
        check(number == first || printer.newPage());
        if (!DrawPage(painter, painter.viewport().size(), number, stop)) {
            CancelPrinting();
            return false;
        }
    }
    return painter.end();
}

bool DMPrintController::IsLandscape(int number, const std::stop_token& stop) const {
    if (showsMonitor)
        return selection.IsLandscape();
    const auto position = static_cast<std::size_t>(number - 1);
    if (CountFramesPerPage() != 1 || position >= selection.GetItems().size())
        return false;
    const auto& item = selection.GetItems()[position];
    bool isWide = false;
    platform::RunOnUserInterfaceThread([&] { isWide = item.frame->GetImage() && IsShownWide(item); }, stop);
    return isWide;
}

// A portrait sheet is turned for a landscape window or picture, with all that is on it, so that pictures get larger.
bool DMPrintController::DrawPage(QPainter& painter, QSize size, int number, const std::stop_token& stop) {
    pageUnderWay = number;
    painter.resetTransform();
    if (size.height() > size.width() && IsLandscape(number, stop)) {
        painter.translate(size.width(), 0);
        painter.rotate(90);
        size.transpose();
    }
    const int margin = 2 * DrawCaption(painter, number);
    const QRect area(0, margin, size.width(), size.height() - margin);
    const auto& items = selection.GetItems();
    const std::size_t count = CountFramesPerPage(), first = static_cast<std::size_t>(number - 1) * count;
    const PrintedLook look{.shownOverlays = shownOverlays,
                           .texts = texts,
                           .areBothSidesOpen = areBothSidesOpen,
                           .colour = exporter->IsColour(),
                           .page = {size.width(), size.height()}};
    for (std::size_t i = first; i < std::min(first + count, items.size()); ++i) {
        if (IsLogged(LogLevel::Debug))
            LogTrace(LogLevel::Debug, "Render frame " + std::to_string(i + 1));
        if (items[i].frame && !DrawFrame(painter, FindCell(i - first, area), items[i], look, stop))
            return false;
    }
    return true;
}

// Frames are drawn between what else the user interface has to do.
bool DMPrintController::DrawFrame(QPainter& painter, const QRect& cell, const DMPrintSelection::Item& item,
                                  const PrintedLook& look, const std::stop_token& stop) {
    QImage picture;
    const auto draw = [&] {
        if (!item.frame->GetImage()) {
            ++missingFrames;
            return;
        }
        try {
            picture = DrawPrintedFrame(item, look);
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception);
            ++missingFrames;
        }
    };
    if (!platform::RunOnUserInterfaceThread(draw, stop))
        return false;
    if (picture.isNull())
        return true;
    QRect place({}, picture.size().scaled(cell.size() * FindShareOfCell(item, cell), Qt::KeepAspectRatio));
    place.moveCenter(cell.center());
    if (place.width() < picture.width())
        picture = picture.scaled(place.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture);
    return true;
}

// Mammograms have one scale, as on the screen. Selected ones may come from viewports of unequal size.
float DMPrintController::FindShareOfCell(const DMPrintSelection::Item& item, const QRect& cell) const {
    if (!item.look || selection.GetItems().size() == 1)
        return 1;
    if (showsMonitor)
        return std::min(1.0F, item.look->GetLimitOfFit(item.look->GetViewPortSize()));
    const SIZE size{cell.width(), cell.height()};
    float greatest = 0;
    for (const auto& each : selection.GetItems())
        if (const float limit = each.look ? each.look->GetLimitOfFit(size) : 0; std::isfinite(limit))
            greatest = std::max(greatest, limit);
    return std::min(1.0F, item.look->GetLimitOfFit(size) / greatest);
}

QRect DMPrintController::FindCell(std::size_t position, const QRect& area) const {
    if (showsMonitor) {
        const auto& [left, top, right, bottom] = selection.GetItems().at(position).area;
        const double scaleX = area.width() / selection.GetWidth(), scaleY = area.height() / selection.GetHeight();
        return {static_cast<int>((left - selection.GetLeft()) * scaleX) + area.x(),
                static_cast<int>((top - selection.GetTop()) * scaleY) + area.y(),
                static_cast<int>((right - left) * scaleX), static_cast<int>((bottom - top) * scaleY)};
    }
    constexpr int marginInPercent = 5;
    const int column = static_cast<int>(position) % exporter->GetColumns();
    const int row = static_cast<int>(position) / exporter->GetColumns();
    const int width = area.width() / exporter->GetColumns(), height = area.height() / exporter->GetRows();
    const int marginX = width * marginInPercent / 100, marginY = height * marginInPercent / 100;
    return {marginX / 2 + column * width, area.y() + row * height, width - marginX, height - marginY};
}

int DMPrintController::DrawCaption(QPainter& painter, int number) const {
    constexpr int points = 10;
    QFont font("Arial", points);
    font.setStyleHint(QFont::SansSerif);
    painter.setFont(font);
    const bool isPaper = dynamic_cast<const DMWindowsPrinter*>(exporter.get());
    painter.setPen(isPaper ? Qt::black : Qt::white);
    const QString text = QString::fromStdString("Page " + std::to_string(number) + " / User: " + exporter->GetOwner() +
                                                " / Station: " + exporter->GetStation());
    const QFontMetrics metrics = painter.fontMetrics();
    painter.drawText(0, metrics.ascent(), text);
    return metrics.height();
}
