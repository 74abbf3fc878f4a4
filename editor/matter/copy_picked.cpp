// Copies the material or the textures of a picked model to the selected ones.

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/matter/copy_picked.h"
#include "editor/matter/editors.h"
#include "editor/matter/pick_command.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

static void warn(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_WARNING);
}

// Calls visit(models) for each group of models with the same current material.
template <class Visit>
static void forGroupsWithSameMaterial(std::vector<__VN_Model *> models, const Visit &visit)
{
    for (auto rest = models.begin(); rest != models.end();) {
        const auto first = rest;
        rest = std::stable_partition(first, models.end(),
                                     [material = vn_modelCurrentMaterial(*first)](const __VN_Model *model) {
                                         return vn_modelCurrentMaterial(model) == material;
                                     });
        visit(std::span<__VN_Model *const>(first, rest));
    }
}

static bool hasTextures(const __VN_Material *material)
{
    return material && (material->texture2D || material->texture3D);
}

static bool hasTextures(const __VN_Model *model)
{
    return model->txt || model->txt3D || hasTextures(vn_modelCurrentMaterial(model));
}

// ---- Materials ----

// Copies the f-curves and expressions of a material.
static void copyAnimation(__VN_Model *source, __VN_Model *target)
{
    VN_modelLoadFcurveMaterial(target, source);
    __VN_Elem *own = vn_elementOf(vn_modelCurrentMaterial(target));
    VN_copyElemExpression(vn_elementOf(vn_modelCurrentMaterial(source)), own, own->index,
                          chapters::materials);
}

// Returns false if the source has no material.
static bool addMaterial(__VN_Model *source, __VN_Model *target)
{
    const bool isFirst = !target->nbMtrl;
    __VN_Material *copy = vn_materialCopyInScene(vn_modelCurrentMaterial(source));
    if (!copy || !vn_modelAddMaterial(target, copy))
        return false;
    vn_printMessage(VN_SEVERITY_STATUS, " New %smaterial '%s'.", isFirst ? "global " : "", copy->name);
    vn_modelMarkChanged(target, VN_CHANGED_MATERIALS);
    copyAnimation(source, target);
    return true;
}

static void replaceCurrent(std::span<__VN_Model *const> models, __VN_Material *material)
{
    for (__VN_Model *model : models) {
        std::vector<__VN_Material *> materials(model->mtrl, model->mtrl + model->nbMtrl);
        materials[size_t(model->curMtrl)] = material;
        vn_modelSaveHistoryMaterials(model);
        vn_modelSetMaterials(model, materials);
    }
}

// Returns the current material, which all these models share. If other models use it, too, these models get a copy, so
// that the others don't change.
static __VN_Material *materialOfTheirOwn(std::span<__VN_Model *const> models)
{
    __VN_Material *material = vn_modelCurrentMaterial(models[0]);
    const auto isOther = [=](const __VN_Model *owner) {
        return std::ranges::find(models, owner) == models.end();
    };
    if (std::ranges::none_of(
            vn_usersOf<__VN_Model>(vn_elementOf(material), VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS), isOther))
        return material;

    __VN_Material *copy = vn_materialCopyWithTextures(material, models[0], models[0], VN_WITH_ANIMATION);
    replaceCurrent(models, copy);
    return copy;
}

// Returns false if the models have this material already.
static bool replaceMaterial(__VN_Model *source, std::span<__VN_Model *const> targets)
{
    __VN_Material *material = vn_modelCurrentMaterial(source);
    if (vn_modelCurrentMaterial(targets[0]) == material) {
        warn("Cannot copy material to itself");
        return false;
    }
    __VN_Material *own = materialOfTheirOwn(targets);
    __VN_Elem *elem = vn_elementOf(own);
    VN_modelResetMaterial(targets[0], own);
    VN_edRemoveElemExpressions(vn_currentDict(), elem, chapters::materials, elem->index);
    vn_elementSaveHistoryName(elem, chapters::materials);
    VN_deleteMaterialShaders(own);
    VN_materialTransfer(material, own, /*rename=*/1);
    VN_connectMaterialShaders(own);
    VN_materialSetDirty(own, VN_CHANGED_MATERIALS);
    vn_printMessage(VN_SEVERITY_STATUS, " Replacing %smaterial '%s'.", targets[0]->curMtrl ? "" : "global ",
                    own->name);
    for (__VN_Model *target : targets)
        vn_modelMarkChanged(target, VN_CHANGED_MATERIALS);
    copyAnimation(source, targets[0]);
    return true;
}

