#include "Platform/System/DBusService.h"

#include "Support/Sandbox.h"
#include "Support/SessionBus.h"
#include "Support/Waiting.h"

#include <QFile>

#include <gtest/gtest.h>

using namespace platform;

namespace {

// As another program would: dbus-send's answer, without its header line.
std::string Call(const QStringList& methodAndArguments) {
    QProcess client;
    client.setProcessChannelMode(QProcess::MergedChannels);
    client.start("dbus-send",
                 QStringList{"--print-reply=literal", "--dest=org.lumedra.Test", "/api"} + methodAndArguments);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return client.state() == QProcess::NotRunning; }));
    return client.readAll().trimmed().toStdString();
}

} // namespace

TEST(DBusService, OtherProgramsCallItsMethods) {
    const test::SessionBus bus;
    std::string command;
    DBusService service("org.lumedra.Test", "/api",
                        {
                            {"PCACommand", "s", "i",
                             [&](const QVariantList& inputs) {
                                 command = inputs[0].toString().toStdString();
                                 return QVariantList{52};
                             }},
                            {"GetObjectString", "iii", "s"},
                            {"Advise", "", ""},
                        });
    ASSERT_TRUE(service.Start());
    EXPECT_EQ(Call({"org.lumedra.Test.PCACommand", "string:-a123 -w"}), "int32 52");
    EXPECT_EQ(command, "-a123 -w");
    EXPECT_EQ(Call({"org.lumedra.Test.GetObjectString", "int32:1", "int32:2", "int32:3"}), "");
    EXPECT_EQ(Call({"org.lumedra.Test.Advise"}), "");
    EXPECT_NE(Call({"org.lumedra.Test.PCACommand", "int32:7"}).find("InvalidArgs"), std::string::npos);
    EXPECT_NE(Call({"org.lumedra.Test.Unknown"}).find("UnknownMethod"), std::string::npos);
    EXPECT_NE(Call({"org.freedesktop.DBus.Introspectable.Introspect"}).find("\"PCACommand\""), std::string::npos);

    EXPECT_FALSE(DBusService("org.freedesktop.DBus", "/other", {}).Start()) << "The name is taken.";
}

TEST(DBusService, CallsWaitUntilTheProgramCanServeThemUnlessTheirCallersGiveUp) {
    const test::SessionBus bus;
    std::vector<std::string> commands;
    DBusService service("org.lumedra.Test", "/api", {{"PCACommand", "s", "i", [&](const QVariantList& inputs) {
                                                          commands.push_back(inputs[0].toString().toStdString());
                                                          return QVariantList{100};
                                                      }}});
    service.Hold();
    ASSERT_TRUE(service.Start());
    QProcess patient, impatient;
    for (auto* const client : {&patient, &impatient})
        client->start("dbus-send", {"--print-reply=literal", "--dest=org.lumedra.Test", "/api",
                                    "org.lumedra.Test.PCACommand", client == &patient ? "string:-a1" : "string:-a2"});
    EXPECT_FALSE(test::ProcessEventsUntil([&] { return patient.state() == QProcess::NotRunning; },
                                          std::chrono::milliseconds(500)));
    impatient.kill();
    impatient.waitForFinished();
    service.Release();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return patient.state() == QProcess::NotRunning; }));
    EXPECT_EQ(patient.readAll().trimmed(), "int32 100");
    EXPECT_EQ(commands, std::vector<std::string>{"-a1"});
    EXPECT_EQ(Call({"org.lumedra.Test.PCACommand", "string:-a3"}), "int32 100") << "from now on at once";
}

TEST(DBusService, CallersHearInTimeThatTheUserIsBeingAsked) {
    const test::SessionBus bus;
    bool isUserReady = false;
    DBusService service("org.lumedra.Test", "/api",
                        {{.name = "PCACommand",
                          .inputs = "s",
                          .outputs = "i",
                          .handler =
                              [&](const QVariantList&) {
                                  EXPECT_TRUE(test::ProcessEventsUntil([&] { return isUserReady; }));
                                  return QVariantList{30};
                              },
                          .lateAnswer = {100},
                          .answerTime = std::chrono::milliseconds(300)}});
    ASSERT_TRUE(service.Start());
    QProcess client;
    client.start("dbus-send", {"--print-reply=literal", "--dest=org.lumedra.Test", "/api",
                               "org.lumedra.Test.PCACommand", "string:-a1 -t"});
    QObject::connect(&client, &QProcess::finished, [&] { isUserReady = true; });
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return isUserReady; }));
    EXPECT_EQ(client.readAll().trimmed(), "int32 100");
    EXPECT_EQ(Call({"org.lumedra.Test.PCACommand", "string:-a1 -t"}), "int32 30") << "a quick one tells the truth";
}

TEST(DBusService, RegistrationIsAFileThatTheBusReads) {
    const QString path = QString::fromStdString(
        (test::SandboxFolder() / "home/.local/share/dbus-1/services/org.lumedra.Test.service").string());
    ASSERT_TRUE(RegisterDBusService("org.lumedra.Test", "/opt/My Programs/lumedra"));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "[D-BUS Service]\nName=org.lumedra.Test\nExec='/opt/My Programs/lumedra'\n");
    EXPECT_TRUE(UnregisterDBusService("org.lumedra.Test"));
    EXPECT_FALSE(QFile::exists(path));
    EXPECT_TRUE(UnregisterDBusService("org.lumedra.Test"));
}
