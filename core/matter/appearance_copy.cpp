// Gives a model the materials and textures of the model that it was made from. VN_glbDuplic says for each kind whether
// it is copied, shared or left out, and whether its animation is copied too.

#include "core/matter/appearance_copy.h"

#include <algorithm>
#include <new>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"

namespace
{

// An owner of textures: a model, or one of its materials
struct TextureOwner {
    // Just one of these two is set, and it decides which relation functions are called.
    __VN_Model *model = nullptr;
    __VN_Material *material = nullptr;
    // These are references to the owner's own fields, so assigning to them changes the model or
    // material itself, even through a const TextureOwner. The owner must not be null and must
    // outlive this object.
    __VN_LclMap *&first, *&current;
    int32_t &count;
    __VN_Texture3D *&solid;

    explicit TextureOwner(__VN_Model *owner)
        : model(owner), first(owner->txt), current(owner->gTxt), count(owner->nbTxt), solid(owner->txt3D)
    {
    }
    explicit TextureOwner(__VN_Material *owner)
        : material(owner), first(owner->texture2D), current(owner->lastTexture2D), count(owner->nbTexture2D),
          solid(owner->texture3D)
    {
    }

    const __VN_Elem *element() const { return model ? vn_elementOf(model) : vn_elementOf(material); }
};

// What happens to textures of one kind: they are copied, perhaps with their animation, or shared
struct Choice {
    // Copying takes precedence if `shares` is set too. Sharing is looked at only for 3D textures.
    bool copies, animates, shares = false;
};

} // namespace

// Places the copy beside its owner in the schematic, as the original lies beside its own.
static void vn_schemPlaceCopiedElem(const __VN_Elem *fromOwner, const __VN_Elem *toOwner,
                                    const __VN_Elem *source, __VN_Elem *copy)
{
    if (!fromOwner || !toOwner || !source || !copy)
        return;

    copy->schemFlags = source->schemFlags;
    // The copy is hidden if either the original or its new owner is.
    copy->schemHidden = std::max(source->schemHidden, toOwner->schemHidden);
    // Only the distance to the owner is kept: an original at 130 whose owner is at 100 gives, for
    // a new owner at 400, a copy at 430. The new owner must have its final place before this.
    copy->schemX = source->schemX - fromOwner->schemX + toOwner->schemX;
    copy->schemY = source->schemY - fromOwner->schemY + toOwner->schemY;
}

// The copy gets the formulas that drive the original.
static void copyFormulas(int chapter, __VN_Elem *source, __VN_Elem *copy)
{
    if (source && copy)
        VN_copyElemExpression(source, copy, copy->index, chapter);
}

// --- materials

__VN_Material *vn_materialCopyInScene(__VN_Material *source)
{
    // Returns null if the copy fails. The copy belongs to no model yet; the caller must add it to
    // one.
    __VN_Material *copy = VN_materialCopy(source);
    if (!copy)
        return nullptr;

    VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_copyMaterialShaders(copy, source);
    return copy;
}

// Polygons store an index into the list of materials, so the target needs the same materials in the same order.
static void copyOrShareMaterials(__VN_Model *source, __VN_Model *target, bool copies, bool animates)
{
    for (int i = 0; i < source->nbMtrl; ++i) {
        __VN_Material *added = copies ? vn_materialCopyInScene(source->mtrl[i]) : source->mtrl[i];
        // A failure ends the loop instead of skipping one material. If material 1 of four were
        // left out, index 2 would mean the former material 3, and polygons would change their
        // look. The indices also agree only if the target had no materials before.
        if (!added || !vn_modelAddMaterial(target, added))
            return;
        if (copies)
            vn_schemPlaceCopiedElem(vn_elementOf(source), vn_elementOf(target), vn_elementOf(source->mtrl[i]),
                                    vn_elementOf(added));
        if (copies && animates) {
            // VN_modelLoadFcurveMaterial gets only the two models, so the material is picked by
            // making it the current one. This disturbs the source, and the caller puts it back.
            vn_modelMakeMaterialCurrent(source, i);
            VN_modelLoadFcurveMaterial(target, source);
            copyFormulas(chapters::materials, vn_elementOf(source->mtrl[i]), vn_elementOf(added));
        }
    }
}

