// Descriptions store by relations which objects use each other. After a load these functions set the pointers and lists
// of the objects accordingly.

#include "core/database/scenefile/reconnect.h"

#include <stdlib.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/path.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/fitting.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/opensyst/custom_icon.h"
#include "core/system/alloc.h"

namespace
{
// An object that the owner uses, and the relation, which may contain values for it.
struct UsedObject {
    __VN_Elem *elem;
    void *object;
    // Points into the owner's forward relations, not to a copy, so freeing values through it
    // changes the stored relation. It must not be used after relations of the owner were added or
    // removed.
    VN_ARelation *rel;
};

// Everything a handler gets: one element, the relation type to apply and the usable targets in the
// order of the stored relations. An empty list is a valid input and means that the owner uses
// nothing of this type.
struct Owner {
    VN_ElemDict *dict;
    __VN_Elem *elem;
    int relation;
    std::vector<UsedObject> used;

    template <class T>
    T *as() const
    {
        // Unchecked cast. It holds because findUse only returns a handler if the owner's chapter
        // is the one in its table row.
        return static_cast<T *>(elem->data);
    }
};
} // namespace

template <class T>
static T *object(const UsedObject &used)
{
    // Also unchecked: findUsed has compared the chapter of each target with the one that the
    // handler expects.
    return static_cast<T *>(used.object);
}

static int toInt(float value)
{
    // Converting a float that doesn't fit into an int is undefined, so such values become 0. NaN
    // fails both comparisons and gives 0 too. For example, 3.7 becomes 3 and 3e9 becomes 0.
    return value > -2e9f && value < 2e9f ? static_cast<int>(value) : 0;
}

// The values in relations are only needed until the objects have them.
static void freeValues(VN_ARelation *rel)
{
    // The pointer is cleared so that applying the relation again finds no values and leaves the
    // object's current settings as they are.
    free(rel->data);
    rel->data = nullptr;
}

// Materials and textures

static void useMaterials(Owner &owner)
{
    auto *model = owner.as<__VN_Model>();
    // Allocated before anything is released: if this fails, or if there are no materials to use,
    // the model keeps its present ones. The result for a size of 0 may be non-null, so it is freed
    // in both cases.
    auto **materials = static_cast<__VN_Material **>(VN_calloc(owner.used.size(), sizeof(__VN_Material *)));
    if (owner.used.empty() || !materials) {
        free(materials);
        return;
    }

    // The materials in the model's own file are copies of those in the scene.
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i) {
        // The same record can be in several slots. Later ones are cleared first, so with A, B, A
        // the third slot is null before A is disposed of, and A isn't disposed of twice.
        __VN_Material *record = model->mtrl[i];
        for (int j = i + 1; j < model->nbMtrl; ++j)
            if (model->mtrl[j] == record)
                model->mtrl[j] = nullptr;
        vn_readMaterialDispose(model, record);
    }
    free(model->mtrl);

    for (size_t i = 0; i < owner.used.size(); ++i)
        materials[i] = object<__VN_Material>(owner.used[i]);
    // The order of the relations becomes the order of the model's materials. The current material
    // is reset as well, since its pointer could lead to a record that was just disposed of.
    model->mtrl = materials;
    model->nbMtrl = static_cast<int32_t>(owner.used.size());
    model->curMtrl = 0;
    model->curMtrlPtr = nullptr;
}

