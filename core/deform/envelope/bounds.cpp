/*
 * Sorts points in world space for one joint, using the models directly under that joint. The
 * constructor collects these models with the inverse of their world matrix, so the matrices must
 * be current by then, and meshes add a box and the planes of their polygons. Each test moves the
 * point into the space of one shape after another and combines the hits. Roles and scalings are
 * still read through the stored model pointers, so the models must outlive this object.
 */
#include "core/deform/envelope/bounds.h"

#include <algorithm>
#include <cmath>

#include "core/deform/envelope.h"
#include "core/deform/envelope/bone_motion.h"
#include "core/geometry/bound.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/model/placement.h"
#include "core/system/vector_operators.h"

static int groupOf(const __VN_Model *bound)
{
    switch (bound->role) {
    case VN_ALGO_CYLINDER_FORCING:
    case VN_ALGO_ELLIPSOID_FORCING:
    case VN_ALGO_MESHBOX_FORCING:
        return VN_ENVBND_FORCING;
    case VN_ALGO_CYLINDER_EXCLUDING:
    case VN_ALGO_ELLIPSOID_EXCLUDING:
    case VN_ALGO_MESHBOX_EXCLUDING:
        return VN_ENVBND_EXCLUDING;
    default:
        // Old boxes, cylinders and spheres end up here too. So would any unrelated model, which is
        // why the constructor asks vn_isAssignmentBound first.
        return VN_ENVBND_LIMITING;
    }
}

vn_JointBounds::vn_JointBounds(const __VN_Model *joint)
{
    for (const __VN_Model *son = joint->son; son; son = son->brother) {
        Bound bound = {son, vn_isAssignmentBound(son) ? groupOf(son) : -1, {}, {}, {}, {}};
        // A model without an inverse matrix is dropped completely: even a limiting one then
        // excludes nothing.
        if (bound.group < 0 || !vn_placementInverse(son->gmat, bound.fromWorld))
            continue;

        if (son->type == VN_MODELTYPE_MESH && son->definition) {
            auto *mesh = static_cast<VN_Mesh *>(son->definition);
            VN_Bound box = vn_emptyBound;
            for (int i = 0; i < mesh->nbVertices; ++i)
                vn_include(&box, mesh->vertices[i].position);
            bound.min = vn_lowOf(box);
            bound.max = vn_highOf(box);
            for (int i = 0; i < mesh->nbPolygons; ++i) {
                VN_Plane side = {{}, mesh->polygons[i].normal};
                VN_meshPolygonCentroid(mesh, i, &side.point);
                bound.sides.push_back(side);
            }
        }
        bounds.push_back(std::move(bound));
    }
}

bool vn_JointBounds::contains(const Bound &bound, const VN_Vector &world)
{
    // All shapes have a width of 1 in their own space.
    const VN_Vector p = vn_transformPoint(bound.fromWorld, world);
    const bool alongBone = std::abs(p.x) <= 0.5f;

    switch (bound.model->role) {
    case VN_ALGO_OLD_BOX:
        return alongBone && std::abs(p.y) <= 0.5f && std::abs(p.z) <= 0.5f;

    // The old cylinder and sphere stay round however they are scaled.
    case VN_ALGO_OLD_CYLINDER: {
        const VN_Vector &size = bound.model->scal;
        // Only the y scale sets the radius. With scal.y 4 and scal.z 2, a point at p.y 0 and p.z 1
        // gives hypot(0, 2) = 2, just within 4 / 2.
        return alongBone && std::hypot(p.y * size.y, p.z * size.z) <= std::abs(size.y) / 2;
    }
    case VN_ALGO_OLD_SPHERE: {
        const VN_Vector &size = bound.model->scal;
        return std::hypot(p.x * size.x, p.y * size.y, p.z * size.z) <= std::abs(size.x) / 2;
    }

    case VN_ALGO_CYLINDER_EXCLUDING:
    case VN_ALGO_CYLINDER_LIMITING:
    case VN_ALGO_CYLINDER_FORCING:
        return alongBone && std::hypot(p.y, p.z) <= 0.5f;
    case VN_ALGO_ELLIPSOID_EXCLUDING:
    case VN_ALGO_ELLIPSOID_LIMITING:
    case VN_ALGO_ELLIPSOID_FORCING:
        return std::hypot(p.x, p.y, p.z) <= 0.5f;

    default: {
        const VN_Vector &min = bound.min, &max = bound.max;
        // For a mesh without polygons this box decides alone, since all_of is true for an empty
        // list.
        if (p.x < min.x || p.x > max.x || p.y < min.y || p.y > max.y || p.z < min.z || p.z > max.z)
            return false;
        // The surface may look outwards or inwards.
        const auto ahead = [&p](const VN_Plane &side) { return dot(side.point - p, side.normal); };
        // The point must be on the same side of all planes, so a dent in the mesh also cuts off
        // space elsewhere.
        return std::ranges::all_of(bound.sides, [&](const VN_Plane &side) { return ahead(side) >= 0; }) ||
               std::ranges::all_of(bound.sides, [&](const VN_Plane &side) { return ahead(side) <= 0; });
    }
    }
}

vn_JointBounds::Answer vn_JointBounds::test(const VN_Vector &world) const
{
    bool limited = false, within = false, forced = false;
    for (const Bound &bound : bounds) {
        const bool inside = contains(bound, world);
        // Excluding wins over everything, whatever the order of the models.
        if (bound.group == VN_ENVBND_EXCLUDING && inside)
            return EXCLUDED;
        limited |= bound.group == VN_ENVBND_LIMITING;
        within |= bound.group == VN_ENVBND_LIMITING && inside;
        forced |= bound.group == VN_ENVBND_FORCING && inside;
    }
    // One limiting model around the point is enough, but outside all of them even a forcing model
    // doesn't help.
    return limited && !within ? EXCLUDED : forced ? FORCED : FREE;
}