void VN_materialCopyShareSetup(__VN_Model *source, __VN_Model *target)
{
    const VN_DuplicSettings &options = VN_glbDuplic;
    // A model must not be its own target: the loop would add to the very list that it walks
    // through. If both copying and sharing are chosen, the materials are copied.
    if (!source || !target || source == target || !source->mtrl ||
        !(options.materialDup || options.materialShr))
        return;

    // The choice of the current material is noted before the loop can change it, then set in both
    // models, so that the target starts with the same one as the source.
    const int current = source->curMtrl;
    copyOrShareMaterials(source, target, options.materialDup, options.materialAnim);
    vn_modelMakeMaterialCurrent(source, current);
    vn_modelMakeMaterialCurrent(target, current);
}

void vn_materialEnsureDefault(__VN_Model *model)
{
    // A model with any material is left as it is. Others get their own copy, so that later changes
    // to it do not touch the common default. If the copy fails, the model still has none, and
    // callers must allow for that.
    if (model->mtrl)
        return;
    if (__VN_Material *material = vn_materialCopyInScene(&VN_defaultMaterial))
        vn_modelAddMaterial(model, material);
}

// --- textures

// The polygons of a mesh may have no texture coordinates for a texture that was made for another surface.
static void vn_txtFitMethodToModel(const __VN_Model *model, __VN_LclMap *texture)
{
    if (model->type == VN_MODELTYPE_MESH && texture->method == VN_T2D_UV)
        texture->method = VN_T2D_SPHERICAL;
}

static void addRelation(const TextureOwner &owner, __VN_LclMap *texture)
{
    if (owner.model)
        VN_edModelSetGTexture2D(owner.model, texture);
    else
        VN_edModelSetLTexture2D(owner.material, texture);
}

static void addRelation(const TextureOwner &owner, __VN_Texture3D *texture)
{
    if (owner.model)
        VN_edModelSetGTexture3D(owner.model, texture);
    else
        VN_edModelSetLTexture3D(owner.material, texture);
}

// Makes a texture, which is already in its owner's chain, an element of the scene, with the shader, placement and
// animation of the original.
static void enterTexture(const TextureOwner &from, const TextureOwner &to, __VN_Model *model,
                         __VN_LclMap *original, __VN_LclMap *copy, bool animates, bool fit)
{
    // The method is settled before the wrap is set, the same order as in VN_validTxt2dMethod.
    if (fit)
        vn_txtFitMethodToModel(model, copy);
    VN_txt2dSetWrap(model, copy);
    VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    VN_copyT2DShader(copy, original->shader);
    addRelation(to, copy);
    // Placement does nothing if either element is missing, so the copy is entered in the scene's
    // list first.
    vn_schemPlaceCopiedElem(from.element(), to.element(), vn_elementOf(original), vn_elementOf(copy));
    if (animates) {
        VN_texture2DLoadFcurveAll(copy, original);
        copyFormulas(chapters::textures2D, vn_elementOf(original), vn_elementOf(copy));
    }
}

static void enterTexture(const TextureOwner &from, const TextureOwner &to, __VN_Texture3D *copy,
                         bool animates)
{
    // The original is always `from.solid`, so the source must still hold its texture when this is
    // called.
    VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    VN_copyT3DShader(copy, from.solid->udf);
    addRelation(to, copy);
    vn_schemPlaceCopiedElem(from.element(), to.element(), vn_elementOf(from.solid), vn_elementOf(copy));
    if (animates) {
        VN_texture3DLoadFcurveAll(copy, from.solid);
        copyFormulas(chapters::textures3D, vn_elementOf(from.solid), vn_elementOf(copy));
    }
}

static void copyPictures(const TextureOwner &from, const TextureOwner &to, __VN_Model *model, bool animates,
                         bool fit)
{
    // The textures of the target are replaced, not added to. They go even if the source has none.
    // The chain and its count are separate, so the count has to be reset here.
    vn_textureChainDispose(&to.first);
    to.count = 0;

    for (__VN_LclMap *texture = from.first; texture; texture = texture->next) {
        __VN_LclMap *copy = VN_txt2dCopy(texture);
        // If memory runs out, the copies made so far stay in the target, each one complete.
        if (!copy)
            break;
        vn_textureLink(&to.first, &to.current, &to.count, copy);
        enterTexture(from, to, model, texture, copy, animates, fit);
    }
    // Linking may have moved the current texture; the first one is made current at the end.
    to.current = to.first;
}

static void removeSolid(const TextureOwner &owner)
{
    // The pointer is kept because `owner.solid` refers to the owner's field, which ending the
    // relation may change. The relation ends before the question whether the texture is still
    // used, so that only other owners count.
    __VN_Texture3D *former = owner.solid;
    if (!former)
        return;

    if (owner.model)
        VN_texture3Dgdisassociate(owner.model, former, VN_END_RELATION);
    else
        VN_texture3Dldisassociate(owner.material, former, VN_END_RELATION);
    if (!VN_texture3DStillUsed(former))
        VN_edDisposeTexture3D(former);
}

