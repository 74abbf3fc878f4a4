#pragma once

#include <stdint.h>

#include <unordered_map>

#include "core/geometry/bound.h"

struct __VN_Model;

// Patches and NURBS surfaces are many times smaller than their triangles. So those that lie beside the picture have none, as
// long as no rays are traced: shadows and reflections may come from anywhere.
class vn_OutOfSight
{
  public:
    // One look at all models, by the camera or by a light with a shadow map, begins. What it doesn't ask for is forgotten
    void begin();

    // Whether a surface that was made into triangles before lies beside the picture
    bool has(const __VN_Model *model);

    // The same of one that has just been made into triangles
    bool hasMade(const __VN_Model *model);

  private:
    std::unordered_map<uint64_t, VN_Bound> boxes, before; // by vn_renderSource, in the surface's own space
};
