#pragma once

#include <unordered_map>
#include <vector>

#include "core/system/vector.h"

struct __VN_Model;

// What instances show of their masters moves, and copies that take their places go on moving so. Their parts take the keys of
// those of the master. What else leads these - goals, paths, constraints, formulas - stands elsewhere in the world, or isn't
// copied: the copies get a key for each frame in its place.
class vn_MasterMotion
{
  public:
    // The film runs once for all of them, and not at all for what is known already. False: the user has given it up
    bool read(const std::vector<__VN_Model *> &instances);

    // The copy of the master has its elements by now. The instance goes
    void give(__VN_Model *instance, __VN_Model *master, __VN_Model *copy);

  private:
    struct Track {     // below the father; degrees
        int first = 0; // frame
        std::vector<VN_Vector> scalings, turns, positions;
    };
    std::unordered_map<__VN_Model *, Track> tracks;
};
