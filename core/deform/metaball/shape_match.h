#pragma once

#include <string>
#include <vector>

#include "core/system/vector.h"

struct VN_MetaSystem;
struct __VN_Model;

// A system takes the shape of another one, ball by ball. Both lists are as long as the longer one: its last balls have
// partners that are none, which appear or disappear.
struct vn_ShapeBall {
    __VN_Model *model; // null: there is none
    VN_Vector place;   // in the box round the balls of its system, from 0 to 1
    int partner = -1;  // in the other list; -1 none yet
};

struct vn_ShapeMatch {
    VN_MetaSystem *system, *target;
    std::vector<vn_ShapeBall> balls, targets;
};

vn_ShapeMatch vn_metaShapeMatchCreate(VN_MetaSystem *system, VN_MetaSystem *target); // without pairs
void vn_metaShapePair(vn_ShapeMatch &match, int ball, int target);
void vn_metaShapeUnpair(vn_ShapeMatch &match, int ball);
void vn_metaShapeMatchAuto(vn_ShapeMatch &match, bool random); // who has no partner gets one, by their places
void vn_metaShapeMatchApply(vn_ShapeMatch &match);             // all are paired

std::string vn_metaShapeLabel(const __VN_Model *model, size_t width);
std::string vn_metaShapePairLabel(const vn_ShapeMatch &match, int ball);
