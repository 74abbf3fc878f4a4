// Fatal signals of the interactive program: the scene is saved before they end the program.

#include <semaphore.h>
#include <signal.h>
#include <sys/mman.h>
#include <time.h>
#include <unistd.h>

#include <system_error>
#include <thread>

#include "core/system/child_process.h"
#include "core/system/process.h"
#include "editor/system/emergency.h"
#include "platform/gl/gl.h"

volatile sig_atomic_t vn_fatalSignal = 0;

static void saveAndEnd()
{
    if (const VN_CrashFunction save = VN_emergencySaveFunc())
        save();
    constexpr int mostSeconds = 20; // the interrupted code may have locked the memory
    alarm(mostSeconds);
    ChildProcess::stopAll();
    signal(vn_fatalSignal, SIG_DFL);
    raise(vn_fatalSignal);
}

static void handleFault(int number)
{
    signal(number, SIG_DFL); // a second fault ends the process
    vn_fatalSignal = number;
    saveAndEnd();
}

// If the user presses Ctrl-C again after some seconds, the process ends at once. A copy of the process, which saves the
// scene, continues.
static bool isPressedAgain()
{
    constexpr int patience = 5;
    static volatile sig_atomic_t first = 0;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    if (first == 0)
        first = sig_atomic_t(now.tv_sec);
    return now.tv_sec - first >= patience;
}

// A request to end can interrupt code that has locked the memory or is changing the scene. So this code continues, and
// another thread handles the request as soon as the program waits for input.
static sem_t requests;
static bool areAwaited = false;

// Closing a terminal sends several requests. Only the first one counts.
static void handleRequest(int number)
{
    if (number == SIGINT && isPressedAgain()) {
        signal(number, SIG_DFL);
        raise(number);
    }
    if (vn_fatalSignal)
        return;
    vn_fatalSignal = number;
    if (areAwaited)
        sem_post(&requests);
    else
        saveAndEnd();
}

static bool awaitRequests()
{
    sem_init(&requests, 0, 0);
    try {
        std::thread([] {
            while (sem_wait(&requests) != 0)
                ;
            constexpr int mostTries = 300;
            for (int i = 0; i < mostTries && !gl::inputAwaited(); ++i)
                usleep(10000);
            saveAndEnd();
        }).detach();
        return true;
    } catch (const std::system_error &) {
        return false;
    }
}

// After an endless recursion, the stack has no room for a handler, so handlers get their own.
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
    static int lastMode;
    if (mode != VN_SIGNALS_KEEP)
        lastMode = mode;
    if (VN_standaloneRenderer)
        return; // a host has its own handlers

    const bool saves = lastMode == VN_SIGNALS_SAVE;
    if (saves)
        provideStack();
    struct sigaction action = {};
    action.sa_handler = saves ? handleFault : SIG_DFL;
    action.sa_flags = SA_ONSTACK | SA_NODEFER | SA_RESTART;
    for (const int number : vn_faults)
        sigaction(number, &action, nullptr);
    if (saves) {
        static const bool isReady = awaitRequests();
        areAwaited = isReady;
        action.sa_handler = handleRequest;
    }
    for (const int number : vn_requestsToEnd)
        sigaction(number, &action, nullptr);
    signal(SIGQUIT, SIG_DFL);

    // Writing to a closed pipe must not end the program. A handler, unlike SIG_IGN, isn't inherited by programs that
    // are started.
    signal(SIGPIPE, saves ? [](int) {} : SIG_DFL);
}
