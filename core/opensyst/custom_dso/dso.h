#pragma once

#include <memory>

#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect/effects.h"

class vn_CopiedTogether;
class vn_EffectRun;
struct custom_item_callback_struct;
struct custom_value_callback_struct;
struct vn_EffectStart;

// Shared by the sources of effects in shared objects

enum VN_CusAnswer { VN_CUS_FINE = 0, VN_CUS_FATAL = 95, VN_CUS_STOP = 124 }; // of functions and callbacks

inline bool vn_cusIsRefusal(int answer)
{
    return answer == VN_CUS_FATAL || answer == VN_CUS_STOP;
}

// ---- Elements

int vn_cusLineStart(const int32_t *occurrences, int line);                    // of the line's first element
bool vn_cusMakeLines(VN_CustomDsoData *data, int nbArguments, int nbResults); // empty; false: no memory
// Makes as many lines as the operator of the effect has, and one for the icon
bool vn_cusMakeOperatorLines(custom_effect_list_struct *effect);
void vn_cusFreeLines(VN_CustomDsoData *data);

// ---- Functions

// Opens the shared object, or counts another user if it is open, and looks up its functions. Returns false on failure,
// which was reported.
bool vn_cusEffectOpen(custom_effect_list_struct *effect);
void vn_cusEffectClose(custom_effect_list_struct *effect);

int vn_cusContextInit(__VN_CustomContext *context, custom_effect_list_struct *effect, int entry,
                      VN_CusCallState state, int resultIndex); // always 1

// Calls a function of the effect, in its new or old form. Returns VN_CUS_FINE if the effect has none, and VN_CUS_FATAL,
// which was reported, if it crashes or hangs.
int vn_cusCall(custom_effect_list_struct *effect, VN_CusEntry entry, VN_CusCallState state,
               int resultIndex = -1);

// Call the callback that an effect has registered for an item of its dialog, or for a value.
int vn_cusCallItem(custom_effect_list_struct *effect, const custom_item_callback_struct &callback, int item,
                   bool edit);
int vn_cusCallValue(const custom_value_callback_struct &callback, const char *name);

// Calls the init function while the effect is set as the running one.
int vn_cusInitInstance(custom_effect_list_struct *effect, VN_CusCallState state);

bool vn_cusIsBehindDeformations(const custom_effect_list_struct *effect); // its rank is POST_DEF

// Sets the animated values to the time and calls the update function, for the element of node, or for all elements if
// node is null.
void vn_cusUpdateEffect(custom_effect_list_struct *effect, float time, const VN_UpdNode *node);

// Relates an instance to its elements, so that it takes part in the evaluation of the scene. Returns false if an
// element is missing, which was reported.
bool vn_cusRelateElements(custom_effect_list_struct *instance);

// Applies an effect to the current scene, as a new instance if it has an icon
std::unique_ptr<vn_EffectRun> vn_cusBeginDsoRun(__VN_CustomStatus *module, custom_effect_list_struct *effect,
                                                const vn_EffectStart &start);

// The same with the values of another instance and what `together` gives for its elements, for an icon that is already
// in the scene. The icon stays there on failure.
bool vn_cusCopyDsoInstance(custom_effect_list_struct *effect, const custom_effect_list_struct *source,
                           __VN_Model *icon, const vn_CopiedTogether &together);
