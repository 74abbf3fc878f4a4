#pragma once

#include <stdint.h>

#include <unordered_map>

#include "core/geometry/bound.h"

struct __VN_Model;

// Patches and NURBS surfaces take much less memory than their triangles. So surfaces outside the picture aren't
// triangulated, unless rays are traced: these may need surfaces anywhere for shadows and reflections.
class vn_OutOfSight
{
  public:
    // Call it before the models are gathered for a camera, or for a light with a shadow map. Surfaces that aren't asked
    // for until the next call are forgotten
    void begin();

    // Whether a surface lies outside the picture; false if it has never been triangulated
    bool has(const __VN_Model *model);

    // The same for a surface that has just been triangulated
    bool hasTrianglesOf(const __VN_Model *model);

  private:
    // By vn_renderSourceState, in the surface's own space
    std::unordered_map<uint64_t, VN_Bound> boxes, boxesBefore;
};
