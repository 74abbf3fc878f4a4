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

// The surface at a ray's hit, while it is coloured. It has terms of its own, which begin as the material's `work`;
// textures change them. So materials stay as they are, and any number of threads can work on them.
// Points, normals and lights are in camera space. vn_worldToRaw leads back into the scene: its "world" is that of the camera
struct vn_Surface {
    const tn *triangle;
    const __VN_Material *material;
    const __VN_Model *model; // may be null
    VN_Vector point;
    VN_Vector facing; // the triangle's own normal, not unit
    float weights[3]; // of the triangle's vertices
    // Each colour lies as copies move it, sixteen bytes at a time: one that is read across two of these waits for both
    alignas(16) VN_MatSample work;

    // A hit of the ray; the weights are scaled, not yet divided by their sum
    explicit vn_Surface(const VN_Ray &ray);

    vn_Surface(const tn &triangle, const VN_Vector &point, const float (&weights)[3]); // divided ones
};

// At the hit; unit length. By the first vertex alone unless `smooth`
VN_Vector vn_surfaceNormal(const vn_Surface &surface, bool smooth);

// ---- Textures

// Its terms with all of its textures, which may bend the normal. Where there are none, only vertices change them
void vn_setTerms(vn_Surface &surface, VN_Vector &normal);

// One of its 2D textures, whose pair of coordinates is `pair`. invSum is 1 / sum of the weights. May bend the normal
void vn_shade2dTexture(vn_Surface &surface, __VN_LclMap &texture, int pair, float invSum, VN_Vector &normal);

// The same without bending, as shadows see it
void vn_shadow2dTexture(vn_Surface &surface, __VN_LclMap &texture, int pair);

// A solid texture, which lies in the model's own space; normal may be null
void vn_shade3dTexture(vn_Surface &surface, const __VN_Texture3D &texture, VN_Vector *normal);

// The diffuse colour from the triangle's vertices
void vn_setMtlDiffuseFromVertexColor(vn_Surface &surface);

// ---- Rays

// How much of a light's red, green and blue reaches the ray's origin from that distance. The ray leaves `from` with unit
// direction; its cell is that of the origin. known: 1 + vn_Obstacle when that has been looked up
VN_RGBA vn_sTrace(VN_Ray *ray, const tn *from, float distance, const light *source, int known = 0);

// The entry of a table of powers for a cosine
inline float vn_power(const VN_PowEntry (&table)[200], float cosine)
{
    if (!(cosine < 1))
        return 1;
    const float place = cosine > 0 ? 200 * cosine : 0;
    const int at = place < 199 ? int(place) : 199;
    return table[at].value + (place - float(at)) * table[at].slope;
}
