// Computes the colour of a surface at a ray's hit: textures, lights, reflection and refraction, then fading and fog on
// the way.

#include <math.h>

#include <algorithm>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/render/ray/space_tree.h"
#include "core/render/shading/secondary_rays.h"
#include "core/render/shading/shading.h"
#include "core/system/vector_operators.h"

VN_RGBAZO vn_mirroredBackground()
{
    const VN_Fade &fade = VN_ren.fade;
    return {fade.fdred, fade.fdgreen, fade.fdblue, fade.fdalpha, fade.fdz, fade.fdo};
}

VN_RGBAZO vn_background()
{
    const VN_RGBAZO full = vn_mirroredBackground();
    return {full.a * full.r, full.a * full.g, full.a * full.b, full.a, full.z, full.o};
}

// ---- Textures

static void applyTextures(vn_Surface &surface, VN_Vector &normal)
{
    const __VN_Material &material = *surface.material;
    const __VN_Model *model = surface.model;
    if (VN_ren.do3dtxt) {
        // The material's own solid texture takes precedence; the model's is used only if the
        // material has none.
        const __VN_Texture3D *solid = material.texture3D ? material.texture3D
                                      : model            ? model->txt3D
                                                         : nullptr;
        if (solid)
            vn_shade3dTexture(surface, *solid, &normal);
    }
    if (!VN_ren.do2dtxt)
        return;

    const float invSum = float(1 / (double(surface.weights[0]) + surface.weights[1] + surface.weights[2]));
    int pair = 0; // reflection maps have a pair, too
    // The material's textures come before the model's, and `pair` runs on through both lists:
    // after two maps of the material, the model's first has pair 2. Skipped reflection maps must
    // count too, or later textures would get the wrong pair.
    for (__VN_LclMap *first : {material.texture2D, model ? model->txt : nullptr})
        for (__VN_LclMap *texture = first; texture; texture = texture->next, ++pair)
            if (texture->method != VN_T2D_TRACED_REFLECTION && texture->method != VN_T2D_REFLECTION)
                vn_shade2dTexture(surface, *texture, pair, invSum, normal);
}

// Textures begin with the terms of the material, including those that the settings of the render switch off.
void vn_setTerms(vn_Surface &surface, VN_Vector &normal)
{
    const __VN_Material &material = *surface.material;
    const bool isTextured = surface.triangle->renderFlags & VN_RENDER_TEXTURED && VN_ren.dotxt;
    if (isTextured) {
        VN_MatSample &work = surface.work;
        work.ambient = work.litAmbient;
        work.diffuse = material.diffuse;
        work.specular = material.specular;
        work.reflect = material.reflect;
        work.opacity = 1 - material.transp;
        work.refraction = material.refraction;
    }
    // Must follow the terms above, which would overwrite the vertex colour, and precede the
    // textures, which build on it.
    if (material.shadingModel == VN_SHADING_VERTEX_COLOUR)
        vn_setMtlDiffuseFromVertexColor(surface);
    if (isTextured)
        applyTextures(surface, normal);
}

// ---- Distance: blur, fading and fog

// In front of the focus the blur grows faster: it is largest at a tenth of the "Out of Focus" distance before "Near
// Focus".
static constexpr float blurBeforeFocus = 10;

// Depths are negative ahead of the camera, so a larger z is nearer, and the tests go from near to
// far. With nearDepth -10, farDepth -20 and blurDepth -40, z = -9 gives 10, -2 gives 40 (80 before
// the limit), -15 gives 0, -30 gives -20, and -50 gives -40.
float vn_blurAt(float z)
{
    const VN_Camera &camera = VN_database.camera;
    if (camera.dofType == VN_DOF_NONE)
        return vn_noDistance;
    if (z > camera.nearDepth)
        return std::min((z - camera.nearDepth) * blurBeforeFocus, -camera.blurDepth);
    if (z > camera.farDepth)
        return 0;
    if (z > camera.blurDepth)
        return (z - camera.farDepth) / (camera.blurDepth - camera.farDepth) * camera.blurDepth;
    return camera.blurDepth;
}

float vn_largerBlur(float z, const VN_RGBAZO &behind)
{
    const float o = vn_blurAt(z);
    // Magnitudes are compared, since the sign only tells the side of the focus. If either value is
    // vn_noDistance, the surface's own is returned.
    return o != vn_noDistance && behind.o != vn_noDistance && fabsf(behind.o) > fabsf(o) ? behind.o : o;
}

