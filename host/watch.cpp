#include "host/watch.h"

#include <semaphore.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <system_error>
#include <utility>

#include "core/system/child_process.h"
#include "core/system/temporary.h"
#include "platform/hostkit/tool.h"

using Clock = std::chrono::steady_clock;

// Set by signal handlers and by the tool, read by the thread
static sem_t wakeUp;
static std::atomic<int> lastSignal = 0;
static std::atomic<float> finishedFraction = 0; // of the current frame

static double secondsBetween(Clock::time_point from, Clock::time_point to)
{
    return std::chrono::duration<double>(to - from).count();
}

static std::string inWords(double seconds)
{
    const int wholeSeconds = static_cast<int>(seconds + 0.5);
    if (wholeSeconds < 60)
        return std::to_string(wholeSeconds) + " s";
    if (wholeSeconds < 3600)
        return std::to_string(wholeSeconds / 60) + " min " + std::to_string(wholeSeconds % 60) + " s";
    return std::to_string(wholeSeconds / 3600) + " h " + std::to_string(wholeSeconds / 60 % 60) + " min";
}

static bool isTerminal()
{
    static const bool answer = isatty(STDOUT_FILENO);
    return answer;
}

// Returns the terminal's width in characters. If it is unknown, returns a width for which any line is short enough.
static int terminalWidth()
{
    winsize size = {};
    return ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) == 0 && size.ws_col > 0 ? size.ws_col : INT_MAX;
}

const char *Watch::clearingText()
{
    if (!isTerminal())
        return "";
    // If a terminal becomes narrower, it wraps the line, so all lines have to be cleared.
    static std::atomic<int> width = terminalWidth();
    const int now = terminalWidth();
    return now < width.exchange(now) ? "\r\033[J" : "\r\033[K";
}

// ---- The thread

static void takeSignals()
{
    struct sigaction answer = {};
    answer.sa_handler = [](int signal) {
        const int reason = errno;
        lastSignal = signal;
        sem_post(&wakeUp);
        errno = reason;
    };
    answer.sa_flags = SA_RESTART;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP, SIGPIPE}) {
        struct sigaction former;
        sigaction(signal, nullptr, &former);
        if (former.sa_handler != SIG_IGN) // nohup ignores signals on purpose
            sigaction(signal, &answer, nullptr);
    }
}

Watch::Watch()
{
    sem_init(&wakeUp, 0, 0);
    DK_Tool::progressShown = [](float done) { finishedFraction = done; };
    try {
        thread = std::thread(&Watch::work, this);
        takeSignals();
    } catch (const std::system_error &) {
        // Without a thread, no progress is shown, and signals keep their default actions.
    }
}

Watch::~Watch()
{
    beSilent();
    ended = true;
    sem_post(&wakeUp);
    if (thread.joinable())
        thread.join();
    DK_Tool::progressShown = nullptr;
}

void Watch::work()
{
    constexpr int64_t second = 1'000'000'000, pause = second / 4;
    while (!ended) {
        timespec until;
        clock_gettime(CLOCK_MONOTONIC, &until); // unlike the time of day, this clock is never set back
        const int64_t nanoseconds = until.tv_nsec + pause;
        until.tv_sec += nanoseconds / second;
        until.tv_nsec = nanoseconds % second;

        if (sem_clockwait(&wakeUp, CLOCK_MONOTONIC, &until) == 0 && lastSignal)
            answerSignal();
        else
            showProgress();
    }
}

void Watch::showProgress()
{
    const std::lock_guard lock(line);
    if (!isTerminal() || silent)
        return;
    // A longer line would be wrapped, and its end couldn't be cleared. The cursor is left at the start of the line,
    // where it is found again even if the terminal's width changes.
    printf("%s%s\r", clearingText(), progress().substr(0, terminalWidth() - 1).c_str());
    fflush(stdout);
}

void Watch::beSilent()
{
    const std::lock_guard lock(line);
    if (!std::exchange(silent, true))
        printf("%s", clearingText());
}

void Watch::answerSignal()
{
    if (lastSignal != SIGINT || last < first || stopped)
        endBySignal();

    stopped = true;
    fprintf(stderr, "%sStops after frame %d. Ctrl-C again stops now.\n", clearingText(), frame.load());
}

void Watch::endBySignal()
{
    if (!lastSignal)
        return;

    ChildProcess::stopAll();
    Temporary::removeAll();
    printf("%s", clearingText());
    fflush(stdout);
    signal(lastSignal, SIG_DFL);
    kill(getpid(), lastSignal);
    for (;;)
        pause();
}

// ---- Progress

void Watch::beginFrames(int from, int to, int by)
{
    start = Clock::now();
    finishedFraction = 0;
    step = by;
    frame = first = from;
    last = to;
}

void Watch::endFrame()
{
    if (frame == last) {
        finishedFraction = 1; // until the frame's picture is written
        return;
    }
    finishedFraction = 0;
    frameStart = Clock::now();
    secondsPerFrame = secondsBetween(start, frameStart) / (framesUntil(frame) + 1);
    frame += step;
}

void Watch::tellWritten(int picture)
{
    const int done = ++written, all = framesUntil(last) + 1;
    if (isTerminal())
        return;
    printf("frame %d: %d of %d done%s\n", picture, done, all, timeLeft().c_str());
    fflush(stdout);
}

std::string Watch::timeSpent() const
{
    return inWords(secondsBetween(start, Clock::now()));
}

// Only complete frames are used for the estimate, as the parts of a frame with motion blur take very different times.
std::string Watch::timeLeft() const
{
    if (secondsPerFrame == 0)
        return "";
    const int all = framesUntil(last) + 1, done = std::max(framesUntil(frame), written.load());
    const double each = secondsPerFrame, since = secondsBetween(frameStart, Clock::now());
    return ", " + inWords(std::max(each * (all - done) - std::min(since, each), 0.0)) + " left";
}

std::string Watch::progress() const
{
    if (last < first)
        return "loading the scene, " + timeSpent();

    const int all = framesUntil(last) + 1;
    std::string text = "frame " + std::to_string(frame) + ": " +
                       std::to_string(static_cast<int>(100 * finishedFraction)) + " %";
    if (all > 1)
        text += ", " + std::to_string(written) + " of " + std::to_string(all) + " done";
    return text + (secondsPerFrame > 0 ? timeLeft() : ", " + timeSpent() + " so far");
}
