#pragma once

#include "core/model/transform.h"

struct fcurve;
struct VN_Fcvkey;

// What the mouse, or the numbers of a dialog, ask for in one pass of a transformation. A command that transforms something
// while buttons are held goes like this:
//
//     Dragging dragging(view);
//     HeldButtons held = vn_heldButtons();
//     do {
//         int goOn = 1;
//         const int absolute = vn_scaleStep(group, held, &factors, &goOn);
//         if (!goOn)
//             return; // given up in the dialog
//         ... transform by it, draw
//     } while ((held = vn_heldButtons()).any());
//
// The buttons are asked once a pass, so what the pointer did before the release still counts.

struct HeldButtons {
    bool left, middle, right;
    bool any() const { return left || middle || right; }
};

// The screen directions that a drag follows, by the buttons that began it
enum : int { DRAG_ACROSS = 1, DRAG_UP = 2, DRAG_FREELY = DRAG_ACROSS | DRAG_UP };

// Of a whole curve or of its marked keys; x is time (factors, or frames to go), y the value. False: nothing moved
bool vn_scaleKeys(fcurve *curve, const VN_Vector &factors, bool markedOnly);
bool vn_moveKeys(fcurve *curve, const VN_Vector &delta, bool markedOnly);

void vn_scaleSlopes(VN_Fcvkey &key, float inTime, float inValue); // those that the user set
