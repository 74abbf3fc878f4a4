#pragma once

class vn_Crossing;
class vn_CutShape;
struct vn_BoolSolid;

// Adds the polygons of one solid, whole or cut, that lie inside the other one or outside of it; reversed: each turned round.
// The solids are the first sources of the shape, and the crossing's new vertices stand in it
void vn_keepPolygons(vn_CutShape &shape, const vn_Crossing &crossing, const vn_BoolSolid (&solids)[2],
                     int side, bool inside, bool reversed);
