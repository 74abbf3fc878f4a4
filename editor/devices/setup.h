#pragma once

#include "core/channel/channel.h"

// ---- Takes, by the path of one. Seconds from its begin

bool vn_chnTakeRange(const _vn_Chns &setup, const std::string &path, float *from,
                     float *to); // false: there is none
bool vn_chnPlayTake(_vn_Chns &setup, const std::string &path, float from,
                    float to); // into keys, from this frame on
