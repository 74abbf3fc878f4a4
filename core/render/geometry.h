#pragma once

#include <span>
#include <vector>

struct __VN_Model;
struct tn;

// From models to what samples and rays meet, in camera space. vn_traverse (framestate.h) does all of it for a hierarchy;
// these are its steps on one model, which moving models go through several times.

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
void vn_fileModels(std::span<__VN_Model *const> models);

// The model of the scene that an expanded instance, or a part of one, stands for; others are their own
__VN_Model *vn_sceneModel(__VN_Model *model);

// Render triangles with their planes, filed by scanline and for traced rays. What crosses the near or far plane is cut.
// They are used until the frame's memory is dropped
void vn_processTriangles(__VN_Model *model);

// The plane of a triangle, and which of the flags that follow from it hold
void vn_trianglePlane(tn *triangle);

// In place of vn_traverse, for scenes that move while the shutter is open, from `time` on: moving models come several
// times, each as a ghost. Seconds
void vn_blurGeometry(float time);

// Render vertices into camera space and onto the picture
void vn_transformModel(__VN_Model *model);
