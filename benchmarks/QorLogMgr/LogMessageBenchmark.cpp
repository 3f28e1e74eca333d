#include "QorLogMgr/QorLogMgr.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

namespace {

const std::string text(200, 'x');

int standardOutput = -1;

// The records are written as ever, but the results stay readable.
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

// What a message costs the thread that logs it. A run stays below the limit at which a thread has to wait.
void LogMessage(benchmark::State& state) {
    for ([[maybe_unused]] auto iteration : state)
        log_message(text.c_str(), 0, 0, nullptr, 0);
}
BENCHMARK(LogMessage)
    ->ThreadRange(1, 8)
    ->Iterations(1000)
    ->Repetitions(20)
    ->ReportAggregatesOnly()
    ->UseRealTime()
    ->Setup(Silence)
    ->Teardown(WriteAllAndSpeak);

// The least that it can cost: a copy of the text.
void CopyText(benchmark::State& state) {
    for ([[maybe_unused]] auto iteration : state)
        benchmark::DoNotOptimize(std::string(text.c_str()));
}
BENCHMARK(CopyText)->ThreadRange(1, 8)->UseRealTime();

} // namespace
