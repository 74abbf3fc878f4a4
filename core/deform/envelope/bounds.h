#pragma once

#include <vector>

#include "core/system/vector.h"

struct __VN_Model;

// The small models under a joint that say which points it may take: forcing ones give it what is inside, limiting ones
// nothing that is outside of them all, excluding ones nothing that is inside.
class vn_JointBounds
{
  public:
    enum Answer { FREE, FORCED, EXCLUDED };

    explicit vn_JointBounds(const __VN_Model *joint);
    Answer test(const VN_Vector &world) const;

  private:
    struct Bound {
        const __VN_Model *model;
        int group; // VN_EnvBndMdlType
        float fromWorld[4][4];
        VN_Vector min, max;          // of a mesh box
        std::vector<VN_Plane> sides; // of a mesh box: its polygons' centres and normals
    };
    static bool contains(const Bound &bound, const VN_Vector &world);

    std::vector<Bound> bounds;
};
