#pragma once

struct fcurve;
struct VN_Fcvkey;
struct vn_DopeRow;

// Edits of the keys in the zone, which the user drags, or scales with one of the zone's edges

enum class vn_DopePart { NONE, INSIDE, LEFT_EDGE, RIGHT_EDGE };

// Moves the keys of the zone to its new frames, as one undo step. push: keys on the side to which the zone moves make
// room; otherwise moved keys replace those on the same frames
void vn_dopeMoveKeys(vn_DopePart dragged, int newStart, int newEnd, bool push);

// Keys can lie between frames, for instance after "Timing". They belong to the frame that shows them
void vn_dopeClearKeys(fcurve *fcv, int first, int end, bool onlyLinked); // frames; not `end` itself
void vn_dopeMoveLaterKeys(fcurve *fcv, int first, float offset);         // first: a frame; offset: in seconds
void vn_dopeSnapKey(VN_Fcvkey *key); // moves the key to its frame, if keys of the dope sheet snap to frames

// Switches all relations of a row on or off, for all frames
void vn_dopeSwitch(const vn_DopeRow &row);

enum class vn_DopeState { OFF, ON, MIXED };
vn_DopeState vn_dopeState(const vn_DopeRow &row);