// Whether another object has the texture in its list. Textures have only one `next`, so each can be in one list only.
// Usually the first user has it, and the search ends there.
static bool isInAnotherChain(const Owner &owner, const UsedObject &used)
{
    // The texture's backward relations name its users. If the parameter group doesn't exist, there
    // are none.
    const VN_Relations &users = used.elem->backward;
    if (users.nbGroups <= VN_RELGR_PARAM)
        return false;
    for (const VN_ARelation &rel : vn_relations(users.groups[VN_RELGR_PARAM])) {
        const __VN_Elem *user = VN_elemdictGetElem(owner.dict, rel.chapter, rel.elem);
        // The owner itself is skipped because its list is being rebuilt; useTextures checks that
        // one for duplicates.
        if (!user || user == owner.elem || !user->data)
            continue;

        // The relation alone proves nothing, as the other user may not have its list yet. If
        // models A and B use texture T and A is handled first, B's list lacks T and A takes the
        // original. When B's turn comes, A's list holds T and B needs a copy.
        const __VN_LclMap *first = nullptr;
        if (rel.id == VN_REL_GLOBAL_TEXTURE2D && rel.chapter == chapters::models)
            first = vn_modelOf(user)->txt;
        else if (rel.id == VN_REL_LOCAL_TEXTURE2D && rel.chapter == chapters::materials)
            first = vn_materialOf(user)->texture2D;
        if (vn_textureChainHolds(first, object<__VN_LclMap>(used)))
            return true;
    }
    return false;
}

// Replaces a texture in the owner's relations by a copy, and returns the copy; null: out of memory.
static __VN_LclMap *replaceByCopy(const Owner &owner, const UsedObject &used, int index)
{
    __VN_LclMap *copy = VN_txt2dCopy(object<__VN_LclMap>(used));
    if (!copy)
        return nullptr;

    // Has to come before vn_elementOf(copy) below, since the new relation needs the index of the
    // copy's element.
    VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    // The relation moves from the original to the copy, so the description matches what the owner
    // uses. This changes the owner's relation list while useTextures loops over owner.used, which
    // is why that loop reads only elements and objects, not rel.
    VN_elemdictRemoveRelationPair(owner.dict, &VN_RD, owner.elem->index, used.elem->index, owner.relation);
    // index counts from 0 and the stored position from 1: the third texture of the list has index
    // 2 and gets 3.
    VN_elemdictAddRelation(owner.dict, &VN_RD, owner.elem->index, vn_indexOf(vn_elementOf(copy)),
                           owner.relation, /*rule=*/1, index + 1);
    return copy;
}

// The three references are fields of a model or of a material, so one routine rebuilds both kinds
// of list. The old list is emptied first, then the used textures are appended in relation order.
static void useTextures(const Owner &owner, __VN_LclMap *&first, __VN_LclMap *&current, int32_t &count)
{
    while (first) {
        // Must be read before the disposal, after which the texture's own link can't be used.
        __VN_LclMap *next = first->next;
        VN_txt2dDispose(nullptr, &first);
        first = next;
    }
    current = nullptr;
    count = 0;

    // Points to where the next texture has to be stored: first the head, then the `next` of the
    // last texture. So the first texture needs no special case.
    __VN_LclMap **end = &first;
    for (size_t i = 0; i < owner.used.size(); ++i) {
        auto *texture = object<__VN_LclMap>(owner.used[i]);
        // A second relation to the same texture must not append it again. In a list A, B, clearing
        // A's `next` for the second time would cut off B.
        if (vn_textureChainHolds(first, texture))
            continue;
        if (isInAnotherChain(owner, owner.used[i]))
            texture = replaceByCopy(owner, owner.used[i], count);
        // The copy failed for lack of memory. The texture is left out, and the count stays equal
        // to the length of the list.
        if (!texture)
            continue;
        // Ends the list here, whatever the texture was linked to before.
        texture->next = nullptr;
        *end = texture;
        end = &texture->next;
        ++count;
    }
    current = first;
}

static void useGlobalTextures(Owner &owner)
{
    auto *model = owner.as<__VN_Model>();
    useTextures(owner, model->txt, model->gTxt, model->nbTxt);
}

static void useLocalTextures(Owner &owner)
{
    auto *material = owner.as<__VN_Material>();
    useTextures(owner, material->texture2D, material->lastTexture2D, material->nbTexture2D);
}

