#pragma once

#include <stdint.h>

#include <vector>

struct VN_Ray;
struct tn;
struct vn_BoxTree;
struct vn_TriangleRun;

// A bounding volume hierarchy, built with the surface area heuristic: it finds the triangle that a ray hits among any
// number. Each box contains up to eight others, the innermost ones up to eight triangles, which are tested at once.
// Flat, tiny and huge scenes take no longer than others. It doesn't change while rays are traced, so any thread may use
// it.

// Returns the tree of a frame's triangles, whose planes must be known; null without triangles. It is valid until the
// next call.
//
// If a frame has as many triangles as the one before, the tree is kept and only its boxes are updated. Once triangles
// have moved so far that this would slow down rays, a new tree is built. The hits are the same with any tree
const vn_BoxTree *vn_boxTreeOf(const vn_TriangleRun *runs);

// Finds the nearest hit between the distances tmin and ray->t, with the results of VN_Intersect. Returns 1 and stores
// the hit in the ray. Triangles hidden from traced rays are skipped. Of coinciding surfaces it finds the uppermost
// (coinciding_surfaces.h)
int vn_boxTreeTrace(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin);

// Finds the next surface below a ray's hit in the same place: returns 1 and stores it in the ray. Else the ray is
// invalid
int vn_boxTreeBelow(const vn_BoxTree *boxes, VN_Ray *ray);

// Whether there is an obstacle between tmin and ray->t, including hidden triangles. VN_ADJACENT: opaque ones, but all
// of them are neighbours of the triangle `from` (vn_areAdjacent)
enum vn_Obstacle { VN_NO_OBSTACLE, VN_SEE_THROUGH, VN_ADJACENT, VN_OPAQUE };
vn_Obstacle vn_boxTreeObstacle(const vn_BoxTree *boxes, const VN_Ray *ray, const tn *from, float tmin);

// The same without VN_ADJACENT, but if there is no opaque obstacle, it also returns all transparent ones in `passed`,
// from near to far; its former contents are removed
struct vn_PassedTriangle {
    float t, weights[3];
    int32_t number;
    tn *triangle;
};
vn_Obstacle vn_boxTreeObstacles(const vn_BoxTree *boxes, const VN_Ray *ray, const tn *from, float tmin,
                                std::vector<vn_PassedTriangle> &passed);

// Finds the nearest obstacle, and stores it in the ray like vn_boxTreeTrace
int vn_boxTreeNextObstacle(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin);

// Ray packets: traces many rays at once, each with the triangle that it leaves. This saves the more time, the more
// similar their directions are: half of it for neighbouring pixels. The results are those of single rays
constexpr int vn_mostBundled = 32;
void vn_boxTreeTraceBundle(const vn_BoxTree *boxes, VN_Ray *rays, const tn *const *from, int count,
                           float tmin, int *hits);

// vn_boxTreeObstacle for a packet of rays to a light (light_rays.h); a bit for each ray that has such an obstacle
struct vn_Obstacles {
    uint32_t opaque = 0, adjacent = 0, seeThrough = 0;

    vn_Obstacle of(int ray) const
    {
        return opaque >> ray & 1       ? VN_OPAQUE
               : adjacent >> ray & 1   ? VN_ADJACENT
               : seeThrough >> ray & 1 ? VN_SEE_THROUGH
                                       : VN_NO_OBSTACLE;
    }
};
struct vn_LightRays;
vn_Obstacles vn_boxTreeObstacles(const vn_BoxTree *boxes, const vn_LightRays &rays, float tmin);
