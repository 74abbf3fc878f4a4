#pragma once

#include <memory>
#include <stdint.h>
#include <utility>
#include <vector>

#include "core/kinematics/dynamics/matrix3.h"

struct __VN_Model;

// The surface of a model, for distances: its triangles in a bounding volume hierarchy. Made once for a simulation, as long
// as the geometry stays the same.

struct vn_MeshSurface {
    std::vector<VN_Dvector> points; // corners of the triangles, in the model's axes, scaled
    std::vector<std::pair<int32_t, int32_t>>
        edges; // sharp ones, so long that something fits between their ends

    // Of a point in the same axes; below 0 inside a closed surface. Beyond `reach` any larger distance will do
    double distance(VN_Dvector point, double reach, VN_Dvector *normal) const;

    struct Triangle {
        int32_t corner[3];
        VN_Dvector normal;
        VN_Dvector edge[3]; // normals of the edges behind the corners: sums of those of their triangles
    };
    struct Node {
        VN_Dvector min, max;
        int32_t first, count; // triangles; count 0: two nodes, this and the next
    };
    std::vector<Triangle> triangles;
    std::vector<VN_Dvector> cornerNormals;
    std::vector<Node> nodes;
};

std::shared_ptr<const vn_MeshSurface> vn_meshSurface(__VN_Model *model); // null: it has no surface
void vn_meshSurfacesForget();                                            // after a run
