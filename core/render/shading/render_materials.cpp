// Prepares materials for a frame: their terms with the settings of the render, tables of powers, jitter, and flags for
// the kinds of rays that they need.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <iterator>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/material.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/texture_effects.h"
#include "core/model/model.h"
#include "core/render/arena.h"
#include "core/render/frame.h"
#include "core/render/live_elements.h"
#include "core/render/render_flags.h"
#include "core/render/sample.h"

// ---- Jitter. Each frame starts its random numbers anew, so that it looks the same in every render.

static unsigned short randomState[3];

// Must run before the first jitter table of a frame. vn_initJitter draws from this one state for
// materials and lights alike, so the order in which they are prepared decides their offsets. Frame
// numbers are cut to 16 bits: frames 0 and 65536 start alike.
static void startRandom()
{
    randomState[0] = 0x330E;
    randomState[1] = uint16_t(VN_ren.rcurfrm);
    randomState[2] = uint16_t(VN_ren.curfield);
}

// Moves the shared state on by one step. Rounding to float can make the result exactly 1.
static float random01()
{
    return float(erand48(randomState));
}

// Makes an offset for each sample in a pixel's filter: none for the middle one, the others spread around it.
static void spreadOffsets(float (*offsets)[2], int count, float amount)
{
    // The circle is cut into one sector for each sample but the middle one: 9 samples give 8
    // sectors of 45 degrees. A count of 1 would divide by zero, so vn_initJitter handles that case
    // itself.
    const float width = float(2 * M_PI / (count - 1));
    float from = 0;
    for (int i = 0; i < count; ++i) {
        if (i == count / 2) {
            offsets[i][0] = offsets[i][1] = 0;
            // The middle sample uses up neither a sector nor random numbers.
            continue;
        }
        // The distance is drawn before the angle; swapping them would change every picture with
        // jitter.
        const float distance = random01() * amount, angle = random01() * width + from;
        offsets[i][0] = sinf(angle) * distance;
        offsets[i][1] = cosf(angle) * distance;
        from += width;
    }
}

// Makes `count` sets of offsets, each for a whole filter. The sets lie one after another in a
// single block, and the table points to their beginnings. Both come from the arena, so nothing
// here frees them.
void vn_initJitter(int count, VN_Jitter *jitter)
{
    const int sampling = VN_ren.sampling;
    // This only warns; the tables are made all the same.
    if (sampling < 4)
        VN_warning("irresponsible use of jitter: sampling < 4");

    // A sampling of 2 gives 9 samples and 4 gives 49. The number is odd, so there is a middle one.
    const int filterSize = (2 * sampling - 1) * (2 * sampling - 1);
    using Offset = float[2];
    jitter->table = vn_fromArena<Offset *>(count);
    jitter->index = 0;
    // Widened before the multiplication, so that the product cannot overflow an int.
    auto *offsets = vn_fromArena<Offset>(int64_t{count} * filterSize);
    for (int i = 0; i < count; ++i, offsets += filterSize) {
        jitter->table[i] = offsets;
        if (filterSize > 1) {
            spreadOffsets(offsets, filterSize, jitter->amount);
        } else {
            offsets[0][0] = random01() * jitter->amount;
            offsets[0][1] = 2 * random01() - 1;
        }
    }
}

// ---- Tables of powers, in which shading looks up cosines

static void fillPowers(VN_PowEntry (&table)[200], float exponent)
{
    // The loop below may stop early, and the entries it doesn't reach must read as zero.
    for (VN_PowEntry &entry : table)
        entry = {};

    // Entry i holds (i / 200) to the exponent and the step up to the next entry, from which values
    // in between can be interpolated. The table is filled from the top, since each entry needs the
    // value above it, and the one above the last is 1. With an exponent of 2, entry 199 is
    // 0.990025 with a step of 0.009975.
    float before = 1;
    for (int i = 199; i >= 0; --i) {
        const double power = pow(i / 200.0, double(exponent));
        // Zero to a negative exponent is infinite, and counts as zero here.
        const float value = isfinite(power) ? float(power) : 0;
        table[i] = {value, before - value};
        before = value;
        // For positive exponents, the powers only get smaller from here. With an exponent of 100,
        // entry 174 is the last one filled.
        if (value < 1e-6f)
            break;
    }
}

