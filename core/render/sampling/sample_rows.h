#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "core/matter/render/framestate.h"

// Makes a picture in steps, from the top down: samples are coloured, refined, blurred, and joined into pixels. Each
// step makes its rows from those of the step before, and each core takes the next few lines that are ready. Finished
// lines are delivered in order.

// The rows that one step makes. Their numbers, and those of columns, may be below 0.
struct vn_SampleRows {
    int left, right, low, high;
    int perLine = 1; // rows for each line of the picture

    // Row r needs the rows r x ratio - below to r x ratio + above of the step before
    int ratio = 1, below = 0, above = 0;

    // Fills the rows low..high; any thread may call it
    std::function<void(int low, int high)> make;

    VN_RGBAZO *row(int number) const { return rows[number - low]; } // begins at column `left`
    VN_RGBAZO *at(int column, int number) const { return row(number) + (column - left); }

    std::vector<VN_RGBAZO *> rows;
};

class vn_RowWork
{
  public:
    // The last step must have one row for each line.
    vn_RowWork(std::vector<vn_SampleRows> &steps, int lowestLine, int highestLine);
    ~vn_RowWork();
    vn_RowWork(const vn_RowWork &) = delete;
    vn_RowWork &operator=(const vn_RowWork &) = delete;

    // Calls deliver(line) on the caller's thread, from the highest line down. An exception ends the work.
    void run(const std::function<void(int line)> &deliver);

    // Steps must call it every few hundred samples, since bands of large pictures take long, and the user may stop the
    // render. When the work has ended, it throws to leave the step.
    void poll();

  private:
    struct Ended {
    };

    static constexpr int bandHeight = 8; // lines

    struct Free {
        void operator()(void *block) const { free(block); }
    };
    struct Samples {
        std::unique_ptr<VN_RGBAZO, Free> items;
        size_t count = 0;
    };
    struct Band {
        std::vector<Samples> memory; // one for each step
        std::vector<char> begun, done;
    };

    int bandOf(const vn_SampleRows &step, int row) const;
    void getRows(const vn_SampleRows &step, int band, int &low, int &high) const;
    bool isReady(int step, int band) const;
    int reachInBands(int step) const;
    float finishedPart(); // the finished part, 0 to 1
    void tellProgress();
    void make(int step, int band);
    size_t countSamples(int step, int band) const;
    Samples takeMemory(size_t count);
    void releaseSamples(int step, int band);
    void releaseNeededSamples(int step, int band);

    std::vector<vn_SampleRows> &steps;
    int lowest, highest;
    std::vector<Band> bands; // from the top down
    std::vector<Samples> spares;
    size_t made = 0; // finished bands, counted once for each step
    std::thread::id caller;
    std::chrono::steady_clock::time_point lastPoll; // of the caller's thread
    std::atomic<bool> hasEnded = false;
    std::mutex lock;

    // Memory of the last picture, for the next one: the first access to new memory takes as long as filling it
    static std::vector<Samples> kept;
    static std::mutex keptMutex;
};
