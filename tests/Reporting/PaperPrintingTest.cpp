#include "Reporting/Exporters/PaperPrinting.h"

#include "LumedraInfrastructure/Errors/DMException.h"

#include <QApplication>
#include <QDialog>
#include <QElapsedTimer>
#include <QPainter>
#include <QPrinter>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QtEndian>

#include <future>
#include <gmock/gmock.h>
#include <thread>

namespace {

enum Operation : std::uint16_t { createJob = 0x0005, sendDocument = 0x0006, getPpd = 0x400F };
enum Status : std::uint16_t { ok = 0, notFound = 0x0406, notPossible = 0x0404 };
enum Tag : char { operationGroup = 1, jobGroup = 2, end = 3, printerGroup = 4 };

QByteArray Attribute(char type, const QByteArray& name, const QByteArray& value) {
    const auto withSize = [](const QByteArray& text) {
        const auto size = qToBigEndian(static_cast<std::uint16_t>(text.size()));
        return QByteArray(reinterpret_cast<const char*>(&size), sizeof size) + text;
    };
    return type + withSize(name) + withSize(value);
}

// The print server of a hospital with one printer, named Ward. It takes one job, refuses the next and breaks down at
// the third.
class PrintServer {
public:
    PrintServer() {
        thread = std::jthread([this](const std::stop_token& stop) {
            QTcpServer server;
            server.listen(QHostAddress::LocalHost);
            port.set_value(server.serverPort());
            while (!stop.stop_requested())
                if (server.waitForNewConnection(50))
                    Serve(*server.nextPendingConnection(), stop);
        });
        qputenv("CUPS_SERVER", "127.0.0.1:" + QByteArray::number(port.get_future().get()));
    }

    int CountJobs() const { return jobs; }

private:
    void Serve(QTcpSocket& client, const std::stop_token& stop) {
        QByteArray received;
        while (!stop.stop_requested() && client.state() == QTcpSocket::ConnectedState) {
            client.waitForReadyRead(50);
            received += client.readAll();
            const auto body = received.indexOf("\r\n\r\n") + 4;
            const bool isWhole = received.endsWith("\r\n0\r\n\r\n") || received.endsWith(end);
            if (body < 4 || !isWhole)
                continue;
            const bool isInChunks = received.left(body).toLower().contains("chunked");
            client.write(Answer(received.mid(isInChunks ? received.indexOf("\r\n", body) + 2 : body)));
            if (jobs > 2)
                return client.abort();
            client.flush();
            received.clear();
        }
    }

    QByteArray Answer(const QByteArray& request) {
        const auto operation = qFromBigEndian<std::uint16_t>(request.constData() + 2);
        const bool isRefused = operation == createJob && jobs++ > 0;
        const Status told = isRefused ? notPossible : operation == getPpd ? notFound : ok;
        const auto status = qToBigEndian(static_cast<std::uint16_t>(told));
        QByteArray answer = request.left(2) + QByteArray(reinterpret_cast<const char*>(&status), sizeof status) +
                            request.mid(4, 4) + char{operationGroup} + Attribute(0x47, "attributes-charset", "utf-8") +
                            Attribute(0x48, "attributes-natural-language", "en");
        if (isRefused)
            answer += Attribute(0x41, "status-message", "Quota limit reached.");
        else if (operation == createJob || operation == sendDocument)
            answer += char{jobGroup} + Attribute(0x21, "job-id", QByteArray("\0\0\0\1", 4));
        else
            answer += char{printerGroup} + Attribute(0x42, "printer-name", "Ward") +
                      Attribute(0x45, "printer-uri-supported", "ipp://localhost/printers/Ward");
        answer += char{end};
        return "HTTP/1.1 200 OK\r\nContent-Type: application/ipp\r\nContent-Length: " +
               QByteArray::number(answer.size()) + "\r\n\r\n" + answer;
    }

    std::atomic<int> jobs = 0;
    std::promise<quint16> port;
    std::jthread thread;
};

// In a thread of its own, as CUPS looks for its server once in each.
void PrintFindings(bool isCancelled) {
    const auto print = [=] {
        QPrinter printer;
        printer.setPrinterName("Ward");
        QPainter painter(&printer);
        painter.drawText(100, 100, "Findings");
        if (isCancelled)
            CancelPrinting();
        painter.end();
        FinishPrinting(printer, !isCancelled);
    };
    std::async(std::launch::async, print).get();
}

} // namespace

TEST(PaperPrinting, TellsWhyAPrinterTakesNoMorePages) {
    const PrintServer server;
    EXPECT_TRUE(CheckPrintServer());
    EXPECT_NO_THROW(PrintFindings(false));
    EXPECT_THAT([] { PrintFindings(false); },
                testing::ThrowsMessage<DMException>(testing::HasSubstr("Ward: Quota limit reached.")));
    EXPECT_THAT([] { PrintFindings(false); },
                testing::ThrowsMessage<DMException>(testing::HasSubstr("Ward: The print server has not answered.")));
    EXPECT_THAT(CheckPrintServer, testing::ThrowsMessage<DMException>(testing::HasSubstr("has not answered.")));
}

TEST(PaperPrinting, NothingComesOutOfThePrinterWhenTheUserHasCancelled) {
    const PrintServer server;
    PrintFindings(true);
    EXPECT_EQ(server.CountJobs(), 0);
    PrintFindings(false);
    EXPECT_EQ(server.CountJobs(), 1);
}

TEST(PaperPrinting, WhoCancelsDoesNotWaitForASilentPrintServer) {
    QTcpServer server; // the system takes the connection for it
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    qputenv("CUPS_SERVER", "127.0.0.1:" + QByteArray::number(server.serverPort()));
    QElapsedTimer sinceCancel;
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            sinceCancel.start();
            dialog->reject();
        }
    });
    user.start(10);
    EXPECT_FALSE(CheckPrintServer());
    EXPECT_LT(sinceCancel.elapsed(), 20'000) << "CUPS waits for a minute";
}