static void useSolidTexture(Owner &owner)
{
    // The relation type also tells whether the owner is a material or a model, so each cast below
    // depends on it.
    const bool isLocal = owner.relation == VN_REL_LOCAL_TEXTURE3D;
    __VN_Texture3D *&slot = isLocal ? owner.as<__VN_Material>()->texture3D : owner.as<__VN_Model>()->txt3D;
    if (slot)
        VN_txt3dFree(isLocal ? nullptr : owner.as<__VN_Model>(), slot);
    // An owner has one slot, so the last of several relations wins, and without a usable one the
    // slot becomes null.
    slot = owner.used.empty() ? nullptr : object<__VN_Texture3D>(owner.used.back());
}

static void useModelList(Owner &owner)
{
    auto *lig = owner.as<light>();
    // The list has one entry for each element index of the models chapter, not one for each
    // selected model. With 5 elements and relations to 1 and 3 it becomes 0, 1, 0, 1, 0.
    const int count = owner.dict->chapters[chapters::models].nbElems;
    auto *list = static_cast<int32_t *>(VN_calloc(count, sizeof(int32_t)));
    if (!list)
        return;

    // The old list is released only now, so the light keeps it if the allocation fails.
    free(lig->selectiveList);
    lig->selectiveList = list;
    lig->selectiveCount = count;
    for (const UsedObject &used : owner.used)
        list[used.elem->index] = 1;
}

// Paths

static void usePath(Owner &owner)
{
    // As with solid textures, the last relation counts. Null is stored too, which takes the object
    // off its former path.
    __VN_Model *curve = owner.used.empty() ? nullptr : object<__VN_Model>(owner.used.back());
    switch (owner.relation) {
    case VN_REL_MODEL_PATH:
        owner.as<__VN_Model>()->path = curve;
        break;
    case VN_REL_WAVE_PATH:
        // A wave has its path in its icon, so without an icon there is nowhere to store the curve.
        if (__VN_Model *icon = owner.as<wave_list_struct>()->icon)
            icon->path = curve;
        break;
    case VN_REL_CAMERA_PATH:
        owner.as<VN_Camera>()->positionPath = curve;
        break;
    case VN_REL_INTEREST_PATH:
        owner.as<VN_Camera>()->interestPath = curve;
        break;
    case VN_REL_LIGHT_PATH:
        owner.as<light>()->positionPath = curve;
        break;
    case VN_REL_LIGHT_INTEREST_PATH:
        owner.as<light>()->interestPath = curve;
        break;
    }
    // Files of splines don't contain whether keys belong to their points.
    if (curve)
        vn_pathNoteKeys(VN_edFindFcv(owner.elem, VN_RELGR_TRANSFO, owner.relation), curve);
}

// Deformations. A model follows one curve and one surface, and its branch another.

// The model's record for a deformation, or a new one. Null: the model has no such deformation, or memory ran out
template <class Fitting>
static Fitting *fittingFor(const Owner &owner, Fitting *&slot, Fitting *(*allocate)())
{
    // An existing record is reused, so settings for which the relation brings no values survive.
    // When the deformation is gone, the record is freed and the model's pointer cleared in one
    // step.
    if (owner.used.empty())
        free(std::exchange(slot, nullptr));
    else if (!slot)
        slot = allocate();
    return slot;
}

