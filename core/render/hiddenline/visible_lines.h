#pragma once

#include <vector>

#include "core/system/vector.h"

class vn_LineScene;

struct vn_VisibleLine {
    VN_Fcoor2D from, to; // the picture is -1 to 1
};

// Finds the visible parts of a scene's drawn edges, and of the lines where its surfaces intersect. These lines are
// added to the scene
std::vector<vn_VisibleLine> vn_findVisibleLines(vn_LineScene *scene);
