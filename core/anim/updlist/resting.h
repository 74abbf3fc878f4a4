#pragma once

#include <vector>

#include "core/anim/updlist.h"
#include "core/system/vector.h"

// A model comes to rest on a plane by its lowest part, and carries all others along. Those that something holds elsewhere, as
// a foot with keys, then go back, and another part may be the lowest. Both are done in turns:
//
//     vn_Resting resting(list, plane);
//     for (run(plane); resting.hasMoved(); run(plane))
//         std::ranges::for_each(resting.parts(), run);
//
// Where it rests by what is held itself, that has no end: then all of it is carried as it stood at first.
class vn_Resting
{
  public:
    vn_Resting(VN_UpdList *list, int plane); // its node
    ~vn_Resting();
    vn_Resting(const vn_Resting &) = delete;

    bool hasMoved(); // so that its parts are due again
    const std::vector<int32_t> &parts() const { return nodes; }

  private:
    __VN_Model *const model;
    const VN_Vector own, begun; // its place before, under its father and in the world
    VN_Vector place, way = {};
    int rounds = 0;
    const bool isPivot; // goes on from where it was
    std::vector<int32_t> nodes;
};

// Before a list is evaluated: what rests on planes goes back to where the user had it, unless somebody has moved it since. So a
// frame doesn't depend on the one before
void vn_restTakeBack(VN_UpdList *list);
