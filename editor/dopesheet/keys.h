#pragma once

struct fcurve;
struct vn_DopeRow;

// Edits of the keys in the zone, which the user drags, or scales with one of the zone's edges

enum class vn_DopePart { NONE, INSIDE, LEFT_EDGE, RIGHT_EDGE };

// Moves the keys of the zone to its new frames, as one undo step. push: keys on the side to which the zone moves make
// room; otherwise moved keys replace those on the same frames
void vn_dopeMoveKeys(vn_DopePart dragged, int newStart, int newEnd, bool push);

void vn_dopeMoveLaterKeys(fcurve *fcv, float from, float offset); // from, offset: in seconds

// Switches all relations of a row on or off, for all frames
void vn_dopeSwitch(const vn_DopeRow &row);

enum class vn_DopeState { OFF, ON, MIXED };
vn_DopeState vn_dopeState(const vn_DopeRow &row);
