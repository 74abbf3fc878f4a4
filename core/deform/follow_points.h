#pragma once

#include <string>

struct __VN_GrafNode;
struct __VN_Model;

// The points of a model move within its axes where a freeze or a moved centre gives these another place. What deforms the
// points there has to go along with its keys, and so has what lies on them, or the shape becomes another one.

// Before the points go through that matrix. What can't go along stays
void vn_followPoints(__VN_Model *model, const float change[4][4]);

void vn_saveFollowers(__VN_GrafNode *node); // for undo, before that

// What couldn't go along, as `the lattice of "jelly"`; empty: all can. freeze: VN_modelFreeze or one of its kin
std::string vn_cantFollowFreeze(__VN_Model *model, void (*freeze)(__VN_Model *));

// The same when the user moves the centre, by VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION. What works about the centre
// follows it then
std::string vn_cantFollowCentre(__VN_Model *model, int attribute);
constexpr int VN_ERR_DEFORMED_CENTRE = 124; // of VN_error: something can't
