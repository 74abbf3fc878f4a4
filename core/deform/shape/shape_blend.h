#pragma once

struct __VN_Model;

// 1: this geometry has the same points as a shape of the model, so that they can be blended
int vn_shapeFits(const __VN_Model *model, const void *geometry, int shape);
