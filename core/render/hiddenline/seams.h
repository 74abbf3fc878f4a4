#pragma once

#include <vector>

struct VN_Mesh;

// Two border edges of a mesh with the same position and opposite directions, given by their numbers. Meshes with sharp
// edges often consist of faces with vertices of their own: borders between such faces aren't outlines
struct vn_Seam {
    int edge, other;
};

std::vector<vn_Seam> vn_findSeams(const VN_Mesh *mesh);
