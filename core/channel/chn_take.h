#pragma once

#include <stdint.h>

#include <string>
#include <vector>

enum VN_ChnTakeFileType : int32_t;
struct _vn_Chns;

// Takes: the input of a channel run, each value with its time, in one file for each driver. A take is a folder,
// "walk.CHD/TAKE.0007". Its files are named by the driver and its place in the setup, "mouse.00.chd".

// The last two types are text files
enum VN_ChnTakeFileType : int32_t {
    VN_CHNTAKE_ASCII,
    VN_CHNTAKE_BINARY,
    VN_CHNTAKE_COMPRESS1,
    VN_CHNTAKE_COMPRESS2
};
extern VN_ChnTakeFileType vn_chnSaveFileType; // of the next recording

struct VN_ChnTakeRow {
    float time; // seconds since the take began
    int32_t dof, count;
    float value; // raw
};

struct VN_ChnTakeData {
    VN_ChnTakeFileType fileType = VN_CHNTAKE_ASCII;
    std::string takeFile, sceneName, driverName, startTC, endTC;
    int32_t numDofs = 0;
    std::vector<VN_ChnTakeRow> rows; // in order of time
    bool complete = false;           // the file ends with its end mark
};

std::string vn_chnTakeFolder(const _vn_Chns &setup);              // the folder of all takes
std::string vn_chnTakeName(int number);                           // "TAKE.0007"
std::string vn_chnTakeFile(const std::string &driver, int index); // "mouse.00.chd"
int vn_chnNextTake(const std::string &folder, int first);         // number after the last take; -1: no folder
bool vn_chnWriteTake(const std::string &path, const VN_ChnTakeData &take); // false: the reason is in errno
bool vn_chnReadTake(const std::string &path, VN_ChnTakeData *take);        // false: it is no take; prints why
int VN_cvtTakeFile(const char *path); // converts text to binary or back, to standard output; 0: refused