static void copySolid(const TextureOwner &from, const TextureOwner &to, bool animates)
{
    // The target loses its former 3D texture in any case, even if the source has none or the copy
    // fails.
    removeSolid(to);
    __VN_Texture3D *copy = from.solid ? VN_txt3dCopy(from.solid) : nullptr;
    if (!copy)
        return;

    to.solid = copy;
    enterTexture(from, to, copy, animates);
}

static void shareSolid(const TextureOwner &from, const TextureOwner &to)
{
    // Sharing never replaces anything: a target with its own 3D texture keeps it, unlike with
    // copying.
    if (!from.solid || to.solid)
        return;
    if (to.model)
        vn_texture3Dgassociate(to.model, from.solid);
    else
        vn_texture3Dlassociate(to.material, from.solid);
}

static void copyOrShareTextures(const TextureOwner &from, const TextureOwner &to, __VN_Model *model,
                                Choice pictures, Choice solid, bool fit)
{
    if (pictures.copies)
        copyPictures(from, to, model, pictures.animates, fit);
    if (solid.copies)
        copySolid(from, to, solid.animates);
    else if (solid.shares)
        shareSolid(from, to);
}

static void vn_materialTexturesCopy(__VN_Model *model, __VN_Material *from, __VN_Material *to, bool force,
                                    bool fit)
{
    const VN_DuplicSettings &options = VN_glbDuplic;
    // Models that share a material have the same one on both sides. Copying would then dispose of
    // the chain before reading from it. With `force`, textures are copied with their animation
    // whatever the settings say.
    if (from != to)
        copyOrShareTextures(
            TextureOwner(from), TextureOwner(to), model,
            {force || options.txt2dLclDup, force || options.txt2dLclAnim},
            {force || options.txt3dLclDup, force || options.txt3dLclAnim, options.txt3dLclShr != 0}, fit);
}

static bool hasTextures(const __VN_Model *model)
{
    if (model->txt || model->txt3D)
        return true;
    // Asking for the current material first avoids walking a list that does not exist.
    return vn_modelCurrentMaterial(model) &&
           std::any_of(model->mtrl, model->mtrl + model->nbMtrl, [](const __VN_Material *material) {
               return material->texture2D || material->texture3D;
           });
}

void VN_txtCopyFromSetup(__VN_Model *source, __VN_Model *target, int force, int fit)
{
    if (!source || !target || source == target || !hasTextures(source))
        return;

    const VN_DuplicSettings &options = VN_glbDuplic;
    if (force || source->nbMtrl > 0) // else the copy still shows what it inherits, or its master's material
        vn_materialEnsureDefault(target);
    // The mark is set before the work, even if the settings then turn out to copy and share
    // nothing.
    vn_modelMarkChanged(target, VN_CHANGED_TEXTURES);
    copyOrShareTextures(
        TextureOwner(source), TextureOwner(target), target,
        {force || options.txt2dGlbDup, force || options.txt2dGlbAnim},
        {force || options.txt3dGlbDup, force || options.txt3dGlbAnim, options.txt3dGlbShr != 0}, fit);

    // These are fetched only now, since vn_materialEnsureDefault may just have given the target
    // its first material.
    __VN_Material *from = vn_modelCurrentMaterial(source), *to = vn_modelCurrentMaterial(target);
    // With `force`, only the two current materials are matched. Otherwise materials are paired by
    // index, which fits the order kept by copyOrShareMaterials; if the source has 3 and the target
    // 2, the first 2 pairs are done. Without copied materials there is nothing to do here, as
    // shared ones bring their textures along.
    if (from && to && force)
        vn_materialTexturesCopy(target, from, to, /*force=*/true, fit);
    else if (from && to && options.materialDup)
        for (int i = 0; i < std::min(source->nbMtrl, target->nbMtrl); ++i)
            vn_materialTexturesCopy(target, source->mtrl[i], target->mtrl[i], /*force=*/false, fit);
}

__VN_LclMap *vn_textureCopyInScene(__VN_LclMap *source, __VN_Model *model, vn_CopyExtent extent)
{
    // Unlike enterTexture, this links the copy to no owner and leaves its method unchanged. The
    // caller has to attach it, for example with vn_materialAddTexture. A failed copy is reported
    // by an exception, never by null.
    __VN_LclMap *copy = VN_txt2dCopy(source);
    if (!copy)
        throw std::bad_alloc();

    VN_txt2dSetWrap(model, copy);
    VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    VN_copyT2DShader(copy, source->shader);
    if (extent == VN_WITH_ANIMATION) {
        VN_texture2DLoadFcurveAll(copy, source);
        copyFormulas(chapters::textures2D, vn_elementOf(source), vn_elementOf(copy));
    }
    return copy;
}

