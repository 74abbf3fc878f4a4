#include "core/opensyst/custom_dso/guard.h"

#include <dlfcn.h>
#include <link.h>
#include <setjmp.h>
#include <signal.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <time.h>
#include <ucontext.h>
#include <unistd.h>

#include <array>
#include <iterator>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

#include "core/opensyst/custom_dso/replaced_calls.h"
#include "core/system/temporary_value.h"

#ifndef sigev_notify_thread_id
#define sigev_notify_thread_id _sigev_un._tid
#endif

namespace
{

constexpr int crashes[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL};
constexpr long TICK = 10'000'000;     // nanoseconds between checks of a call that is late
constexpr int MOST_LATE_CHECKS = 100; // before a late call is abandoned while it is in other code

struct Code {
    uintptr_t begin = 0, end = 0;
    bool has(uintptr_t address) const { return address >= begin && address < end; }
};

struct Call {
    sigjmp_buf back;
    Code code;
    vn_CallEnd reason;
    int lateChecks;
    volatile sig_atomic_t isUnderWay;
};

// Signal handlers read it, so it must not be allocated at its first use.
thread_local Call *current __attribute__((tls_model("initial-exec"))) = nullptr;

// Returns where the thread was interrupted, and the return address of a function that has put nothing on the stack.
// Sanitizers may have marked that place on the stack.
__attribute__((no_sanitize("address"))) std::pair<uintptr_t, uintptr_t> addressesOf(const ucontext_t *context,
                                                                                    const siginfo_t *info)
{
#if defined(__x86_64__)
    const auto address = uintptr_t(context->uc_mcontext.gregs[REG_RIP]);
    const auto stack = uintptr_t(context->uc_mcontext.gregs[REG_RSP]);
    constexpr uintptr_t page = 4096;
    const auto fault = uintptr_t(info->si_addr);
    const bool isFull = info->si_signo == SIGSEGV && fault + page > stack && fault < stack + page;
    return {address, isFull ? 0 : *reinterpret_cast<const uintptr_t *>(stack)};
#elif defined(__aarch64__)
    (void)info;
    return {context->uc_mcontext.pc, context->uc_mcontext.regs[30]};
#else
#error "addressesOf() doesn't know where this processor keeps its program counter"
#endif
}

bool isInOwnCode(const Call &call, const siginfo_t *info, const void *context)
{
    const auto [address, caller] = addressesOf(static_cast<const ucontext_t *>(context), info);
    return call.code.has(address) || call.code.has(caller);
}

// ---- Signal handlers. They are installed while any thread is in a call

std::mutex lock;
int nbCalls = 0, timerSignal = 0;
std::array<struct sigaction, std::size(crashes)> formerCrashes;
struct sigaction formerTimer;

[[noreturn]] void leave(Call *call, vn_CallEnd reason)
{
    call->reason = reason;
    call->isUnderWay = 0;
    siglongjmp(call->back, 1);
}

void onCrash(int signal, siginfo_t *info, void *context)
{
    if (current && current->isUnderWay && isInOwnCode(*current, info, context))
        leave(current, VN_CALL_CRASHED);

    // A crash in other code happens again with the former handler.
    for (size_t i = 0; i < std::size(crashes); ++i)
        if (crashes[i] == signal)
            sigaction(signal, &formerCrashes[i], nullptr);
    if (info->si_code <= 0)
        raise(signal);
}

void onTimer(int, siginfo_t *info, void *context)
{
    Call *call = current;
    if (call && call->isUnderWay && info->si_value.sival_ptr == call &&
        (isInOwnCode(*call, info, context) || ++call->lateChecks > MOST_LATE_CHECKS))
        leave(call, VN_CALL_TOO_LONG);
}

// A signal without a handler can't be in use, because it would end the process.
int unusedSignal()
{
    for (int signal = SIGRTMAX; signal > SIGRTMIN; --signal)
        if (sigaction(signal, nullptr, &formerTimer) == 0 && formerTimer.sa_handler == SIG_DFL)
            return signal;
    return 0;
}

class Handlers
{
  public:
    Handlers()
    {
        const std::lock_guard<std::mutex> guard(lock);
        if (nbCalls++ > 0)
            return;
        struct sigaction action = {};
        action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
        action.sa_sigaction = onCrash;
        for (size_t i = 0; i < std::size(crashes); ++i)
            sigaction(crashes[i], &action, &formerCrashes[i]);
        timerSignal = unusedSignal();
        action.sa_sigaction = onTimer;
        if (timerSignal)
            sigaction(timerSignal, &action, nullptr);
    }
    ~Handlers()
    {
        const std::lock_guard<std::mutex> guard(lock);
        if (--nbCalls > 0)
            return;
        for (size_t i = 0; i < std::size(crashes); ++i)
            sigaction(crashes[i], &formerCrashes[i], nullptr);
        if (timerSignal)
            sigaction(timerSignal, &formerTimer, nullptr);
    }
    Handlers(const Handlers &) = delete;
    Handlers &operator=(const Handlers &) = delete;
};

// ---- Settings of the thread

// Lets the thread receive the signals, on a stack of their own because the code's stack may be full.
class Signals
{
  public:
    Signals()
    {
        sigset_t ours;
        sigemptyset(&ours);
        for (const int signal : crashes)
            sigaddset(&ours, signal);
        if (timerSignal)
            sigaddset(&ours, timerSignal);
        pthread_sigmask(SIG_UNBLOCK, &ours, &formerMask);
        const stack_t own = {stack.get(), 0, size};
        sigaltstack(&own, &formerStack);
    }
    ~Signals()
    {
        sigaltstack(&formerStack, nullptr);
        pthread_sigmask(SIG_SETMASK, &formerMask, nullptr);
    }
    Signals(const Signals &) = delete;
    Signals &operator=(const Signals &) = delete;

