#include "core/system/process.h"

#include <errno.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

// While a host ignores the end of its children, their exit status is lost. Its own handler stays in place.
class ChildStatusKept
{
  public:
    ChildStatusKept()
    {
        sigaction(SIGCHLD, nullptr, &former);
        changed = former.sa_handler == SIG_IGN || former.sa_flags & SA_NOCLDWAIT;
        if (!changed)
            return;

        struct sigaction plain = {};
        plain.sa_handler = SIG_DFL;
        sigaction(SIGCHLD, &plain, nullptr);
    }
    ~ChildStatusKept()
    {
        if (changed)
            sigaction(SIGCHLD, &former, nullptr);
    }

  private:
    struct sigaction former;
    bool changed;
};

// The program starts with the signal handling of a new process, whatever the host blocks or ignores.
static int spawn(const char *const *arguments, pid_t *child)
{
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    const int error = posix_spawnp(child, arguments[0], nullptr, &attributes,
                                   const_cast<char *const *>(arguments), environ);
    posix_spawnattr_destroy(&attributes);

    return error;
}

int VN_runProgram(const char *const *arguments)
{
    if (!arguments || !arguments[0])
        return -1;

    ChildStatusKept kept;
    pid_t child;
    if (spawn(arguments, &child) != 0)
        return -1;

    int status;
    while (waitpid(child, &status, 0) < 0)
        if (errno != EINTR)
            return -1;

    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

int VN_system(const char *command)
{
    const char *const arguments[] = {"/bin/sh", "-c", command, nullptr};
    return command ? VN_runProgram(arguments) : -1;
}
