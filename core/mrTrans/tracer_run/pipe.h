#pragma once

#include <stddef.h>
#include <stdint.h>

#include <atomic>

// A pipe whose ends only this process has, until a program is started that gets one.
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
    int releaseWriteEnd(); // the caller's from now on

    int readEnd = -1, writeEnd = -1;
};

// What a program writes into a pipe, until it ends or the run is stopped
class PipeReader
{
  public:
    PipeReader(int readEnd, const std::atomic<int32_t> &stopFlag) : descriptor(readEnd), stop(stopFlag) {}

    size_t readSome(void *to, size_t size); // what there is, at least a byte; 0: it is over
    bool readAll(void *to, size_t size);    // false: it was over before

  private:
    int descriptor;
    const std::atomic<int32_t> &stop;
};
