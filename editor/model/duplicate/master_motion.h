#pragma once

#include <vector>

#include "core/system/vector.h"

struct __VN_Model;

// What an instance shows of its master moves, and a copy that takes its place goes on moving so. Its parts take the keys of
// those of the master. What else leads these - goals, paths, constraints, formulas - stands elsewhere in the world, or isn't
// copied: the copy gets a key for each frame in its place.
class vn_MasterMotion
{
  public:
    vn_MasterMotion(__VN_Model *instance, __VN_Model *master);
    bool isWhole() const { return !isGivenUp; } // the user may end the run that it takes
    void give(__VN_Model *copy) const;          // of the master, once it has its elements

  private:
    struct Part {
        __VN_Model *model;
        bool isRead;                                       // frame by frame
        std::vector<VN_Vector> scalings, turns, positions; // below its father; degrees
    };

    void read();

    std::vector<Part> parts; // the instance, and all below its master
    int first = 0;           // frame
    bool isGivenUp = false;
};
