#pragma once

#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_dialog/dialog.h"

struct __VN_UDF;

void vn_cusChooseElements(__VN_Dialog *dialog, const VN_Scroll *button); // for the text field of a button

// Sets or deletes keys at the frame, or finds the next or previous key, and tells the user. isDso: curves of the effect
// exist from the start and must keep a key. Returns the frame to show now, or -1 if nothing has changed
int vn_cusKeyValues(VN_CustomDialog *dialog, vn_CusKeyStep step, int frame, bool isDso);

// The user may have changed values without keying them, although they have curves, which override them. A curve whose
// keys all have the same value gets the new value; other curves don't change, and the function returns true. frame:
// frame at which the values were shown
bool vn_cusFlattenCurves(VN_CustomDialog *dialog, int frame);

// ---- Trying values before the dialog is accepted

void vn_cusTryValues(VN_CustomDialog *dialog, bool apply); // apply: at the scene's frame, else at the dialog's
bool vn_cusSaveShader(VN_CustomDialog *dialog, __VN_UDF *shader);
void vn_cusBeginPreview(VN_CustomDialog *dialog, __VN_UDF *shader);
void VN_customShaderballRefresh(); // does nothing without a preview
void vn_cusEndPreview();
