#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "core/matter/render/framestate.h"

// A picture is made from the top down in steps: samples are coloured, refined, blurred, joined into pixels. Each step
// makes rows from those of the step before, and each core takes what can be done next, a few lines at a time. Finished
// lines leave in order.

// The rows that one step makes. Row and column numbers may be below 0.
struct vn_SampleRows {
    int left, right, low, high;
    int perLine = 1; // rows a picture line has here

    // For each row, which rows of the step before it needs: row x ratio - below to row x ratio + above
    int ratio = 1, below = 0, above = 0;

    // Fills rows low..high; on any thread
    std::function<void(int low, int high)> make;

    VN_RGBAZO *row(int number) const { return rows[number - low]; } // begins at `left`
    VN_RGBAZO *at(int column, int number) const { return row(number) + (column - left); }

    std::vector<VN_RGBAZO *> rows;
};

class vn_RowWork
{
  public:
    // The last step has one row a line.
    vn_RowWork(std::vector<vn_SampleRows> &steps, int lowestLine, int highestLine);
    ~vn_RowWork();
    vn_RowWork(const vn_RowWork &) = delete;
    vn_RowWork &operator=(const vn_RowWork &) = delete;

    // deliver(line) is called on the caller's thread, for the highest line first. What it throws ends the work.
    void run(const std::function<void(int line)> &deliver);

    // A step calls it every few hundred samples: bands of large pictures take long, and the user may want no more of them. It
    // leaves the step by throwing once the work has ended.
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
        std::vector<Samples> memory; // for each step
        std::vector<char> begun, done;
    };

    int bandOf(const vn_SampleRows &step, int row) const;
    void rowsOf(const vn_SampleRows &step, int band, int &low, int &high) const;
    bool isReady(int step, int band) const;
    int span(int step) const;
    float part(); // that is made
    void tellProgress();
    void make(int step, int band);
    size_t countSamples(int step, int band) const;
    Samples takeMemory(size_t count);
    void giveBack(int step, int band);
    void giveBackNeeded(int step, int band);

    std::vector<vn_SampleRows> &steps;
    int lowest, highest;
    std::vector<Band> bands; // from the top
    std::vector<Samples> spares;
    size_t made = 0; // bands, counted in each step
    std::thread::id caller;
    std::chrono::steady_clock::time_point asked; // by the caller's thread
    std::atomic<bool> hasEnded = false;
    std::mutex lock;

    // Of the last picture, for the next one: to touch fresh memory takes as long as to fill it
    static std::vector<Samples> kept;
    static std::mutex keeping;
};
