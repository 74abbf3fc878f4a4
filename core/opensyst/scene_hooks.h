#pragma once

#include <stdint.h>

enum VN_CusCallState : int32_t;
struct __VN_Elem;
struct __VN_Model;
struct custom_value_struct;
struct fcurve;
struct VN_ElemDict;
struct VN_UpdList;
struct VN_UpdNode;

// What the scene tells its custom effects, and asks them. Effects themselves: custom_effect.h.

bool vn_cusHasInstances(); // true: the current scene has effects

// ---- Evaluation

// Undoes what effects did to points. Call this before an update list is evaluated
void VN_cusPreSceneTransfer();
// Runs the active effects. Call this after an update list is evaluated
void VN_cusSceneUpdate(float time);
bool vn_cusHaveNewFailures(); // 1: effects have failed since the last call; evaluate again without them

// Evaluates VN_REL_CUSTOM_EFFECT relations, in all update groups. Not to be confused with vn_cusUpdateEffect.
void VN_cusUpdateEffect(VN_UpdNode *node, float time);

// Call after each sort: moves POST_DEF effects behind the deformations. Returns 0 if list is null.
int VN_cusResortUpdList(VN_UpdList *list);

// Copies the points of the model's own shape into the working copy, without running effects.
void VN_cusTransferToDefinition(__VN_Model *model, int hierarchy);

// Redraws the views after icons may have been added or deleted. The scene is evaluated first, if it has other effects.
void vn_cusRefreshAll();

extern int32_t VN_cusInteractiveEdit;

// While an object of this class lives, a program is called only once for each time, because it may be slow, or count
// its calls. At times between two calls that are at most `longest` seconds apart, models are interpolated between
// both results. The scene must not change meanwhile. Programs are always called if `longest` is 0, or if they change
// more than places and points.
class vn_CusKeptAnswers
{
  public:
    explicit vn_CusKeptAnswers(float longest);
    ~vn_CusKeptAnswers();
    vn_CusKeptAnswers(const vn_CusKeptAnswers &) = delete;
    vn_CusKeptAnswers &operator=(const vn_CusKeptAnswers &) = delete;
};
enum vn_CusProgramCalls : int32_t { VN_CUS_CALLS_NONE, VN_CUS_CALLS_ONCE, VN_CUS_CALLS_ALWAYS };
// How programs of the current scene are called while a vn_CusKeptAnswers lives
vn_CusProgramCalls vn_cusProgramCalls();

// ---- What belongs to an effect

// Returns the icon of an effect that gives the model its shape or place at each frame, or null.
const __VN_Model *vn_cusEffectOn(__VN_Model *model);

// Returns the animated float of that name, or null. The effect owns it. fcv may be null, and is unchanged on failure.
custom_value_struct *VN_cusFetchCustomValue(__VN_Model *icon, const char *name, fcurve **fcv);
void vn_cusCurveChanged(const fcurve *curve); // marks the icon of the effect that owns the curve

// Sets *path to a new text "module/effect". If there is no instance, returns 1 and null.
int VN_cusEffectClassGetPathname(__VN_Model *icon, char **path);

// ---- Call these before an object is removed from the scene.

void VN_cusDeleteElement(__VN_Elem *elem, int chapter, int index); // deletes the ICONS that use the element
void VN_cusDeleteModel(__VN_Model *model);                         // deletes the icons that use it
void VN_cusDeleteIcon(__VN_Model *icon);                           // deletes its instance

// ---- Loads and saves

int VN_cusReadingAnimModel();                       // 1: an effect's animated model is being read
void VN_cusRestoreCustomEffects(VN_ElemDict *dict); // makes a loaded scene's instances; dict must be current
void VN_cusSceneSave(VN_CusCallState state);        // TELLS the effects about a save: PRE_SAVE, POST_SAVE

// ---- Pictures. Some effects change finished pictures, in place

// The top row comes first, and colours are multiplied by alpha. Depths are negative, and greater for nearer points.
struct vn_CusPicture {
    int32_t width, height;
    uint8_t *red, *green, *blue, *alpha;
    float *z;
};
bool vn_cusWorksOnPictures(); // 1: the current scene has such effects
void vn_cusWorkOnPicture(const vn_CusPicture &picture, float time);