static void fitOnCurve(Owner &owner)
{
    auto *model = owner.as<__VN_Model>();
    // A reference to the model's pointer, so that fittingFor can fill or clear the right one of
    // the two.
    VN_SplFitting *&slot =
        owner.relation == VN_REL_NODE_CURVE_FITTING ? model->nodeSplFit : model->branchSplFit;
    // The frames are a separate block and fittingFor frees just the record, so they have to go
    // first. They are dropped for a reused record as well.
    if (slot) {
        free(std::exchange(slot->frames, nullptr));
        slot->nbFrames = 0;
    }
    VN_SplFitting *fitting = fittingFor(owner, slot, VN_fittingAllocate);
    if (!fitting)
        return;

    fitting->curve = object<__VN_Model>(owner.used[0]);
    // The block must hold eight floats: scaling in 0 to 2, rotation in 3, translation in 4 to 6
    // and a flag in 7. The flag is inverted: 0 makes the fitting active, 1 inactive.
    if (const auto *v = static_cast<float *>(owner.used[0].rel->data)) {
        fitting->scaling = {v[0], v[1], v[2]};
        fitting->rotation = v[3];
        fitting->translation = {v[4], v[5], v[6]};
        fitting->active = v[7] == 0;
        freeValues(owner.used[0].rel);
    }
}

static void fitOnSurface(Owner &owner)
{
    auto *model = owner.as<__VN_Model>();
    // Works like fitOnCurve, but these records have no frames to release.
    VN_PtchFitting *fitting = fittingFor(
        owner, owner.relation == VN_REL_NODE_SURFACE_FITTING ? model->nodePtchFit : model->branchPtchFit,
        VN_pfittingAllocate);
    if (!fitting)
        return;

    fitting->surface = object<__VN_Model>(owner.used[0]);
    // Ten floats here, since the rotation has three components: the translation starts at 6 and
    // the inverted flag is at 9.
    if (const auto *v = static_cast<float *>(owner.used[0].rel->data)) {
        fitting->scaling = {v[0], v[1], v[2]};
        fitting->rotation = {v[3], v[4], v[5]};
        fitting->translation = {v[6], v[7], v[8]};
        fitting->active = v[9] == 0;
        freeValues(owner.used[0].rel);
    }
}

// Compares by identity. The handlers use it to find connections an object still has although no
// relation supports them any more.
static bool uses(const Owner &owner, const void *what)
{
    return std::any_of(owner.used.begin(), owner.used.end(),
                       [=](const UsedObject &used) { return used.object == what; });
}

static void useWaves(Owner &owner)
{
    auto *model = owner.as<__VN_Model>();
    const bool isBranch = owner.relation == VN_REL_BRANCH_WAVE;
    for (VN_WaveLink *link = model->waves; link;) {
        wave_list_struct *wave = link->wave;
        // Advanced before the detaching, which may remove the link that was just read.
        link = link->next;
        // Node and branch waves share one list but have separate relation types. Waves of the
        // other kind must stay, because owner.used says nothing about them.
        if (wave->isBranch == isBranch && !uses(owner, wave))
            VN_waveDetachMdl(wave, model, /*update=*/0);
    }
    for (const UsedObject &used : owner.used)
        VN_waveAddMdl(object<wave_list_struct>(used), model, isBranch, /*fromFile=*/1);
}

// Dynamics

static void useChainSettings(Owner &owner)
{
    // Pointers to the model's settings in the order in which the relation stores their values, so
    // value i belongs to setting i. The block must hold at least as many floats as there are
    // settings.
    const std::vector<int32_t *> settings = vn_relDynamicsSettings(owner.as<__VN_Model>());
    for (const UsedObject &used : owner.used) {
        const auto *values = static_cast<float *>(used.rel->data);
        if (!values)
            continue;
        for (size_t i = 0; i < settings.size(); ++i)
            *settings[i] = toInt(values[i]);
        freeValues(used.rel);
    }
}

