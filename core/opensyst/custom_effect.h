#pragma once

#include <stdint.h>
#include <stdio.h>
#include <vector>

#include "core/dialog/value_dialog.h"
#include "core/opensyst/call_state.h"

class EffectProgram;
struct __VN_CustomStatus;
struct __VN_Elem;
struct __VN_Model;
struct _vn_ChnDrv;
struct QLN_Elem;
struct vn_CusPicture;
struct VN_CustomDsoData;

// Custom effects: operations that users add to the menus of the modules. A text file (.cus) describes the menu entry,
// the dialog, and either commands that exchange models with a program, or a shared object (custom_dso.h). An effect can
// stay in the scene as an instance with an icon. It is then applied at each frame.
//
// - At the start, installed effects are registered from their folders (custom_effect/registry.cpp). Their descriptions
//   are read when they are first used (description_file.cpp).
// - A run stops when it needs its dialog or an object (effect_run.h). The editor asks the user, and the run goes on
//   with the answer (editor/effects/custom_effect/apply.cpp).
// - A shared object has relations from its results to its arguments, so the update list calls it in the right order
//   (custom_dso/evaluation.cpp). If it crashes or hangs, the evaluation continues without it (guard.h).
// - A program exchanges data with the scene after each evaluation, with a time limit (exchange.cpp). With motion blur,
//   it is usually asked only for the times at which the shutter opens and closes (kept_answers.cpp).
// - Effects on pictures get each picture before it is written (core/render/sampling/picture_effects.h).
// - The icon's model file stores the settings of its effect (custom_icon/user_data.h), from which a load restores the
//   effect. If the effect isn't installed, the settings stay in the file.

// A command of a .cus file. Freed with its effect.
struct custom_command_list_struct {
    int32_t type;                // VN_CusCommand
    char *first, *second, *text; // arguments, and the rest of the line
    EffectProgram *program;      // "Process" commands: the running program; owned
    __VN_Model *model;           // the picked model, the one read or the icon; not owned
    int32_t nbTags;
    uint8_t *tags;                            // one for each point
    custom_command_list_struct *modelCommand; // the command that supplies the model
    custom_command_list_struct *processLink;  // the "Process" command whose program this command talks to
    custom_command_list_struct *next;
};

// A registered effect (never freed), an instance in a scene, or the copy of a channel driver. Copied by
// VN_cusCopyEffect, freed by VN_cusDeleteEffect.
struct custom_effect_list_struct {
    int32_t kind;     // VN_CusKind
    int32_t menuItem; // = -1; set by vn_popupRead
    char *name;       // at most 39 characters, with the version suffix ".v12"
    char *fileName;   // the full name of the file, without ".cus"
    int32_t loaded;   // the .cus file was read
    __VN_Model *icon; // null: the effect doesn't stay in the scene
    VN_CustomDialog dialog;
    custom_command_list_struct commands; // sentinel
    custom_effect_list_struct *next;
    int32_t active;            // = 1; 0: detached; test for != 0
    VN_CustomDsoData *dsoData; // null: no _DYNAMIC_LINK section
    char *description;         // each copy has its own
    char *folder;
    custom_effect_list_struct *latest; // the latest version, which may be this one
    __VN_CustomStatus *module;
    int32_t disabled;
    int32_t leaving; // its icon is being deleted
};

// A menu with its registered effects. Never freed.
struct custom_menu_list_struct {
    int32_t menu;                      // number of the menu; -100: none
    int32_t shown;                     // number of effects shown: only the latest versions
    custom_effect_list_struct effects; // sentinel
    custom_menu_list_struct *next;
};

// A module's effects, set up by VN_cusInit
struct __VN_CustomStatus {
    int32_t module;                // place in the table of modules (custom_effect/storage.cpp)
    char name[34];                 // "Model" and so on
    const char *folders;           // separated by ":"
    custom_menu_list_struct menus; // sentinel
    // Sentinel of the instances in the current scene. VN_cusStatMotionPointersUpdate sets it.
    custom_effect_list_struct *sceneEffects;
};

// The first instance of a module's effects in the current scene. Null: none
inline custom_effect_list_struct *vn_firstSceneEffect(const __VN_CustomStatus *module)
{
    return module->sceneEffects ? module->sceneEffects->next : nullptr;
}

extern __VN_CustomStatus VN_cusModel, VN_cusMotion, VN_cusMatter, VN_cusTools, VN_cusActor, VN_cusChns;

