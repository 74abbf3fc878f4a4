#pragma once

#include "core/model/transform/transform_keys.h"

enum VN_SelectMode : int32_t;
struct __VN_Model;
struct VN_Vector;

// Converts a position from the axes in which VN_displayModelTrans shows it to the world, and moves a model to such a
// position
VN_Vector vn_shownPositionInWorld(const __VN_Model *model, const VN_Vector &shown);
void vn_modelMoveToShown(__VN_Model *model, const VN_Vector &shown, VN_SelectMode mode, int centre);

// From the model's own space to the one in which the user enters positions of its points
void vn_matrixToShownAxes(const __VN_Model *model, float out[4][4]);
