#pragma once

#include <signal.h>
#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

// A program that runs beside this process, inside a host whose own children and signals stay as they are.
class ChildProcess
{
  public:
    // A descriptor of ours, and the number under which the program has it. Others that are marked close-on-exec it has not
    struct Given {
        int ours, its;
    };

    ChildProcess() = default;
    ~ChildProcess() { stop(); }
    ChildProcess(const ChildProcess &) = delete;
    ChildProcess &operator=(const ChildProcess &) = delete;

    // A program found on PATH, its arguments, null. No shell reads them. Its environment is ours with `settings`, as
    // "NAME=value", in front. False: it can't be started; errno says why
    bool start(const char *const *arguments, const std::vector<Given> &given = {},
               const std::vector<std::string> &settings = {});

    // Before the start: Ctrl-C in a terminal reaches this process alone, which decides what becomes of the program. That may
    // not read from the terminal then, which would stop it
    void setApart() { isApart = true; }

    bool isRunning();             // false also before it was started
    int wait();                   // until it ends. Its exit status; -1: killed, or never started
    double processorTime() const; // seconds that it has used, with all that it has started
    void stop(); // asks it to end, with all that it has started, and ends what doesn't for two seconds

    // All of this process, which ends at once: who starts or waits for one from now on waits for that. From any thread
    static void stopAll();

  private:
    // While a host ignores the end of its children, their exit status is lost. Its own handler stays in place.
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
    pid_t id = -1; // -1: none, or its end is known
    int status = -1;
    bool isApart = false;
};
