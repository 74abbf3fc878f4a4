#pragma once

#include <memory>
#include <stdint.h>
#include <vector>

#include "core/geometry/boolean/boxes.h"
#include "core/system/vector.h"

struct VN_Mesh;

struct vn_BoolTriangle {
    int32_t vertex[3]; // turning left seen from outside
    int32_t polygon;
};

// One operand of a boolean, cut into triangles
struct vn_BoolSolid {
    const VN_Mesh *mesh = nullptr;
    std::vector<VN_Dvector> places;   // of the mesh's vertices, in the first operand's space
    std::vector<int32_t> standsFor;   // of each vertex; seams whose two sides only touch have one vertex here
    std::vector<VN_Dvector> turned;   // places as the crossings see them: no direction is special there
    std::vector<VN_Dvector> outwards; // mean normal at each vertex, as turned
    std::vector<vn_BoolTriangle> triangles;
    std::vector<VN_Dvector> normals;     // of the triangles, unit or zero, as turned
    std::vector<uint32_t> firstTriangle; // of each polygon, and the end
    std::unique_ptr<vn_BoolBoxes> boxes; // of the triangles, as turned
    bool mirrored = false;               // by its matrix: the triangles turn against the polygons
    bool closed = false;
    bool insideOut = false; // closed, and looks inwards: all that is around it counts as its inside

    // Reads the polygons; the matrix may be null. Vertices that aren't there end a polygon's part in it
    void read(const VN_Mesh *source, const float matrix[4][4]);

    bool isClosed() const; // polygons on both sides of each edge

    // When places and standsFor are settled
    void prepare(VN_Dvector centre, double tolerance);

    // For open ones: whether a place, as turned, is nearer to their inside
    bool isBehind(VN_Dvector place) const;
};
