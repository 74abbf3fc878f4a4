#pragma once

#include "core/kinematics/algo_type.h"

struct __VN_Model;

void VN_envJntAssBoundCreate(__VN_Model *joint, VN_AlgoType kind, int recursive); // as long as the bone
void VN_envJntAssBoundDraw(__VN_Model *bound);
void VN_envJntAreaLimDraw(__VN_Model *joint); // where its bone begins and ends to be stiff
