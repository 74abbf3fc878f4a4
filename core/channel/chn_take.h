#pragma once

#include <stdint.h>

#include <string>
#include <vector>

enum VN_ChnTakeFileType : int32_t;
struct _vn_Chns;

// Takes: what the devices gave during a channel run, value by value with its time, in a file for each driver. A take is a
// folder, "walk.CHD/TAKE.0007", in which they have the names "mouse.00.chd", by the driver's place in the setup.

// The last two are written as text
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
    std::vector<VN_ChnTakeRow> rows; // by time
    bool complete = false;           // the file has its end
};

std::string vn_chnTakeFolder(const _vn_Chns &setup);              // of all takes
std::string vn_chnTakeName(int number);                           // "TAKE.0007"
std::string vn_chnTakeFile(const std::string &driver, int place); // "mouse.00.chd"
int vn_chnFreeTake(const std::string &folder, int first);         // behind the last one there; -1 no folder
bool vn_chnWriteTake(const std::string &path, const VN_ChnTakeData &take); // false: errno says why
bool vn_chnReadTake(const std::string &path,
                    VN_ChnTakeData *take); // false: it is none, told on standard error
int VN_cvtTakeFile(const char *path);      // text to binary or back, to standard output; 0 refused
