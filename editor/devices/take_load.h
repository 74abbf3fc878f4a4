#pragma once

#include <string>

struct _vn_Chns;

// Load recorded takes, by the path of a take. Times are seconds from its start.

bool vn_chnTakeRange(const _vn_Chns &setup, const std::string &path, float *from, float *to); // false: none

// Sends the values of the take through the connections and turns the results into keys, from the current frame on
bool vn_chnTakeToKeys(_vn_Chns &setup, const std::string &path, float from, float to);
