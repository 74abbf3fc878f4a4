#include "core/model/mirror_looks.h"

#include <math.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/history.h"
#include "core/model/mirror_motion.h"
#include "core/model/model.h"
#include "core/system/status.h"

// How a mirror changes textures. Projections are mirrored with the model, but their axes can't be, so pictures that run
// along Z or round the model have to run the other way.

using Change = vn_MirroredValues;
using Changes = std::vector<Change>;

static constexpr vn_MirrorRule AS_IT_IS = {}, OTHER_WAY = {-1, 0}, FROM_OTHER_END = {-1, 1};

static Changes changesOf(__VN_LclMap *picture, VN_ModelType shownOn)
{
    constexpr float degrees = float(180 / M_PI);
    const Change alongU[] = {{VN_ATTR_TEXTURE2D_U_SCALE, &picture->uScale, {OTHER_WAY}},
                             {VN_ATTR_TEXTURE2D_U_OFFSET, &picture->uOffset, {FROM_OTHER_END}}},
                 alongV[] = {{VN_ATTR_TEXTURE2D_V_SCALE, &picture->vScale, {OTHER_WAY}},
                             {VN_ATTR_TEXTURE2D_V_OFFSET, &picture->vOffset, {FROM_OTHER_END}}};
    const Change support[] = {
        {VN_ATTR_TEXTURE2D_SUPPORT_ROTATION, &picture->rot.x, {OTHER_WAY, OTHER_WAY, AS_IT_IS}, degrees},
        {VN_ATTR_TEXTURE2D_SUPPORT_TRANSLATION, &picture->trans.x, {AS_IT_IS, AS_IT_IS, OTHER_WAY}}};
    Changes changes;
    const auto add = [&](const auto &more) {
        changes.insert(changes.end(), std::begin(more), std::end(more));
    };
    switch (picture->method) {
    case VN_T2D_XY:
        add(support);
        break;
    case VN_T2D_XZ:
        add(support);
        add(alongV);
        break;
    case VN_T2D_YZ:
    case VN_T2D_CYLINDRICAL:
    case VN_T2D_SPHERICAL:
        add(support);
        add(alongU);
        break;
    case VN_T2D_UV: // surfaces are inverted to face outwards; meshes keep coordinates
        if (shownOn == VN_MODELTYPE_PATCH)
            add(alongV);
        else if (shownOn == VN_MODELTYPE_NURBS_SURFACE)
            add(alongU);
        break;
    default: // reflection maps
        break;
    }
    return changes;
}

static Changes changesOf(__VN_Texture3D *solid)
{
    return {{VN_ATTR_TEXTURE3D_SCALING, &solid->scale.x, {AS_IT_IS, AS_IT_IS, OTHER_WAY}}};
}

static bool changeAnything(const Changes &changes, __VN_Elem *texture)
{
    return std::ranges::any_of(changes, [=](const Change &change) {
        const std::array<fcurve *, 3> curves = change.curvesOf(texture);
        for (size_t i = 0; i < change.lines.size(); ++i)
            if (change.values[i] != change.imageOf(i) || (curves[i] && change.lines[i] != AS_IT_IS))
                return true;
        return false;
    });
}

static void applyChanges(const Changes &changes, __VN_Elem *texture)
{
    for (const Change &change : changes) {
        // A formula that drives the attribute will overwrite the mirrored value
        if (vn_isDrivenByFormula(texture, change.attribute, change.attribute))
            displayStatusWarning("Some textures will look different: formulas drive them.");
        change.mirror(texture);
    }
}

static void mirror(__VN_LclMap *picture, VN_ModelType shownOn)
{
    for (; picture; picture = picture->next) {
        applyChanges(changesOf(picture, shownOn), vn_elementOf(picture));
        VN_texture2DSetDirty(picture);
    }
}

static void mirror(__VN_Texture3D *solid)
{
    applyChanges(changesOf(solid), vn_elementOf(solid));
    VN_updTxt3dTurb(solid);
    VN_texture3DSetDirty(solid);
}

