// Updates the instances of a scene when the scene is evaluated, or when objects that they use are deleted.

#include <algorithm>
#include <utility>

#include "core/anim/custom_value.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/value_changes.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/process.h"

// ---- Evaluation

// Returns false if a single model was picked, true for a whole hierarchy.
static bool isHierarchyPicked(const custom_command_list_struct *command)
{
    return command->modelCommand->type != VN_CUS_FIXED_MODEL;
}

// Value callbacks run first, so what they change is already in place when points are transferred.
// After that, each instance is handled on its own: animated float values of an active effect lose
// their state mark, then its commands are searched for models.
void VN_cusPreSceneTransfer()
{
    vn_cusTellChanges();
    vn_cusEachInstance([](__VN_CustomStatus *, custom_effect_list_struct *effect) {
        if (effect->active)
            for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
                if (value->type == VN_CUSTOM_FLOAT && value->fcv[0])
                    value->state = 0; // an expression may set it again
        // This loop doesn't depend on `active`: the models of switched-off effects are transferred
        // too. Commands without a model are passed over, so isHierarchyPicked may read
        // modelCommand without a test of its own.
        for (custom_command_list_struct *command = effect->commands.next; command; command = command->next)
            if (vn_cusMovesPoints(command->type) && command->modelCommand && command->modelCommand->model)
                VN_cusTransferToDefinition(command->modelCommand->model, isHierarchyPicked(command));
    });
}

// Chooses how often a shared object is called. Without a usable result it gets one update with a
// null node. With results it gets one update per result, but only if noAutoUpdate is set;
// otherwise nothing is called from here.
static void updateByElements(custom_effect_list_struct *effect, float time)
{
    const VN_CustomDsoData &data = *effect->dsoData;
    // An elemid of -1 means an empty slot, so an effect whose slots are all empty counts as having
    // no result.
    const bool hasResult = std::any_of(data.results, data.results + data.nbResults,
                                       [](const VN_CustomElem &one) { return one.elemid >= 0; });
    if (!hasResult)
        return vn_cusUpdateEffect(effect, time, /*node=*/nullptr);

    // `active` is tested again on each pass, so an update that switches the effect off ends the
    // loop. Results with the elemids 4, -1 and 9 give two updates, for 4 and for 9.
    for (int i = 0; data.noAutoUpdate && effect->active && i < data.nbResults; ++i) {
        if (data.results[i].elemid < 0)
            continue;
        VN_UpdNode node = {};
        node.chapter = data.results[i].chapid;
        node.element = data.results[i].elemid;
        node.group = data.results[i].groupid;
        vn_cusUpdateEffect(effect, time, &node);
    }
}

void VN_cusSceneUpdate(float time)
{
    vn_cusEachInstance([=](__VN_CustomStatus *module, custom_effect_list_struct *effect) {
        // Instances that exchange whole scenes have to wait until loading is over. Without an icon
        // an instance isn't part of the scene and is skipped.
        if (!effect->icon || !effect->active || (vn_isLoading() && vn_cusExchangesScenes(effect)))
            return;
        if (vn_cusIsDso(effect))
            updateByElements(effect, time);
        else if ((effect->kind == VN_CUS_WITH_ICON ||
                  (effect->kind == VN_CUS_HYBRID && effect == vn_cusDialogEffect)) &&
                 !vn_cusTakeKeptAnswer(effect, time)) {
            // Reached only if there was no kept answer for this time. The new answer is kept right
            // after the run, so that a later evaluation can take it instead of running the program
            // again. A hybrid effect gets here only while it is the one in the dialog.
            vn_cusRunInstance(module, effect, time);
            vn_cusKeepAnswer(effect, time);
        }
    });
}

void vn_cusRefreshAll()
{
    if (vn_cusHasInstances())
        VN_sceneRefresh();
}

// ---- Deleting objects that effects use

static void deleteIconOf(const custom_effect_list_struct *effect)
{
    // The icon may already be gone from the list, for example with a branch deleted earlier; then
    // there is nothing to do. Callers make sure that `icon` isn't null.
    if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), effect->icon, VN_GRAF_MODEL))
        VN_graflistDeleteNode(vn_currentGrafList(), node, /*deleteBranch=*/1);
}

// Deleting an icon may delete others, so the search starts again after each one.
template <class Uses>
static void deleteIconsOf(Uses uses)
{
    for (;;) {
        const custom_effect_list_struct *user = nullptr;
        // The walk can't be stopped early, so `user` also serves as a flag: once it is set, the
        // remaining instances are passed over.
        vn_cusEachInstance([&](__VN_CustomStatus *, custom_effect_list_struct *effect) {
            if (!user && effect->icon && !effect->leaving && uses(*effect)) {
                // Marked before the deletion, so neither the next pass nor a search started during
                // the deletion picks this instance again. It also guarantees an end: each pass
                // marks one more instance, even if its icon isn't found.
                effect->leaving = 1;
                user = effect;
            }
        });
        if (!user)
            return;
        // Deleting takes instances out of the lists, so it has to wait until the walk over them is
        // finished. `user` may be freed afterwards and must not be used again.
        deleteIconOf(user);
    }
}

