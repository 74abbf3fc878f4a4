#pragma once

#include <stdint.h>

#include "core/matter/render/framestate.h"
#include "core/render/ray/slice.h"

struct tn;
struct tree;
struct vn_SecondaryHits;

// A ray through the triangles of a frame, in camera space. Eye rays start at the origin and are tested against the
// triangles on their scanline (sampling.h). Traced rays start on a surface and lead to its reflection, to what is
// visible through it, or to a light; they are tested against all triangles (space_tree.h).
struct VN_Ray {
    VN_Vector origin, direction;
    VN_Vector invDirection; // for traced rays
    float t;                // distance of the hit; before that, the largest distance that counts
    float weights[3];       // of the triangle's vertices, after division by their sum
    tn *triangle;           // the triangle that was hit
    tree *cell;             // contains the hit; null if the frame has no cells
    int32_t tag;            // copied into child rays
    int32_t depth;          // generation; for the n-th surface behind a sample it begins with n
    float pathLength;       // from the eye, only while fade or fog is on
    float share = 1;        // the largest part of the pixel's colour that depends on this ray
    const vn_SecondaryHits *secondaryHits; // for the hit, if they have been traced already (secondary_rays.h)
    bool isCrowded; // other surfaces may coincide with the hit (ray/coinciding_surfaces.h)
};

// Rays with a smaller share make no visible difference and end (adaptive depth control, after Hall and Greenberg,
// 1983).
constexpr float vn_leastShare = 1.0f / 1024;

enum vn_RayAnswer : int { VN_RAY_HITS = 0, VN_EYE_RAY_HITS = 1, VN_RAY_MISSES = 2 };

// Tests whether a ray hits a triangle between the distances tmin and ray->t. Returns VN_RAY_HITS, and stores the hit in
// the ray, or VN_RAY_MISSES. A ray through an edge or a corner hits. `from`, the triangle that the ray leaves, is
// always missed
int VN_Intersect(VN_Ray *ray, tn *triangle, tn *from, float tmin);

// The same for an eye ray, whose 1 / t is the slice's key. Returns VN_EYE_RAY_HITS or VN_RAY_MISSES; *met is the
// triangle in both cases, and tmin is ignored
int VN_Intersect1(VN_Ray *ray, slice *span, float tmin, tn **met);
int VN_Intersect2(VN_Ray *ray, slice *span); // without weights: VN_RAY_HITS or VN_RAY_MISSES

enum vn_RayKind : int { VN_TRACED_RAY, VN_EYE_RAY }; // for `eye`

// Returns the colour of the ray's hit over `behind`, with lights, shadows, reflection, refraction, fade and fog. Any
// thread may call it
VN_RGBAZO VN_shade(VN_Ray *ray, VN_RGBAZO behind, int eye);
