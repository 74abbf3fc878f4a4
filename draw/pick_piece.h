#pragma once

#include <functional>

struct __VN_Grafport;

// Returns the piece nearest to the pointer, of `count` pieces counted from 0; -1: there is none within a few pixels.
// Calls draw(piece) for all pieces, and again for those near the pointer; `matrix` places them in the world of the
// view.
int vn_pickPiece(__VN_Grafport *view, const float matrix[4][4], int count,
                 const std::function<void(int piece)> &draw);
