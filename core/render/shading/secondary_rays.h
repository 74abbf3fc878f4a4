#pragma once

#include <memory>
#include <vector>

#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/surface.h"

// Secondary rays lead from surfaces to lights and reflections. In packets they take half the time of single rays
// (box_tree.h), but surfaces are coloured one by one. So their rays are traced in advance, for many surfaces at once,
// and the results are kept here for the functions that compute the colours. They are identical to those of single rays.

struct vn_SecondaryHits {
    static constexpr int mostLights = 8;

    vn_Surface surface; // at the hit of a ray
    VN_Vector normal;   // before textures bend it

    // The obstacle before each light, in the order of the frame's lights: 0 unknown, else 1 + vn_Obstacle
    uint8_t obstacles[mostLights] = {};
    vn_Shine shines[mostLights]; // light from those with a known obstacle, for a normal that isn't bent

    // The reflected ray with its hit, for a normal that isn't bent; without a triangle it hits nothing
    bool isMirrored = false;
    VN_Ray mirrored = {};

    explicit vn_SecondaryHits(const VN_Ray &hit);
};

// Reflections of reflections need stack and memory. Deeper ones are traced ray by ray.
constexpr int vn_mostMirrors = 64;

class vn_SecondaryRays
{
  public:
    // Traces the rays of up to vn_mostBundled hits; their `secondaryHits` are valid until the next call.
    void trace(VN_Ray *hits, int count);

  private:
    void lookAtLights(const VN_Ray *hits, int count);
    void lookIntoMirrors(const VN_Ray *hits, int count);

    std::vector<vn_SecondaryHits> secondaryHits;
    std::vector<VN_Ray> seen;               // hits of reflected rays
    std::unique_ptr<vn_SecondaryRays> next; // traces the secondary rays of `seen`
};
