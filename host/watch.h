#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <string>
#include <thread>

// Shows the progress in the terminal and handles signals. Both happen on a separate thread, so that they don't wait for
// a long frame:
//
//     Ctrl-C           ends after the current frame; before the first frame, or the second time, like other signals
//     other signals    delete unfinished files, and end the process and the programs that it runs
class Watch
{
  public:
    Watch(); // only one at a time
    ~Watch();

    void beSilent();                                 // shows no more progress; signals are still handled
    void beginFrames(int first, int last, int step); // last: must be reached by these steps
    void endFrame();                                 // starts the next frame
    void tellWritten(int picture); // picture: number of its frame; can be called on any thread
    bool isStopped() const { return stopped; }
    std::string timeSpent() const; // since the first frame has started

    // Returns the text that clears the progress line, to be printed before other output.
    static const char *clearingText();

    // If a signal has stopped the process, ends it by this signal, so that a loop in the calling shell ends, too.
    static void endBySignal();

  private:
    using Clock = std::chrono::steady_clock;

    void work();
    void answerSignal();
    void showProgress();
    std::string progress() const;
    std::string timeLeft() const; // ", 3 s left"; "" before the first frame is finished

    int framesUntil(int end) const { return (end - first) / step; }

    std::atomic<int> first = 0, last = -1, step = 1, frame = 0, written = 0;
    std::atomic<Clock::time_point> start = Clock::now(); // of loading, then of the first frame
    std::atomic<Clock::time_point> frameStart = Clock::now();
    std::atomic<double> secondsPerFrame = 0; // average time of the finished frames in seconds
    std::atomic<bool> stopped = false, ended = false;
    std::mutex line; // guards the terminal's line
    bool silent = false;
    std::thread thread;
};
