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

int vn_isShown(VN_ShownPart part);
void vn_setPartShown(VN_ShownPart part, int on);

// Tags and centres are also shown while they are what the mouse transforms. Call it when VN_glbManip.target has changed
void vn_showTarget();
int vn_isShownByChoice(VN_ShownPart part); // regardless of that: what menus mark and setups keep
