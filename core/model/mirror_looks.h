#pragma once

#include <span>

struct __VN_Model;

// The geometry of new models and of all below them was mirrored along Z: pictures and solid textures lie there as a mirror shows
// them, with their keys. Others who wear the same materials keep them as they are; the new models go on sharing theirs
void vn_mirrorLooks(std::span<__VN_Model *const> images);
