#pragma once

#include <array>
#include <vector>

#include "core/opensyst/custom_effect.h"

// What the sources of custom effects share. A list of them begins with a sentinel, of which only `next` counts.

// Those whose effects may have instances, in the order of evaluation
inline const std::array<__VN_CustomStatus *, 5> vn_cusModules = {&VN_cusModel, &VN_cusMotion, &VN_cusActor,
                                                                 &VN_cusMatter, &VN_cusTools};

// Gives work(module, instance) for the instances of the current scene. The work may delete the one that it gets
template <class Work>
void vn_cusEachInstance(Work work)
{
    for (__VN_CustomStatus *module : vn_cusModules) {
        custom_effect_list_struct *effect = module->sceneEffects ? module->sceneEffects->next : nullptr;
        while (effect) {
            custom_effect_list_struct *next = effect->next;
            work(module, effect);
            effect = next;
        }
    }
}

// the first for which test(effect) holds, or null
template <class Test>
custom_effect_list_struct *vn_cusFindRegistered(const __VN_CustomStatus *module, Test test)
{
    for (custom_menu_list_struct *menu = module->menus.next; menu; menu = menu->next)
        for (custom_effect_list_struct *effect = menu->effects.next; effect; effect = effect->next)
            if (test(effect))
                return effect;
    return nullptr;
}

custom_effect_list_struct *vn_cusInstancesOf(int scene,
                                             const __VN_CustomStatus *module); // the first, or null
void vn_cusRetireOperator(const char *module, const char *effect);             // another may take its place
void vn_cusUnload(custom_effect_list_struct *effect); // forgets its description; nothing of it may be in use
void vn_cusAddNbPostDefFX(int change);                // in the current scene
bool vn_cusIsDso(const custom_effect_list_struct *effect); // a shared object does its work, no program

// the name that its description gives the icon, or null
const char *vn_cusGetIconName(const custom_effect_list_struct *effect);
custom_effect_list_struct *vn_cusEffectGetLatest(const char *name); // latest version of any module, or null

// ---- Commands

custom_command_list_struct *vn_cusNewCmd(custom_effect_list_struct *effect); // at the end
void vn_cusFreeCommandList(custom_effect_list_struct *effect);
void vn_cusForgetModels(custom_effect_list_struct *effect); // of a registered one, whose run has ended
bool vn_cusIsSelect(int command);
bool vn_cusTakesModel(int command);  // its first argument names the command whose model it works on
bool vn_cusMovesPoints(int command); // of that model

// Its program is told a whole scene, or sends one: it waits while a scene is loaded
bool vn_cusExchangesScenes(const custom_effect_list_struct *effect);

// The model that the user picked for a command of an instance, or null
__VN_Model *vn_cusInputOf(const custom_effect_list_struct *instance,
                          const custom_command_list_struct *command);

std::vector<__VN_Model *> vn_cusInputsOf(const custom_effect_list_struct *instance); // all of them
void vn_cusRelateInputs(
    const custom_effect_list_struct *instance); // so that the scene file tells which they are

// Of a program (vn_CusKeptAnswers). False: it has to be asked
bool vn_cusTakeKeptAnswer(const custom_effect_list_struct *effect, float time);
void vn_cusKeepAnswer(const custom_effect_list_struct *effect, float time); // as the scene is now

// On what is selected; dialog 1 lets the user set its values. The new instance, or null; below 0: refused
int vn_cusRunNow(__VN_CustomStatus *module, custom_effect_list_struct *effect, int dialog,
                 custom_effect_list_struct **instance);

// Finds the commands that each one names
void vn_cusResolveNameLinks(custom_effect_list_struct *effect, bool tell);

// ---- Instances of the current scene

// Made from an effect that has its icon; position -1: at the end. Null: no icon, or no memory
custom_effect_list_struct *vn_cusAddInstance(__VN_CustomStatus *module, custom_effect_list_struct *effect,
                                             int position);

void vn_cusAbandonIcon(
    __VN_Model *icon); // of a run that failed: deletes it, and selects what was selected before

// It may run again once it is re-attached; what it did stays until the next frame
void vn_cusDisable(custom_effect_list_struct *effect);

void vn_cusMakeLevel(fcurve *curve, float value); // with a key at both ends of the scene

// F-curves of the values that its operator animates; with a key at both ends of the scene. 0 no memory
int vn_cusCreateFcurves(custom_effect_list_struct *effect);

// Elements to take in place of picks in the views, while vn_cusApply runs. Null: asks the user
struct vn_CusPicks {
    const QLN_Elem *next, *end;
};
extern vn_CusPicks *vn_cusPicks;
