#pragma once

struct fcurve;
struct vn_DopeRow;

// Keys that the user drags in the zone, or scales with one of its edges

enum class vn_DopePart { NONE, INSIDE, LEFT_EDGE, RIGHT_EDGE };

// From the zone to its new frames. push: keys on the side where it goes make room; else those on the same frames give
// way. One step of the undo history
void vn_dopeMoveKeys(vn_DopePart dragged, int newStart, int newEnd, bool push);

void vn_dopeMoveLaterKeys(fcurve *fcv, float from, float offset); // seconds

// Switches what a row stands for on or off, for all times
void vn_dopeSwitch(const vn_DopeRow &row);

enum class vn_DopeState { OFF, ON, MIXED };
vn_DopeState vn_dopeState(const vn_DopeRow &row);