static void useDynamicConstraints(Owner &owner)
{
    auto *body = owner.as<__VN_Model>();
    const int kind = vn_relGetDynConsType(owner.relation);
    // Collected first and removed afterwards, because a removal changes the list that the loop
    // walks through.
    std::vector<__VN_Model *> gone;
    for (const __VN_DynaConstrInfo *entry = body->consList; entry; entry = entry->next)
        if (entry->type == kind && entry->model && !uses(owner, entry->model))
            gone.push_back(entry->model);
    for (__VN_Model *model : gone)
        vn_conslistRemoveConstraint(body, kind, model);

    for (const UsedObject &used : owner.used) {
        auto *model = object<__VN_Model>(used);
        // An entry that is already there is reused. A new one is added only if the search found
        // none, so the addition needn't check for duplicates.
        __VN_DynaConstrInfo *entry = vn_conslistFind(body, kind, model);
        if (!entry) {
            entry = VN_conslistConstrAllocate(kind, VN_conslistFindPriority(kind), model);
            if (!entry)
                continue;
            VN_conslistAddConstraint(body, entry, /*checkDuplicate=*/0);
        }
        // The single value matters only to entries with a surface contact, but it is freed for the
        // others too.
        if (const auto *value = static_cast<float *>(used.rel->data)) {
            if (entry->surfContact)
                entry->surfContact->obstacleKind = toInt(*value);
            freeValues(used.rel);
        }
    }
}

// Custom effects

static void useEffectInputs(Owner &owner)
{
    auto *icon = owner.as<__VN_Model>();
    // Relations of this type are applied only to icons of custom effects; for other models the
    // call changes nothing.
    if (icon->role != VN_ALGO_CUS_ICON)
        return;

    // The inputs keep the order of the relations, and an empty list is passed on with a count of
    // 0.
    std::vector<__VN_Model *> inputs;
    for (const UsedObject &used : owner.used)
        inputs.push_back(object<__VN_Model>(used));
    VN_cusCreateRelations(icon, static_cast<int>(inputs.size()), inputs.data());
}

namespace
{
// How relations of a type are applied to their owner. Both chapters are checked, since files may be damaged.
struct Use {
    // An inclusive range, so one row can serve neighbouring ids such as the node and branch
    // variants. The handler then tells them apart by owner.relation.
    int first, last;
    VN_ChapKind owner, used;
    void (*apply)(Owner &);
};
} // namespace

// Both public functions find their handlers here, so a relation type without a row is not applied.
// The first matching row is taken, so ranges for the same owner must not overlap.
static const Use allUses[] = {
    {VN_REL_MODEL_PATH, VN_REL_MODEL_PATH, VN_CHAP_MODELS, VN_CHAP_MODELS, usePath},
    {VN_REL_NODE_CURVE_FITTING, VN_REL_BRANCH_CURVE_FITTING, VN_CHAP_MODELS, VN_CHAP_MODELS, fitOnCurve},
    {VN_REL_NODE_SURFACE_FITTING, VN_REL_BRANCH_SURFACE_FITTING, VN_CHAP_MODELS, VN_CHAP_MODELS,
     fitOnSurface},
    {VN_REL_MODEL_MATERIAL, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS, VN_CHAP_MATERIALS, useMaterials},
    {VN_REL_GLOBAL_TEXTURE2D, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_MODELS, VN_CHAP_TEXTURES2D, useGlobalTextures},
    {VN_REL_LOCAL_TEXTURE2D, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, useLocalTextures},
    {VN_REL_GLOBAL_TEXTURE3D, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_MODELS, VN_CHAP_TEXTURES3D, useSolidTexture},
    {VN_REL_LOCAL_TEXTURE3D, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES3D, useSolidTexture},
    {VN_REL_NODE_WAVE, VN_REL_BRANCH_WAVE, VN_CHAP_MODELS, VN_CHAP_WAVES, useWaves},
    {VN_REL_WAVE_PATH, VN_REL_WAVE_PATH, VN_CHAP_WAVES, VN_CHAP_MODELS, usePath},
    {VN_REL_MODEL_DYNAMICS, VN_REL_MODEL_DYNAMICS, VN_CHAP_MODELS, VN_CHAP_MODELS, useChainSettings},
    {VN_REL_DEFAULT_GRAVITY, VN_REL_DYNAMIC_OBSTACLE, VN_CHAP_MODELS, VN_CHAP_MODELS, useDynamicConstraints},
    {VN_REL_CAMERA_PATH, VN_REL_CAMERA_PATH, VN_CHAP_CAMERAS, VN_CHAP_MODELS, usePath},
    {VN_REL_INTEREST_PATH, VN_REL_INTEREST_PATH, VN_CHAP_CAMERAS, VN_CHAP_MODELS, usePath},
    {VN_REL_LIGHT_PATH, VN_REL_LIGHT_PATH, VN_CHAP_LIGHTS, VN_CHAP_MODELS, usePath},
    {VN_REL_LIGHT_INTEREST_PATH, VN_REL_LIGHT_INTEREST_PATH, VN_CHAP_LIGHTS, VN_CHAP_MODELS, usePath},
    {VN_REL_SELECTIVE_MODELS, VN_REL_SELECTIVE_MODELS, VN_CHAP_LIGHTS, VN_CHAP_MODELS, useModelList},
    {VN_REL_CUSTOM_EFFECT, VN_REL_CUSTOM_EFFECT, VN_CHAP_MODELS, VN_CHAP_MODELS, useEffectInputs},
};