static void fadeOut(VN_RGBA &colour, float pathLength)
{
    const VN_Fade &fade = VN_ren.fade;
    // The negated comparison also leaves the colour alone if the path length is NaN.
    if (!fade.fadactiv || !(pathLength > fade.fdwstrt))
        return;
    // The share of the fade colour grows by fdrate per unit and stays at fdalpha beyond fdwstop.
    // With fdwstrt 10 and fdrate 0.05, a path of 14 gives f = 0.2, so 80% of the surface's colour
    // remains.
    const float f = pathLength > fade.fdwstop ? fade.fdalpha : (pathLength - fade.fdwstrt) * fade.fdrate;
    colour.red = f * fade.fdred + (1 - f) * colour.red;
    colour.green = f * fade.fdgreen + (1 - f) * colour.green;
    colour.blue = f * fade.fdblue + (1 - f) * colour.blue;
}

void vn_addAir(VN_RGBA &colour, const VN_Ray &ray, const VN_Vector &point)
{
    // Fading comes first, so that fog lies over the faded colour. In the other order the fog would
    // fade, too.
    fadeOut(colour, ray.pathLength);
    if (VN_ren.fog.fogactiv && ray.pathLength > VN_ren.fog.fostrt)
        vn_fog(&ray, point, &colour);
}

// ---- All together

static VN_RGBAZO result(const VN_RGBA &colour, float alpha, float z, float o)
{
    return {vn_clampPart(colour.red),
            vn_clampPart(colour.green),
            vn_clampPart(colour.blue),
            vn_clampPart(alpha),
            z,
            o};
}

void vn_mix(VN_RGBA &colour, float kept, const VN_RGBAZO &other, float taken)
{
    colour.red = taken * other.r + kept * colour.red;
    colour.green = taken * other.g + kept * colour.green;
    colour.blue = taken * other.b + kept * colour.blue;
}

static constexpr float nearlyOpaque = 0.999f;

VN_RGBAZO vn_SurfaceLook::over(const VN_RGBAZO &behind, float o) const
{
    // An invisible surface hands on the alpha, depth and blur of what is behind it, not its own.
    if (opacity < vn_nearlyClear)
        return result({behind.r, behind.g, behind.b, 0}, behind.a, behind.z, behind.o);

    VN_RGBA sum = colour;
    // Highlights may have raised the alpha of a glossy surface beyond its opacity, so it is taken
    // from the colour.
    float alpha = isGlossy ? colour.alpha : vn_covered(opacity, behind.a);
    // The surface's colour is weighted by its opacity here and not before. At opacity 0.25, red
    // 0.8 in front of red 0.4 gives 0.2 + 0.3 = 0.5.
    if (opacity < nearlyOpaque) {
        vn_mix(sum, opacity, behind, 1 - opacity);
        alpha += behind.a * (1 - alpha);
    }
    return result(sum, alpha, z, o);
}

static float opacityOf(const vn_Surface &surface, const VN_Ray &ray, const VN_Vector &normal)
{
    if (!(surface.triangle->renderFlags & VN_RENDER_SEE_THROUGH))
        return 1;
    const float opacity = surface.work.opacity * surface.work.blurFraction;
    if (!surface.material->staticBlur)
        return opacity;
    // The opacity depends on the angle at which the ray meets the surface. Without the sign of the
    // cosine, both sides look alike.
    return opacity * vn_power(surface.material->decayTable, fabsf(dot(vn_unitVector(ray.direction), normal)));
}

float vn_leastOpacity(const tn &triangle)
{
    const uint32_t flags = triangle.renderFlags;
    if (!(flags & VN_RENDER_SEE_THROUGH))
        return 1;
    const __VN_Material &material = *triangle.material;
    // If the opacity can differ from hit to hit, no single value holds for the triangle, and the
    // result is 0, the lowest bound.
    const bool isEven = !(flags & (VN_RENDER_TEXTURED | VN_RENDER_REFRACTIVE)) && !material.staticBlur;
    return isEven ? material.work.opacity * material.work.blurFraction : 0;
}

// Has to agree with vn_shade, which replaces `behind` by the refracted colour under the same
// settings and the same opacity limit. Triangles with textures or staticBlur answer false, since
// their opacity is known only at a hit.
bool vn_bendsEyeRays(const tn &triangle)
{
    const __VN_Material &material = *triangle.material;
    const bool isEven = !(triangle.renderFlags & VN_RENDER_TEXTURED) && !material.staticBlur;
    return triangle.renderFlags & VN_RENDER_REFRACTIVE && isEven && VN_ren.dorefrct &&
           material.work.opacity * material.work.blurFraction < nearlyOpaque;
}

