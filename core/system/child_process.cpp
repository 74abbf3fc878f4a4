#include "core/system/child_process.h"

#include <errno.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <sstream>
#include <thread>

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

// The program starts with the signal handling of a new process, whatever the host blocks or ignores.
bool ChildProcess::start(const char *const *arguments, const std::vector<Given> &given,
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
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (const Given &one : given)
        posix_spawn_file_actions_adddup2(&actions, one.ours, one.its);

    std::vector<char *> environment; // the first of a name counts
    for (const std::string &setting : settings)
        environment.push_back(const_cast<char *>(setting.c_str()));
    for (char **each = environ; *each; ++each)
        environment.push_back(*each);
    environment.push_back(nullptr);

    const int error = posix_spawnp(&id, arguments[0], &actions, &attributes,
                                   const_cast<char *const *>(arguments), environment.data());
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    if (error) {
        id = -1;
        kept.reset();
        errno = error;
    }
    return error == 0;
}

// Takes its status once it has ended. A host that waits for any child may have taken it before.
bool ChildProcess::reap(int options)
{
    int ended = 0;
    const pid_t answer = TEMP_FAILURE_RETRY(waitpid(id, &ended, options));
    if (answer == 0)
        return false;

    status = answer == id && WIFEXITED(ended) ? WEXITSTATUS(ended) : -1;
    id = -1;
    kept.reset();
    return true;
}

bool ChildProcess::isRunning()
{
    return id != -1 && !reap(WNOHANG);
}

int ChildProcess::wait()
{
    if (id != -1)
        reap(0);
    return status;
}

// That of children which have ended is in their parent's.
static double processorTimeOf(pid_t process)
{
    const std::string folder = "/proc/" + std::to_string(process);
    std::string text;
    std::getline(std::ifstream(folder + "/stat"), text);
    const size_t end = text.rfind(')'); // of its name, which may hold anything
    std::istringstream values(end == text.npos ? "" : text.substr(end + 1));
    std::string skipped;
    for (int i = 0; i < 11; ++i)
        values >> skipped;
    double ticks = 0, part;
    for (int i = 0; i < 4 && values >> part; ++i) // user and system, its own and its children's
        ticks += part;

    double seconds = ticks / double(sysconf(_SC_CLK_TCK));
    std::ifstream children(folder + "/task/" + std::to_string(process) + "/children");
    for (pid_t child; children >> child;)
        seconds += processorTimeOf(child);
    return seconds;
}

double ChildProcess::processorTime() const
{
    return id == -1 ? 0 : processorTimeOf(id);
}

void ChildProcess::stop()
{
    if (!isRunning())
        return;

    kill(id, SIGTERM);
    for (int i = 0; i < 200 && isRunning(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    if (isRunning()) {
        kill(id, SIGKILL);
        reap(0);
    }
}
