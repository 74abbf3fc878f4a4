#pragma once

struct VN_Event;

// Tag and lock keys of the selected curves in the f-curve editor
void vn_fcurveSetAllKeyTags(int tag, int toggle);
void vn_fcurveSetAllKeyLocks(int lock, int toggle);
void vn_fcurveSetKeyTags(VN_Event *event, int tag, int toggle); // the key under the pointer
void vn_fcurveSetKeyLocks(VN_Event *event, int lock, int toggle);
void VN_fcurveRectSetKeyTags(VN_Event *event, int button); // button: left sets, middle removes, right toggles
void vn_fcurveRectSetKeyLocks(VN_Event *event, int button);
