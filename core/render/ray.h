#pragma once

#include <stdint.h>

#include "core/matter/render/framestate.h"
#include "core/render/ray/slice.h"

struct tn;
struct tree;
struct vn_SecondaryHits;

// A ray through the triangles of a frame, in camera space. Eye rays start at the origin and meet what lies on their
// scanline (sampling.h). Traced rays start on a surface, towards what it reflects, what shows through it, or a light,
// and meet everything (space_tree.h).
struct VN_Ray {
    VN_Vector origin, direction;
    VN_Vector invDirection; // of traced rays
    float t;                // distance of the hit; before that, of the farthest one that counts
    float weights[3];       // of the triangle's vertices, once divided by their sum
    tn *triangle;           // hit
    tree *cell;             // of the hit; null when the frame has no cells
    int32_t tag;            // copied into child rays
    int32_t depth;          // generation; the n-th surface behind a sample begins with n
    float pathLength;       // from the eye, only while fade or fog is on
    float share = 1;        // of the pixel's colour: what the ray finds can change no more of it
    const vn_SecondaryHits *secondaryHits; // at the hit, where that has been looked up (secondary_rays.h)
    bool isCrowded;                        // other surfaces may lie in the hit's place (ray/one_place.h)
};

// Below this share nobody sees a difference, and rays end (adaptive depth control, after Hall and Greenberg, 1983).
constexpr float vn_leastShare = 1.0f / 1024;

// Does the ray hit the triangle, nearer than its t and not nearer than tmin? 0 means hit, which goes into
// the ray; 2 missed. `from`, the triangle that the ray leaves, is always missed. All edges belong to a triangle
int VN_Intersect(VN_Ray *ray, tn *triangle, tn *from, float tmin);

// The same for a ray from the eye, whose 1 / t is the slice's key. 1 HIT, 2 missed; `met` is the triangle in any case,
// tmin isn't read
int VN_Intersect1(VN_Ray *ray, slice *span, float tmin, tn **met);
int VN_Intersect2(VN_Ray *ray, slice *span); // without weights: 0 HIT, 2 missed

// The colour of the ray's hit over what lies behind it, with lights, shadows, reflection, refraction, fade and fog.
// Any number of threads. eye 0 for traced rays
VN_RGBAZO VN_shade(VN_Ray *ray, VN_RGBAZO behind, int eye);
