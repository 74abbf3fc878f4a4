#pragma once

#include <stdint.h>

#include "core/anim/custom_value.h"
#include "core/dialog/value_dialog.h"

struct __VN_CustomContext;
struct __VN_Dialog;
struct custom_effect_list_struct;

// Callbacks of custom effects: functions that are called when a value of an effect or an item of its dialog changes.

// A callback that an effect has registered through the scene API
struct custom_value_callback_struct {
    int32_t dictIndex, grafIndex; // of the effect's scene
    custom_effect_list_struct *effect;
    int (*function)(const __VN_CustomContext *, const char *name, void *data);
    void *data;
    custom_value_callback_struct *next;
};

using VN_CustomItemFunc = int (*)(const __VN_CustomContext *context, int item, void *data);
struct custom_item_callback_struct {
    VN_CustomItemFunc function;
    void *data;
    custom_item_callback_struct *next;
};

struct VN_CustomDialogDsoData {
    custom_item_callback_struct **callbacks; // a list for each item of the dialog
    int32_t currentItem;                     // = -1; the item whose callbacks are being called
    custom_item_callback_struct *pending;
    int32_t dirty; // 1: the dialog must be redrawn
};

// ---- For the functions of a shared object, while the effect's dialog is open

// Registers a function to be called when the user changes an item (from 1) or drags its slider. Call it from the
// DIALOG_SETUP or DIALOG_EDIT function; all callbacks end with the dialog. Returns 0, VN_ERR_BAD_ARGUMENT if there is
// no such item, or VN_ERR_MEMORY.
int VN_cusDialogItemCallbackAdd(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function, void *data);
// Returns 0 even if it isn't registered
int VN_cusDialogItemCallbackRemove(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function, void *data);
int VN_cusDialogItemCallbackRemoveAll(VN_CustomDialog *dialog, int item);

// 1: a callback has changed the look of the dialog, which is redrawn then
int VN_cusDialogGetDirtyFlag(const VN_CustomDialog *dialog);
void VN_cusDialogSetDirtyFlag(VN_CustomDialog *dialog, int dirty);

// ---- For the system

// All functions of effects return 95 (VN_CUS_FATAL) for an error that the system reports to the user, 124
// (VN_CUS_STOP) for one that it doesn't report, and anything else for success.
using VN_CustomValueFunc = int (*)(const __VN_CustomContext *context, const char *name, void *data);

// Shows the animated values at a frame. values: the sentinel of the list
void VN_cusDialogSetAnimatedValues(__VN_Dialog *dialog, custom_value_struct *values, int frame);
int VN_cusHandleDragEvents(__VN_Dialog *dialog, int index); // index from 0; returns 1 if there were callbacks

// Returns 0, VN_ERR_BAD_ARGUMENT or VN_ERR_MEMORY.
int VN_customValueCallbackAdd(custom_value_struct *value, int dictIndex, int grafIndex,
                              custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data);

// Returns 0, or VN_ERR_BAD_ARGUMENT, also if there is no such callback.
int VN_customValueCallbackRemove(custom_value_struct *value, int dictIndex, int grafIndex,
                                 custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data);
