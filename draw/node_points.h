#pragma once

#include "core/model/model_types.h"

struct __VN_GrafNode;

// Calls the function for all points that stand for a node in the views, so that these can be framed on it. 1: there were some.
// ownMatrix 0 but for instances
int vn_grafnodeTraversePnts(__VN_GrafNode *node, VN_PointFunc callback, void **userData, int ownMatrix);
