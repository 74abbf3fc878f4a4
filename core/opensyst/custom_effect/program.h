#pragma once

#include <stdio.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/system/child_process.h"

// The program of an effect. It reads from its standard input and writes its answers to its standard output, also while
// it still receives data. An exchange that takes longer than VN_EFFECT_TIMEOUT, in seconds, fails, and so do all later
// ones. The program ends with this object.
class EffectProgram
{
  public:
    // Starts a program from the description's folder or PATH. Returns null if it can't be started.
    static EffectProgram *start(const std::string &folder, const std::vector<std::string> &arguments);
    ~EffectProgram();
    EffectProgram(const EffectProgram &) = delete;
    EffectProgram &operator=(const EffectProgram &) = delete;

    void beginExchange(); // restarts the time limit
    bool send(std::string_view data);
    FILE *answer() { return stream; } // not buffered, so that only what is needed is read

    bool failed() const { return isLost; }
    bool hasUnreadOutput();    // it has sent more than was read
    static double timeLimit(); // in seconds

    // Call this before the end of this object if the program still has work to do when it has read all. Otherwise it is
    // stopped soon
    void letFinish() { timeToEnd = timeLimit(); }

  private:
    EffectProgram() = default;
    bool waitFor(short sending); // until data can be sent or read; false: time is up, or the program is gone
    bool receiveOutput();
    ssize_t read(char *data, size_t size);

    ChildProcess process;
    int input = -1, output = -1; // the program's standard input and output
    FILE *stream = nullptr;
    std::string received; // output received so far; what follows `used` isn't read yet
    size_t used = 0;
    double deadline = 0;
    double timeToEnd = 0.1; // after the end of its input
    bool isLost = false, hasEnded = false;
};
