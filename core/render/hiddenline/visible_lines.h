#pragma once

#include <vector>

#include "core/system/vector.h"

class vn_LineScene;

struct vn_VisibleLine {
    VN_Fcoor2D from, to; // -1 to 1 is the picture
};

// What is seen of a scene's drawn edges, and of the lines in which its surfaces go through each other. May add to the scene
std::vector<vn_VisibleLine> vn_findVisibleLines(vn_LineScene *scene);
