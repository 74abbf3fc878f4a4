#pragma once

#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect/effects.h"

// What the sources of effects in shared objects have in common.

enum VN_CusAnswer { VN_CUS_FINE = 0, VN_CUS_FATAL = 95, VN_CUS_STOP = 124 }; // of entry points and callbacks

inline bool vn_cusIsRefusal(int answer)
{
    return answer == VN_CUS_FATAL || answer == VN_CUS_STOP;
}

// ---- Its elements

int vn_cusLineStart(const int32_t *occurrences, int line);                   // place of its first element
int vn_cusMakeLines(VN_CustomDsoData *data, int nbArguments, int nbResults); // empty ones; 0 no memory
int vn_cusMakeOperatorLines(
    custom_effect_list_struct *effect); // as many as its operator has, and one for its icon
void vn_cusFreeLines(VN_CustomDsoData *data);

// ---- Its functions

// Opens the shared object, once more if it is open already; finds what is called in every frame. 0 told
int vn_cusEffectOpen(custom_effect_list_struct *effect);
void vn_cusEffectClose(custom_effect_list_struct *effect);

int vn_cusContextInit(__VN_CustomContext *context, custom_effect_list_struct *effect, int entry,
                      VN_CusCallState state, int resultIndex); // always 1

// Calls the effect's function for that, whichever form it has. VN_CUS_FINE too when there is none; VN_CUS_FATAL, and
// told, when it crashes or hangs
int vn_cusCall(custom_effect_list_struct *effect, VN_CusEntry entry, VN_CusCallState state,
               int resultIndex = -1);

// Functions that it has registered for an item of its dialog, and for a value
int vn_cusCallItem(custom_effect_list_struct *effect, const custom_item_callback_struct &callback, int item,
                   bool edit);
int vn_cusCallValue(const custom_value_callback_struct &callback, const char *name);

// Its init function, with the effect as the running one
int vn_cusInitInstance(custom_effect_list_struct *effect, VN_CusCallState state);

bool vn_cusIsBehindDeformations(const custom_effect_list_struct *effect); // of rank POST_DEF

// Brings its values to the time and lets it do its work, for the node's element or for all
void vn_cusUpdateEffect(custom_effect_list_struct *effect, float time, const VN_UpdNode *node);

// An instance of the current scene takes its part in the evaluation of its elements. False: one of them is missing, told
bool vn_cusRelateElements(custom_effect_list_struct *instance);

// Applies it to the current scene: a new instance when it has an icon. 1, or -1 and the reason was told
int vn_cusDsoEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                    int dialog);

// The same with the elements and values of an instance, for an icon that is in the scene already, and stays there
bool vn_cusCopyDsoInstance(custom_effect_list_struct *effect, const custom_effect_list_struct *source,
                           __VN_Model *icon);