void vn_mtrCopyMaterialPick(VN_Event *event)
{
    __VN_GrafNode *picked = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data));
    if (!picked)
        return;
    std::vector<__VN_Model *> targets = vn_selectedForLooks();
    __VN_Model *source = vn_modelOf(picked);
    if (!source || !vn_modelCurrentMaterial(source)) {
        warn(source ? " This model has no material." : "A model must be selected.");
        return;
    }

    vn_flashNodes({picked});
    std::erase(targets, source);
    int copies = 0;
    forGroupsWithSameMaterial(targets, [&](std::span<__VN_Model *const> group) {
        if (vn_modelCurrentMaterial(group[0]))
            copies += replaceMaterial(source, group);
        else
            for (__VN_Model *model : group)
                copies += addMaterial(source, model);
    });
    vn_tellEqualMaterials(copies);
    if (copies > 0 && hasTextures(source))
        VN_displayStatusMessage("Without textures: use \"Associate, Copy Textures\".");
    vn_checkScene();
    VN_cleanUpTriangle(/*onlySelected=*/1);
}

// ---- Textures ----

// Calls copy(source, target, withMaterial) for each selected model, after the user has picked the
// source. withMaterial is true for only one of several models that share a material. copy() returns
// false if the material wasn't changed.
template <class Copy>
static void copyFromPicked(const Copy &copy)
{
    std::vector<__VN_Model *> models = vn_selectedForLooks();
    if (models.empty()) {
        warn(" None of the selected objects are valid models.");
        return;
    }

    VN_statusDisplayMessage("Select the source object.", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Pick", "Pick", "Pick");
    VN_Event *event = VN_getEvent();
    while (event && event->type == VN_EVENT_NONE)
        event = VN_getEvent();
    __VN_GrafNode *picked = event && event->type == VN_EVENT_VIEW
                                ? vn_pickForSelected(static_cast<__VN_Grafport *>(event->data))
                                : nullptr;
    if (__VN_Model *source = vn_modelOf(picked)) {
        if (!hasTextures(source)) {
            warn(" No textures to copy.");
            return;
        }
        vn_flashNodes({picked});
        std::erase(models, source);
        forGroupsWithSameMaterial(models, [&](std::span<__VN_Model *const> group) {
            const __VN_Material *from = vn_modelCurrentMaterial(source);
            __VN_Material *to = vn_modelCurrentMaterial(group[0]), *own = to;
            if (to && to != from && (hasTextures(from) || hasTextures(to)))
                own = materialOfTheirOwn(group);
            bool isChanged = false;
            for (__VN_Model *model : group)
                isChanged |= copy(source, model, !to || model == group[0]);
            if (own == to || isChanged)
                return;
            // The copy that was made above isn't needed.
            replaceCurrent(group, to);
            VN_edDisposeMaterial(own, /*freeIt=*/1);
        });
        vn_checkScene();
        VN_cleanUpTriangle(/*onlySelected=*/1);
    } else if (event && event->type == VN_EVENT_VIEW) {
        vn_statusNothingPicked("model");
    } else if (event) {
        VN_gotcha = 1; // another command, which the module handles
    }
    VN_displayStatus("");
}

void vn_txtCopyFromSource()
{
    copyFromPicked([](__VN_Model *source, __VN_Model *target, bool) {
        VN_txtCopyFromSetup(source, target, VN_COPY_ALL_TEXTURES, VN_FIT_PROJECTION);
        return true;
    });
}

// The user edits a copy of each texture, and may leave it out. Returns false if none is left.
static bool addEdited(__VN_Model *source, __VN_Model *target, bool ofMaterial)
{
    const __VN_Material *from = vn_modelCurrentMaterial(source);
    __VN_Material *to = vn_modelCurrentMaterial(target);
    __VN_LclMap **chain = ofMaterial ? &to->texture2D : &target->txt;
    __VN_LclMap **current = ofMaterial ? &to->lastTexture2D : &target->gTxt;

    std::vector<__VN_LclMap *> originals; // a list of its own, since the editors may append to the same chain
    for (__VN_LclMap *texture = ofMaterial ? from->texture2D : source->txt; texture; texture = texture->next)
        originals.push_back(texture);
    bool isAny = false;
    for (__VN_LclMap *texture : originals) {
        const __VN_LclMap *former = *current;
        VN_txt2dDialog(!ofMaterial, texture, chain, current);
        if (!*current || *current == former)
            continue;
        vn_addTextureCopy(source, target, ofMaterial, texture, *current);
        isAny = true;
    }

    __VN_Texture3D *solid = ofMaterial ? from->texture3D : source->txt3D, *edited = nullptr;
    if (solid)
        VN_txt3dDialog(!ofMaterial, solid, &edited);
    if (edited)
        vn_addTextureCopy(source, target, ofMaterial, edited);
    return isAny || edited;
}

// Adds the textures of the source to those of the target, and with `withMaterial` those of its
// current material to the target's current one. Returns whether textures were added to the
// material.
static bool addTextures(__VN_Model *source, __VN_Model *target, bool withMaterial)
{
    vn_materialEnsureDefault(target);
    vn_modelMarkChanged(target, VN_CHANGED_TEXTURES);
    addEdited(source, target, /*ofMaterial=*/false);
    const __VN_Material *from = vn_modelCurrentMaterial(source), *to = vn_modelCurrentMaterial(target);
    return withMaterial && from && to && from != to && addEdited(source, target, /*ofMaterial=*/true);
}

void vn_txtAddFromSource()
{
    copyFromPicked(addTextures);
}
