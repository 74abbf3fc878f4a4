#pragma once

#include "core/model/model_types.h"

struct __VN_GrafNode;

// Calls the function for all points that a node shows in the views, so that a view can be framed on them. Returns 1 if
// there were any. ownMatrix: pass 0, except for instances
int vn_grafnodeTraversePnts(__VN_GrafNode *node, VN_PointFunc callback, void **userData, int ownMatrix);

// The same with ownMatrix 0, but symbols, such as the cross of a null, reach at most symbolReach units to each side.
int vn_traversePntsWithin(__VN_GrafNode *node, VN_PointFunc callback, void **userData, float symbolReach);

// Calls the function for points that enclose what a node shows. They are far fewer than all points of a large mesh.
int vn_traverseBoundsWithin(__VN_GrafNode *node, VN_PointFunc callback, void **userData, float symbolReach);
