#pragma once

struct VN_Control;
struct VN_Group;

// The user types into the value field of a transformation; the press that began it waits in the queue. 0: the dialog that
// takes the keys is missing
int vn_typePanelValue(VN_Group *group, VN_Control *control);
