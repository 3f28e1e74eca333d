#pragma once

#include "ImageViewer/Printing/PrintedFrame.h"
#include "Reporting/Exporters/DMExporter.h"

#include <QPointer>

#include <atomic>
#include <stop_token>

class DMFrameViewBase;
class DMImage;
class QPainter;
class QPrinter;

// Lays frames out on pages and prints these, or exports them as pictures. To be made, filled in one of the three ways
// and used at once. Meanwhile windows go on painting, and the user can cancel. What goes away until then is missing.
class DMPrintController {
public:
    // For the view in which the user prints.
    DMPrintController(const DMPrinterConfiguration& printer, int columns, int rows, const ShownOverlays& shownOverlays,
                      DMFrameViewBase& view);
    ~DMPrintController();

    void AddFrame(DMPrintSelection::Item item);
    void AddCurrentFrame();
    void AddSelectedFrames(); // that the user has marked, in his order
    void AddMonitorFrames();  // all that the window shows, in the places where it does

    int GetPageCount() const;
    DMExporter& GetExporter() { return *exporter; }
    void ExportPages();
    void PrintPages(QPrinter& printer); // the range that is set there

    int CountMissingFrames() const { return missingFrames; } // which could not be drawn

private:
    std::shared_ptr<const DMViewPortPresentationState> FindLook(const DMFrame& frame) const;
    std::shared_ptr<const DMViewPortPresentationState> AskOtherViews(const DMFrame& frame, bool isShown) const;
    std::size_t CountFramesPerPage() const;
    std::string DescribeProgress() const;
    void Export(const QImage& page);

    // Within the background work. The first three answer false when the user has cancelled.
    bool Print(QPrinter& printer, const std::stop_token& stop);
    bool DrawPage(QPainter& painter, QSize size, int number, const std::stop_token& stop);
    bool DrawFrame(QPainter& painter, const QRect& cell, const DMPrintSelection::Item& item, const PrintedLook& look,
                   const std::stop_token& stop);
    bool IsLandscape(int number, const std::stop_token& stop) const; // the page of this number

    QRect FindCell(std::size_t position, const QRect& area) const; // for one of the frames on a page
    float FindShareOfCell(const DMPrintSelection::Item& item, const QRect& cell) const; // that its picture takes
    int DrawCaption(QPainter& painter, int number) const;                               // returns its height

    const DMPrinterConfiguration configuration;
    const std::unique_ptr<DMExporter> exporter;
    const ShownOverlays shownOverlays;
    const DMDicomOverlayConfiguration* const texts;
    const bool areBothSidesOpen;
    const QPointer<DMFrameViewBase> view;               // which may go as long as the user is asked, or waits
    std::vector<std::unique_ptr<const DMFrame>> frames; // of the selection: they know when their image has gone
    DMPrintSelection selection;
    bool showsMonitor = false;
    std::atomic<int> pageUnderWay = 1;
    int missingFrames = 0;
};