__VN_Texture3D *vn_textureCopyInScene(__VN_Texture3D *source, vn_CopyExtent extent)
{
    // The copy has no owner yet; the caller associates it with a model or material.
    __VN_Texture3D *copy = VN_txt3dCopy(source);
    if (!copy)
        throw std::bad_alloc();

    VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    VN_copyT3DShader(copy, source->udf);
    if (extent == VN_WITH_ANIMATION) {
        VN_texture3DLoadFcurveAll(copy, source);
        copyFormulas(chapters::textures3D, vn_elementOf(source), vn_elementOf(copy));
    }
    return copy;
}

__VN_Material *vn_materialCopyWithTextures(__VN_Material *source, const __VN_Model *owner, __VN_Model *model,
                                           vn_CopyExtent extent)
{
    // The new material is not added to `model`, which serves only for the schematic and the wrap
    // of the textures. Adding it is up to the caller.
    __VN_Material *copy = vn_materialCopyInScene(source);
    if (!copy)
        throw std::bad_alloc();

    if (extent == VN_WITH_ANIMATION) {
        vn_materialLoadFcurves(copy, source);
        copyFormulas(chapters::materials, vn_elementOf(source), vn_elementOf(copy));
    }
    // The material must be placed before its textures, because their places below are reckoned
    // from its own.
    vn_schemPlaceCopiedElem(vn_elementOf(owner), vn_elementOf(model), vn_elementOf(source),
                            vn_elementOf(copy));
    for (__VN_LclMap *original = source->texture2D; original; original = original->next) {
        __VN_LclMap *texture = vn_textureCopyInScene(original, model, extent);
        vn_materialAddTexture(copy, texture);
        vn_schemPlaceCopiedElem(vn_elementOf(source), vn_elementOf(copy), vn_elementOf(original),
                                vn_elementOf(texture));
    }
    // As in copyPictures, the first texture becomes the current one after all have been linked.
    copy->lastTexture2D = copy->texture2D;
    if (source->texture3D) {
        __VN_Texture3D *solid = vn_textureCopyInScene(source->texture3D, extent);
        vn_texture3Dlassociate(copy, solid);
        vn_schemPlaceCopiedElem(vn_elementOf(source), vn_elementOf(copy), vn_elementOf(source->texture3D),
                                vn_elementOf(solid));
    }
    return copy;
}

void vn_materialAddTexture(__VN_Material *material, __VN_LclMap *texture)
{
    // The texture must not be in another chain, since linking uses its own `next` field. The chain
    // and count are updated first, then the relation is entered.
    vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, texture);
    VN_edModelSetLTexture2D(material, texture);
}

bool vn_modelCopyLooks(__VN_Model *source, __VN_Model *target)
{
    // False means that nothing was copied, also when the source has no material of its own.
    if (!source || !target || source == target || source->nbMtrl < 1)
        return false;
    vn_copyLooks(vn_looksOf(source), target, VN_LOOKS_OF_NOW);
    return true;
}

static TextureOwner ownerOf(__VN_Model *model, bool ofMaterial)
{
    // With `ofMaterial`, the model must have a current material, because the owner's fields are
    // bound at once.
    return ofMaterial ? TextureOwner(vn_modelCurrentMaterial(model)) : TextureOwner(model);
}

void vn_addTextureCopy(__VN_Model *source, __VN_Model *target, bool ofMaterial, __VN_LclMap *original,
                       __VN_LclMap *copy)
{
    const TextureOwner from = ownerOf(source, ofMaterial), to = ownerOf(target, ofMaterial);
    // The caller has already put the copy into the target's chain, but without counting it, so the
    // count is raised here. A copy linked with vn_textureLink, which gets the count as well, does
    // not belong here.
    ++to.count;
    enterTexture(from, to, target, original, copy, /*animates=*/true, /*fit=*/true);
}

void vn_addTextureCopy(__VN_Model *source, __VN_Model *target, bool ofMaterial, __VN_Texture3D *copy)
{
    const TextureOwner from = ownerOf(source, ofMaterial), to = ownerOf(target, ofMaterial);
    // The former texture must be released before the field is overwritten, or its relation could
    // no longer be ended. The source needs its own 3D texture, since shader and animation are
    // taken from there.
    removeSolid(to);
    to.solid = copy;
    enterTexture(from, to, copy, /*animates=*/true);
}
