#pragma once

#include <vector>

#include "core/system/vector.h"

struct __VN_Model;

// The models under a joint that limit which points it gets (VN_EnvBndMdlType): always those inside a forcing model,
// none outside all limiting models, none inside an excluding model.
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
        VN_Vector min, max;          // only for mesh boxes
        std::vector<VN_Plane> sides; // only for mesh boxes: centres and normals of the polygons
    };
    static bool contains(const Bound &bound, const VN_Vector &world);

    std::vector<Bound> bounds;
};
