#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/gl/matrix.h"

struct __VN_GrafNode;
struct __VN_Grafport;
struct vn_Seen;

// A new selection or an undo changes little of a view: only the parts are drawn in which the nodes lie that look different now,
// or lay before. They come out as a complete drawing would show them.

// Right after the view was drawn, into both buffers alike. null: it may show something else by now
void vn_keepPicture(__VN_Grafport *view, std::shared_ptr<const vn_Seen> seen);

// False: more has changed, or nobody knows where; all of it has to be drawn. onlyPoints: also if it is more than points of large
// meshes
bool vn_redrawParts(__VN_Grafport *view, std::shared_ptr<const vn_Seen> seen, bool onlyPoints = false);

// Rows of a shaded view, each with the nodes that reach into them
void vn_refreshShadedParts(__VN_Grafport *view, const std::vector<gl::Box> &parts,
                           const std::function<std::vector<__VN_GrafNode *>(const gl::Box &)> &nodesIn);