void VN_cusDeleteModel(__VN_Model *model)
{
    // Covers effects that name their inputs in commands. One command with this model is enough for
    // the icon to go.
    deleteIconsOf([=](const custom_effect_list_struct &effect) {
        for (const custom_command_list_struct *command = effect.commands.next; command;
             command = command->next)
            if (vn_cusInputOf(&effect, command) == model)
                return true;
        return false;
    });
}

void VN_cusDeleteElement(__VN_Elem *elem, int chapter, int index)
{
    const __VN_Model *model = vn_modelOf(elem, chapter);
    // The element of an icon is left out here, since VN_cusDeleteIcon takes care of the instance
    // behind it.
    if (!elem || (model && model->role == VN_ALGO_CUS_ICON))
        return;

    // The group isn't compared, so a reference to any part of the element counts as a use of it.
    const auto isDeleted = [=](const VN_CustomElem &one) {
        return one.chapid == chapter && one.elemid == index;
    };
    deleteIconsOf([=](const custom_effect_list_struct &effect) {
        // Effects without dsoData never match. For the others, a deleted result removes the icon
        // just as a deleted argument does.
        const VN_CustomDsoData *data = effect.dsoData;
        return data && (std::any_of(data->args, data->args + data->nbArgs, isDeleted) ||
                        std::any_of(data->results, data->results + data->nbResults, isDeleted));
    });
}

// ---- Deleting an icon with its instance

// The results keep their own shape, but lose their relations to the effect.
static void releaseResults(const custom_effect_list_struct *effect, int icon)
{
    VN_ElemDict *dict = vn_currentDict();
    for (int i = 0; i < effect->dsoData->nbResults; ++i) {
        const VN_CustomElem &result = effect->dsoData->results[i];
        __VN_Elem *elem =
            result.elemid >= 0 ? VN_elemdictGetElem(dict, result.chapid, result.elemid) : nullptr;
        if (!elem)
            continue;
        // A removal changes the lists that are being read, so both inner loops stop at once and
        // the scan begins again. Two matching relations take three passes, the last of which finds
        // nothing. If a removal fails, `removed` stays false and the scan goes on to the next
        // relation, so it can't repeat forever.
        for (bool removed = true; removed;) {
            removed = false;
            for (int group = 0; group < elem->forward.nbGroups && !removed; ++group) {
                const VN_RelList &list = elem->forward.groups[group];
                for (int r = 0; r < list.nbRels && !removed; ++r) {
                    const VN_ARelation *rel = list.rels[r];
                    const auto *data = static_cast<const VN_CustomRelData *>(rel->data);
                    // Several effects may work on the same element. The icon's number in the
                    // relation data tells them apart, so only the relations of the leaving effect
                    // are removed.
                    if (rel->id == VN_REL_CUSTOM_EFFECT && data && data->iconElem == icon)
                        removed = VN_elemdictRemoveSerialRelId(dict, &VN_RD, result.chapid, result.elemid,
                                                               rel->id, rel->serial) != 0;
                }
            }
        }
        __VN_Model *model = vn_modelOf(elem, result.chapid);
        // Only a working definition that is separate from the model's own data is dropped. If
        // something still deforms the model, the definition is kept, because it is still needed.
        if (model && model->nbdef > 0 && model->definition != model->data[0] && !VN_isModelDeformed(model)) {
            VN_modelDeleteDefinition(model, VN_WORKING_COPY);
            VN_modelTouchDefinition(model);
        }
    }
}

void VN_cusDeleteIcon(__VN_Model *icon)
{
    __VN_CustomStatus *module;
    custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    if (!effect)
        return;
    // The list starts with a sentinel, so the first instance has a predecessor too. The loop needs
    // no test for the end, because `module` is the one in whose list the effect was just found.
    custom_effect_list_struct *before = module->sceneEffects;
    while (before->next != effect)
        before = before->next;
    // Taken out of the list first, so that walks over the instances during the cleanup no longer
    // meet it.
    before->next = std::exchange(effect->next, nullptr);

    vn_cusForgetCallbacks(effect);
    if (vn_cusIsDso(effect)) {
        // Subtracts 1 if the effect is behind deformations, otherwise 0.
        vn_cusAddNbPostDefFX(-int(vn_cusIsBehindDeformations(effect)));
        // The program's cleanup runs while its results and relations are still there. Only then
        // are the relations released, and the shared object is closed last because the cleanup
        // needs its code.
        vn_cusCall(effect, VN_CUS_ENTRY_CLEANUP, VN_CUS_STATE_REMOVE);
        releaseResults(effect, vn_edModelIndex(icon));
        vn_cusEffectClose(effect);
    }
    VN_cusDeleteEffect(effect);
}
