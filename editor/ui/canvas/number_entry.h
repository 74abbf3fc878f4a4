#pragma once

#include "core/system/vector.h"

struct __VN_Dialog;
struct VN_Control;
struct VN_Group;

// Numbers that the user types where they stand on the screen. A dialog of one text edit, known by its number, is laid
// over the place. All that stands there is marked, and what is typed replaces it.
// 1 accepted: the text edit holds what was typed; 0 given up, or nobody can type
int vn_replaceInPlace(__VN_Dialog *dialog, const VN_Irect &place);

// The value field of a transformation
void vn_typePanelValue(VN_Group *group, VN_Control *control);
