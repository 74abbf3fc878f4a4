// Contacts of a body's box with spheres and planes.

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"

int vn_dynaObstacleSphereContact(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                                 int addPoint, VN_SurfOfContact *record)
{
    // Converts the sphere's centre to the axes of the shape
    const vn_BoundingSphere sphere(obstacle);
    VN_Vector centre = vn_pointToModel(chain, vn_pointToWorld(obstacle, sphere.centre));
    if (vn_isRootOfJoints(chain)) {
        centre = vn_chainToBody(body, centre - body->jntVars->chnpos);
        if (shape) {
            const __VN_Model *first = vn_bodyOfJoint(body);
            centre = vn_turned<4>(first->mrot, centre - first->trans);
            if (shape != first)
                centre = vn_pointToModel(shape, vn_pointToWorld(first, centre));
        }
    } else if (shape && shape != chain) {
        centre = vn_pointToModel(shape, vn_pointToWorld(chain, centre));
    }

    const __VN_Model *boxed = shape ? shape : body;
    const vn_ScaledBox box(boxed);
    VN_Vector offset, angles;
    if (!vn_sphereMeetsBox(centre, sphere.radius, box, &offset, &angles))
        return 0;

    const VN_Vector direction = vn_directionToModel(obstacle, vn_directionToWorld(boxed, offset));
    if (addPoint)
        vn_dynaContactAddPoint(vn_pointToModel(body, vn_pointToWorld(obstacle, sphere.centre + direction)),
                               shape && shape->phyProps ? shape : body, record);
    record->normal = record->obstacleAxis = direction;
    record->area = 0;
    record->depth = vn_depthInBox(centre, offset, box);
    vn_dynaSetContactNormal(direction, record);
    return 1;
}

int vn_dynaBoxPlaneContact(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                           int addPoint, VN_SurfOfContact *record)
{
    if (record->obstacleKind != VN_OBSTACLE_PLANE)
        return 0;

    const __VN_Model *axes = vn_axesOfChain(chain);
    const float height = vn_ScaledBox(obstacle).max.y;
    // Parts of a chain on the ground shake each other. Speeds that gravity soon cancels don't end the contact.
    const __VN_DynaChnVars *vars = vn_isRootOfJoints(chain) ? chain->chnVars : nullptr;
    const float shaking = vars ? 0.3f * length(vars->gravity) * vars->deltat : 0;
    const float radius = vn_BoundingSphere(shape ? shape : body).radius;
    // Less for small bodies, or they rest at an angle
    const double tolerance = 0.05 * fminf(1, radius * radius);
    int count = 0;
    VN_Vector sum = {};
    record->depth = 0;
    for (const auto &[x, y, z] : vn_boxCorners) {
        const VN_Vector point = vn_boxCorner(chain, shape, body, x, y, z),
                        position = vn_pointToModel(obstacle, vn_bodyToWorld(chain, body, point));
        if (!(double(position.y) <= height + tolerance))
            continue;
        VN_Vector speed;
        vn_dynaLinearSpeedCompute(body, vn_bodyToChain(body, point), &speed);
        // By rounding, the corners of a resting or sliding body move up and down a little, more so if it is fast or if
        // its origin is far away.
        const float rounding = 1e-3f + 1e-5f * length(speed) + 1e-6f * length(body->kineInfo->v) + shaking;
        const VN_Vector ground = vn_motionOf(obstacle, vn_pointToWorld(obstacle, position)).v;
        if (!(vn_directionToModel(obstacle, vn_directionToWorld(axes, speed) - ground).y <= rounding))
            continue;

        ++count;
        record->depth = fmaxf(record->depth, height - position.y);
        if (addPoint) {
            sum += VN_Vector{x ? 1.0f : -1.0f, y ? 1.0f : -1.0f, z ? 1.0f : -1.0f};
            vn_dynaContactAddPoint(point, shape && shape->phyProps ? shape : body, record);
        }
    }
    VN_matrixCopy(VN_identite, record->frame);
    if (count == 0 || !addPoint)
        return count > 0;

    const VN_Vector mean = sum * float(1.0 / count);
    const float size = length(mean);
    record->normal = -(double(size) > 0.0001 ? mean * (1 / size) : mean);
    record->obstacleAxis =
        vn_chainToBody(body, vn_directionToModel(axes, vn_directionToWorld(obstacle, {0, 1, 0})));
    record->area = vn_dynaContactPolygonArea(record);
    return 1;
}

// Adds triangles of two edges each. This is exact for four points; with three points, the same triangle is counted
// twice.
float vn_dynaContactPolygonArea(const VN_SurfOfContact *record)
{
    const int count = record->nbPoints;
    double sum = 0;
    for (int i = 0; count >= 3 && i < count; i += 2) {
        const VN_Vector *p = record->points, &middle = p[(i + 1) % count];
        sum += length(cross(p[(i + 2) % count] - middle, p[i] - middle));
    }
    return float(sum / 2);
}
