#pragma once

#include <string>

struct _vn_Chns;

// Recorded takes, by the path of one. Seconds count from its begin

bool vn_chnTakeRange(const _vn_Chns &setup, const std::string &path, float *from, float *to); // false: there is none

// Its values go through the connections and become keys, from the current frame on
bool vn_chnPlayTake(_vn_Chns &setup, const std::string &path, float from, float to);
