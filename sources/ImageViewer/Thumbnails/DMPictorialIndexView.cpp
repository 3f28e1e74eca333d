#include "ImageViewer/Thumbnails/DMPictorialIndexView.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Thumbnails/DMThumbnailPool.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "ImageViewer/Views/SeriesStatus.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/SortDisplaySets.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Windows/FindAround.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"

#include <QApplication>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

namespace {

constexpr int margin = 4;
constexpr int smallestCell = 116; // its text has room
constexpr int linesOfLabel = 2;

const DMFrame* GetFrame(const std::weak_ptr<DMDisplaySet>& set, std::size_t index) {
    const auto displaySet = set.lock();
    return displaySet ? displaySet->GetFrameList().GetFrame(index) : nullptr;
}

// The date, without which a prior would look like the new study, and "3: 150 images"
QString GetLabel(const DMDisplaySet& displaySet, const DMDisplaySetManager& displaySets) {
    const std::string series = displaySet.GetSeries()->GetAttributeValue(tag::SeriesNumber).value_or("");
    const auto count = displaySet.GetFrameCount();
    return QString("%1\n%2%3 %4")
        .arg(QString::fromStdString(DescribeStudyDate(*displaySet.GetSeries(), displaySets)),
             QString::fromStdString(series.empty() ? "" : series + ": "), QString::number(count),
             count == 1 ? "image" : "images"); // all at once: a date from outside may be anything, even "%2"
}

} // namespace

DMPictorialIndexView::DMPictorialIndexView(const platform::CreateContext& context, QWidget* parent)
    : View(context, parent), scrollBar(new QScrollBar(Qt::Horizontal, this)) {
    setMinimumHeight(smallestCell + 2 * margin);
    connect(scrollBar, &QScrollBar::valueChanged, this, platform::Guarded([this] { update(); }));
    connect(&renderTimer, &QTimer::timeout, this, platform::Guarded([this] { RenderNext(); }));
}

DMLumedraDoc& DMPictorialIndexView::GetLumedraDocument() const {
    return static_cast<DMLumedraDoc&>(*GetDocument());
}

bool DMPictorialIndexView::Refresh() {
    DMLumedraDoc& document = GetLumedraDocument();
    auto displaySets = document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    if (document.AreImagesShown())
        std::ranges::copy(document.GetDisplaySets().GetUnloadedDisplaySets(), std::back_inserter(displaySets));
    SortDisplaySetsByStudyDateTime(displaySets);
    cells.clear();
    for (DMDisplaySet* const set : displaySets) {
        if (set->GetFrameCount() == 0) {
            cells.push_back({set->weak_from_this(), 0, true});
            cells.back().missing = "Not loaded\n" + SeriesStatus(*set->GetSeries(), document).missingReason;
            continue;
        }
        const bool showsAll = document.GetPictorialIndexConfiguration().ShowsAllThumbnails(set->GetSeries());
        const DMNavigatableFrameList frames = SortFrames(*set);
        for (std::size_t index = 0; index < (showsAll ? frames.GetFrameCount() : 1); ++index) {
            const int indexInSet = set->GetFrameList().IndexOf(*frames.GetFrame(index));
            cells.push_back({set->weak_from_this(), static_cast<std::size_t>(indexInSet), !showsAll});
        }
    }
    UpdateScrollBar();
    renderTimer.start();
    update();
    return !cells.empty();
}

// As the active viewport would show them, in whatever order they have come.
DMNavigatableFrameList DMPictorialIndexView::SortFrames(const DMDisplaySet& set) const {
    const auto* const view = dynamic_cast<const DMFrameViewBase*>(GetParentFrame()->GetActiveView());
    const auto order = view ? view->GetState().GetImageSortingData() : DMImageSortingData();
    DMNavigatableFrameList frames;
    if (std::shared_ptr<const DMSortMethod> method = order.CreateSortMethod())
        frames.SetSortMethod(method);
    frames.AddFrames(set.GetFrameList());
    return frames;
}

