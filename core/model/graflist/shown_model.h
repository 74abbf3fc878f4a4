#pragma once

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;

// Which parts of a model the views show.

bool vn_modelHasSurface(const __VN_Model *model);
int vn_modelShowsLines(const __VN_Model *model); // 0: the user has hidden lines of models of this kind
bool vn_isControlVolume(const __VN_Model *model); // of an envelope: it shapes other models

// Finds the materials and the texture of a model, its own or inherited; an instance may also get those of its master.
// There is at least one material; `texture` may be null. All are borrowed
void VN_findMatInfo(__VN_Model *model, __VN_Material ***materials, int *count, __VN_LclMap **texture);
