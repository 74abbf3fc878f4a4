#pragma once

#include <stdint.h>

#include <vector>

struct VN_Ray;
struct tn;
struct vn_BoxTree;
struct vn_TriangleRun;

// A bounding volume hierarchy, built by surface area: it finds what a ray hits among any number of triangles. Each box
// holds eight others, the innermost ones eight triangles, which are tested at once. Flat, tiny and huge scenes take no
// longer than others. Never changes while rays are traced: any thread may.

// Of a frame's triangles, which have their planes; null without triangles. It stays until the next one is asked for.
//
// When a frame has as many triangles as the one before, it keeps that one's tree, and only the boxes are measured anew,
// wherever the triangles are by now. Once they have moved so far that rays would feel it, a new tree is built. Hits are the
// same with any tree
const vn_BoxTree *vn_boxTreeOf(const vn_TriangleRun *runs);

// The nearest hit from tmin up to the ray's t, as VN_Intersect finds it on a single triangle: 1 and it is in the ray.
// Triangles hidden from traced rays are passed over. Of surfaces in one place it is the uppermost (one_place.h)
int vn_boxTreeTrace(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin);

// The next surface below a ray's hit in the same place: 1, and the ray hits that. Else the ray is spoilt
int vn_boxTreeBelow(const vn_BoxTree *boxes, VN_Ray *ray);

// What stands in the ray's way from tmin up to its t, hidden or not. The ray stays as it is but for the last
enum vn_Obstacle { VN_CLEAR, VN_SEE_THROUGH, VN_OPAQUE };
vn_Obstacle vn_boxTreeObstacle(const vn_BoxTree *boxes, const VN_Ray *ray, const tn *from, float tmin);

// The same; where nothing opaque stands, all that does, near to far. `passed` is emptied first
struct vn_PassedTriangle {
    float t, weights[3];
    int32_t number;
    tn *triangle;
};
vn_Obstacle vn_boxTreeObstacles(const vn_BoxTree *boxes, const VN_Ray *ray, const tn *from, float tmin,
                                std::vector<vn_PassedTriangle> &passed);

// The nearest of them, as vn_boxTreeTrace
int vn_boxTreeNextObstacle(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin);

// Ray packets: many rays are traced at once, each with the triangle that it leaves. They take less time together the
// more they go the same way: half of it as neighbours on the picture do. The results are those of single rays
constexpr int vn_mostBundled = 32;
void vn_boxTreeTraceBundle(const vn_BoxTree *boxes, VN_Ray *rays, const tn *const *from, int count,
                           float tmin, int *hits);

// The same for rays to a light (light_rays.h): what stands in their way, a bit for each ray that something does
struct vn_Obstacles {
    uint32_t opaque = 0, seeThrough = 0;

    vn_Obstacle of(int ray) const
    {
        return opaque >> ray & 1 ? VN_OPAQUE : seeThrough >> ray & 1 ? VN_SEE_THROUGH : VN_CLEAR;
    }
};
struct vn_LightRays;
vn_Obstacles vn_boxTreeObstacles(const vn_BoxTree *boxes, const vn_LightRays &rays, float tmin);