// Fills owner->used. False: the element has no such relation.
static bool findUsed(Owner *owner, int group, int chapter)
{
    if (group < 0 || group >= owner->elem->forward.nbGroups)
        return false;

    // Kept apart from owner->used: a relation whose target is missing or has no data still counts.
    // The handler then runs with an empty list, and usePath, for example, clears the path.
    bool hasAny = false;
    const VN_RelList &list = owner->elem->forward.groups[group];
    for (VN_ARelation &rel : vn_relations(list)) {
        // Relations of the same type can also lead to the animation chapter. Those aren't objects
        // that the owner uses in this sense.
        if (rel.id != owner->relation || rel.chapter == chapters::animation)
            continue;
        hasAny = true;
        __VN_Elem *other = vn_elementAt(owner->dict, rel);
        if (other && other->data && rel.chapter == chapter)
            owner->used.push_back({other, other->data, &rel});
    }
    return hasAny;
}

static const Use *findUse(int chapter, int id)
{
    // The chapter must fit as well as the id; null means that nothing in the table handles this
    // pair.
    for (const Use &use : allUses)
        if (id >= use.first && id <= use.last && chapter == VN_cid.id[use.owner])
            return &use;
    return nullptr;
}

void vn_useRelated(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int id)
{
    const Use *use = findUse(chapter, id);
    if (!use || !elem->data)
        return;
    Owner owner = {dict, elem, id, {}};
    // The group isn't given, so the groups are searched until one yields a usable object.
    for (int group = 0; group < elem->forward.nbGroups && owner.used.empty(); ++group)
        findUsed(&owner, group, VN_cid.id[use->used]);
    // Also called when nothing was found, so that an object loses what its relations no longer
    // lead to. The function below skips elements without such a relation instead.
    use->apply(owner);
}

void vn_scnRelationsFromElemDict(VN_ElemDict *dict, VN_RelDict *, int chapter, int group, int id)
{
    const Use *use = findUse(chapter, id);
    // Members of user tags have no row in the table, but they pass with a null use, since their
    // relations mark a selection.
    if (!use && !(id == VN_REL_USER_TAG_MEMBER && chapter == chapters::selections))
        return;

    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
        Owner owner = {dict, elem, id, {}};
        // The chapter -1 is for user tags: no targets need collecting, only the answer whether
        // such a relation exists.
        if (!elem->data || elem->isNew != VN_ELEM_LOADING ||
            !findUsed(&owner, group, use ? VN_cid.id[use->used] : -1))
            continue;
        if (use) {
            use->apply(owner);
        } else {
            // Having a member of this type is what makes the selection a user tag. The function
            // ends with the first one it marks.
            owner.as<VN_NamedSelection>()->type = VN_NSEL_USERTAG;
            return;
        }
    }
}