enum VN_CusKind : int32_t {
    VN_CUS_PLAIN, // runs once
    VN_CUS_WITH_ICON,
    VN_CUS_COMPOSITING,
    VN_CUS_DRIVER, // for a channel
    VN_CUS_HYBRID  // its icon is active only while its dialog is open, and isn't saved
};

// The commands of description files. _GLOBAL: in world coordinates. _NORMALS: computes the normals anew.
enum VN_CusCommand : int32_t {
    VN_CUS_NOTHING,
    VN_CUS_DIALOG,
    VN_CUS_DATA,
    VN_CUS_SELECT_SPLINE = 4,
    VN_CUS_SELECT_MESH,
    VN_CUS_SELECT_PATCH,
    VN_CUS_SELECT_FACE,
    VN_CUS_SELECT_MODEL,
    VN_CUS_SELECT_BRANCH,
    VN_CUS_SELECT_HIERARCHY,
    VN_CUS_MESSAGE,
    VN_CUS_WRITE,
    VN_CUS_WRITE_TAGS,
    VN_CUS_WRITE_ORIGINAL,
    VN_CUS_WRITE_SRT,
    VN_CUS_WRITE_SCENE,
    VN_CUS_SHELL,
    VN_CUS_READ,
    VN_CUS_READ_SCENE = 20,
    VN_CUS_REPLACE_GEOMETRY,
    VN_CUS_REPLACE_SRT,
    VN_CUS_REPLACE_ALL,
    VN_CUS_REPLACE,
    VN_CUS_REPLACE_KEEP_NORMALS,
    VN_CUS_REPLACE_TAGS,
    VN_CUS_PROCESS,
    VN_CUS_MOUSE,
    VN_CUS_TIME,
    VN_CUS_ICON,
    VN_CUS_QUIT,
    VN_CUS_FIXED_MODEL, // instances only: the model of a Select, Read or Icon command
    VN_CUS_FIXED_HIERARCHY,
    VN_CUS_KEPT_TAGS,
    VN_CUS_FRAME,
    VN_CUS_REPLACE_MATERIAL,
    VN_CUS_CAMERA,
    VN_CUS_COMPOSITE,
    VN_CUS_COMPOSITE_UNDER,
    VN_CUS_COMPOSITE_Z,
    VN_CUS_RESOLUTION,
    VN_CUS_IMAGE,
    VN_CUS_IMAGE_RGBZ,
    VN_CUS_IMAGE_Z,
    VN_CUS_WRITE_ALL_SRT,
    VN_CUS_WRITE_USER_DATA,
    VN_CUS_REPLACE_ALL_SRT,
    VN_CUS_REPLACE_USER_DATA,
    VN_CUS_CHANNELS = 54,
    VN_CUS_REPLACE_ORIGINAL,
    VN_CUS_REFRESH,
    VN_CUS_WRITE_SRT_GLOBAL,
    VN_CUS_REPLACE_SRT_GLOBAL,
    VN_CUS_WRITE_MATRIX,
    VN_CUS_REPLACE_MATRIX,
    VN_CUS_WRITE_MATRIX_GLOBAL,
    VN_CUS_REPLACE_MATRIX_GLOBAL,
    VN_CUS_KEY_SCALING,
    VN_CUS_KEY_ROTATION,
    VN_CUS_KEY_TRANSLATION,
    VN_CUS_KEY_SHAPE,
    VN_CUS_KEY_ALL_SCALING,
    VN_CUS_KEY_ALL_ROTATION,
    VN_CUS_KEY_ALL_TRANSLATION,
    VN_CUS_KEY_ALL_SHAPES,
    VN_CUS_SELECT_NURBS_CURVE,
    VN_CUS_SELECT_NURBS_SURFACE,
    VN_CUS_READ_ANIMATED_SCENE,
    VN_CUS_WRITE_ANIMATED_SCENE,
    VN_CUS_REPLACE_GEOMETRY_NORMALS,
    VN_CUS_REPLACE_ALL_NORMALS,
    VN_CUS_SHELL_ELSEWHERE
};

// Passed to all functions and callbacks of an effect. It lives on the caller's stack, and is filled by
// vn_cusContextInit.
struct __VN_CustomContext {
    int32_t entry; // VN_CusEntry
    custom_effect_list_struct *effect;
    int32_t resultIndex;          // = -1
    int32_t dictIndex, grafIndex; // element dictionary and graph list at the call
    int32_t spare[2];
    VN_CusCallState state;
};

