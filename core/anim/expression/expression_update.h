#pragma once

#include <stdint.h>

#include <vector>

struct VN_RelList;
struct VN_UpdNode;

// What the sort of a scene has to do for expressions, so that a frame only runs them

void vn_exprBindNode(VN_UpdNode *node); // looks up what the expression reads and drives

// The expressions that drive an element, between two places in its relations: each behind those that drive what it reads
struct vn_ExprRun {
    int32_t first;      // relation
    bool readsOwnPlace; // in the world: the element's matrices must be right by then
    bool isAboutTurns;  // it drives or reads the rotation of the model itself
};
std::vector<vn_ExprRun> vn_exprOrder(const VN_RelList *relations, int first, int end, int chapter, int index);
