#pragma once

#include <stdint.h>
#include <stdio.h>
#include <vector>

#include "core/opensyst/call_state.h"
#include "core/opensyst/custom_dialog.h"

class EffectProgram;
struct __VN_CustomStatus;
struct __VN_Elem;
struct __VN_Model;
struct _vn_ChnDrv;
struct QLN_Elem;
struct VN_CustomDialog;
struct VN_CustomDsoData;

// Custom effects: operations that users add to the menus of the modules. A text file (.cus) describes each: a menu
// entry, a dialog, and either commands that exchange models with a program, or a shared object (custom_dso.h). An
// effect can stay in the scene as an instance with an icon, and then acts at each frame.

// a line of a .cus file; freed with its effect
struct custom_command_list_struct {
    int32_t type;                // VN_CusCommand
    char *first, *second, *text; // arguments; rest of the line
    EffectProgram *program;      // "Process": while it runs; owned
    __VN_Model *model;           // picked, read or icon model; not owned
    int32_t nbTags;
    uint8_t *tags;                           // one a point
    custom_command_list_struct *nameLink;    // supplies the model
    custom_command_list_struct *processLink; // the "Process" command talked to
    custom_command_list_struct *next;
};

// a registered effect (never freed), an instance in a scene or a driver's own copy
// (VN_cusCopyEffect, VN_cusDeleteEffect)
struct custom_effect_list_struct {
    int32_t kind;     // VN_CusKind
    int32_t menuItem; // = -1; written by vn_popupRead
    char *name;       // at most 39 characters, version suffix ".v12" included
    char *fileName;   // the uncut name, to open the file
    int32_t loaded;   // the .cus file was read
    __VN_Model *icon; // null: the effect does not stay in the scene
    VN_CustomDialog dialog;
    custom_command_list_struct commands; // sentinel
    custom_effect_list_struct *next;
    int32_t active;            // = 1; 0 detached; test != 0
    VN_CustomDsoData *dsoData; // null without _DYNAMIC_LINK
    char *description;         // each copy its own
    char *folder;
    custom_effect_list_struct *latest; // itself when it is the latest version
    __VN_CustomStatus *module;
    int32_t disabled;
    int32_t leaving; // its icon is being deleted
};

// never freed
struct custom_menu_list_struct {
    int32_t menu;                      // menu number, -100 none
    int32_t shown;                     // effects that are their own latest version
    custom_effect_list_struct effects; // sentinel
    custom_menu_list_struct *next;
};

// one for each module, filled by VN_cusInit
struct __VN_CustomStatus {
    int32_t module;                // 0 Model, 1 Motion, 2 Matter, 3 Tools, 4 Actor, 5 Channels
    char name[34];                 // "Model" ..
    const char *folders;           // directories separated by ":"
    custom_menu_list_struct menus; // sentinel
    // sentinel of the current scene's instances; VN_cusStatMotionPointersUpdate moves it
    custom_effect_list_struct *sceneEffects;
};

extern __VN_CustomStatus VN_cusModel, VN_cusMotion, VN_cusMatter, VN_cusTools, VN_cusActor, VN_cusChns;

enum VN_CusKind : int32_t {
    VN_CUS_PLAIN, // runs once
    VN_CUS_WITH_ICON,
    VN_CUS_COMPOSITING,
    VN_CUS_DRIVER, // of a channel
    VN_CUS_HYBRID  // its icon acts while its dialog is open, and isn't saved
};

// The commands of description files. _GLOBAL: values in the world; _NORMALS: the normals are made anew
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
    VN_CUS_FIXED_MODEL, // in instances only: the model that a Select, a Read or the icon stood for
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

// given to every entry point and callback; on the caller's stack, filled by vn_cusContextInit
struct __VN_CustomContext {
    int32_t entry; // VN_CusEntry
    custom_effect_list_struct *effect;
    int32_t resultIndex;          // = -1
    int32_t dictIndex, grafIndex; // element dictionary and graph list at the call
    int32_t spare[2];
    VN_CusCallState state;
};

extern int32_t VN_cusInteractiveEdit;

// = 1; through VN_cusDsoGetRefreshFlag, ...Set...; bit 0 SET = progress boxes and lists may show
// (not "asks for a refresh")
extern int32_t vn_cusRefreshFlags;

// shared-object effect whose init function runs, through VN_cusGetCurrentDsoEffect, ...Set...
extern custom_effect_list_struct *vn_cusRunningDso;
extern void *vn_cusInitData;      // through VN_customInitDataGet, ...Set
extern int32_t vn_cusReadingAnim; // an animated model is read, through VN_cusReadingAnimModel
extern custom_effect_list_struct *vn_cusDialogEffect; // whose dialog runs

// for each scene its instances of rank 115, through vn_cusGetNbPostDefFX, ...Inc..., ...Dec...
extern std::vector<int32_t> vn_cusPostDef;

// A rendered picture, top row first, colours multiplied by alpha. Depths are negative, the nearer the greater
struct vn_CusPicture {
    int32_t width, height;
    uint8_t *red, *green, *blue, *alpha;
    float *z;
};
extern vn_CusPicture vn_cusPicture; // on which effects work just now

void VN_cusInit();                                                    // finds the effect files, once
void VN_cusScan(__VN_CustomStatus *module);                           // registers those in its folders
void vn_cusRegisterFile(__VN_CustomStatus *module, const char *path); // one in another folder
int vn_cusHasInstances();                                             // 1: the current scene has effects
int vn_cusGetNbPostDefFX();                    // those of rank 115 in the current scene
const char *VN_cusGetReleaseTitle();           // "3Dv3.70.2"
int VN_cusStatPersistentListsAdd();            // a slot for a new scene's instances; its index, -1 no memory
void vn_cusStatPersistentListsFree(int scene); // of an emptied scene that isn't current and goes
void VN_cusStatMotionPointersUpdate();         // after the current scene changed

