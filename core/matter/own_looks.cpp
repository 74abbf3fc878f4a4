/*
 * Finds out which model supplies the materials, pictures and solid texture that another model
 * shows, and can give that model its own. A model without a look of some kind takes it from its
 * fathers, and an instance asks its master first. vn_keepInherited compares the suppliers under a
 * given father with the present ones, and useLooksOf then assigns what differs, shared or as
 * copies. Materials must be assigned before the solid texture, which needs a material on the
 * model.
 */
#include "core/matter/own_looks.h"

#include <algorithm>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/own_looks/looks.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/system/status.h"

using namespace looks;

Pictures looks::chainOf(__VN_LclMap *first)
{
    Pictures chain;
    for (; first; first = first->next)
        chain.push_back(first);
    return chain;
}

Pictures looks::operator+(Pictures a, const Pictures &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

void looks::warnOfUnadaptedTextures()
{
    displayStatusWarning("Some textures can't be adapted, and look different.");
}

// ---- Inherited looks

bool looks::has(const __VN_Model *model, LookKind kind)
{
    return kind == MATERIALS  ? model->nbMtrl > 0
           : kind == PICTURES ? model->txt != nullptr
                              : model->txt3D != nullptr;
}

// Returns the model whose look of this kind is shown on the given one, which may be that model
// itself, or null if there is none. The list holds the instances met on the way and is passed by
// value, so the separate searches below don't disturb each other.
__VN_Model *looks::lookOwnerOf(__VN_Model *model, LookKind kind, std::vector<const __VN_Model *> instances)
{
    if (!model || has(model, kind))
        return model;
    if (model->role == VN_ALGO_INSTANCE) {
        // The search has come back to an instance that it already went through, so it ends here
        // instead of running in a circle.
        if (std::ranges::count(instances, model))
            return nullptr;
        instances.push_back(model);
        __VN_Model *master = VN_modelMasterFromInstance(model),
                   *lookOwner = lookOwnerOf(master, kind, instances);
        // The fathers of the instance are asked only if the master leads to no look of this kind
        // and there are no materials on the instance or from its master. With such materials, a
        // missing texture is final: null is returned, and no texture from the fathers is mixed in.
        if (lookOwner || has(model, MATERIALS) ||
            (kind != MATERIALS && lookOwnerOf(master, MATERIALS, instances)))
            return lookOwner;
    }
    return lookOwnerOf(model->father, kind, std::move(instances));
}

// Whether the model depends on its fathers for this kind of look. For most models that means
// having none of their own. An instance must also have no materials, and its master must lead
// neither to materials nor to this kind, which mirrors the order in lookOwnerOf.
bool looks::inherits(__VN_Model *model, LookKind kind)
{
    if (has(model, kind) || model->role != VN_ALGO_INSTANCE)
        return !has(model, kind);
    __VN_Model *master = VN_modelMasterFromInstance(model);
    return !has(model, MATERIALS) && !lookOwnerOf(master, MATERIALS) && !lookOwnerOf(master, kind);
}

std::vector<__VN_Elem *> looks::instancesOf(const __VN_Model *master)
{
    return vn_relationSources(vn_currentDict(), vn_elementOf(master), VN_RELGR_CUSTOM, VN_REL_INSTANCE_MASTER,
                              chapters::models);
}

Materials looks::materialsOf(const __VN_Model *model)
{
    return model ? Materials(model->mtrl, model->mtrl + model->nbMtrl) : Materials();
}

Pictures looks::picturesOf(const __VN_Model *model)
{
    return chainOf(model ? model->txt : nullptr);
}

void looks::assign(__VN_Model *model, const Materials &materials)
{
    // History comes first, since vn_modelSetMaterials frees the old list without saving it.
    vn_modelSaveHistoryMaterials(model);
    vn_modelSetMaterials(model, materials);
}

void looks::assign(__VN_Model *model, const Pictures &pictures)
{
    vn_modelSaveHistoryTextures(model);
    vn_modelSetTextures(model, pictures);
}

void looks::assign(__VN_Model *model, __VN_Texture3D *solid)
{
    // The old solid texture is detached before the new one is associated at the end.
    if (model->txt3D)
        VN_texture3Dgdisassociate(model, model->txt3D, VN_END_RELATION);
    if (model->nbMtrl == 0) // without a material a model can't have a solid texture
        assign(model, materialsOf(lookOwnerOf(model, MATERIALS)));
    vn_texture3Dgassociate(model, solid);
}

void looks::useCopies(__VN_Model *model, const __VN_Model *lookOwner, LookKind kind, vn_CopyExtent extent)
{
    if (kind == MATERIALS) {
        Materials materials = materialsOf(lookOwner);
        // The reference replaces pointers in the local vector only, so the list of the look's
        // owner isn't changed.
        for (__VN_Material *&material : materials)
            material = vn_materialCopyWithTextures(material, lookOwner, model, extent);
        assign(model, materials);
    } else if (kind == PICTURES) {
        Pictures pictures = picturesOf(lookOwner);
        for (__VN_LclMap *&picture : pictures)
            picture = vn_textureCopyInScene(picture, model, extent);
        assign(model, pictures);
    } else {
        // Unlike the two branches above, this one needs a lookOwner that isn't null; useLooksOf
        // skips kinds without one.
        assign(model, vn_textureCopyInScene(lookOwner->txt3D, extent));
    }
}

// Pictures are copied in any case, since a chain of pictures has only one owner.
static void shareLook(__VN_Model *model, const __VN_Model *lookOwner, LookKind kind)
{
    if (kind == MATERIALS)
        assign(model, materialsOf(lookOwner));
    else if (kind == SOLID)
        assign(model, lookOwner->txt3D);
    else
        useCopies(model, lookOwner, kind, VN_WITH_ANIMATION);
}

// A null entry leaves that kind of look as it is. Materials come first, because assigning a solid
// texture to a model without materials would give it those it inherits.
void looks::useLooksOf(__VN_Model *model, const LookOwners &lookOwners, bool copies)
{
    for (const LookKind kind : {MATERIALS, PICTURES, SOLID})
        if (const __VN_Model *lookOwner = lookOwners[kind])
            copies ? useCopies(model, lookOwner, kind, VN_WITH_ANIMATION) : shareLook(model, lookOwner, kind);
}

// Gives the model, as its own, the looks it would inherit under the given father, where they
// differ from what it shows now. If that is still its father, both searches agree and nothing is
// assigned.
void vn_keepInherited(__VN_Model *model, __VN_Model *father, bool copies)
{
    constexpr LookKind kinds[] = {MATERIALS, PICTURES, SOLID};
    const auto isShown = [=](LookKind kind) { // false for a group whose parts all have their own
        // A model without sons, with shapes of its own or that is an instance can show a look
        // itself. Any other counts only if one of its sons inherits this kind.
        bool isAny = !model->son || model->nbdef > 0 || model->role == VN_ALGO_INSTANCE;
        for (__VN_Model *son = model->son; son; son = son->brother)
            isAny |= inherits(son, kind);
        return isAny && lookOwnerOf(father, kind);
    };
    if (std::ranges::none_of(kinds, isShown))
        return;
    // All suppliers are found before any look is assigned, since an assignment would change what
    // the later searches find.
    LookOwners lookOwners = {};
    for (const LookKind kind : kinds) {
        const __VN_Model *lookOwner = inherits(model, kind) ? lookOwnerOf(father, kind) : nullptr;
        // A model with its own look gets null here and finds itself in the search, so its entry is
        // set to null and the look is kept.
        if (lookOwner != lookOwnerOf(model, kind))
            lookOwners[kind] = lookOwner;
    }
    useLooksOf(model, lookOwners, copies);
}
