#pragma once

#include <span>

struct __VN_Model;

// To be called for new models whose geometry was mirrored along Z, with all below them: mirrors their pictures and
// solid textures, with the keys. Other models that share the materials don't change; the new models go on sharing
// theirs
void vn_mirrorLooks(std::span<__VN_Model *const> images);
