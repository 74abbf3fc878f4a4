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
void vn_showPart(VN_ShownPart part, int on);
// For parts that are to be transformed: shows a part that the user has hidden. needed false: hides it again, unless the
// user has chosen to show it meanwhile
void vn_showWhileNeeded(VN_ShownPart part, bool needed);
