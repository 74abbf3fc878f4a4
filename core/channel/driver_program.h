#pragma once

#include <errno.h>
#include <fcntl.h>
#include <semaphore.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <time.h>
#include <unistd.h>

#include <vector>

#include "core/channel/chn_comm.h"
#include "core/system/plain_numbers.h"

// The only header that the program of an input device needs. The program lies in the folder of drivers, beside its
// description:
//
//     int main()
//     {
//         ChannelDriver driver;
//         while (driver.next())                       // once for each step of the run
//             driver.put(0, positionOfMyDevice());    // channel 0 of those in the description
//     }
//
// A driver that the user sets to run freely steps at its own frequency instead. A synced driver that holds up a step
// for several seconds is ended. If a device gives more values than there are steps, declare ChannelDriver
// driver(VN_CHN_KEEP): all values that are put while the run records can then refine its keys.
class ChannelDriver
{
  public:
    explicit ChannelDriver(VN_ChnKept keeps = VN_CHN_KEEP_NOTHING)
    {
        const char *name = getenv("VN_CHNL_ARENA_NAME");
        const int file = name ? open(name, O_RDWR | O_CLOEXEC) : -1;
        const off_t size = file < 0 ? 0 : lseek(file, 0, SEEK_END);
        void *memory = size < off_t(sizeof(VN_ChnShmemBlock))
                           ? MAP_FAILED
                           : mmap(nullptr, size_t(size), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
        if (file >= 0)
            close(file);
        if (memory == MAP_FAILED)
            return;

        arena = static_cast<VN_ChnShmemBlock *>(memory);
        lock = semaphore(arena->startLockSema);
        startSignal = semaphore(arena->startRunSema);
        index = arena->startDriver;
        first = arena->startFirstChannel;
        count = arena->startNbDofs;
        isFree = arena->startFreeRun != 0;
        frequency = arena->startFrequency;
        recorded.resize(size_t(count));
        for (int i = 0; i < count; ++i)
            arena->bufferType[first + i] = keeps;
        arena->version = vn_chnVersion;
        arena->magic = vn_chnMagic;
        // Last: the core waits for the process id
        __atomic_store_n(&arena->startedPid, int32_t(getpid()), __ATOMIC_RELEASE);
    }

    // Sends the values put since the last call, and waits for the next step. False: the run is over, or there is no run
    bool next()
    {
        if (!arena)
            return false;
        if (isInStep)
            sem_post(lock);
        if (isFree)
            usleep(frequency > 0 ? useconds_t(1e6f / frequency) : 1000);
        isInStep = wait(isFree ? lock : startSignal);
        if (!isInStep)
            return false;

        const bool isNewOperation = arena->pending[index];
        arena->pending[index] = 0;
        if (isNewOperation && operation() == VN_CHN_OP_REFINE)
            writeKeptValues();
        if (operation() != VN_CHN_OP_EXIT)
            return true;
        sem_post(lock);
        isInStep = false;
        return false;
    }

    int channels() const { return count; }
    VN_ChannelOperation operation() const { return VN_ChannelOperation(arena->postedOp); }

    // Seconds since recording began; 0 while nothing is recorded
    float time() const
    {
        timeval now;
        gettimeofday(&now, nullptr);
        return arena->timerOn ? float(double(now.tv_sec - arena->timerSeconds) +
                                      1e-6 * double(now.tv_usec - arena->timerMicroseconds))
                              : 0.0f;
    }

    void put(int channel, float value)
    {
        if (channel < 0 || channel >= count)
            return;
        VN_ShmemData &data = arena->channels[first + channel];
        data.value = value;
        data.time = time();
        data.written = 1;
        if (arena->bufferType[first + channel] != VN_CHN_KEEP_NOTHING && operation() == VN_CHN_OP_RUN)
            keep(recorded[size_t(channel)], value, data.time);
    }

    // The value of an output channel, to be sent to the device
    float get(int channel) const
    {
        return channel >= 0 && channel < count ? arena->channels[first + channel].value : 0.0f;
    }

    // `number` is that of an error in the description. After a fatal error the run goes on without this driver
    void tellError(int number, bool fatal)
    {
        arena->errorNumber = number;
        arena->errorDriver = index;
        arena->errorFlags = VN_CHN_ERROR | (fatal ? VN_CHN_ERROR_FATAL : 0);
    }

  private:
    sem_t *semaphore(uint32_t offset) const
    {
        return reinterpret_cast<sem_t *>(reinterpret_cast<char *>(arena) + offset);
    }

    struct RecordedValues {
        int32_t seconds = 0, microseconds = 0; // when the recording began
        std::vector<float> values;             // value, time, value, time...
    };

    void keep(RecordedValues &channel, float value, float time) const
    {
        const bool isNewRecording =
            channel.seconds != arena->timerSeconds || channel.microseconds != arena->timerMicroseconds;
        if (isNewRecording)
            channel.values.insert(channel.values.end(), {vn_chnPassBegins, vn_chnPassBegins});
        channel.seconds = arena->timerSeconds;
        channel.microseconds = arena->timerMicroseconds;
        channel.values.insert(channel.values.end(), {value, arena->sceneStartTime + time});
    }

    void writeKeptValues() const
    {
        const char *name = getenv("CHNL_BUFFER_FILE");
        FILE *file = name ? fopen(name, "we") : nullptr;
        if (!file)
            return;
        int channels = 0;
        for (const RecordedValues &channel : recorded)
            channels += !channel.values.empty();
        const PlainNumbers plain;
        fprintf(file, "%d\n", channels);
        for (int i = 0; i < count; ++i) {
            const std::vector<float> &values = recorded[size_t(i)].values;
            if (values.empty())
                continue;
            fprintf(file, "DOF %d %d\n", i, int(values.size() / 2));
            for (size_t j = 0; j < values.size(); j += 2)
                fprintf(file, "%.9g %.9g\n", double(values[j]), double(values[j + 1]));
        }
        if (fclose(file) == 0)
            for (int i = 0; i < count; ++i)
                arena->pipeCount[first + i] += !recorded[size_t(i)].values.empty();
    }

    // Gives up when the parent process is gone, since the semaphore is never posted again then.
    bool wait(sem_t *semaphore) const
    {
        for (;;) {
            timespec until;
            clock_gettime(CLOCK_MONOTONIC, &until);
            until.tv_sec += 1;
            if (sem_clockwait(semaphore, CLOCK_MONOTONIC, &until) == 0)
                return true;
            if ((errno != ETIMEDOUT && errno != EINTR) || getppid() != parent)
                return false;
        }
    }

    VN_ChnShmemBlock *arena = nullptr;
    sem_t *lock = nullptr, *startSignal = nullptr;
    const pid_t parent = getppid();
    int index = 0;            // of this driver in the run
    int first = 0, count = 0; // its channels in the arena
    float frequency = 0;
    std::vector<RecordedValues> recorded; // one for each channel
    bool isFree = false, isInStep = false;
};
