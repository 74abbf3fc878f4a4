// Finds the obstacles that a body touches, using bounding shapes.

#include "core/deform/envelope.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/system/alloc.h"
#include "core/system/vector.h"

// Decides for each obstacle listed for a body whether the two touch, and gathers the contact
// points, depth and normal in that obstacle's record. vn_dynaDetectCollision picks the shape that
// stands for the body and clears the record. vn_dynaDetectModelCollision then tests the shape, or
// it and its parts, where a bounding sphere comes first and a finer test follows only if the
// sphere touches. Both kinds of test write to the same record through vn_dynaContactAddPoint and
// vn_dynaSetContactNormal, so a later result replaces the depth and frame while points add up.
void vn_dynaContactAddPoint(VN_Vector point, __VN_Model *model, VN_SurfOfContact *record)
{
    const int count = record->nbPoints;
    if (count >= record->maxPoints) {
        // Three arrays share one capacity, which grows by 8: a full record of 8 points gets room
        // for 16.
        const size_t room = size_t(record->maxPoints) + 8;
        const auto grow = [=](auto *&array) {
            void *grown = VN_realloc(array, room * sizeof(*array));
            if (grown)
                array = static_cast<std::remove_reference_t<decltype(array)>>(grown);
            return grown != nullptr;
        };
        // maxPoints changes only after all three have grown. If one fails, the point is dropped,
        // and arrays that did grow just have spare room until the next try.
        if (!grow(record->points) || !grow(record->edgeNormals) || !grow(record->pointModels))
            return;
        record->maxPoints = int32_t(room);
    }

    record->points[count] = point;
    record->pointModels[count] = model;
    // Counts switches between neighbouring points, not distinct models: points of A, A, B, A give
    // 2.
    if (count == 0)
        record->modelChanges = 0;
    else if (model != record->pointModels[count - 1])
        ++record->modelChanges;
    record->nbPoints = count + 1;
}

// Takes a direction of any length in the obstacle's axes and makes it the y axis of the contact
// frame. A zero vector can't be normalised, so the y axis replaces it.
void vn_dynaSetContactNormal(VN_Vector out, VN_SurfOfContact *record)
{
    const float size = length(out);
    const VN_Vector normal = size > 0 ? out * (1 / size) : VN_yAxis;
    VN_matrixAlignYAxes(&VN_xAxis, &normal, record->frame);
}

// ---- Bounding sphere

int vn_dynaBoundingSphereTest(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                              int addPoint, VN_SurfOfContact *record)
{
    const vn_BoundingSphere sphere(shape ? shape : body), other(obstacle);
    const VN_Vector middle = vn_shapeToBody(chain, shape, body, sphere.centre);
    const VN_Vector centre = vn_pointToModel(obstacle, vn_bodyToWorld(chain, body, middle));
    const float radius = sphere.radius;
    const vn_ScaledBox box(obstacle);
    VN_Vector offset, angles;
    int touches = 0;
    float depth = 0;
    switch (record->obstacleKind) {
    case VN_OBSTACLE_SPHERE:
        touches = vn_dynaSphereSphereContact(centre - other.centre, radius, other.radius, &offset, &angles);
        // Radii 1 and 2 with centres 2.5 apart give a depth of 0.5.
        depth = radius + other.radius - length(centre - other.centre);
        break;
    case VN_OBSTACLE_PLANE:
        touches = vn_dynaSpherePlaneContact(centre, radius, box.max, &offset, &angles);
        // With the top at 0, a centre at 0.8 and radius 1, the sphere reaches 0.2 below the plane.
        depth = box.max.y - centre.y + radius;
        break;
    case VN_OBSTACLE_BOX:
    case VN_OBSTACLE_GEOMETRY:
        touches = vn_sphereMeetsBox(centre, radius, box, &offset, &angles);
        depth = vn_depthInBox(centre, offset, box);
        break;
    default:
        break;
    }
    if (!touches)
        return 0;

    const __VN_Model *axes = vn_axesOfChain(chain);
    // The offset leads from the sphere's centre to the contact, in the obstacle's axes. It has to
    // pass through the world and the chain's axes before it can be added to a point of the body.
    VN_Vector point =
        middle + vn_chainToBody(body, vn_directionToModel(axes, vn_directionToWorld(obstacle, offset)));
    vn_vectorClean(&point, VN_CLEAN_LEVER);
    if (addPoint)
        vn_dynaContactAddPoint(point, shape && shape->phyProps ? shape : body, record);

    record->firstPoint = point;
    record->normal = record->obstacleAxis = offset;
    record->area = 0;
    record->depth = depth;
    // The offset points into the obstacle, so its opposite is the way out.
    vn_dynaSetContactNormal(-offset, record);
    return 1;
}