// The effect in a shared object whose init function runs. Use VN_cusGetCurrentDsoEffect.
extern custom_effect_list_struct *vn_cusRunningDso;
extern void *vn_cusInitData;      // use VN_customInitDataGet and VN_customInitDataSet
extern int32_t vn_cusReadingAnim; // 1: an animated model is being read; use VN_cusReadingAnimModel
extern custom_effect_list_struct *vn_cusDialogEffect; // the effect whose dialog is open

// Number of instances with VN_CUS_RANK_POST_DEF in each scene. Use vn_cusGetNbPostDefFX.
extern std::vector<int32_t> vn_cusPostDef;

extern vn_CusPicture vn_cusPicture; // the picture that effects work on

void VN_cusInit();                                                    // finds the effect files; call once
void VN_cusScan(__VN_CustomStatus *module);                           // registers those in its folders
void vn_cusRegisterFile(__VN_CustomStatus *module, const char *path); // registers an effect in another folder
int vn_cusGetNbPostDefFX();          // number of effects with VN_CUS_RANK_POST_DEF in the current scene
const char *VN_cusGetReleaseTitle(); // "3Dv3.70.2"
int VN_cusStatPersistentListsAdd();  // returns the index of a new scene's instances; -1: no memory
void vn_cusStatPersistentListsFree(int scene); // for a scene that was emptied and isn't current
// Sets `sceneEffects` of all modules. Call this when the current scene has changed
void VN_cusStatMotionPointersUpdate();

// Returns the instance of an icon, or null. module must not be null, and is set on success only.
custom_effect_list_struct *VN_cusGetEffectByIcon(__VN_Model *icon, __VN_CustomStatus **module);

// Returns the registered effect of that name in any module except Channels, or null.
custom_effect_list_struct *VN_cusGetEffectByName(const char *name, __VN_CustomStatus **module);

// Returns the registered effect, or null. It may not be loaded yet.
custom_effect_list_struct *VN_cusStatusGetEffectByName(__VN_CustomStatus *module, const char *name);

// Reads the description of an effect. Returns 1, also if it was read before, or -1 on failure, which was reported.
int VN_cusLoadEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect);

__VN_CustomStatus *VN_cusGetStatusByName(const char *module); // any except Channels; null: none

// Returns the registered effect and loads it. Test `loaded`, because loading may have failed.
custom_effect_list_struct *VN_cusFindEffect(__VN_CustomStatus *module, const char *name);

// Returns the loaded effect, or its latest version. module may be null. Overwrites VN_dbInToken.
custom_effect_list_struct *VN_cusPrepareEffect(const char *module, const char *name);

// Returns 7 for "a.v7", and 0 without a version. baseLength may be null.
int VN_cusEffectGetVersion(const char *name, int *baseLength);
// Unloads the effect, so that its file is read anew. 1: done; -1: refused
int VN_cusReinit(custom_effect_list_struct *effect, const char *module);

// Returns 0 on failure. Set *rank to VN_CUS_RANK_DEFAULT before.
int VN_cusParseOperatorOptions(FILE *file, custom_effect_list_struct *effect, int *rank);

// Applies an installed effect without asking the user. The elements to pick come from `picked`, in the order in which
// the effect asks for them; an elemid of -1 ends a list. *instance becomes the new instance in the current scene, or
// null if the effect runs only once. Returns 1, 0 with a warning, or -1 on failure.
int vn_cusApply(const char *module, const char *effect, const QLN_Elem *picked, int count,
                custom_effect_list_struct **instance);

custom_effect_list_struct *vn_cusEffectCreate(); // new and empty, for VN_cusCopyEffect

// convert 1: makes an instance. Both copies share the dialog itself.
void VN_cusCopyEffect(custom_effect_list_struct *from, custom_effect_list_struct *to, int convert);
void VN_cusDeleteEffect(custom_effect_list_struct *effect); // ends its programs, frees the record
void VN_cusClosePipes(custom_effect_list_struct *effect);   // ends its programs, by the end of their input

// Gives the model a working copy of its shape, if it has none. hierarchy 1: its descendants, too
void VN_cusMakeDefinition(__VN_Model *model, int hierarchy);
