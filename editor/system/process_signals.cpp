// Fatal signals of the interactive program: the scene is saved before they end it.

#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>

#include "core/system/child_process.h"
#include "core/system/process.h"
#include "editor/system/emergency.h"

volatile sig_atomic_t vn_fatalSignal = 0;

static void leaveInOrder(int number)
{
    signal(number, SIG_DFL);
    if (!vn_fatalSignal)
        vn_fatalSignal = number;
    if (const VN_CrashFunction save = VN_emergencySaveFunc())
        save();
    constexpr int mostSeconds = 20; // memory may be locked by what was interrupted
    alarm(mostSeconds);
    ChildProcess::stopAll();
    raise(number);
}

// A recursion without end leaves no room for a handler on the stack itself.
static void provideStack()
{
    static constexpr size_t size = 8 << 20;
    static void *const memory =
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    const stack_t stack = {.ss_sp = memory, .ss_flags = 0, .ss_size = size};
    if (memory != MAP_FAILED)
        sigaltstack(&stack, nullptr);
}

void VN_signalInit(int mode)
{
    static int standing;
    if (mode != -1)
        standing = mode;
    if (VN_standaloneRenderer)
        return; // a host has its own

    const bool saves = standing == 0;
    if (saves)
        provideStack();
    struct sigaction action = {};
    action.sa_handler = saves ? leaveInOrder : SIG_DFL;
    action.sa_flags = SA_ONSTACK | SA_NODEFER; // a second one ends the process
    for (const int number : vn_faults)
        sigaction(number, &action, nullptr);
    for (const int number : vn_requestsToEnd)
        sigaction(number, &action, nullptr);
    signal(SIGQUIT, SIG_DFL);
}
