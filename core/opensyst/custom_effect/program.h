#pragma once

#include <stdio.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/system/child_process.h"

// The program of an effect, which reads what it needs from its standard input and answers on its standard output. It
// may answer while it is still being told, and it can't hold us up: an exchange that takes longer than
// VN_EFFECT_TIMEOUT, in seconds, fails, and with it all that follow. It ends with this object.
class EffectProgram
{
  public:
    // Named in a description, so it lies in the folder of that or on PATH. Null: it can't be started
    static EffectProgram *start(const std::string &folder, const std::vector<std::string> &arguments);
    ~EffectProgram();
    EffectProgram(const EffectProgram &) = delete;
    EffectProgram &operator=(const EffectProgram &) = delete;

    void beginExchange(); // its time begins
    bool send(std::string_view data);
    FILE *answer() { return stream; } // not buffered: nothing is read before it is asked for

    bool failed() const { return isLost; }
    bool saidMore();           // there is an answer that nobody asked for
    static double timeLimit(); // seconds

  private:
    EffectProgram() = default;
    bool waitFor(short sending); // until one side is ready. False: time is up, or it is gone
    bool takeAnswer();
    ssize_t read(char *data, size_t size);

    ChildProcess process;
    int input = -1, output = -1; // of the program
    FILE *stream = nullptr;
    std::string said; // taken while it was being told, from `used` on
    size_t used = 0;
    double deadline = 0;
    bool isLost = false, hasEnded = false;
};
