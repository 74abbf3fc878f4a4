#pragma once

#include "core/system/vector.h"

struct __VN_Dialog;
struct VN_Control;
struct VN_Group;

// Numbers that the user types directly over a value on the screen. A dialog with a single text field is laid over the
// value. The whole text is selected, so that typing replaces it. Returns true if accepted: the text field has the new
// text. Returns false if cancelled, or if no input can come
bool vn_typeInPlace(__VN_Dialog *dialog, const VN_Irect &area);

// Lets the user type a value for a transformation, in its value field
void vn_typePanelValue(VN_Group *group, VN_Control *control);