  private:
    static constexpr size_t size = 1 << 16;
    std::unique_ptr<char[]> stack{new char[size]};
    sigset_t formerMask;
    stack_t formerStack;
};

class Timer
{
  public:
    Timer(Call *call, double seconds)
    {
        sigevent event = {};
        event.sigev_notify = SIGEV_THREAD_ID;
        event.sigev_signo = timerSignal;
        event.sigev_value.sival_ptr = call;
        event.sigev_notify_thread_id = gettid();
        isSet = seconds > 0 && timerSignal && timer_create(CLOCK_MONOTONIC, &event, &timer) == 0;
        if (!isSet)
            return;
        const auto fullSeconds = time_t(seconds);
        const itimerspec times = {{0, TICK}, {fullSeconds, long((seconds - double(fullSeconds)) * 1e9) + 1}};
        timer_settime(timer, 0, &times, nullptr);
    }
    ~Timer()
    {
        if (isSet)
            timer_delete(timer);
    }
    Timer(const Timer &) = delete;
    Timer &operator=(const Timer &) = delete;

  private:
    timer_t timer;
    bool isSet;
};

// ---- Functions that end the process. They would destroy what the host still needs

void leaveCallUnderWay()
{
    if (current && current->isUnderWay)
        leave(current, VN_CALL_CRASHED);
}

template <void (*End)(int)>
void endWith(int status)
{
    leaveCallUnderWay();
    End(status);
}

void endAtOnce()
{
    leaveCallUnderWay();
    abort();
}

void failAssertion(const char *assertion, const char *file, unsigned line, const char *function)
{
    fprintf(stderr, "%s:%u: %s: Assertion `%s' failed.\n", file, line, function ? function : "", assertion);
    endAtOnce();
}

const vn_ReplacedCall exitFunctions[] = {
    {"exit", reinterpret_cast<const void *>(endWith<exit>)},
    {"_exit", reinterpret_cast<const void *>(endWith<_exit>)},
    {"_Exit", reinterpret_cast<const void *>(endWith<_Exit>)},
    {"quick_exit", reinterpret_cast<const void *>(endWith<quick_exit>)},
    {"abort", reinterpret_cast<const void *>(endAtOnce)},
    {"__assert_fail", reinterpret_cast<const void *>(failAssertion)},
};

// Done once for each object. If dlpi_subs has changed, another object may have been loaded at the same address.
void replaceExitFunctions(const dl_phdr_info &object)
{
    static std::map<uintptr_t, unsigned long long> &replaced = *new std::map<uintptr_t, unsigned long long>;
    const std::lock_guard<std::mutex> guard(lock);
    const auto [known, isNew] = replaced.try_emplace(object.dlpi_addr, object.dlpi_subs);
    if (isNew || std::exchange(known->second, object.dlpi_subs) != object.dlpi_subs)
        vn_replaceCalls(object, exitFunctions);
}

// Returns the executable memory of the object that contains a function.
Code codeAround(const void *function)
{
    struct Search {
        uintptr_t address;
        Code code;
    } search = {uintptr_t(function), {}};
    dl_iterate_phdr(
        [](dl_phdr_info *object, size_t, void *data) {
            auto *wanted = static_cast<Search *>(data);
            for (int i = 0; i < object->dlpi_phnum; ++i) {
                const auto &segment = object->dlpi_phdr[i];
                const Code code = {object->dlpi_addr + segment.p_vaddr,
                                   object->dlpi_addr + segment.p_vaddr + segment.p_memsz};
                if (segment.p_type != PT_LOAD || !(segment.p_flags & PF_X) || !code.has(wanted->address))
                    continue;
                wanted->code = code;
                if (object->dlpi_name && *object->dlpi_name) // not for the program itself
                    replaceExitFunctions(*object);
                return 1;
            }
            return 0;
        },
        &search);
    return search.code;
}

// After an abandoned call, the object is never unloaded: its cleanup code might fail.
void keepLoaded(const void *function)
{
    Dl_info object;
    if (dladdr(function, &object))
        dlopen(object.dli_fname, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}

} // namespace

vn_CallEnd vn_guardedCall(const void *function, double seconds, const std::function<void()> &call)
{
    Call own = {};
    own.code = codeAround(function);
    const Handlers handlers;
    const Signals signals;
    const TemporaryValue nested(current, &own); // effects may evaluate scenes that have effects
    const Timer timer(&own, seconds);
    if (sigsetjmp(own.back, 0) == 0) {
        own.isUnderWay = 1;
        call();
        own.isUnderWay = 0;
    } else {
        keepLoaded(function);
    }
    return own.reason;
}
