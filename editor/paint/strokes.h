#pragma once

#include <functional>

#include "editor/paint/tools.h"

// What the brushes share: the way of the pointer, and the pixels of a dab.

struct vn_StrokeKind {
    int spacing = 1;     // of the dabs between two places of the pointer
    bool goesOn = false; // while the pointer rests
    bool isOnce = false; // one dab
    double pause = 0;    // seconds between dabs
};
void vn_paintStroke(const vn_StrokeKind &kind, const std::function<void(int, int)> &dab); // one step to undo

// Visits the pixels round a place that tools may change, with the square of their distance. reach: the largest of these.
// False: there are none
template <class Visit>
bool vn_paintEachInReach(int x, int y, int reach, Visit visit)
{
    const vn_PaintArea dab =
        vn_PaintArea{x, y, x, y}.widened(vn_paintSession->radius).within(vn_paintAllowed());
    bool isAny = false;
    for (int row = dab.y0; row <= dab.y1; ++row)
        for (int column = dab.x0; column <= dab.x1; ++column)
            if (const int dx = column - x, dy = row - y; dx * dx + dy * dy <= reach) {
                visit(column, row, dx * dx + dy * dy);
                isAny = true;
            }
    return isAny;
}
