#pragma once

#include <functional>

struct __VN_Grafport;

// Returns the first of `count` pieces, counted from 0, that touches the pixels round the pointer; -1: none. Calls
// draw(piece) in the order of the pieces; `matrix` places them in the world of the view.
int vn_pickPiece(__VN_Grafport *view, const float matrix[4][4], int count,
                 const std::function<void(int piece)> &draw);
