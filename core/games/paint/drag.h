#pragma once

#include <utility>

// What the tools share that follow the pointer over the picture

// The pixel of the picture that is nearest to the pointer, by the grid where that is asked for
std::pair<int, int> vn_paintPlace();

// The same with the shift key: as far in both directions from where the drag began
std::pair<int, int> vn_paintPlaceOfSquare(int startX, int startY);

bool vn_paintCtrl(); // held
