#pragma once

struct __VN_Model;

// Keys of shapes, clusters and lattices move the points of a model in each evaluation. Points that the user has moved
// since then stay until another frame is shown, or until the keys give something else at this frame. So other commands
// may come before "Save Key". Rendered films only show what the keys give.

void vn_keepUnkeyedPoints(__VN_Model *model);                  // call it after the user has moved them
bool vn_hasUnkeyedPoints(const __VN_Model *model, float time); // true: the keys must leave them alone
