#pragma once

#include "core/anim/custom_value.h"
#include "core/dialog/items.h"
#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_dialog.h"

struct custom_effect_list_struct;

// Shared by the files that run the dialogs of effects and shaders. One dialog is open at a time. Items count from 1.

// ---- Items and the values behind them

// Shows the values in the dialog, animated ones as they are at this frame
void vn_cusShowValues(__VN_Dialog *dialog, custom_value_struct *first, int frame);
void vn_cusTakeValues(VN_CustomDialog *dialog); // reads the values from the items

// ---- Callbacks for changes of an item

// The state of the open dialog, for functions that the toolkit calls during an event
struct vn_CusDialogRun {
    int edit = 0;   // 1: an instance is edited; 0: a new effect
    int answer = 0; // the last error that a callback returned
    int frame = 0;  // the values are shown at this frame
};
extern vn_CusDialogRun vn_cusDialogRun;

// Calls the callbacks of an item. Returns VN_CUS_FINE, or the error that ended the calls, which is also stored in
// vn_cusDialogRun.
int vn_cusItemChanged(custom_effect_list_struct *effect, int item);
bool vn_cusMakeItemCallbacks(VN_CustomDialog *dialog); // allocates the lists of callbacks; false: no memory
void vn_cusFreeItemCallbacks(VN_CustomDialog *dialog);

// ---- Buttons that key all values at once

enum vn_CusKeyStep {
    VN_CUS_KEY_SET = 3,
    VN_CUS_KEY_NEXT,
    VN_CUS_KEY_PREVIOUS,
    VN_CUS_KEY_DELETE
}; // the numbers of their items
