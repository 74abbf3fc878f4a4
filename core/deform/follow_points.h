#pragma once

#include <string>

struct __VN_GrafNode;
struct __VN_Model;

// When a freeze or a moved centre changes the points within a model's axes, the deformers of these points must change
// in the same way, and so must their keys and all models that lie on the points. Otherwise the shape would change.

// Transforms everything that depends on the model's points. Call it before the points are transformed by the same
// matrix. Deformers that can't follow stay as they are
void vn_followPoints(__VN_Model *model, const float change[4][4]);

void vn_saveFollowers(__VN_GrafNode *node); // saves them for undo; call it before vn_followPoints

// The first thing that couldn't follow, such as `the lattice of "jelly"`; empty: all can. freeze: VN_modelFreeze or one
// of its variants
std::string vn_cantFollowFreeze(__VN_Model *model, void (*freeze)(__VN_Model *));

// The same for a centre that the user moves. attribute: VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION
std::string vn_cantFollowCentre(__VN_Model *model, int attribute);
constexpr int VN_ERR_DEFORMED_CENTRE = 124; // code for VN_error: something can't follow
