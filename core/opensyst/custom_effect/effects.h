#pragma once

#include <array>
#include <vector>

#include "core/opensyst/custom_effect.h"

// Shared by the sources of custom effects. Lists of effects begin with a sentinel, of which only `next` is used.

// The modules whose effects may have instances, in the order of evaluation
inline const std::array<__VN_CustomStatus *, 5> vn_cusModules = {&VN_cusModel, &VN_cusMotion, &VN_cusActor,
                                                                 &VN_cusMatter, &VN_cusTools};

// Calls work(module, instance) for the instances of the current scene. work may delete its instance.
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

// Returns the first registered effect for which test(effect) is true, or null.
template <class Test>
custom_effect_list_struct *vn_cusFindRegistered(const __VN_CustomStatus *module, Test test)
{
    for (custom_menu_list_struct *menu = module->menus.next; menu; menu = menu->next)
        for (custom_effect_list_struct *effect = menu->effects.next; effect; effect = effect->next)
            if (test(effect))
                return effect;
    return nullptr;
}

// Returns the first instance of the module in the scene, whose `next` is the second one; null: none
custom_effect_list_struct *vn_cusInstancesOf(int scene, const __VN_CustomStatus *module);
void vn_cusRetireOperator(const char *module, const char *effect); // its name can be used again
void vn_cusUnload(custom_effect_list_struct *effect); // deletes its description, which must not be in use
void vn_cusAddNbPostDefFX(int change);                // for the current scene
bool vn_cusIsDso(const custom_effect_list_struct *effect); // false: it has a program

// Returns the name of the icon in the description, or null.
const char *vn_cusGetIconName(const custom_effect_list_struct *effect);
custom_effect_list_struct *vn_cusEffectGetLatest(const char *name); // latest version in any module, or null

// ---- Commands

custom_command_list_struct *vn_cusNewCmd(custom_effect_list_struct *effect); // adds a command at the end
void vn_cusFreeCommandList(custom_effect_list_struct *effect);
void vn_cusForgetModels(custom_effect_list_struct *effect); // for a registered effect, after its run
bool vn_cusIsSelect(int command);
bool vn_cusTakesModel(int command);  // its first argument names the command that supplies its model
bool vn_cusMovesPoints(int command); // it changes the points of that model

// Returns whether the effect sends a whole scene to its program, or reads one. It must wait while a scene is loaded.
bool vn_cusExchangesScenes(const custom_effect_list_struct *effect);

// Returns the model that the user picked for a command of an instance, or null.
__VN_Model *vn_cusInputOf(const custom_effect_list_struct *instance,
                          const custom_command_list_struct *command);

__VN_Model *vn_cusModelAt(const QLN_Elem &elem); // null if it is something else, or was deleted
std::vector<__VN_Model *> vn_cusInputsOf(const custom_effect_list_struct *instance); // all picked models
// Saves the inputs with the scene, as relations
void vn_cusRelateInputs(const custom_effect_list_struct *instance);

// Applies a kept result of an effect's program (vn_CusKeptAnswers). Returns false if the program has to be called.
bool vn_cusTakeKeptAnswer(const custom_effect_list_struct *effect, float time);
void vn_cusKeepAnswer(const custom_effect_list_struct *effect, float time); // stores the present state

bool vn_cusMakeReady(__VN_CustomStatus *module,
                     custom_effect_list_struct *effect); // loads it; false: reported
// answer: 1, or 0 if the effect has failed, or -1 if the user has cancelled its dialog. Tells why the effect can't go
// on, and returns the result of the "Dialog" command
int vn_cusDialogResult(int answer);

// Runs an instance for a time of the scene. Returns a negative number on failure, which was reported.
int vn_cusRunInstance(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time);

// Links each command to the commands that it names.
void vn_cusResolveNameLinks(custom_effect_list_struct *effect, bool tell);

// ---- Instances of the current scene

// Creates an instance from an effect with an icon. position -1: at the end. Returns null if there is no icon or no
// memory.
custom_effect_list_struct *vn_cusAddInstance(__VN_CustomStatus *module, custom_effect_list_struct *effect,
                                             int position);

// Stops an effect until it is attached again. Its results stay until the next frame.
void vn_cusDisable(custom_effect_list_struct *effect);

void vn_cusMakeLevel(fcurve *curve, float value); // sets a key at both ends of the scene

// Creates the f-curves of the values that the operator animates, with a key at both ends of the scene. Returns 0: no
// memory.
int vn_cusCreateFcurves(custom_effect_list_struct *effect);
