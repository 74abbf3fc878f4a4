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

// How the colour of a hit is made up; VN_shade is the way in.

// VN_shade for a ray that `nested` others led to. Mirrors that face each other, or surfaces that all face the same way,
// would lead on for ever
VN_RGBAZO vn_shade(VN_Ray *ray, VN_RGBAZO behind, int eye, int nested);

// What a ray sees by reflection in its hit, which makes up that part of its colour. The normal faces the ray; `behind` is
// for the surface seen
VN_RGBAZO vn_reflect(const VN_Ray *ray, const __VN_Material *material, VN_Vector point, VN_Vector normal,
                     VN_RGBAZO behind, float part, int nested);

// and through it, bent by the refraction index. The normal is the surface's own
VN_RGBAZO vn_refract(const VN_Ray *ray, const __VN_Material *material, float index, VN_Vector point,
                     VN_Vector normal, float part, int nested);

// What a mirror shows where its ray meets nothing
VN_RGBAZO vn_surroundings(const __VN_Material &material, const VN_Vector &direction);

// Layered fog between the ray's origin and the point, over the colour; and with what fades by the length of the ray's path
void vn_fog(const VN_Ray *ray, VN_Vector point, VN_RGBA *colour);
void vn_addAir(VN_RGBA &colour, const VN_Ray &ray, const VN_Vector &point);

void vn_mix(VN_RGBA &colour, float kept, const VN_RGBAZO &other, float taken);

// Nothing is seen of a surface that lets more through
constexpr float vn_nearlyClear = 0.0001f;

// A surface by itself, before anything shows through
struct vn_Look {
    VN_RGBA colour;
    float opacity, z;
    bool isGlossy; // its highlights have made alpha denser

    VN_RGBAZO over(const VN_RGBAZO &behind, float o) const;
};

VN_RGBAZO vn_background();         // multiplied by its alpha, as all that is rendered
VN_RGBAZO vn_mirroredBackground(); // in its full colour: nothing shines through a mirror

// How blurred a depth is: 0 where the picture is sharp, above 0 before that, below 0 behind. And at a surface that the eye
// sees before another
float vn_blurAt(float z);
float vn_blurBefore(float z, const VN_RGBAZO &behind);

// The alpha of a surface over another
inline float vn_covered(float opacity, float behind)
{
    return opacity + behind - behind * opacity;
}

// How much a triangle hides at least of what lies behind it, wherever a ray meets it
float vn_leastOpacity(const tn &triangle);

// Whether eye rays go on behind it another way: nothing else shows through
bool vn_isRefracted(const tn &triangle);

// ---- Lights, and the rays that surfaces send out

// A ray's hit under the lights
struct vn_Lit {
    const vn_Surface &surface;
    const VN_Ray &ray;
    bool isBack;         // of the triangle
    VN_Vector normal;    // towards the ray
    VN_RGBA colour = {}; // what came together so far

    vn_Lit(const vn_Surface &surface, const VN_Ray &ray, const VN_Vector &own);
};

// As long as nothing is between; false: none arrives
bool vn_shines(const light &source, const vn_Lit &lit, vn_Shine &shine);

// The ray that looks for what is between
VN_Ray vn_wayToLight(const vn_Lit &lit, const vn_Shine &shine);

// In which cell it begins: the round surface may bulge out of the scene's box, but not the point on the flat one
tree *vn_cellOfWay(const VN_Vector &from, const VN_Vector &point);

// All lights, with their shadows, into lit.colour. Highlights make a transparent surface denser, which alpha tells
void vn_addLights(vn_Lit &lit, float &alpha);

// What its shadow leaves of a light: of one that is traced on its way from a triangle, where `known` is as for vn_sTrace, or
// of one with a map at a point
void vn_castTracedShadow(const light &source, VN_Ray &way, const tn *from, int known,
                         vn_LightOf<VN_Vector> &arriving);
void vn_castMappedShadow(const light &source, const VN_Vector &point, vn_LightOf<VN_Vector> &arriving);

// The colour under the simplest shading model
VN_RGBA vn_faceDiffuse(const vn_Surface &surface);

// Whether a mirror shows the scene, or only a picture of the surroundings
bool vn_isTraced(const __VN_Material &mirror);

// The ray that a surface reflects. False when it sends none
bool vn_mirror(const VN_Ray &ray, const __VN_Material &material, const VN_Vector &point,
               const VN_Vector &normal, VN_Ray &mirrored);
