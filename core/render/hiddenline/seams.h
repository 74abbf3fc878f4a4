#pragma once

#include <vector>

struct VN_Mesh;

// Two borders of a mesh, edges by number, that run in the same place the opposite way. Sharp-edged meshes often consist of
// faces that have their points for themselves: where they meet, they are outlines of nothing
struct vn_Seam {
    int edge, other;
};

std::vector<vn_Seam> vn_findSeams(const VN_Mesh *mesh);
