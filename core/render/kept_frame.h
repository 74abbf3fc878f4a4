#pragma once

#include <memory>

#include "core/render/ray/box_tree_kept.h"

struct vn_StillPicture;

// Data that a frame keeps for the next one of its scene, besides the triangles of its models. Freed with the scene
struct vn_KeptFrame {
    vn_KeptBoxTree boxes;
    std::unique_ptr<vn_StillPicture> picture; // still_picture.cpp

    vn_KeptFrame();
    ~vn_KeptFrame();
};
vn_KeptFrame &vn_keptFrame();
