#pragma once

#include <initializer_list>
#include <memory>
#include <vector>

#include "core/geometry/mesh.h"

struct MeshDisposer {
    void operator()(VN_Mesh *mesh) const { VN_meshDispose(&mesh); }
};
using MeshPtr = std::unique_ptr<VN_Mesh, MeshDisposer>;

// A mesh of polygons, given by the numbers of their vertices, with -1 before a hole
MeshPtr makeMesh(const std::vector<VN_Vector> &positions, const std::vector<std::vector<int>> &polygons);

MeshPtr makeBox(VN_Vector size = {1, 2, 3}); // from 0 0 0 to `size`, six quadrilaterals that look outwards
MeshPtr makeGrid(int columns, int rows);     // unit squares in the XY plane that look along +Z

// The number of edges without a polygon on one side, and of corners that couldn't be linked to an edge; 0 without a
// mesh
int openEdges(const VN_Mesh *mesh);
