#include "core/system/child_process.h"

#include <errno.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <sstream>
#include <thread>

using namespace std::chrono_literals;

// Programs whose exit status hasn't been read yet. Until then the system doesn't give their process numbers to others.
static std::timed_mutex guard;
static std::vector<pid_t> living;

ChildProcess::StatusKept::StatusKept()
{
    sigaction(SIGCHLD, nullptr, &former);
    changed = former.sa_handler == SIG_IGN || former.sa_flags & SA_NOCLDWAIT;
    if (!changed)
        return;

    struct sigaction plain = {};
    plain.sa_handler = SIG_DFL;
    sigaction(SIGCHLD, &plain, nullptr);
}

ChildProcess::StatusKept::~StatusKept()
{
    if (changed)
        sigaction(SIGCHLD, &former, nullptr);
}

// The program starts with default signal handling, whatever the host blocks or ignores.
bool ChildProcess::start(const char *const *arguments, const std::vector<PassedDescriptor> &passed,
                         const std::vector<std::string> &settings)
{
    if (!arguments || !arguments[0] || id != -1) {
        errno = EINVAL;
        return false;
    }
    kept.emplace();

    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    const int group = isApart ? POSIX_SPAWN_SETPGROUP : 0; // a process group of its own
    posix_spawnattr_setflags(&attributes, short(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | group));
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (const PassedDescriptor &descriptor : passed)
        posix_spawn_file_actions_adddup2(&actions, descriptor.ours, descriptor.its);

    std::vector<char *> environment; // if a name comes twice, the first counts
    for (const std::string &setting : settings)
        environment.push_back(const_cast<char *>(setting.c_str()));
    for (char **entry = environ; *entry; ++entry)
        environment.push_back(*entry);
    environment.push_back(nullptr);

    int error;
    {
        const std::lock_guard lock(guard);
        error = posix_spawnp(&id, arguments[0], &actions, &attributes, const_cast<char *const *>(arguments),
                             environment.data());
        if (error == 0)
            living.push_back(id);
    }
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    if (error) {
        id = -1;
        kept.reset();
        errno = error;
    }
    return error == 0;
}

// Reads the exit status once the program has ended. A host that waits for any child may have read it before.
bool ChildProcess::reap(bool waits)
{
    siginfo_t info;
    if (waits)
        TEMP_FAILURE_RETRY(waitid(P_PID, id_t(id), &info, WEXITED | WNOWAIT));

    const std::lock_guard lock(guard);
    int ended = 0;
    const pid_t answer = TEMP_FAILURE_RETRY(waitpid(id, &ended, WNOHANG));
    if (answer == 0)
        return false;

    std::erase(living, id);
    status = answer == id && WIFEXITED(ended) ? WEXITSTATUS(ended) : -1;
    id = -1;
    kept.reset();
    return true;
}

bool ChildProcess::isRunning()
{
    return id != -1 && !reap(/*waits=*/false);
}

int ChildProcess::wait()
{
    if (id != -1)
        reap(/*waits=*/true);
    return status;
}

// ---- Processes that the program has started

// The fields of /proc/PID/stat behind the process name: state, parent and so on
static std::istringstream statusOf(pid_t process)
{
    std::string text;
    std::getline(std::ifstream("/proc/" + std::to_string(process) + "/stat"), text);
    const size_t end = text.rfind(')'); // the name may contain any character
    return std::istringstream(end == text.npos ? "" : text.substr(end + 1));
}

// Each thread of a process has a list of the children that it has started.
static std::vector<pid_t> childrenOf(pid_t process)
{
    std::vector<pid_t> result;
    std::error_code gone;
    std::filesystem::directory_iterator thread("/proc/" + std::to_string(process) + "/task", gone), last;
    for (; !gone && thread != last; thread.increment(gone)) {
        std::ifstream children(thread->path() / "children");
        for (pid_t child; children >> child;)
            result.push_back(child);
    }
    return result;
}

// A process's time includes that of children that have ended.
static double processorTimeOf(pid_t process)
{
    std::istringstream values = statusOf(process);
    std::string skipped;
    for (int i = 0; i < 11; ++i)
        values >> skipped; // all fields before the times
    double ticks = 0, time;
    for (int i = 0; i < 4 && values >> time; ++i) // user and system time, its own and that of its children
        ticks += time;

    double seconds = ticks / double(sysconf(_SC_CLK_TCK));
    for (const pid_t child : childrenOf(process))
        seconds += processorTimeOf(child);
    return seconds;
}

double ChildProcess::processorTime() const
{
    return id == -1 ? 0 : processorTimeOf(id);
}

// ---- Its end

static bool isAlive(pid_t process)
{
    char state = 'X';
    statusOf(process) >> state;
    return state != 'X' && state != 'Z';
}

// Stops these processes and all that they have started: a script may end before the program that it has started does.
static void stopWithDescendants(std::vector<pid_t> processes)
{
    const auto addDescendants = [&] {
        for (size_t i = 0; i < processes.size(); ++i)
            for (const pid_t child : childrenOf(processes[i]))
                if (std::find(processes.begin(), processes.end(), child) == processes.end())
                    processes.push_back(child);
    };
    const auto signalAll = [&](int number) {
        for (const pid_t process : processes)
            if (isAlive(process))
                kill(process, number);
    };
    addDescendants();
    signalAll(SIGTERM);
    for (int i = 0; i < 200 && std::any_of(processes.begin(), processes.end(), isAlive); ++i)
        std::this_thread::sleep_for(10ms);
    addDescendants();
    signalAll(SIGKILL);
}

void ChildProcess::stop()
{
    if (!isRunning())
        return;

    stopWithDescendants({id});
    reap(/*waits=*/true);
}

void ChildProcess::stopAll()
{
    // The lock is kept for good, so that no further program starts. A thread that a signal has interrupted may hold it
    // and never release it, so this waits for one second only.
    static_cast<void>(guard.try_lock_for(1s));
    stopWithDescendants(living);
}