bool DMPictorialIndexView::HasCellOf(const DMDisplaySet& set) const {
    return std::ranges::any_of(cells, [&](const Cell& cell) { return cell.displaySet.lock().get() == &set; });
}

void DMPictorialIndexView::OnUpdate(View* sender, int hint, platform::Payload* payload) {
    switch (hint) {
    case hint::ThumbnailsOutdated: {
        if (sender && sender->window() != window()) // a click here changes nothing there
            return;
        DMDisplaySet* const shown = GetPayload<DMDisplaySetHint>(payload).displaySet;
        shownDisplaySet = shown ? shown->weak_from_this() : std::weak_ptr<DMDisplaySet>();
        update();
        return;
    }
    case hint::DisplaySetsChanged: // a series can be chosen as soon as its first image is there
        if (!isVisible())
            return;
        if (!std::ranges::all_of(GetPayload<DMDisplaySetVectorHint>(payload).displaySets,
                                 [this](const DMDisplaySet* set) { return HasCellOf(*set); }))
            Refresh();
        update(); // the number of images
        return;
    case hint::ImagesPlaced:
    case hint::ImagesReady:
    case hint::DisplaySetsMerged:
        if (isVisible())
            Refresh();
        return;
    case hint::ElementsRemoved:
        GetThumbnailPool().ReleaseElementsBelow(GetPayload<DMRemovalHint>(payload).ancestor);
        cells.clear();
        update();
        return;
    }
}

void DMPictorialIndexView::showEvent(QShowEvent*) {
    Refresh();
}

// Pictures

void DMPictorialIndexView::RenderNext() {
    const auto render = [](Cell& cell) {
        const DMFrame* const frame = GetFrame(cell.displaySet, cell.frameIndex);
        if (!frame || cell.isFailed || GetThumbnailPool().GetThumbnail(*frame))
            return false;
        QImage picture = RenderThumbnail(*frame);
        cell.isFailed = picture.isNull();
        if (!cell.isFailed)
            GetThumbnailPool().AddThumbnail(*frame, std::move(picture));
        return true;
    };
    for (std::size_t index = 0; index < cells.size(); ++index)
        if (rect().intersects(GetPlace(index)) && render(cells[index]))
            return update();
    renderTimer.stop(); // those outside are drawn when they are scrolled to
}

void DMPictorialIndexView::paintEvent(QPaintEvent*) {
    const QColor background(0, 0, 0), textColor(200, 200, 200), marked(250, 250, 250);
    QPainter painter(this);
    painter.fillRect(rect(), background);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (std::size_t index = 0; index < cells.size(); ++index) {
        const QRect place = GetPlace(index);
        const auto displaySet = cells[index].displaySet.lock();
        const DMFrame* const frame = GetFrame(cells[index].displaySet, cells[index].frameIndex);
        if (!rect().intersects(place) || !displaySet || (!frame && cells[index].missing.empty()))
            continue;
        const int textHeight = linesOfLabel * fontMetrics().height();
        const QRect room = place.adjusted(margin, margin, -margin, -margin - textHeight);
        if (!frame) {
            painter.setPen(textColor);
            painter.drawText(room, Qt::AlignCenter | Qt::TextWordWrap, QString::fromStdString(cells[index].missing));
        } else if (const QImage* const picture = GetThumbnailPool().GetThumbnail(*frame)) {
            QRect shown({}, picture->size().scaled(room.size(), Qt::KeepAspectRatio));
            shown.moveCenter(room.center());
            painter.drawImage(shown, *picture);
        } else {
            painter.setPen(textColor);
            painter.drawText(room, Qt::AlignCenter | Qt::TextWordWrap,
                             cells[index].isFailed ? "No Image Available" : "");
            renderTimer.start();
        }
        painter.setPen(textColor);
        painter.drawText(place.adjusted(margin, 0, -margin, -margin), Qt::AlignHCenter | Qt::AlignBottom,
                         GetLabel(*displaySet, GetLumedraDocument().GetDisplaySets()));
        if (displaySet == shownDisplaySet.lock()) {
            painter.setPen(marked);
            painter.drawRect(place.adjusted(0, 0, -1, -1));
        }
    }
}

