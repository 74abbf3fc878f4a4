#pragma once

#include <initializer_list>
#include <memory>
#include <vector>

#include "core/geometry/mesh.h"

struct MeshDisposer {
    void operator()(VN_Mesh *mesh) const { VN_meshDispose(&mesh); }
};
using MeshPtr = std::unique_ptr<VN_Mesh, MeshDisposer>;

// Polygons by the numbers of their vertices, -1 in front of a hole
MeshPtr makeMesh(const std::vector<VN_Vector> &positions, const std::vector<std::vector<int>> &polygons);

MeshPtr makeCube();                      // from 0 0 0 to 1 1 1, six quadrilaterals that look outwards
MeshPtr makeGrid(int columns, int rows); // unit squares in the XY plane that look along +Z

// Edges that lack a polygon on one side, and corners that couldn't be linked to one; 0 without a mesh
int openEdges(const VN_Mesh *mesh);
