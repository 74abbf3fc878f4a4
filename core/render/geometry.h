#pragma once

#include <span>
#include <vector>

struct __VN_Model;
struct tn;

// From models to what samples and rays meet, in camera space. vn_traverse (frame.h) does all of it for a hierarchy.

// While it lives vn_traverse cuts each model into triangles once only: the scene stands still, and shadow maps look at it
// before the camera does
struct vn_CollectOnce {
    vn_CollectOnce();
    ~vn_CollectOnce();
    vn_CollectOnce(const vn_CollectOnce &) = delete;
    vn_CollectOnce &operator=(const vn_CollectOnce &) = delete;
};

// Its two halves: all models that show triangles, with their render arrays; and from there to the samples
std::vector<__VN_Model *> vn_gatherModels(__VN_Model *root);
// Vertices go into camera space and onto the picture, triangles are filed by scanline and for traced rays until the frame's memory
// is dropped. What crosses the near or far plane is cut
void vn_fileModels(std::span<__VN_Model *const> models);

// The model of the scene that an expanded instance, or a part of one, stands for; others are their own
__VN_Model *vn_sceneModel(__VN_Model *model);

// The plane of a triangle, and which of the flags that follow from it hold
void vn_trianglePlane(tn *triangle);
