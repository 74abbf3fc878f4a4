#pragma once

#include <string>
#include <vector>

#include "core/system/vector.h"

struct VN_MetaSystem;
struct __VN_Model;

// Gives a system the shape of another one, ball by ball. Both lists have the length of the longer one. Entries without
// a model fill the shorter list: their partners appear or disappear.
struct vn_ShapeBall {
    __VN_Model *model; // null: fills the list
    VN_Vector position; // in the bounding box of its system's balls, from 0 to 1
    int partner = -1;  // index in the other list; -1: none yet
};

struct vn_ShapeMatch {
    VN_MetaSystem *system, *target;
    std::vector<vn_ShapeBall> balls, targets;
};

vn_ShapeMatch vn_metaShapeMatchCreate(VN_MetaSystem *system, VN_MetaSystem *target); // without partners
void vn_metaShapePair(vn_ShapeMatch &match, int ball, int target);
void vn_metaShapeUnpair(vn_ShapeMatch &match, int ball);
void vn_metaShapeMatchAuto(vn_ShapeMatch &match, bool random); // pairs the rest, by position or at random
void vn_metaShapeMatchApply(vn_ShapeMatch &match);             // all balls must have partners

std::string vn_metaShapeLabel(const __VN_Model *model, size_t width);
std::string vn_metaShapePairLabel(const vn_ShapeMatch &match, int ball);
