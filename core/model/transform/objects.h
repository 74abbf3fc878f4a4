#pragma once

#include "core/model/transform/transform_keys.h"

enum VN_SelectMode : int32_t;
struct __VN_Model;
struct VN_Vector;

// A place as VN_displayModelTrans shows it, in the world; and the model there
VN_Vector vn_shownPlaceInWorld(const __VN_Model *model, const VN_Vector &shown);
void vn_modelMoveToShown(__VN_Model *model, const VN_Vector &shown, VN_SelectMode mode, int centre);

// From the model's own space to the one in which the user gives the places of its points
void vn_matrixToShownAxes(const __VN_Model *model, float out[4][4]);
