#pragma once

#include <memory>
#include <vector>

#include "core/kinematics/dynamics/articulated.h"

struct vn_MeshSurface;
struct __VN_Model;

// What stands for models where they touch, and where two of them do.

enum vn_ShapeKind { VN_SHAPE_PLANE, VN_SHAPE_BALL, VN_SHAPE_BOX, VN_SHAPE_MESH };

struct vn_Shape {
    vn_ShapeKind kind = VN_SHAPE_BALL;
    VN_Dvector place = {0, 0, 0}; // of its middle, in the axes of its mover; of a plane, any point on it
    vn_Matrix3 turn = {};         // from its own axes to those of its mover; a plane faces its Y axis
    VN_Dvector half = {0, 0, 0};  // sides of a box
    double radius = 0;            // about the middle
    std::shared_ptr<const vn_MeshSurface> mesh;
};

// The shape in the world, while its mover stands where it does
struct vn_Placed {
    const vn_Shape &shape;
    VN_Dvector place;
    vn_Matrix3 turn;
};

inline vn_Placed vn_placed(const vn_Shape &shape, const vn_Mover &mover)
{
    return {shape, mover.place + mover.turn * shape.place, mover.turn * shape.turn};
}

// Of a point: below 0 inside. normal: out of the shape. Beyond `reach` any larger distance will do
double vn_distance(const vn_Placed &shape, VN_Dvector point, double reach, VN_Dvector *normal);

struct vn_Touch {
    VN_Dvector point;  // halfway between the two surfaces
    VN_Dvector normal; // out of the second shape
    double gap;        // below 0 they are inside each other
};

// Places where the two are no farther apart than that, enough to hold one on the other: never more than 8
void vn_findTouches(const vn_Placed &a, const vn_Placed &b, double reach, std::vector<vn_Touch> &touches);
