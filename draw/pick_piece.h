#pragma once

#include <functional>

struct __VN_Grafport;

// The first of `count` pieces, from 0, that touches the pixels round the pointer; -1 = none. draw(piece) is called in
// their order, in the world of the view after `matrix`.
int vn_pickPiece(__VN_Grafport *view, const float matrix[4][4], int count,
                 const std::function<void(int piece)> &draw);
