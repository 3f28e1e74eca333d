#include "LumedraInfrastructure/Errors/Log.h"
#include "QorLogMgr/QorLogMgr.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

namespace {

int standardOutput = -1;

void Silence(const benchmark::State&) {
    std::fflush(stdout);
    standardOutput = dup(STDOUT_FILENO);
    const int nowhere = open("/dev/null", O_WRONLY);
    dup2(nowhere, STDOUT_FILENO);
    close(nowhere);
}

void WriteAllAndSpeak(const benchmark::State&) {
    log_terminate_application();
    dup2(standardOutput, STDOUT_FILENO);
    close(standardOutput);
}

// A record that is written, as the thread that makes it sees it. Below the limit at which a thread has to wait.
void WrittenTrace(benchmark::State& state) {
    for ([[maybe_unused]] auto iteration : state)
        LogTrace(LogLevel::Error, "The archive 'MAIN' does not answer.\n");
}
BENCHMARK(WrittenTrace)
    ->ThreadRange(1, 8)
    ->Iterations(1000)
    ->Repetitions(20)
    ->ReportAggregatesOnly()
    ->UseRealTime()
    ->Setup(Silence)
    ->Teardown(WriteAllAndSpeak);

void DroppedTrace(benchmark::State& state) {
    for ([[maybe_unused]] auto iteration : state)
        LogTrace(LogLevel::Debug, "The archive 'MAIN' does not answer.\n");
}
BENCHMARK(DroppedTrace)->ThreadRange(1, 8)->UseRealTime();

} // namespace