// Places

int DMPictorialIndexView::GetCellSize() const {
    return std::max(smallestCell, height() - (scrollBar->isVisible() ? scrollBar->height() : 0));
}

QRect DMPictorialIndexView::GetPlace(std::size_t cell) const {
    const int size = GetCellSize();
    return {static_cast<int>(cell) * size - scrollBar->value(), 0, size, size};
}

int DMPictorialIndexView::GetCellAt(const QPoint& position) const {
    const int cell = (position.x() + scrollBar->value()) / GetCellSize();
    return cell < static_cast<int>(cells.size()) ? cell : -1;
}

void DMPictorialIndexView::UpdateScrollBar() {
    const int height = scrollBar->sizeHint().height();
    scrollBar->setGeometry(0, this->height() - height, width(), height);
    scrollBar->setVisible(static_cast<int>(cells.size()) * GetCellSize() > width());
    scrollBar->setRange(0, std::max(0, static_cast<int>(cells.size()) * GetCellSize() - width()));
    scrollBar->setPageStep(width());
    scrollBar->setSingleStep(GetCellSize());
}

void DMPictorialIndexView::resizeEvent(QResizeEvent*) {
    UpdateScrollBar();
}

// The mouse

void DMPictorialIndexView::wheelEvent(QWheelEvent* event) {
    scrollBar->setValue(scrollBar->value() - event->angleDelta().y());
}

void DMPictorialIndexView::mousePressEvent(QMouseEvent* event) {
    if (const int cell = GetCellAt(event->pos()); cell >= 0 && event->button() == Qt::LeftButton)
        pressed = cells[static_cast<std::size_t>(cell)];
}

void DMPictorialIndexView::mouseMoveEvent(QMouseEvent* event) {
    if (pressed)
        setCursor(rect().contains(event->pos()) ? Qt::ArrowCursor : Qt::DragCopyCursor);
}

void DMPictorialIndexView::mouseReleaseEvent(QMouseEvent* event) {
    const auto cell = std::exchange(pressed, {});
    unsetCursor();
    if (!cell)
        return;
    if (rect().contains(event->pos()))
        return Show(*cell, *this);
    QWidget* const target = QApplication::widgetAt(event->globalPosition().toPoint());
    if (auto* const viewport = platform::FindAround<DMFrameViewBase>(target)) {
        viewport->GetParentFrame()->SetActiveView(viewport);
        Show(*cell, *viewport);
    }
}

void DMPictorialIndexView::Show(const Cell& cell, View& sender) {
    const auto displaySet = cell.displaySet.lock();
    if (!displaySet || displaySet->GetFrameList().IsEmpty())
        return;
    DMDisplaySetHint hint(displaySet.get(), cell.isOfSeries ? std::nullopt : std::optional(cell.frameIndex), &sender);
    GetLumedraDocument().UpdateAllViews(this, hint::ThumbnailClicked, &hint);
    GetLumedraDocument().UpdateAllViews(this, hint::ThumbnailsWanted);
}

bool DMPictorialIndexView::event(QEvent* event) {
    if (event->type() != QEvent::ToolTip)
        return View::event(event);
    const auto* const help = static_cast<const QHelpEvent*>(event);
    const int index = GetCellAt(help->pos());
    const Cell cell = index < 0 ? Cell() : cells[static_cast<std::size_t>(index)];
    const auto displaySet = cell.displaySet.lock();
    std::string text = displaySet ? displaySet->GetDescription() : "";
    if (displaySet && displaySet->GetFrameList().IsEmpty())
        text += "\n" + cell.missing; // its place may be too small for it
    QToolTip::showText(help->globalPos(), QString::fromStdString(text));
    return true;
}