// Computes the surface's own colour. Highlights increase alpha
static void colourSurface(vn_LitPoint &lit, float &alpha)
{
    const int model = lit.surface.material->shadingModel;
    // These models ignore ambient light and lamps, and leave alpha equal to the opacity.
    if (model == VN_SHADING_CONSTANT || model == VN_SHADING_VERTEX_COLOUR) {
        lit.colour = lit.surface.work.diffuse;
        return;
    }
    lit.colour = lit.surface.work.ambient;
    vn_addLights(lit, alpha);
}

// Works from back to front: refraction may replace `behind`, then the surface gets its own colour,
// its reflection and the air before it, and `over` finally lays it on `behind`. The ray is changed
// on the way: its path length, and for eye rays its cell.
VN_RGBAZO vn_shade(VN_Ray *ray, VN_RGBAZO behind, bool eye, int nested)
{
    // An eye ray starts a new path, while others add to the path so far: 5 units before this ray
    // and 3 along it give 8. Shading the same secondary ray twice would add its length twice.
    if (VN_ren.fade.fadactiv || VN_ren.fog.fogactiv)
        ray->pathLength = eye ? ray->t : ray->pathLength + ray->t;

    const vn_SecondaryHits *secondaryHits = ray->secondaryHits;
    vn_Surface surface = secondaryHits ? secondaryHits->surface : vn_Surface(*ray);
    const __VN_Material &material = *surface.material;
    const uint32_t flags = surface.triangle->renderFlags;

    const float o = eye ? vn_largerBlur(surface.point.z, behind) : vn_blurAt(surface.point.z);
    if (eye && VN_database.bspRoot)
        ray->cell = vn_search(surface.point, VN_database.bspRoot);

    // This is a copy because textures may bend it, while the stored normal belongs to the rays
    // traced in advance.
    VN_Vector normal =
        secondaryHits ? secondaryHits->normal : vn_surfaceNormal(surface, flags & VN_RENDER_SMOOTH);
    // Must precede vn_LitPoint, which takes the bent normal, and opacityOf, which reads the
    // opacity that textures may have changed.
    vn_setTerms(surface, normal);
    vn_LitPoint lit(surface, *ray, normal);

    // If the surfaces behind can't change the pixel visibly, the surface counts as opaque.
    float opacity = opacityOf(surface, *ray, lit.normal);
    if (!eye && ray->share * (1 - opacity) < vn_leastShare)
        opacity = 1;
    // An eye ray keeps the `behind` it was given unless the surface is refractive. Other rays must
    // trace on to learn what lies there. This happens before the early return below, since a
    // nearly clear surface shows just that colour.
    if (opacity < nearlyOpaque && (flags & VN_RENDER_REFRACTIVE || !eye) && VN_ren.dorefrct)
        behind =
            vn_refract(ray, &material, surface.work.refraction, surface.point, normal, 1 - opacity, nested);
    vn_SurfaceLook look = {{}, opacity, surface.point.z, vn_isGlossy(material)};
    if (opacity < vn_nearlyClear)
        return look.over(behind, o);
    // This model ends here, without lamps, reflections, fading or fog.
    if (material.shadingModel == VN_SHADING_FACE_DIFFUSE)
        return result(vn_faceDiffuse(surface), vn_covered(opacity, behind.a), surface.point.z, o);

    float alpha = opacity;
    colourSurface(lit, alpha);

    // The part of the reflection in this ray's colour. With opacity 0.5, reflect 0.4 and a share
    // of 0.5 it makes up 0.1 of the pixel; below vn_leastShare the reflection is not computed. The
    // reflectivity can be negative, so its magnitude counts.
    const float mirrored = opacity * surface.work.reflect;
    if (flags & (VN_RENDER_MAPPED_REFLECTION | VN_RENDER_TRACED_REFLECTION) && VN_ren.doreflct &&
        fabsf(mirrored) * ray->share >= vn_leastShare) {
        const VN_RGBAZO seen =
            vn_reflect(ray, &material, surface.point, lit.normal, behind, fabsf(mirrored), nested);
        // Mixed by the reflectivity alone, not by `mirrored`: `over` applies the opacity later,
        // which would otherwise count twice.
        vn_mix(lit.colour, 1 - surface.work.reflect, seen, surface.work.reflect);
    }
    // Only the surface's own colour gets this air, so it must be added before `over` mixes in
    // `behind`.
    vn_addAir(lit.colour, *ray, surface.point);
    look.colour = {lit.colour.red, lit.colour.green, lit.colour.blue, alpha};
    return look.over(behind, o);
}

VN_RGBAZO VN_shade(VN_Ray *ray, VN_RGBAZO behind, int eye)
{
    return vn_shade(ray, behind, eye, /*nested=*/0);
}
