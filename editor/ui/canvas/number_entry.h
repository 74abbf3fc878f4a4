#pragma once

#include "core/system/vector.h"

struct __VN_Dialog;
struct VN_Control;
struct VN_Group;

// Numbers that the user types where they stand on the screen. A dialog of one text edit, known by its number, is laid
// over the place; the press that began it waits in the queue.

// 1 accepted: the text edit holds what was typed; 0 given up, or nobody can type
int vn_editInPlace(__VN_Dialog *dialog, const VN_Irect &place);

// The same without a press that waits: all that stands there is marked, and what is typed replaces it
int vn_replaceInPlace(__VN_Dialog *dialog, const VN_Irect &place);

// The value field of a transformation
void vn_typePanelValue(VN_Group *group, VN_Control *control);