// ---- Textures

// Properties of a surface that follow from its material and textures
struct SurfaceTraits {
    bool isReflective = false, isTransparent = false, isRefractive = false;
    uint32_t flags = 0;
    __VN_LclMap *reflectionMap = nullptr;
};

static float meanAmbience()
{
    return (VN_ren.ambiencr + VN_ren.ambiencg + VN_ren.ambiencb) / 3;
}

static bool showsReflectionMaps()
{
    return VN_ren.do2dtxt && VN_ren.doreflct;
}

// Effects only add traits, so a texture never takes away what the material or an earlier texture
// has set.
static void addEffects(SurfaceTraits *traits, const int32_t *on)
{
    if (on[VN_EFFECT_DIFFUSE] || on[VN_EFFECT_TRANSPARENCY])
        traits->flags |= VN_RENDER_SHADOW_TEXTURE;
    traits->isReflective |= on[VN_EFFECT_REFLECTION] != 0;
    traits->isTransparent |= on[VN_EFFECT_TRANSPARENCY] != 0;
    traits->isRefractive |= on[VN_EFFECT_REFRACTION] != 0;
}

static void addSolid(SurfaceTraits *traits, __VN_Texture3D *texture)
{
    vn_setRenderAmounts(texture, meanAmbience());
    addEffects(traits, texture->effectFlags);
    traits->flags |= VN_RENDER_TEXTURED;
}

static void addPicture(SurfaceTraits *traits, __VN_LclMap *texture)
{
    vn_setRenderAmounts(texture, meanAmbience());
    addEffects(traits, texture->effectOn);

    const bool isReflectionMap =
        texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION;
    // If several pictures are reflection maps, the last one wins. With the maps switched off, such
    // a picture counts as an ordinary texture.
    if (showsReflectionMaps() && isReflectionMap)
        traits->reflectionMap = texture;
    else
        traits->flags |= VN_RENDER_TEXTURED;
}

// Finds the picture of the current frame; it is read later
static void choosePicture(__VN_LclMap *texture)
{
    if (!vn_global2dMapUpdate(texture, VN_ren.rcurfrm))
        vn_fatal("Invalid 2D texture file name: ", texture->name ? texture->name : "", /*seconds=*/2);
}

static uint32_t flagsOf(const SurfaceTraits &traits)
{
    uint32_t flags = traits.flags;
    if (traits.isReflective) {
        // Only a map of the plain method saves the rays. Without a map, or with one of the traced
        // method, the reflection is traced, in step with vn_reflectsScene.
        const bool isMapped = showsReflectionMaps() && traits.reflectionMap &&
                              traits.reflectionMap->method == VN_T2D_REFLECTION;
        flags |= isMapped ? VN_RENDER_MAPPED_REFLECTION : VN_RENDER_TRACED_REFLECTION;
    }
    // Refraction alone has no effect on an opaque surface.
    if (traits.isTransparent)
        flags |= traits.isRefractive ? VN_RENDER_REFRACTIVE : VN_RENDER_TRANSPARENT;
    // Culling would remove back sides that can be seen through a transparent front.
    if (VN_ren.dobkcull && !(flags & VN_RENDER_TRANSPARENT))
        flags |= VN_RENDER_ONE_SIDED;
    return flags;
}

// Bits are only added, as lights with traced shadows request rays through the same field.
static void requestRaysFor(uint32_t flags)
{
    if (flags & VN_RENDER_NEEDS_RAYS)
        VN_ren.rtflags |= VN_TRACES_RAYS;
}

// ---- Materials

