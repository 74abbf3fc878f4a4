#pragma once

#include "core/dialog/items.h"
#include "core/opensyst/custom_dialog.h"

struct __VN_UDF;
struct custom_effect_list_struct;

// What the files share that run the dialogs of effects and shaders. There is one at a time. Items count from 1.

// ---- Items and the values behind them

void vn_cusShowValues(__VN_Dialog *dialog, custom_value_struct *first,
                      int frame);               // keyed ones as they are there
void vn_cusTakeValues(VN_CustomDialog *dialog); // from the items

bool vn_cusBeginsWith(const VN_Scroll *item, const char *symbol);
int vn_cusFieldOf(const __VN_Dialog *dialog, const VN_Scroll *button); // the text that a button fills; 0 none

// ---- Fields that name elements

// With the names of those that the shader is tied to; and the other way round, which leaves the other words there
void vn_cusShowElementNames(VN_CustomDialog *dialog, __VN_UDF *shader);
void vn_cusTieElementNames(VN_CustomDialog *dialog, __VN_UDF *shader);
void vn_cusChooseElements(__VN_Dialog *dialog, const VN_Scroll *button); // the user does

// ---- Functions of a shared object that are called when the user changes an item

// The dialog that is open, for what the toolkit tells while it handles an event
struct vn_CusDialogRun {
    int edit = 0;   // an instance is edited, in place of a new effect
    int answer = 0; // the last refusal of a callback
    int frame = 0;  // at which it shows the values
};
extern vn_CusDialogRun vn_cusDialogRun;

// VN_CUS_FINE, or the refusal that ended the calls. Noted in vn_cusDialogRun
int vn_cusItemChanged(custom_effect_list_struct *effect, int item);
int vn_cusMakeItemCallbacks(VN_CustomDialog *dialog); // room for them; 0 no memory
void vn_cusFreeItemCallbacks(VN_CustomDialog *dialog);

// ---- Buttons that key all values at once

enum vn_CusKeyStep {
    VN_CUS_KEY_SET = 3,
    VN_CUS_KEY_NEXT,
    VN_CUS_KEY_PREVIOUS,
    VN_CUS_KEY_DELETE
}; // their items
