#pragma once

#include <memory>
#include <stdint.h>
#include <vector>

#include "core/geometry/mesh_changes.h"

struct __VN_GrafNode;
struct __VN_Grafport;

// What the views show, as numbers: when one changes, they are drawn again, whether somebody has asked for it or not.

struct vn_SeenNode {
    __VN_GrafNode *node;
    int32_t selected;
    uint64_t looks, tags; // tags: of the points of a selected model

    // Of a mesh, which tells itself where it has changed
    uint64_t shape = 0;           // vn_meshState
    vn_Numbers taggedPoints = {}; // of a selected one

    bool operator==(const vn_SeenNode &other) const
    {
        return node == other.node && selected == other.selected && looks == other.looks &&
               tags == other.tags && shape == other.shape;
    }
};

struct vn_SeenView {
    const __VN_Grafport *view;
    uint64_t looks;

    bool operator==(const vn_SeenView &) const = default;
};

struct vn_Seen {
    uint64_t rest = 0; // settings, materials, f-curves
    std::vector<vn_SeenView> views;
    std::vector<vn_SeenNode> nodes; // of the scene

    bool operator==(const vn_Seen &) const = default;
};

vn_Seen vn_seenNow();                            // in all active views
uint64_t vn_seenTags(const __VN_GrafNode &node); // as if it were selected
