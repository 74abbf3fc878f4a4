#pragma once

#include "core/model/model_types.h"

struct __VN_GrafNode;

// 1 a point was visited; ownMatrix 0 but for instances
int vn_grafnodeTraversePnts(__VN_GrafNode *node, VN_PointFunc callback, void **userData, int ownMatrix);
