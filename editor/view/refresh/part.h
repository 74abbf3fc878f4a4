#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/gl/matrix.h"

struct __VN_GrafNode;
struct __VN_Grafport;
struct vn_ShownState;

// Most changes concern a small part of a view, such as a new selection. Only the parts are redrawn that show changed
// nodes, or showed them before. The result is the same as that of a complete drawing.

// Call right after the view was drawn into both buffers. seen null: the contents may have changed since then
void vn_keepPicture(__VN_Grafport *view, std::shared_ptr<const vn_ShownState> seen);

// Returns false if the whole view has to be drawn: more has changed, or the changed parts are unknown. onlyPoints:
// false also for any change other than points of large meshes
bool vn_redrawParts(__VN_Grafport *view, std::shared_ptr<const vn_ShownState> seen, bool onlyPoints = false);

// Redraws parts of a shaded view. nodesIn returns the nodes that reach into a part.
void vn_refreshShadedParts(__VN_Grafport *view, const std::vector<gl::Box> &parts,
                           const std::function<std::vector<__VN_GrafNode *>(const gl::Box &)> &nodesIn);
