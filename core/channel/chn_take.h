#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_ChnTakeFileType : int32_t;
struct VN_ChnTakeData;

// Takes: what the devices gave during a channel run, row by row with its time, in a file for each driver.

// 2 and 3 are written as 0
enum VN_ChnTakeFileType : int32_t {
    VN_CHNTAKE_ASCII,
    VN_CHNTAKE_BINARY,
    VN_CHNTAKE_COMPRESS1,
    VN_CHNTAKE_COMPRESS2
};
extern VN_ChnTakeFileType vn_chnSaveFileType; // type of the next recording
// an open take file, on the caller's stack; the caller opens and closes stream
struct VN_ChnTakeData {
    char takeFile[256], sceneName[256], driverName[256];
    int32_t numDofs;
    char startTC[80], endTC[80];
    float minTime, maxTime; // seconds
    int32_t dofGrouped, dofCounted;
    FILE *stream;
    int32_t lineNumber;
    VN_ChnTakeFileType fileType;
};

// Binary row, FIXED, 16 bytes, big-endian: int16_t DOF, int16_t 0, int32_t count, float value,
// float time.
