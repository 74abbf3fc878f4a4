#pragma once

struct VN_DbInfo;
struct VN_ElemDict;

// Of the camera of an open scene and that of one which joins it, during a load: the open one's stays, and has what was tied
// to the other
void vn_elemdictKeepCameras(VN_ElemDict *dict);

// VN_elemdictCheckSetupElem before a save into that database: setups that can't be read here keep their names, unless they are gone
// from there. Null: into any
void vn_nameSetups(VN_ElemDict *dict, const VN_DbInfo *db);
