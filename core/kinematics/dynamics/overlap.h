#pragma once

#include <memory>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/kinematics/constraint/polygon_boxes.h"
#include "core/system/vector_operators.h"

// The part of a body's surface that is inside an obstacle.

// A plane with the solid behind it
struct vn_Side {
    VN_Vector point, normal;
};

// A rough description of a polygon, for a quick first comparison
struct vn_Facet {
    VN_Vector centre;
    float radius;     // of the sphere around it
    VN_Vector normal; // 0: it is too narrow to have a reliable one
};

// A shape that represents models in contacts
struct vn_ContactShape {
    vn_MeshPtr mesh;                 // null: the model has no surface, or the shape is an infinite plane
    std::vector<vn_Side> sides = {}; // only of shapes that are known to be convex

    // Made when needed; all polygons are flat from then on
    std::unique_ptr<vn_PolygonBoxes> boxes = {};
    std::vector<vn_Facet> facets = {}; // one for each polygon
    float largest = 0;                 // radius of a facet
    float size = 0;                    // greatest distance from the origin
    bool isOpen = false;               // the surface encloses no volume, such as a card
    bool wasInsideOut = false;         // its polygons have been turned round
};
// Both take over the mesh
vn_ContactShape vn_convexShape(VN_Mesh *mesh);
vn_ContactShape vn_surfaceShape(VN_Mesh *mesh); // of any form, also null

struct vn_PlacedShape {
    vn_ContactShape *shape;
    float matrix[4][4]; // to the world
};

// Computes a matrix from the axes of one shape to those of another. False: `to` is scaled to 0 along an axis
bool vn_placeBetween(const vn_PlacedShape &from, const vn_PlacedShape &to, float matrix[4][4]);

// All in the axes of the surface
struct vn_Overlap {
    std::vector<VN_Vector> corners; // empty: they don't touch
    // Sum of the polygons' normals, each as long as twice the polygon's area. Of an open surface, whose sum may point
    // anywhere: a vector into the obstacle
    VN_Vector area = {};
};

// tolerance: closer points count as one
vn_Overlap vn_overlapOf(const vn_PlacedShape &surface, const vn_PlacedShape &obstacle, float tolerance);

// The same by a boolean operation, which is slow
vn_Overlap vn_intersect(const vn_PlacedShape &surface, const vn_PlacedShape &obstacle);

inline VN_Vector vn_meanOf(const std::vector<VN_Vector> &positions)
{
    VN_Vector sum = {};
    for (const VN_Vector &position : positions)
        sum += position;
    return sum * float(1.0 / double(positions.size()));
}
