#pragma once

#include <signal.h>
#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

// A program that runs beside this process. The host's own child processes and signal handling stay as they are.
class ChildProcess
{
  public:
    // A file descriptor of this process, and the number that the program gets it under. Descriptors that are
    // close-on-exec aren't passed otherwise
    struct PassedDescriptor {
        int ours, its;
    };

    ChildProcess() = default;
    ~ChildProcess() { stop(); }
    ChildProcess(const ChildProcess &) = delete;
    ChildProcess &operator=(const ChildProcess &) = delete;

    // Starts a program that is found on PATH. `arguments` begins with its name and ends with null; no shell reads them.
    // The program gets our environment, with `settings` ("NAME=value") in front. False: it can't be started; errno says
    // why
    bool start(const char *const *arguments, const std::vector<PassedDescriptor> &passed = {},
               const std::vector<std::string> &settings = {});

    // Call this before `start` to keep Ctrl-C in a terminal from the program: only this process gets it, and decides
    // what happens to the program. Such a program may not read from the terminal, which would stop it
    void setApart() { isApart = true; }

    bool isRunning();             // false before the start, too
    int wait();                   // waits for the end and returns the exit status; -1: killed, or never started
    double processorTime() const; // in seconds, of the program and all processes that it has started
    void stop(); // asks the program and all processes that it has started to end, and kills them after two seconds

    // Stops all programs of this process, which is about to end: from then on, calls that start a program or wait for
    // one don't return. Callable from any thread
    static void stopAll();

  private:
    // If the host ignores the end of its children, their exit status is lost. This keeps it, and leaves a handler of
    // the host in place.
    class StatusKept
    {
      public:
        StatusKept();
        ~StatusKept();
        StatusKept(const StatusKept &) = delete;

      private:
        struct sigaction former;
        bool changed;
    };

    bool reap(bool waits);

    std::optional<StatusKept> kept;
    pid_t id = -1; // -1: not started, or its end is known
    int status = -1;
    bool isApart = false;
};
