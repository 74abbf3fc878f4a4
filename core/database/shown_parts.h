#pragma once

#include <stdint.h>

// The parts of the scene that views can draw: the entries of the Show menu, in their order
enum VN_ShownPart : int32_t {
    VN_SHOWN_POINTS,
    VN_SHOWN_LINES,
    VN_SHOWN_CENTRES,
    VN_SHOWN_NULLS,
    VN_SHOWN_NORMALS,
    VN_SHOWN_TAGS,
    VN_SHOWN_LINKS,
    VN_SHOWN_CONES,
    VN_SHOWN_LATTICES,
    VN_SHOWN_POLYGONS,
    VN_SHOWN_EDGES,
    VN_SHOWN_SURFACES,
    VN_SHOWN_SKELETONS,
    VN_SHOWN_CONTROLS,
    VN_SHOWN_MODIFIED_AREAS,
    VN_SHOWN_UNSELECTED_POINTS,
    VN_SHOWN_UNSELECTED_LINES,
    VN_SHOWN_UNSELECTED_TAGS,
    VN_SHOWN_UNSELECTED_CONES,
    VN_SHOWN_PARTS
};

void vn_showPart(VN_ShownPart part, int on); // also changes the check mark in the menu
int vn_isShown(VN_ShownPart part);
const char *vn_showCommand(VN_ShownPart part); // the command of the menu entry
