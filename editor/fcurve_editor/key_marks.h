#pragma once

struct VN_Event;

// On the selected curves of the editor
void vn_fcurveSetAllKeyTags(int tag, int toggle);
void vn_fcurveSetAllKeyLocks(int lock, int toggle);
void vn_fcurveSetKeyTags(VN_Event *event, int tag, int toggle); // key under the mouse
void vn_fcurveSetKeyLocks(VN_Event *event, int lock, int toggle);
void VN_fcurveRectSetKeyTags(VN_Event *event, int button); // device 103 on, 102 off, 101 toggle
void vn_fcurveRectSetKeyLocks(VN_Event *event, int button);
