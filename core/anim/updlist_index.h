#pragma once

#include <vector>

#include "core/anim/updlist.h"

// Where the nodes of an object stand in a list, and what one evaluation notes on them. A list has one index, and drops
// it when nodes come or go.
struct VN_UpdIndex {
    std::vector<int32_t> byObject;    // nodes in order of their objects; filled by VN_edFindUpdateNode
    std::vector<int32_t> matrices;    // by element of MODELS: its last VN_UPD_MODEL_MATRICES, -1 none
    std::vector<char> held;           // by element of MODELS: a position constraint is in the list
    std::vector<char> fatherMoved;    // by node: the model's father has moved and left it to this node
    std::vector<VN_UpdPostInfo> post; // by element of MODELS: what its VN_UPD_END_OF_GEOMETRY has to do
};

VN_UpdIndex *vn_updlistIndex(VN_UpdList *list); // made when missing
void vn_updlistDropIndex(VN_UpdList *list);
