#include "LumedraInfrastructure/Errors/SystemErrors.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "QorLogMgr/QorLogMgr.h"

#include <cerrno>
#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <execinfo.h>
#include <sstream>
#include <system_error>
#include <ucontext.h>
#include <unistd.h>

namespace {

constexpr int mostFrames = 32;

// The place in its file is what a debugger needs: the address changes with every start.
void DescribeFrame(std::ostream& text, void* address) {
    text << "called from " << reinterpret_cast<std::uintptr_t>(address);
    Dl_info module{};
    if (dladdr(address, &module) && module.dli_fname)
        text << ", " << module.dli_fname << '+' << static_cast<char*>(address) - static_cast<char*>(module.dli_fbase);
    text << '\n';
}

std::string DescribeFault(int signal, const siginfo_t& information, [[maybe_unused]] const ucontext_t& context) {
    std::ostringstream text;
    text << sigdescr_np(signal) << std::hex;
    void* instruction = nullptr;
    const char* access = "Access";
#ifdef __x86_64__
    const auto& registers = context.uc_mcontext.gregs;
    instruction = reinterpret_cast<void*>(registers[REG_RIP]);
    access = registers[REG_ERR] & 2 ? "Writ" : "Read";
    text << " at " << registers[REG_RIP] << ", sp=" << registers[REG_RSP] << ", bp=" << registers[REG_RBP];
#endif
    text << '\n';
    if (signal == SIGSEGV || signal == SIGBUS)
        text << access << "ing data at address " << reinterpret_cast<std::uintptr_t>(information.si_addr) << '\n';

    void* frames[mostFrames];
    auto* const end = frames + backtrace(frames, mostFrames);
    auto* const faulty = std::find(frames, end, instruction); // before it come the frames of this handler
    for (auto* frame = faulty == end ? frames : faulty; frame != end; ++frame)
        DescribeFrame(text, *frame);
    return text.str();
}

// Much of this is not allowed in a signal handler, and may wait for ever when the fault happened while memory was being
// allocated. The program ends in any case: the alarm sees to it.
void OnFault(int signal, siginfo_t* information, void* context) {
    std::signal(SIGALRM, SIG_DFL);
    alarm(5);
    LogException(LogLevel::Error, DMException(DMBasicErrorCode::GENERIC, {}, 0,
                                              DescribeFault(signal, *information, *static_cast<ucontext_t*>(context))));
    log_terminate_application();
    raise(signal); // comes through when this handler returns, and now ends the program
}

} // namespace

int GetLastErrorText(std::string& text) {
    const int error = std::exchange(errno, 0);
    if (error != 0)
        text = std::system_category().message(error);
    return error;
}

void LogProcessorFaults() {
    // A stack of its own, for the case that the ordinary one is used up.
    static std::array<char, 1 << 16> stack;
    const stack_t alternative{.ss_sp = stack.data(), .ss_flags = 0, .ss_size = stack.size()};
    sigaltstack(&alternative, nullptr);

    void* frame = nullptr;
    backtrace(&frame, 1); // loads what it needs now, while memory can be had

    struct sigaction action {};
    action.sa_sigaction = OnFault;
    action.sa_flags = static_cast<int>(SA_SIGINFO | SA_ONSTACK | SA_RESETHAND);
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
        sigaction(signal, &action, nullptr);
}