// ---- All parts of a body

static int detectOne(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                     int testMode, int chainContactKind, VN_SurfOfContact *record)
{
    const __VN_DynaMatterInfo *matter = testMode >= VN_TOUCHING_PART ? shape->phyProps : body->phyProps;
    if (!matter)
        return 0;

    const int kind = matter->contactKind == VN_CONTACTKIND_AS_CHAIN ? chainContactKind : matter->contactKind;
    // Only the sphere kind takes its point from this test. For finer kinds it is a filter, and a
    // point added here would stay in the record beside theirs.
    const int touches =
        vn_dynaBoundingSphereTest(chain, shape, body, obstacle, kind == VN_CONTACTKIND_SPHERE, record);
    if (!touches || kind <= VN_CONTACTKIND_SPHERE)
        return touches;

    if (kind == VN_CONTACTKIND_BOX)
        switch (record->obstacleKind) {
        case VN_OBSTACLE_SPHERE:
            return vn_dynaObstacleSphereContact(chain, shape, body, obstacle, VN_ADD_POINTS, record);
        case VN_OBSTACLE_PLANE:
            return vn_dynaBoxPlaneContact(chain, shape, body, obstacle, VN_ADD_POINTS, record);
        default:
            return vn_dynaMeshIntersectionContact(shape, body, obstacle, kind, VN_ADD_POINTS, record);
        }
    // Without a surface to intersect, the sphere's answer stands, but no point has been added.
    const bool hasSurface = shape && (shape->type == VN_MODELTYPE_PATCH || shape->type == VN_MODELTYPE_MESH ||
                                      shape->type == VN_MODELTYPE_NURBS_SURFACE);
    return hasSurface ? vn_dynaMeshIntersectionContact(shape, body, obstacle, kind, VN_ADD_POINTS, record)
                      : touches;
}

int vn_dynaDetectModelCollision(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                                int testMode, int chainContactKind, int recurse, VN_SurfOfContact *record)
{
    int touches = 0;
    const auto detect = [&](__VN_Model *part) {
        float frame[4][4];
        VN_matrixCopy(record->frame, frame);
        const float depth = record->depth;
        if (detectOne(chain, part, body, obstacle, testMode, chainContactKind, record)) {
            touches = 1;
        } else { // restores the record, since the test of the bounding sphere may have changed it
            VN_matrixCopy(frame, record->frame);
            record->depth = depth;
        }
        return true;
    };
    if (recurse)
        vn_eachPartFrom(shape, detect);
    else
        detect(shape);
    return touches;
}

// Call this once per step: a second call would overwrite the previous state, which
// vn_dynaResolveCollision uses to tell a new impact from a lasting contact.
void vn_dynaDetectCollision(__VN_Model *chain, __VN_Model *body)
{
    __VN_Model *shape = nullptr;
    int mode = VN_TOUCHING_JOINT;
    if (!vn_isRootOfJoints(chain)) {
        shape = body;
        mode = VN_TOUCHING_MODEL;
    } else if (__VN_Model *part = vn_bodyOfJoint(body);
               part && (part->phyProps || body->envRole == VN_ENV_PARENT)) {
        shape = part;
        mode = part->phyProps ? VN_TOUCHING_PART : VN_TOUCHING_PART_WITHOUT_MATTER;
    }

    vn_eachObstacle(body, [&](__VN_DynaConstrInfo &entry) {
        VN_SurfOfContact *record = entry.surfContact;
        // Keeps the arrays and their capacity for reuse.
        record->nbPoints = 0;
        record->testMode = mode;
        record->area = 0;
        const int touches = vn_dynaDetectModelCollision(
            chain, shape, body, entry.model, mode, chain->chnVars->contactKind, shape != nullptr, record);
        entry.prevContactState = entry.contactState;
        entry.contactState = touches ? VN_CONTACT_COLLISION : VN_CONTACT_NONE;
    });
}
