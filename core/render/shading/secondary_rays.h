#pragma once

#include <memory>
#include <vector>

#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/surface.h"

// Secondary rays, which surfaces send to the lights and to what they reflect. In packets they take half the time of
// single ones (box_tree.h), but a surface is coloured by itself. So what its rays will find is looked up beforehand,
// for many surfaces at once. Whoever colours one asks here first; the answers are those of the single ray, digit by
// digit.

struct vn_SecondaryHits {
    static constexpr int mostLights = 8;

    vn_Surface surface; // of a ray's hit
    VN_Vector normal;   // before textures bend it

    // What stands before each light, in the order of the frame: 0 isn't known, else 1 + vn_Obstacle
    uint8_t obstacles[mostLights] = {};
    vn_Shine shines[mostLights]; // what arrives from those that are known, while the normal isn't bent

    // What it reflects while its normal isn't bent; without a triangle nothing
    bool isMirrored = false;
    VN_Ray mirrored = {};

    explicit vn_SecondaryHits(const VN_Ray &hit);
};

// Mirrors in mirrors take stack and memory. What lies deeper is traced ray by ray.
constexpr int vn_mostMirrors = 64;

class vn_SecondaryRays
{
  public:
    // Up to vn_mostBundled hits; their `secondaryHits` holds until the next call.
    void look(VN_Ray *hits, int count);

  private:
    void lookAtLights(const VN_Ray *hits, int count);
    void lookIntoMirrors(const VN_Ray *hits, int count);

    std::vector<vn_SecondaryHits> secondaryHits;
    std::vector<VN_Ray> seen;               // in mirrors
    std::unique_ptr<vn_SecondaryRays> next; // for these
};
