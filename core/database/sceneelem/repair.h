#pragma once

struct VN_DbInfo;
struct VN_ElemDict;

// During a load that adds to an open scene: the open scene's camera stays, and gets the relations of the loaded one
void vn_elemdictKeepCameras(VN_ElemDict *dict);

// Does the work of VN_elemdictCheckSetupElem before a save into this database. Setups that can't be read here keep
// their names as long as their files exist. Null: any database
void vn_nameSetups(VN_ElemDict *dict, const VN_DbInfo *db);
