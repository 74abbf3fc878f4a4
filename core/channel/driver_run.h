#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/channel/channel.h"
#include "core/channel/chn_comm.h"
#include "core/channel/setup.h"
#include "core/channel/track.h"

// The driver programs of a channel run, each beside this process, and the arena that they share with it. None can hold up
// the run: one that ends, or doesn't answer for a second, is left behind, and the user is told.
class DriverRun
{
  public:
    explicit DriverRun(_vn_Chns &setup);
    ~DriverRun(); // they are told to end, and ended when they don't
    DriverRun(const DriverRun &) = delete;

    // The drivers in these places of the setup, but for those that run. One may take VN_DRIVER_TIMEOUT seconds to begin.
    // False: one can't be started, and the user is told
    bool start(const std::vector<int> &places);

    void post(VN_ChannelOperation operation); // they know it from the next exchange on
    void startTimer(float sceneTime);         // the times of values count from now; seconds
    void stopTimer();

    // One step of all: they get their outputs, and their inputs are in the setup. False: none is left
    bool exchange();

    // Drivers can keep what they measure between the steps. keepMore, before recording: true if one does; then the other
    // channels that the same formula reads are kept too. handOver, when it is over: all that was kept
    bool keepMore(const std::vector<std::vector<vn_ChnRef>> &formulas);
    std::vector<KeptChannel> handOver();

    const std::string &lost() const { return lostNames; } // "a, b"

  private:
    struct Program;
    bool makeArena();
    bool start(int place);
    bool runs(int place) const;
    std::string keptFile(int place) const;
    std::string parametersFile(const _vn_ChnDrv &driver, int place) const;
    bool begins(Program &program);
    bool takesTurn(Program &program); // false: it is lost
    void lose(Program &program, const char *what);
    void give(const Program &program);
    void take(const Program &program);
    void reportError();
    void trace(const char *what, int channel, const VN_ShmemData &data) const;

    _vn_Chns &setup;
    std::string lostNames;
    double patience; // with a driver in a step; seconds
    std::unique_ptr<class Temporary> folder;
    VN_ChnShmemBlock *arena = nullptr;
    int arenaFile = -1; // drivers open it by its number in /proc
    std::vector<std::unique_ptr<Program>> programs;
};
