#pragma once

#include <unordered_map>

#include "core/anim/path/path_item.h"
#include "core/system/vector.h"

enum VN_SelectMode : int32_t;
struct __VN_GrafNode;
struct __VN_Model;

// Keys place a model's centre, by curves or on the path that they have made. When the user moves only the centre, they
// come along: otherwise the next frame would put it back, and displace the model's points. The same holds for sons,
// which keep their place. A path that the user has drawn stays, and the model takes its new place on it.
class vn_MovedCentres
{
  public:
    void save(__VN_GrafNode *node, VN_SelectMode mode); // before the move; also saves keys and paths for undo
    void moveKeysAlong();                               // after each step, before the scene is evaluated

  private:
    void add(__VN_Model *model, bool isSon);

    struct Motion {
        VN_PositionCurves keys;
        __VN_Model *path;                 // null: there is none, or it stays
        VN_Vector position, pathPosition; // after the last step
    };
    std::unordered_map<__VN_Model *, Motion> motions;
};
