#pragma once

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;

// What the views show of a model.

int vn_modelHasSurface(const __VN_Model *model);
int vn_modelShowsLines(const __VN_Model *model); // 0: the show flags hide it
int vn_isControl(const __VN_Model *model);       // 1: a bound of an envelope, which only shapes others

// Its materials and texture, or those that it inherits; of an instance also the master's. At least one material; texture may be
// null. All are borrowed
void VN_findMatInfo(__VN_Model *model, __VN_Material ***materials, int *count, __VN_LclMap **texture);