static bool changesInMirror(const __VN_Material *material, VN_ModelType shownOn)
{
    for (__VN_LclMap *picture = material->texture2D; picture; picture = picture->next)
        if (changeAnything(changesOf(picture, shownOn), vn_elementOf(picture)))
            return true;
    return material->texture3D != nullptr;
}

// The type of geometry on which the appearance of a model is seen. Models without geometry pass it on to those below.
static VN_ModelType shownOn(__VN_Model *owner)
{
    __VN_Model *part = owner;
    while (part && part->nbdef == 0)
        part = VN_modelNextSon(owner, part);
    return (part ? part : owner)->type;
}

// Pictures that are placed by UV need a different change for each of these types. All else is changed in the same way.
static VN_ModelType kindFor(const __VN_Material *material, __VN_Model *owner)
{
    for (const __VN_LclMap *picture = material->texture2D; picture; picture = picture->next)
        if (const VN_ModelType type = shownOn(owner);
            picture->method == VN_T2D_UV &&
            (type == VN_MODELTYPE_PATCH || type == VN_MODELTYPE_NURBS_SURFACE))
            return type;
    return VN_MODELTYPE_MESH;
}

namespace
{
class MirroredLooks
{
  public:
    explicit MirroredLooks(std::span<__VN_Model *const> images)
    {
        for (__VN_Model *image : images)
            for (__VN_Model *part = image; part; part = VN_modelNextSon(image, part))
                if (part->role != VN_ALGO_INSTANCE) // instances show the points of their masters
                    parts.insert(part);
    }

    void mirrorAll()
    {
        for (__VN_Model *part : parts) {
            std::vector<__VN_Material *> materials(part->mtrl, part->mtrl + part->nbMtrl);
            for (__VN_Material *&material : materials)
                material = imageOf(material, part);
            if (!std::equal(materials.begin(), materials.end(), part->mtrl)) {
                vn_modelSaveHistoryMaterials(part);
                vn_modelSetMaterials(part, materials);
            }
            mirror(part->txt, shownOn(part));
            if (__VN_Texture3D *solid = part->txt3D) {
                VN_texture3Dgdisassociate(part, solid, VN_END_RELATION);
                vn_texture3Dgassociate(part, imageOf(solid));
            }
        }
    }

  private:
    // Whether other models use the material too, or new models that need another change of it
    bool isUsedByOthers(__VN_Material *material, VN_ModelType kind) const
    {
        return std::ranges::any_of(
            vn_usersOf<__VN_Model>(vn_elementOf(material), VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS),
            [&](__VN_Model *owner) { return !parts.contains(owner) || kindFor(material, owner) != kind; });
    }

    __VN_Material *imageOf(__VN_Material *material, __VN_Model *owner)
    {
        const VN_ModelType kind = kindFor(material, owner);
        const auto [known, isNew] = materialImages.try_emplace({material, kind}, material);
        __VN_Material *&image = known->second;
        if (!isNew || !changesInMirror(material, shownOn(owner)))
            return image;
        if (isUsedByOthers(material, kind))
            image = vn_materialCopyWithTextures(material, owner, owner, VN_WITH_ANIMATION);
        mirror(image->texture2D, shownOn(owner));
        if (__VN_Texture3D *solid = image->texture3D) {
            VN_texture3Dldisassociate(image, solid, VN_END_RELATION);
            vn_texture3Dlassociate(image, imageOf(solid));
        }
        return image;
    }

    // Called when the texture was removed from its model or material. If others still use it, a copy is mirrored.
    __VN_Texture3D *imageOf(__VN_Texture3D *solid)
    {
        const auto [known, isNew] = solidImages.try_emplace(solid, solid);
        if (isNew) {
            if (VN_texture3DStillUsed(solid))
                known->second = vn_textureCopyInScene(solid, VN_WITH_ANIMATION);
            mirror(known->second);
        }
        return known->second;
    }

    std::set<__VN_Model *> parts;
    // By material and kindFor()
    std::map<std::pair<__VN_Material *, VN_ModelType>, __VN_Material *> materialImages;
    std::map<__VN_Texture3D *, __VN_Texture3D *> solidImages;
};
} // namespace

void vn_mirrorLooks(std::span<__VN_Model *const> images)
{
    MirroredLooks(images).mirrorAll();
}