static void setTerms(__VN_Material *material)
{
    const VN_RGBA &ambient = material->ambient;
    // Settings that are off become neutral values: no reflection, and an index of 1, which bends
    // nothing. The terms come from the material's own fields, which stay as they are, so preparing
    // it again doesn't multiply them twice. Only the alpha of litAmbient is carried over from the
    // old terms.
    material->work = {{ambient.red * VN_ren.ambiencr, ambient.green * VN_ren.ambiencg,
                       ambient.blue * VN_ren.ambiencb, material->work.litAmbient.alpha},
                      {},
                      material->diffuse,
                      material->specular,
                      VN_ren.doreflct ? material->reflect : 0,
                      1 - material->transp,
                      VN_ren.dorefrct ? material->refraction : 1,
                      1};
    material->work.ambient = material->work.litAmbient;

    if (material->shadingModel == VN_SHADING_PHONG || material->shadingModel == VN_SHADING_BLINN)
        fillPowers(material->specularTable, material->exponent);
    if (material->staticBlur)
        fillPowers(material->decayTable, material->blurDecay);
    if (material->reflectBlur.amount > 0.1f)
        vn_initJitter(201, &material->reflectBlur);
    if (material->transpBlur.amount > 0.1f)
        vn_initJitter(223, &material->transpBlur);
}

// Shared by prepare and fades, so that both draw the same line between opaque and transparent.
constexpr float leastTransparency = 0.01f;

// Sets the material's flags and reflection map anew, which drops those of an earlier frame. Flags
// from elsewhere and a model's map must therefore be set after this call.
static void prepare(__VN_Material *material, const std::vector<__VN_LclMap *> &pictures,
                    __VN_Texture3D *solid)
{
    setTerms(material);

    SurfaceTraits traits;
    traits.isReflective = VN_ren.doreflct && material->reflect > 0.01f;
    traits.isTransparent = material->transp > leastTransparency;
    traits.isRefractive = VN_ren.dorefrct && material->refraction != 1;
    // Textures come after the material's own traits, to which they add.
    if (solid)
        addSolid(&traits, solid);
    for (__VN_LclMap *picture : pictures)
        addPicture(&traits, picture);

    material->reflectionMap = traits.reflectionMap;
    material->renderFlags = flagsOf(traits) | (material->staticBlur ? VN_RENDER_BLUR : 0u) |
                            (material->smoothing != 1 ? VN_RENDER_SMOOTH : 0u);
    requestRaysFor(material->renderFlags);
}

static bool fades(__VN_Elem *material)
{
    fcurve *curve = VN_edFindFcv(material, VN_RELGR_PARAM, VN_ATTR_MATERIAL_TRANSPARENCY);
    VN_fcvMinMaxValue(curve);
    // True if the animation crosses the limit: a curve from 0 to 0.5 does, but one from 0.2 to 0.5
    // is transparent all the time.
    return curve && curve->minValue <= leastTransparency && curve->maxValue > leastTransparency;
}

static void prepareDefaultMaterial()
{
    setTerms(&VN_defaultMaterial);
    VN_defaultMaterial.renderFlags = VN_RENDER_SMOOTH | (VN_ren.dobkcull ? VN_RENDER_ONE_SIDED : 0u);
}

// The flags that a model's own textures add. Its reflection map applies to all its materials
static uint32_t prepareModelTextures(const std::vector<__VN_LclMap *> &pictures, __VN_Texture3D *solid,
                                     const std::vector<__VN_Material *> &materials)
{
    uint32_t flags = 0;
    // Without materials there is nothing to apply a map to, and the pictures add no flags.
    if (!pictures.empty() && !materials.empty()) {
        SurfaceTraits traits;
        for (__VN_LclMap *picture : pictures)
            addPicture(&traits, picture);
        // Replaces the maps that prepare has found, so all materials must be prepared before the
        // models.
        if (traits.reflectionMap)
            for (__VN_Material *material : materials)
                material->reflectionMap = traits.reflectionMap;
        flags = flagsOf(traits);
    }
    if (solid) {
        SurfaceTraits traits;
        addSolid(&traits, solid);
        // If culling is on, flagsOf calls an opaque solid one-sided; the mask keeps a solid
        // texture from imposing that on the model.
        flags |= flagsOf(traits) & ~VN_RENDER_ONE_SIDED;
    }
    requestRaysFor(flags);
    // Any flag at all marks the model as textured; otherwise it adds nothing.
    return flags ? flags | VN_RENDER_TEXTURED : 0;
}

