#pragma once

#include "core/render/ray.h"
#include "core/render/shading/light_formulas.h"
#include "core/render/shading/surface.h"

struct __VN_Material;
struct light;
struct tn;
struct tree;
struct VN_RGBA;
struct VN_Vector;

// The parts of a hit's colour; VN_shade computes all of it.

// VN_shade for a ray that `nested` other rays have led to. The number is limited, since mirrors that face each other
// would continue forever
VN_RGBAZO vn_shade(VN_Ray *ray, VN_RGBAZO behind, bool eye, int nested);

// The colour that a surface reflects at the ray's hit, which is multiplied by `fraction` in the pixel. The normal must
// face the ray; `behind` is the background of the reflected surface
VN_RGBAZO vn_reflect(const VN_Ray *ray, const __VN_Material *material, VN_Vector point, VN_Vector normal,
                     VN_RGBAZO behind, float fraction, int nested);

// The colour seen through the surface, with the given refraction index. The normal is the surface's own
VN_RGBAZO vn_refract(const VN_Ray *ray, const __VN_Material *material, float index, VN_Vector point,
                     VN_Vector normal, float fraction, int nested);

// The colour that a mirror shows if its ray hits nothing
VN_RGBAZO vn_surroundings(const __VN_Material &material, const VN_Vector &direction);

// vn_fog adds the fog between the ray's origin and the point to a colour. vn_addAir also adds depth fading by the
// length of the ray's path
void vn_fog(const VN_Ray *ray, VN_Vector point, VN_RGBA *colour);
void vn_addAir(VN_RGBA &colour, const VN_Ray &ray, const VN_Vector &point);

void vn_mix(VN_RGBA &colour, float kept, const VN_RGBAZO &other, float taken);

// A surface with a smaller opacity is invisible
constexpr float vn_nearlyClear = 0.0001f;

// The look of a surface without the surfaces behind it
struct vn_SurfaceLook {
    VN_RGBA colour;
    float opacity, z;
    bool isGlossy; // highlights have increased alpha

    VN_RGBAZO over(const VN_RGBAZO &behind, float o) const;
};

VN_RGBAZO vn_background();         // premultiplied by alpha, like all rendered colours
VN_RGBAZO vn_mirroredBackground(); // not multiplied by alpha, since nothing shines through a mirror

// The blur at a depth: 0 where the picture is sharp, positive in front of that range, negative behind it. vn_largerBlur
// takes the larger blur of a surface and the one behind it
float vn_blurAt(float z);
float vn_largerBlur(float z, const VN_RGBAZO &behind);

// The alpha of a surface in front of another
inline float vn_covered(float opacity, float behind)
{
    return opacity + behind - behind * opacity;
}

// The smallest opacity of a triangle for any ray that hits it
float vn_leastOpacity(const tn &triangle);

// Whether eye rays are bent at the triangle: then no other surface shows through
bool vn_bendsEyeRays(const tn &triangle);

// ---- Lights, and the rays that surfaces send out

// A ray's hit while lights are added
struct vn_LitPoint {
    const vn_Surface &surface;
    const VN_Ray &ray;
    bool isBack;         // the ray hits the back of the triangle
    VN_Vector normal;    // faces the ray
    VN_RGBA colour = {}; // sum of the light so far

    vn_LitPoint(const vn_Surface &surface, const VN_Ray &ray, const VN_Vector &own);
};

// Computes the light that arrives if there are no obstacles; false: none
bool vn_shines(const light &source, const vn_LitPoint &lit, vn_Shine &shine);

// Adds all lights with their shadows to lit.colour. Highlights increase the alpha of transparent surfaces
void vn_addLights(vn_LitPoint &lit, float &alpha);

// Where rays to lights leave a triangle. The first ray begins on the triangle. A second one begins on the round surface
// that the triangle approximates, if the light grazes the triangle, or if only adjacent triangles are in the way
struct vn_ShadowOrigin {
    const tn *triangle;
    VN_Vector point;
    VN_Vector up;    // the triangle's own normal, of any length, on the side that faces the viewing ray
    VN_Vector bulge; // vn_bulge

    VN_Vector onRoundSurface() const
    {
        const bool isRound = dot(bulge, bulge) > dot(point, point) * 0x1p-40f; // and not just inexact
        return isRound ? point + bulge : point;
    }
};
vn_ShadowOrigin vn_shadowOriginOf(const vn_LitPoint &lit);
VN_Ray vn_firstShadowRay(const vn_ShadowOrigin &shadowOrigin, const vn_Shine &shine);

// Reduce the light that arrives by its shadow: by obstacles on the way, or by the light's shadow map at a point.
// `firstObstacle` is 1 + vn_Obstacle if the obstacle of the first ray has been found already, else 0
void vn_castTracedShadow(const light &source, const vn_ShadowOrigin &shadowOrigin, int firstObstacle,
                         vn_Shine &shine);
void vn_castMappedShadow(const light &source, const VN_Vector &point, vn_LightOf<VN_Vector> &arriving);

// The colour under the simplest shading model
VN_RGBA vn_faceDiffuse(const vn_Surface &surface);

// Whether a mirror reflects the scene, not only a picture of its surroundings
bool vn_reflectsScene(const __VN_Material &mirror);

// Computes the ray that a surface reflects; false: it reflects none
bool vn_mirror(const VN_Ray &ray, const __VN_Material &material, const VN_Vector &point,
               const VN_Vector &normal, VN_Ray &mirrored);
