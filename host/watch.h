#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <string>
#include <thread>

// What the terminal shows while the host works, and what signals do. Both have a thread of their own, so that no long
// frame keeps the user waiting:
//
//     Ctrl-C           the frame under way is the last one; before the first one and the second time: as below
//     other signals    removes what is unfinished, and ends the process by the signal, with the programs that it runs
class Watch
{
  public:
    Watch(); // one at a time
    ~Watch();

    void beSilent();                                 // shows nothing any more; signals are still answered
    void beginFrames(int first, int last, int step); // the last one is reached
    void endFrame();                                 // the next one begins
    void tellWritten(int picture);                   // of which frame; from any thread
    bool isStopped() const { return stopped; }
    std::string timeSpent() const; // on frames

    // Takes the progress away, so that something else can stand there
    static const char *clearLine();

    // Ends the process by the signal that stopped it, if one did: so the shell's loop around it ends too
    static void endBySignal();

  private:
    using Clock = std::chrono::steady_clock;

    void work();
    void answerSignal();
    void showProgress();
    std::string progress() const;
    std::string timeLeft() const; // ", 3 s left"; "" until the first frame has ended

    int framesUntil(int end) const { return (end - first) / step; }

    std::atomic<int> first = 0, last = -1, step = 1, frame = 0, written = 0;
    std::atomic<Clock::time_point> start = Clock::now(); // of loading, then of the first frame
    std::atomic<Clock::time_point> frameStart = Clock::now();
    std::atomic<double> frameTakes = 0; // seconds, the mean of those that have ended
    std::atomic<bool> stopped = false, ended = false;
    std::mutex line; // of the terminal: whoever has it may write there
    bool silent = false;
    std::thread thread;
};
