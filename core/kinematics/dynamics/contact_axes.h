#pragma once

#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/model/scaling.h"

// Conversions between the axes of a contact: body, chain, world, obstacle and contact. All of them are rotations.

// Calls visit(entry) for each obstacle that the body may touch, in the order of its list
template <class Visit>
void vn_eachObstacle(const __VN_Model *body, Visit visit)
{
    const bool areKnown = body->jntVars->bodyNumber;
    for (__VN_DynaConstrInfo *entry = areKnown ? body->jntVars->nearObstacles : body->consList; entry;
         entry = areKnown ? entry->nextNear : entry->next)
        if (entry->type == VN_DYNCONS_OBSTACLE && entry->model)
            visit(*entry);
}

inline VN_Vector vn_bodyToChain(const __VN_Model *body, VN_Vector v)
{
    return vn_turned<3>(body->jntVars->absRot, v);
}
inline VN_Vector vn_chainToBody(const __VN_Model *body, VN_Vector v)
{
    return vn_turned<3>(body->jntVars->RIt, v);
}

// The model in whose axes a chain is simulated; null: the world
inline const __VN_Model *vn_axesOfChain(const __VN_Model *chain)
{
    return vn_isRootOfJoints(chain) ? chain : chain->father;
}

// The matter that defines friction and elasticity for a part of a body
inline const __VN_DynaMatterInfo *vn_matterOf(const __VN_Model *part, const __VN_Model *body)
{
    return part && part->phyProps ? part->phyProps : body->phyProps;
}

inline float vn_massOf(const __VN_Model *body)
{
    return body->chnVars ? body->chnVars->mass : body->phyProps->mass;
}

inline VN_Vector vn_centreOfMass(const __VN_Model *body)
{
    return body->chnVars ? body->chnVars->cdm : body->phyProps->cdm;
}

inline int vn_contactKindOf(const __VN_DynaMatterInfo *matter, const __VN_Model *chain)
{
    return matter && matter->contactKind != VN_CONTACTKIND_AS_CHAIN ? matter->contactKind
                                                                    : chain->chnVars->contactKind;
}

class vn_ContactAxes
{
  public:
    vn_ContactAxes(const __VN_Model *chain, const __VN_DynaConstrInfo *entry)
        : chain(vn_axesOfChain(chain)), obstacle(entry->model), frame(entry->surfContact->frame)
    {
    }

    VN_Vector worldToContact(VN_Vector v) const
    {
        return vn_turned<4>(frame, vn_directionToModel(obstacle, v));
    }
    VN_Vector toObstacle(VN_Vector contact) const { return vn_turnedBack<4>(frame, contact); }
    VN_Vector contactToWorld(VN_Vector contact) const
    {
        return vn_directionToWorld(obstacle, toObstacle(contact));
    }

    // From the axes of the chain to those of the contact, and back
    VN_Vector chainToContact(VN_Vector v) const { return worldToContact(vn_directionToWorld(chain, v)); }
    VN_Vector contactToChain(VN_Vector v) const { return vn_directionToModel(chain, contactToWorld(v)); }

  private:
    const __VN_Model *chain, *obstacle;
    const float (*frame)[4];
};

// ---- Motion

// The simulated body that a model is part of, or null
inline const __VN_Model *vn_carrierOf(const __VN_Model *model)
{
    while (model && !(model->jntVars && model->jntVars->bodyNumber))
        model = model->father;
    return model;
}

// The velocity of a point on an obstacle, and the obstacle's angular velocity, in the world
struct vn_GroundMotion {
    VN_Vector v = {}, w = {};
};
inline vn_GroundMotion vn_motionOf(const __VN_Model *obstacle, VN_Vector point)
{
    const __VN_Model *carrier = vn_carrierOf(obstacle), *mover = carrier ? carrier : obstacle;
    if (!mover->kineInfo)
        return {};
    const VN_Vector w = vn_directionToWorld(mover, mover->kineInfo->w);
    return {mover->kineInfo->v + cross(w, point - mover->gtrs), w};
}

// The motion of the animated obstacle that carries the body, at a point
inline vn_GroundMotion vn_groundMotionOf(const __VN_Model *body, VN_Vector point)
{
    const __VN_Model *ground = body->jntVars->ground;
    return ground ? vn_motionOf(ground, point) : vn_GroundMotion();
}

// Whether animation moves the obstacle, which then can't be stopped by bodies.
inline bool vn_isMovedByAnimation(const __VN_DynaConstrInfo &entry)
{
    const __VN_KineInfo *state = entry.partner ? nullptr : entry.model->kineInfo;
    return state && (dot(state->v, state->v) > 0 || dot(state->w, state->w) > 0);
}

// The motion of a body relative to the ground that supports it, in the axes of the contact. v is that of the centre of
// mass, for a joint that of its origin
class vn_RelativeMotion
{
  public:
    vn_RelativeMotion(const vn_ContactAxes &axes, __VN_Model *body, const __VN_DynaConstrInfo &entry)
        : axes(axes), body(body)
    {
        const VN_Vector centre = body->chnVars ? body->chnVars->cdm : VN_Vector{};
        // If two bodies rest on each other, neither carries the other, but something else may carry both.
        const VN_Vector position = vn_pointToWorld(body, centre);
        const vn_GroundMotion motion =
            entry.partner ? vn_groundMotionOf(entry.partner, position) : vn_motionOf(entry.model, position);
        ground = {axes.worldToContact(motion.v), axes.worldToContact(motion.w)};
        lever = vn_bodyToChain(body, centre);
        turning = vn_bodyToChain(body, body->kineInfo->w);
        v = axes.chainToContact(body->kineInfo->v + cross(turning, lever)) - ground.v;
        w = axes.chainToContact(turning) - ground.w;
    }
    void setSpeed(VN_Vector speed)
    {
        body->kineInfo->v = axes.contactToChain(speed + ground.v) - cross(turning, lever);
    }
    void setMotion(VN_Vector speed, VN_Vector turn)
    {
        turning = axes.contactToChain(turn + ground.w);
        body->kineInfo->w = vn_chainToBody(body, turning);
        setSpeed(speed);
    }

