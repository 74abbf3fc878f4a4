#pragma once

#include "core/matter/jitter.h"
#include "core/matter/material.h"
#include "core/render/render_flags.h"
#include "core/render/sample.h"
#include "core/render/shading/unit_vector.h"
#include "core/system/vector.h"

struct VN_Ray;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct light;
struct tn;

// The surface at a ray's hit while its colour is computed. It has its own copy of the terms in the material's `work`,
// which textures change. So materials stay constant, and any number of threads can use them. Points, normals and lights
// are in camera space. vn_worldToRaw converts them back into the scene: its "world" is camera space
struct vn_Surface {
    const tn *triangle;
    const __VN_Material *material;
    const __VN_Model *model; // may be null
    VN_Vector point;
    VN_Vector facing; // the triangle's own normal, not normalized
    float weights[3]; // of the triangle's vertices
    // Aligned so that no colour crosses a 16-byte boundary, since copies write 16 bytes at a time, and reading across
    // two writes is slow
    alignas(16) VN_MatSample work;

    // At the hit of a ray, whose weights needn't add up to 1
    explicit vn_Surface(const VN_Ray &ray);

    // The weights must add up to 1
    vn_Surface(const tn &triangle, const VN_Vector &point, const float (&weights)[3]);
};

// The normal at the hit, normalized. Unless `smooth`, it is that of the first vertex
VN_Vector vn_surfaceNormal(const vn_Surface &surface, bool smooth);

// ---- Textures

// Computes the surface's terms with all its textures, which may bend the normal. Without textures, only colours of the
// vertices can change them
void vn_setTerms(vn_Surface &surface, VN_Vector &normal);

// Applies one 2D texture, whose coordinates have the index `pair`. invSum is 1 / sum of the weights. It may bend the
// normal
void vn_shade2dTexture(vn_Surface &surface, __VN_LclMap &texture, int pair, float invSum, VN_Vector &normal);

// The same for shadows, where normals don't matter
void vn_shadow2dTexture(vn_Surface &surface, __VN_LclMap &texture, int pair);

// Applies a solid texture, which lies in the model's own space; normal may be null
void vn_shade3dTexture(vn_Surface &surface, const __VN_Texture3D &texture, VN_Vector *normal);

// Takes the diffuse colour from the triangle's vertices
void vn_setMtlDiffuseFromVertexColor(vn_Surface &surface);

// ---- Rays

// How much red, green and blue of a light reaches the ray's origin from that distance. The ray leaves `from`, has a
// normalized direction, and must have the cell of its origin. firstObstacle: 1 + vn_Obstacle if it has been found
// already
VN_RGBA vn_sTrace(VN_Ray *ray, const tn *from, float distance, const light *source, int firstObstacle = 0);

// Whether such a ray meets opaque triangles, up to its own t, that don't touch `from`
bool vn_isBlocked(VN_Ray ray, const tn *from, const light &source);

// Looks up a cosine in a table of powers, with interpolation
inline float vn_power(const VN_PowEntry (&table)[200], float cosine)
{
    if (!(cosine < 1))
        return 1;
    const float position = cosine > 0 ? 200 * cosine : 0;
    const int index = position < 199 ? int(position) : 199;
    return table[index].value + (position - float(index)) * table[index].slope;
}
