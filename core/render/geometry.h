#pragma once

#include <span>
#include <vector>

struct __VN_Model;
struct tn;

// Converts models into triangles in camera space, for samples and rays. vn_traverse (frame.h) does all steps for a
// hierarchy.

// While an object of this type lives, vn_traverse makes the triangles of each model only once: the scene doesn't
// change between the renders of shadow maps and that of the picture
struct vn_CollectOnce {
    vn_CollectOnce();
    ~vn_CollectOnce();
    vn_CollectOnce(const vn_CollectOnce &) = delete;
    vn_CollectOnce &operator=(const vn_CollectOnce &) = delete;
};

// The first half of vn_traverse: makes the render arrays of all models, and returns those with visible triangles
std::vector<__VN_Model *> vn_gatherModels(__VN_Model *root);
// The second half: converts vertices into camera space and picture coordinates, and bins triangles by scanline and for
// traced rays, until the frame's memory is freed. Triangles that cross the near or far plane are cut
void vn_binModels(std::span<__VN_Model *const> models);

// Returns the model of the scene for an expanded instance or a part of it; any other model is returned itself
__VN_Model *vn_sceneModel(__VN_Model *model);

// Computes the plane of a triangle, and the flags that depend on it
void vn_setTrianglePlane(tn *triangle);
