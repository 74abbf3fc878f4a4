#pragma once

#include "core/geometry/bound.h"

struct __VN_Model;

// The bounding box of a model's render vertices, in the model's own space
VN_Bound vn_renderBox(const __VN_Model *model);
