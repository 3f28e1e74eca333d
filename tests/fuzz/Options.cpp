// What all fuzzers have in common.
#include "LumedraInfrastructure/Errors/Log.h"

#include <QGuiApplication>
#include <dcmtk/oflog/oflog.h>

// Elements may claim more than there is memory: the toolkit copes with a refusal, as it has to elsewhere.
extern "C" const char* __asan_default_options() {
    return "allocator_may_return_null=1:max_allocation_size_mb=1000";
}

extern "C" int LLVMFuzzerInitialize(int* argumentCount, char*** arguments) {
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    static const QGuiApplication application(*argumentCount, *arguments); // texts need its fonts
    OFLog::configure(OFLogger::OFF_LOG_LEVEL);
    SetLogThreshold(LogLevel::Audit); // damaged data are no news here
    return 0;
}
