#pragma once

#include <memory>
#include <stdint.h>
#include <vector>

#include "core/geometry/mesh_changes.h"

struct __VN_GrafNode;
struct __VN_Grafport;

// Hash values of all that the views show. When one changes, the views are drawn again, even without a request.

struct vn_ShownNode {
    __VN_GrafNode *node;
    int32_t selected;
    uint64_t looks, tags; // tags: of the points of a selected model

    // Meshes record their own changes
    uint64_t shape = 0;           // vn_meshState
    vn_Numbers taggedPoints = {}; // if selected

    bool operator==(const vn_ShownNode &other) const
    {
        return node == other.node && selected == other.selected && looks == other.looks &&
               tags == other.tags && shape == other.shape;
    }
};

struct vn_ShownView {
    const __VN_Grafport *view;
    uint64_t looks;

    bool operator==(const vn_ShownView &) const = default;
};

struct vn_ShownState {
    uint64_t rest = 0; // settings and materials
    std::vector<vn_ShownView> views;
    std::vector<vn_ShownNode> nodes; // of the scene

    bool operator==(const vn_ShownState &) const = default;
};

vn_ShownState vn_shownState(); // for all active views
// Of the tags that a selected node shows; 0: tags are hidden
uint64_t vn_hashOfTags(const __VN_GrafNode &node);