// instance or null; module REQUIRED, set only on success
custom_effect_list_struct *VN_cusGetEffectByIcon(__VN_Model *icon, __VN_CustomStatus **module);

// The icon of an effect that gives the model its shape or place in each frame, or null
const __VN_Model *vn_cusEffectOn(__VN_Model *model);

// registered, of any module but Channels; the EFFECT, not the module
custom_effect_list_struct *VN_cusGetEffectByName(const char *name, __VN_CustomStatus **module);

// may be not loaded yet
custom_effect_list_struct *VN_cusStatusGetEffectByName(__VN_CustomStatus *module, const char *name);

// Reads its description; 1 done, or done before, -1 refused and told
int VN_cusLoadEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect);

__VN_CustomStatus *VN_cusGetStatusByName(const char *module); // any but Channels; null none

// loads it; test loaded
custom_effect_list_struct *VN_cusFindEffect(__VN_CustomStatus *module, const char *name);

// loaded, maybe its latest version; module may be null; overwrites VN_dbInToken
custom_effect_list_struct *VN_cusPrepareEffect(const char *module, const char *name);

// 7 for "a.v7", 0 none; baseLength may be null
int VN_cusEffectGetVersion(const char *name, int *baseLength);
int VN_cusReinit(custom_effect_list_struct *effect, const char *module); // 1 done, -1 refused

// 0 failed; *rank in: 50
int VN_cusParseOperatorOptions(FILE *file, custom_effect_list_struct *effect, int *rank);
int vn_cusReadDescription(FILE *file, char **text); // new text up to "_END"; *text must be null; 0 refused

// runs it; below 0 failed; driver: for channel drivers, or null ("data")
int VN_cusEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                 int dialog, _vn_ChnDrv *driver);

// Applies an installed effect without asking anybody: what the user would pick in the views comes from `picked`, in the
// order in which the effect asks, an element of -1 where the user would end a list. Its new instance, which belongs to the
// current scene, goes into *instance: null when the effect does its work at once. 1 done, 0 with a warning, -1 failed
int vn_cusApply(const char *module, const char *effect, const QLN_Elem *picked, int count,
                custom_effect_list_struct **instance);

// one command; *changed: redraw
int VN_cusCmd(__VN_CustomStatus *module, custom_effect_list_struct *effect,
              custom_command_list_struct *command, float time, int update, int *changed, _vn_ChnDrv *driver);

void vn_cusCurveChanged(const fcurve *curve); // marks the icon of the effect whose value it drives, if any
int VN_cusReadingAnimModel();
custom_effect_list_struct *vn_cusEffectCreate(); // new, empty: the target of the next

// convert 1: for an instance; both share the toolkit dialog
void VN_cusCopyEffect(custom_effect_list_struct *from, custom_effect_list_struct *to, int convert);
void VN_cusDeleteEffect(custom_effect_list_struct *effect); // closes its pipes, frees the record
void VN_cusClosePipes(custom_effect_list_struct *effect);   // its programs see the end of input

// What goes from the scene is told here first.
void VN_cusDeleteElement(__VN_Elem *elem, int chapter, int index);
void VN_cusDeleteModel(__VN_Model *model); // deletes the icons that use it
void VN_cusDeleteIcon(__VN_Model *icon);   // deletes its instance

// Draws the views after icons may have come or gone: the other effects on their models are evaluated before
void vn_cusRefreshAll();

// definition becomes a copy when it is the shape itself; 1: of all below it too
void VN_cusMakeDefinition(__VN_Model *model, int hierarchy);

// points of the first shape into definition; runs no effect
void VN_cusTransferToDefinition(__VN_Model *model, int hierarchy);
void VN_cusPreSceneTransfer();      // before an update list is evaluated
bool vn_cusHaveFailed();            // since the last question: the list must be evaluated again, without them
void VN_cusSceneUpdate(float time); // after it

// While one lives, programs are asked once for each time: they may be slow, or count how often they are asked. For a time between
// two that they were asked for, which lie at most `longest` seconds apart, models go evenly from the one answer to the other.
// Nobody may change the scene meanwhile. 0: they are always asked, as are those that change more than places and points
class vn_CusKeptAnswers
{
  public:
    explicit vn_CusKeptAnswers(float longest);
    ~vn_CusKeptAnswers();
    vn_CusKeptAnswers(const vn_CusKeptAnswers &) = delete;
    vn_CusKeptAnswers &operator=(const vn_CusKeptAnswers &) = delete;
};
enum vn_CusAsking : int32_t { VN_CUS_ASKS_NOBODY, VN_CUS_ASKS_ONCE, VN_CUS_ASKS_ALWAYS };
vn_CusAsking vn_cusAsking(); // what the current scene does while one lives

// Effects of the current scene may change finished pictures, in place
bool vn_cusWorksOnPictures(); // there are some
void vn_cusWorkOnPicture(const vn_CusPicture &picture, float time);

// new "module/effect"; 1 with null: no instance
int VN_cusEffectClassGetPathname(__VN_Model *icon, char **path);

// To standard error while effects and shaders are debugged: VN_CUSTOM_SHADER_DEBUG is set, or the last description read
// has asked for it
void vn_cusTrace(const char *format, ...);
extern int32_t vn_cusDebug;
