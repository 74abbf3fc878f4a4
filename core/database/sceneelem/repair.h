#pragma once

struct VN_ElemDict;

// Of the camera of an open scene and that of one which joins it, during a load: the open one's stays, and has what was tied
// to the other
void vn_elemdictKeepCameras(VN_ElemDict *dict);