    bool isCarried() const { return dot(ground.v, ground.v) > 0 || dot(ground.w, ground.w) > 0; }

    VN_Vector v, w;

  private:
    const vn_ContactAxes &axes;
    __VN_Model *body;
    vn_GroundMotion ground;   // in the axes of the contact
    VN_Vector lever, turning; // in the axes of the chain
};

// ---- Shapes of bodies

inline VN_Vector vn_leastOf(VN_Vector a, VN_Vector b)
{
    return {fminf(a.x, b.x), fminf(a.y, b.y), fminf(a.z, b.z)};
}

inline VN_Vector vn_greatestOf(VN_Vector a, VN_Vector b)
{
    return {fmaxf(a.x, b.x), fmaxf(a.y, b.y), fmaxf(a.z, b.z)};
}

// The box of a model in its axes, including its scaling. A negative scaling exchanges a and b, but not min and max
struct vn_ScaledBox {
    explicit vn_ScaledBox(const __VN_Model *model)
        : a(vn_scaleTimes(model->bmin, model->gscl)), b(vn_scaleTimes(model->bmax, model->gscl)),
          min(vn_leastOf(a, b)), max(vn_greatestOf(a, b))
    {
    }
    VN_Vector a, b, min, max;
};

inline float vn_scaledRadius(const __VN_Model *model)
{
    return model->radius * vn_largest(model->gscl);
}

// The bounding sphere of a model, in its axes. Its centre is the origin, or that of the box if the box is far from the
// origin
struct vn_BoundingSphere {
    explicit vn_BoundingSphere(const __VN_Model *model) : radius(vn_scaledRadius(model))
    {
        const vn_ScaledBox box(model);
        const VN_Vector a = box.min, b = box.max;
        if (a.x <= 0 && a.y <= 0 && a.z <= 0 && b.x >= 0 && b.y >= 0 && b.z >= 0)
            return;
        const float half = length(b - a) / 2;
        if (half < 0.5f * radius) {
            centre = (a + b) * 0.5f;
            radius = half;
        }
    }
    VN_Vector centre = {};
    float radius;
};

// Converts a point of a part to the axes of the joint. Parts other than the first are converted through the world.
inline VN_Vector vn_partToJoint(const __VN_Model *joint, const __VN_Model *part, VN_Vector point)
{
    const __VN_Model *first = vn_bodyOfJoint(joint);
    if (part != first)
        point = vn_pointToModel(first, vn_pointToWorld(part, point));
    return vn_turnedBack<4>(first->mrot, point) + first->trans;
}

inline VN_Vector vn_partToModel(const __VN_Model *model, const __VN_Model *part, VN_Vector point)
{
    return part == model ? point : vn_pointToModel(model, vn_pointToWorld(part, point));
}

// Converts a point of a shape to the axes of the body. shape null: the point is already in these axes
inline VN_Vector vn_shapeToBody(const __VN_Model *chain, const __VN_Model *shape, const __VN_Model *body,
                                VN_Vector point)
{
    if (!shape)
        return point;
    return vn_isRootOfJoints(chain) ? vn_partToJoint(body, shape, point)
                                    : vn_partToModel(chain, shape, point);
}

inline VN_Vector vn_bodyToWorld(const __VN_Model *chain, const __VN_Model *body, VN_Vector point)
{
    if (vn_isRootOfJoints(chain))
        point = vn_bodyToChain(body, point) + body->jntVars->chnpos;
    return vn_pointToWorld(chain, point);
}

// The corners of each face are in sequence, so that they form a polygon
inline constexpr int vn_boxCorners[8][3] = {{0, 0, 0}, {0, 0, 1}, {0, 1, 1}, {0, 1, 0},
                                            {1, 1, 0}, {1, 1, 1}, {1, 0, 1}, {1, 0, 0}};

// A corner in the axes of the body
inline VN_Vector vn_boxCorner(const __VN_Model *chain, const __VN_Model *shape, const __VN_Model *body, int x,
                              int y, int z)
{
    const vn_ScaledBox box(shape ? shape : body);
    const VN_Vector corner = {(x ? box.b : box.a).x, (y ? box.b : box.a).y, (z ? box.b : box.a).z};
    return vn_shapeToBody(chain, shape, body, corner);
}

// Tests a sphere against a box, also one beside the origin of its model: vn_dynaSphereBoxContact takes the faces on the
// sphere's side of the origin
inline int vn_sphereMeetsBox(VN_Vector centre, float radius, const vn_ScaledBox &box, VN_Vector *offset,
                             VN_Vector *angles)
{
    const VN_Vector middle = (box.min + box.max) * 0.5f;
    return vn_dynaSphereBoxContact(centre - middle, radius, box.min - middle, box.max - middle, offset,
                                   angles);
}

// The penetration of a sphere into a box. offset: from the centre of the sphere to the contact point
inline float vn_depthInBox(VN_Vector centre, VN_Vector offset, const vn_ScaledBox &box)
{
    const float radius = length(offset);
    if (radius == 0)
        return 0;
    const VN_Vector face = {offset.x < 0 ? box.max.x : box.min.x, offset.y < 0 ? box.max.y : box.min.y,
                            offset.z < 0 ? box.max.z : box.min.z};
    return radius + dot(offset, centre - face) / radius;
}
