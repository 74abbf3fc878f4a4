#pragma once

#include <stddef.h>
#include <stdint.h>

enum VN_ChannelOperation : int32_t;
struct VN_ChnShmemBlock;
struct VN_ShmemData;

// The memory that the core shares with the driver programs of input devices during a channel run: the value of each
// channel, and the state of the run.
//
// The shared memory is a file, named by the environment variable VN_CHNL_ARENA_NAME. It holds this block, and the
// semaphores behind it, two for each driver. A synced driver waits for its run semaphore, reads and writes its
// channels, and posts its lock semaphore. A free driver writes at any time, while it holds its lock semaphore. The
// layout is FIXED, in the byte order of the machine.
//
// A driver may keep the values that it measures between the steps, so that keys can be finer than the steps. When the
// run asks for them by VN_CHN_OP_REFINE, the driver writes the file that CHNL_BUFFER_FILE names, and adds to pipeCount
// of each channel in the file.
//
// The comments on the fields give the offset in bytes, and "d" if drivers write the field, "c" if the core does.
struct VN_ShmemData {
    float value;     // raw
    float time;      // seconds since the timer started
    int16_t written; // 1: new input that the core hasn't read yet
    int32_t type;    // VN_ChnDofType
    int16_t active;
};
static_assert(offsetof(VN_ShmemData, time) == 4 && offsetof(VN_ShmemData, written) == 8);
static_assert(offsetof(VN_ShmemData, type) == 12 && offsetof(VN_ShmemData, active) == 16);
static_assert(sizeof(VN_ShmemData) == 20);

constexpr uint32_t vn_chnMagic = 0x3510CAFE;
constexpr int32_t vn_chnVersion = 3;
// Both value and time are this number before the values of the next recording
constexpr float vn_chnPassBegins = -123.456f;

// Whether a driver keeps the values of a channel. The driver sets VN_CHN_KEEP, and the core VN_CHN_KEEP_FOR_OTHERS
// for other channels of the same formulas
enum VN_ChnKept : int32_t { VN_CHN_KEEP_NOTHING, VN_CHN_KEEP_FOR_OTHERS, VN_CHN_KEEP };

enum VN_ChnErrorFlag : int32_t { VN_CHN_ERROR = 1, VN_CHN_ERROR_FATAL = 2, VN_CHN_ERROR_STANDARD = 4 };

struct VN_ChnShmemBlock {
    uint32_t magic;                                      // d; vn_chnMagic
    int32_t version;                                     // d
    char driverText[256];                                // d
    int32_t postedOp;                                    // 264; c; VN_ChannelOperation
    int32_t errorFlags;                                  // 268; d; VN_ChnErrorFlag
    int32_t errorNumber, errorDriver;                    // 272; d
    int16_t timerOn;                                     // 280; c
    int32_t timerSeconds, timerMicroseconds;             // 284; c
    float lastTime;                                      // 292; cd
    float sceneStartTime;                                // 296; c
    char sceneName[256];                                 // 300; c
    int32_t takeNo, takeType, driverCount, openMark;     // 556; c
    int16_t trace;                                       // 572; c
    int32_t startedPid;                                  // 576; d
    uint32_t startLockSema, startRunSema;                // 580; c; the semaphore's offset in the arena
    int16_t startFreeRun;                                // 588; cd
    int32_t startDriver, startFirstChannel, startNbDofs; // 592; c
    VN_ShmemData channels[1000];                         // 604; cd; by global channel index
    int32_t bufferType[1000];                            // 20604; cd; VN_ChnKept
    int32_t pipeCount[1000];                             // 24604; cd
    float startFrequency;                                // 28604; c
    int16_t pending[32];                                 // 28608; cd; by driver position
};
static_assert(offsetof(VN_ChnShmemBlock, postedOp) == 264 && offsetof(VN_ChnShmemBlock, errorFlags) == 268);
static_assert(offsetof(VN_ChnShmemBlock, errorNumber) == 272 && offsetof(VN_ChnShmemBlock, timerOn) == 280);
static_assert(offsetof(VN_ChnShmemBlock, timerSeconds) == 284 && offsetof(VN_ChnShmemBlock, lastTime) == 292);
static_assert(offsetof(VN_ChnShmemBlock, sceneStartTime) == 296 &&
              offsetof(VN_ChnShmemBlock, sceneName) == 300);
static_assert(offsetof(VN_ChnShmemBlock, takeNo) == 556 && offsetof(VN_ChnShmemBlock, trace) == 572);
static_assert(offsetof(VN_ChnShmemBlock, startedPid) == 576 &&
              offsetof(VN_ChnShmemBlock, startLockSema) == 580);
static_assert(offsetof(VN_ChnShmemBlock, startFreeRun) == 588 &&
              offsetof(VN_ChnShmemBlock, startDriver) == 592);
static_assert(offsetof(VN_ChnShmemBlock, channels) == 604 && offsetof(VN_ChnShmemBlock, bufferType) == 20604);
static_assert(offsetof(VN_ChnShmemBlock, pipeCount) == 24604 &&
              offsetof(VN_ChnShmemBlock, startFrequency) == 28604);
static_assert(offsetof(VN_ChnShmemBlock, pending) == 28608 && sizeof(VN_ChnShmemBlock) == 28672);

enum VN_ChannelOperation : int32_t {
    VN_CHN_OP_NONE,
    VN_CHN_OP_KEYFRAME,
    VN_CHN_OP_RUN = 3, // the user records
    VN_CHN_OP_STOP,
    VN_CHN_OP_REFINE = 6, // drivers write the values that they kept into their files
    VN_CHN_OP_EXIT = 8,   // the driver program ends
    VN_CHN_OP_LIVE,
    VN_CHN_OP_TAKE_START = 14,
    VN_CHN_OP_TAKE_END
};
