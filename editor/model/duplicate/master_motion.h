#pragma once

#include <unordered_map>
#include <vector>

#include "core/system/vector.h"

struct __VN_Model;

// Passes on the motion of masters to the copies that replace their instances. Parts of a copy take over the keys of the
// master's parts. Goals, paths, constraints and formulas refer to other places in the world or aren't copied: where
// they drive a part, the copy gets a key for each frame instead.
class vn_MasterMotion
{
  public:
    // Plays the animation once for all instances, and only if parts have to be read that aren't known yet. Returns
    // false if the user stops it.
    bool read(const std::vector<__VN_Model *> &instances);

    // Animates the copy. Call it when the copy has its elements and before the instance is deleted.
    void animate(__VN_Model *instance, __VN_Model *master, __VN_Model *copy);

  private:
    struct Track {     // relative to the father; angles in degrees
        int first = 0; // frame
        std::vector<VN_Vector> scalings, turns, positions;
    };
    std::unordered_map<__VN_Model *, Track> tracks;
};
