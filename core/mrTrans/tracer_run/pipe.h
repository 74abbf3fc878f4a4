#pragma once

#include <stddef.h>
#include <stdint.h>

#include <atomic>

// A pipe whose ends belong to this process alone, until a program is started that gets one of them.
class Pipe
{
  public:
    Pipe() = default;
    ~Pipe();
    Pipe(const Pipe &) = delete;
    Pipe &operator=(const Pipe &) = delete;

    bool make();
    void closeReadEnd();
    void closeWriteEnd();
    int releaseWriteEnd(); // the caller owns it from now on

    int readEnd = -1, writeEnd = -1;
};

// Reads what a program writes into a pipe, until the program ends or the run is stopped
class PipeReader
{
  public:
    PipeReader(int readEnd, const std::atomic<int32_t> &stopFlag) : descriptor(readEnd), stop(stopFlag) {}

    size_t readSome(void *to, size_t size); // waits for at least one byte; 0: the end
    bool readAll(void *to, size_t size);    // false: the end came before

  private:
    int descriptor;
    const std::atomic<int32_t> &stop;
};
