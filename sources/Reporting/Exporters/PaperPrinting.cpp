#include "Reporting/Exporters/PaperPrinting.h"

#include "Platform/Windows/UserWait.h"
#include "Reporting/Exporters/DMExportErrorCode.h"

#include <QFile>
#include <QLibrary>
#include <QPrintDialog>
#include <QPrinter>

#include <cstring>
#include <future>
#include <thread>

using namespace std::chrono_literals;

namespace {

bool IsWholePdf(QFile& file) {
    constexpr int endSize = 16;
    return file.open(QIODevice::ReadOnly) && file.seek(std::max<qint64>(file.size() - endSize, 0)) &&
           file.readAll().contains("%%EOF");
}

// Of CUPS, without which there is no queue.
template <typename Function>
Function* Find(const char* name) {
    return reinterpret_cast<Function*>(QLibrary::resolve("cups", 2, name));
}

constexpr const char* silence = "The print server has not answered.";

// Why the last request was refused. CUPS remembers it for each thread.
std::string GetLastRefusal() {
    const auto getStatus = Find<int()>("cupsLastError");
    const auto getReason = Find<const char*()>("cupsLastErrorString");
    constexpr int lastSuccess = 0xFF;
    if (!getStatus || !getReason || (getStatus() >= 0 && getStatus() <= lastSuccess))
        return "";
    const std::string reason = getReason();
    return reason == std::strerror(0) ? silence : reason; // the system had no error
}

void CheckQueue(const QPrinter& printer) { // the last request was the job
    if (const std::string reason = GetLastRefusal(); !reason.empty())
        throw MakeExportException(DMExportErrorCode::NotQueued, printer.printerName().toStdString() + ": " + reason);
}

void FindPrinters() {
    const auto findPrinters = Find<int(void**)>("cupsGetDests");
    const auto freePrinters = Find<void(int, void*)>("cupsFreeDests");
    void* printers = nullptr;
    if (findPrinters && freePrinters)
        freePrinters(findPrinters(&printers), printers);
    if (GetLastRefusal() == silence)
        throw MakeExportException(DMExportErrorCode::NotQueued, silence);
}

} // namespace

// CUPS can't be stopped while it waits, but the question changes nothing: when the user cancels, its thread is left
// behind.
bool CheckPrintServer() {
    std::packaged_task<void()> question(FindPrinters);
    std::future<void> answer = question.get_future();
    std::thread(std::move(question)).detach();
    const auto isOver = [&] { return answer.wait_for(0s) == std::future_status::ready; };
    if (!platform::LetUserWait({.isOver = isOver, .getText = [] { return "Looking for printers..."; }}))
        return false;
    answer.get();
    return true;
}

bool AskForPrinter(QPrinter& printer, QWidget* parent) {
    QPrintDialog dialog(&printer, parent);
    for (const char* const name : {"pagesRadioButton", "pagesLineEdit"}) // whatever one enters there is refused
        if (auto* const field = dialog.findChild<QWidget*>(name))
            field->hide();
    return dialog.exec() == QDialog::Accepted;
}

// For CUPS each thread has a server of its own.
void CancelPrinting() {
    if (const auto setServer = Find<void(const char*)>("cupsSetServer"))
        setServer("/dev/null");
}

void FinishPrinting(const QPrinter& printer, bool isDone) {
    QFile pdf(printer.outputFileName());
    const bool isForQueue = pdf.fileName().isEmpty();
    if (isForQueue && isDone)
        CheckQueue(printer);
    if (isForQueue || (isDone && IsWholePdf(pdf)))
        return;
    pdf.remove();
    if (isDone)
        throw MakeExportException(DMExportErrorCode::WriteFailed, pdf.fileName().toStdString());
}

void PrintInBackground(const QPrinter& printer, const std::function<void()>& endPainting) {
    platform::RunInBackground("Printing...", [&](const std::stop_token&) {
        endPainting();
        FinishPrinting(printer, true);
    });
}