// ---- All materials of a scene

static std::vector<__VN_LclMap *> texturesWithPictures(__VN_LclMap *first)
{
    // The order of the chain is kept, since the last reflection map wins.
    std::vector<__VN_LclMap *> pictures;
    for (; first; first = first->next) {
        choosePicture(first);
        pictures.push_back(first);
    }
    return pictures;
}

void VN_materials()
{
    startRandom();
    // The default material is prepared even if there is no current dictionary.
    prepareDefaultMaterial();
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;

    vn_forLiveElements<__VN_Material>(dict, VN_CHAP_MATERIALS, [](__VN_Elem *elem, __VN_Material *material) {
        const std::vector<__VN_LclMap *> pictures = texturesWithPictures(material->texture2D);
        material->nbTexture2D = int32_t(pictures.size());
        prepare(material, pictures, material->texture3D);
        // Only now, as prepare overwrites renderFlags.
        if (fades(elem))
            material->renderFlags |= VN_RENDER_FADES;
    });
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [](__VN_Elem *, __VN_Model *model) {
        // A model without an array of materials gives an empty list, whatever its count says.
        const std::vector<__VN_Material *> materials(model->mtrl,
                                                     model->mtrl + (model->mtrl ? model->nbMtrl : 0));
        model->triFlags =
            int32_t(prepareModelTextures(texturesWithPictures(model->txt), model->txt3D, materials));
    });
}

// The objects of an element's relations
template <class Object>
static std::vector<Object *> usedTextures(VN_ElemDict *dict, const __VN_Elem *elem, VN_RelationType relation,
                                          VN_ChapKind kind)
{
    std::vector<Object *> objects;
    // Elements without data are left out.
    for (const __VN_Elem *other : vn_relationTargets(dict, elem, VN_RELGR_RENDER, relation, VN_cid.id[kind]))
        if (auto *object = static_cast<Object *>(other->data))
            objects.push_back(object);
    return objects;
}

static __VN_Texture3D *usedSolid(VN_ElemDict *dict, const __VN_Elem *elem, VN_RelationType relation)
{
    const auto solids = usedTextures<__VN_Texture3D>(dict, elem, relation, VN_CHAP_TEXTURES3D);
    // If several solids are related, the first one counts.
    return solids.empty() ? nullptr : solids[0];
}

// Like VN_materials, but textures and materials are found through relations instead of the
// pointers in the data. It neither chooses pictures for the frame nor touches the default
// material.
void VN_processMaterials(VN_ElemDict *render)
{
    if (!render)
        return;

    startRandom();
    vn_forLiveElements<__VN_Material>(
        render, VN_CHAP_MATERIALS, [render](__VN_Elem *elem, __VN_Material *material) {
            prepare(material,
                    usedTextures<__VN_LclMap>(render, elem, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_TEXTURES2D),
                    usedSolid(render, elem, VN_REL_LOCAL_TEXTURE3D));
        });
    vn_forLiveElements<__VN_Model>(render, VN_CHAP_MODELS, [render](__VN_Elem *elem, __VN_Model *) {
        // Called for its effects: it gives the model's reflection map to the materials and
        // requests rays.
        prepareModelTextures(
            usedTextures<__VN_LclMap>(render, elem, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_TEXTURES2D),
            usedSolid(render, elem, VN_REL_GLOBAL_TEXTURE3D),
            usedTextures<__VN_Material>(render, elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MATERIALS));
    });
}
