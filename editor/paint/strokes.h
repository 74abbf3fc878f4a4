#pragma once

#include <functional>

#include "editor/paint/tools.h"

// What all brushes share: following the pointer, and visiting the pixels of a dab

struct vn_StrokeKind {
    int spacing = 1;     // between dabs, in pixels
    bool goesOn = false; // also while the pointer rests
    bool isOnce = false; // a single dab
    double pause = 0;    // seconds between dabs
};
void vn_paintStroke(const vn_StrokeKind &kind, const std::function<void(int, int)> &dab); // one undo step

// Visits the pixels around (x, y) that tools may change, with the square of their distance. reach: the largest such
// square. Returns false if there are no pixels.
template <class Visit>
bool vn_paintEachInReach(int x, int y, int reach, Visit visit)
{
    const vn_PaintArea dab =
        vn_PaintArea{x, y, x, y}.widened(vn_paintSession->radius).within(vn_paintAllowedArea());
    bool isAny = false;
    for (int row = dab.y0; row <= dab.y1; ++row)
        for (int column = dab.x0; column <= dab.x1; ++column)
            if (const int dx = column - x, dy = row - y; dx * dx + dy * dy <= reach) {
                visit(column, row, dx * dx + dy * dy);
                isAny = true;
            }
    return isAny;
}
