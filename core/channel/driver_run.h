#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/channel/channel.h"
#include "core/channel/chn_comm.h"
#include "core/channel/setup.h"
#include "core/channel/track.h"

// The driver programs of a channel run, each in a process of its own, and the memory that they share with the core. No
// driver can hold up the run: if one ends, or doesn't answer for five seconds, the run goes on without it, with a
// message.
class DriverRun
{
  public:
    explicit DriverRun(_vn_Chns &setup);
    ~DriverRun(); // asks the drivers to end, and kills those that don't
    DriverRun(const DriverRun &) = delete;

    // Starts the drivers at these places of the setup, except those that run already. A driver may take
    // VN_DRIVER_TIMEOUT seconds to start. False: a driver can't be started; a message says why
    bool start(const std::vector<int> &indexes);

    void post(VN_ChannelOperation operation); // drivers learn of it with the next exchange
    void startTimer(float sceneTime);         // times of values count from now; sceneTime in seconds
    void stopTimer();

    // One step of all drivers: sends their outputs, and reads their inputs into the setup. False: no driver is left
    bool exchange();

    // Drivers can keep the values that they measure between the steps. Call the first function before recording: if a
    // driver keeps the values of a channel, the other channels in the same formulas must keep theirs, too. False: no
    // driver keeps values. Call the second function after recording
    bool keepWholeFormulas(const std::vector<std::vector<vn_ChnRef>> &formulas);
    std::vector<KeptChannel> collectKeptValues();

    const std::string &lost() const { return lostNames; } // drivers that failed: "a, b"

  private:
    struct Program;
    bool makeArena();
    bool start(int index);
    bool wasStarted(int index) const;
    std::string keptFile(int index) const;
    std::string writeParameters(const _vn_ChnDrv &driver, int index) const;
    bool waitForStart(Program &program);
    bool waitForLock(Program &program); // false: the driver has failed, and the run goes on without it
    void giveUp(Program &program, const char *what);
    void sendValues(const Program &program);
    void receiveValues(const Program &program);
    void reportError();
    void trace(const char *what, int channel, const VN_ShmemData &data) const;

    _vn_Chns &setup;
    std::string lostNames;
    double patience; // how long a driver may take for a step; seconds
    std::unique_ptr<class Temporary> folder;
    VN_ChnShmemBlock *arena = nullptr;
    int arenaFile = -1; // drivers open it through /proc, by this number
    std::vector<std::unique_ptr<Program>> programs;
};
