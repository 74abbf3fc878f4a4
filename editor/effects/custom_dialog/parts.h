#pragma once

#include "core/opensyst/custom_dialog/dialog.h"

struct __VN_UDF;

// At the frame, and tells the user. isDso: the effect's curves are there from the start, and keep a key. The frame to show
// now, or -1 when nothing has changed
int vn_cusKeyValues(VN_CustomDialog *dialog, vn_CusKeyStep step, int frame, bool isDso);

// A value may have been changed by hand though it has a curve, which would win. A level curve gets the new value; true:
// another one has more to it, and stays as it is. frame: at which the values were shown
bool vn_cusFlattenCurves(VN_CustomDialog *dialog, int frame);

// ---- What the dialog shows, before it is accepted

void vn_cusTryValues(VN_CustomDialog *dialog, bool apply); // in the scene: at the dialog's frame, or here
bool vn_cusSaveShader(VN_CustomDialog *dialog, __VN_UDF *shader);
void vn_cusBeginPreview(VN_CustomDialog *dialog, __VN_UDF *shader);
void VN_customShaderballRefresh(); // nothing without a preview
void vn_cusEndPreview();
