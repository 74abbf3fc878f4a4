#pragma once

#include <stdint.h>

// Properties of materials, models and triangles that the renderer computes before sampling. A triangle combines the
// flags of its material and its model, in 16 bits.
enum VN_RenderFlag : uint32_t {
    VN_RENDER_SMOOTH = 0x2,
    VN_RENDER_TEXTURED = 0x4,
    VN_RENDER_MAPPED_REFLECTION = 0x10, // from a picture
    VN_RENDER_TRACED_REFLECTION = 0x20,
    VN_RENDER_BLUR = 0x40,
    VN_RENDER_FADES = 0x80, // its transparency is animated between opaque and transparent
    VN_RENDER_TRANSPARENT = 0x100,
    VN_RENDER_REFRACTIVE = 0x200,
    VN_RENDER_SHADOW_TEXTURE = 0x400, // a texture drives the diffuse colour or the transparency
    VN_RENDER_ONE_SIDED = 0x4000,

    // only for triangles
    VN_RENDER_LAYERED = 0x1, // surfaces behind it may be visible, too
    VN_RENDER_CUT = 0x8,     // a part of another triangle (ray/clip.h)
    VN_RENDER_HIDDEN_FROM_EYE = 0x1000,
    VN_RENDER_HIDDEN_FROM_RAYS = 0x2000, // it still casts shadows
    VN_RENDER_DEGENERATE = 0x8000,

    VN_RENDER_SEE_THROUGH = VN_RENDER_BLUR | VN_RENDER_TRANSPARENT | VN_RENDER_REFRACTIVE,
    VN_RENDER_NEEDS_RAYS = VN_RENDER_TRACED_REFLECTION | VN_RENDER_REFRACTIVE
};
