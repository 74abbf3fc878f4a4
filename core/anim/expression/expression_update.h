#pragma once

#include <stdint.h>

#include <vector>

struct VN_ElemDict;
struct VN_RelList;
struct VN_UpdNode;

// What sorting a scene prepares for expressions, so that frames only have to run them

void vn_exprBindNode(VN_ElemDict *dict, VN_UpdNode *node); // looks up what the expression reads and drives

// Consecutive expressions that drive an element, between two positions in its relations. Each comes after those that
// drive what it reads
struct vn_ExprRun {
    int32_t first;         // index of the first relation
    bool readsOwnPosition; // in the world, so the element's matrices have to be up to date
    bool isAboutTurns;     // drives or reads the rotation of the model itself
};
std::vector<vn_ExprRun> vn_exprOrder(const VN_RelList *relations, int first, int end, int chapter, int index);
