// Decides whether a contact is an impact or a support, and computes the response.

#include <algorithm>

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/kinematics/dynamics/matrix3.h"

thread_local int vn_dynaUnsupported, vn_dynaCollisionFlag;

void vn_dynaLinearSpeedCompute(const __VN_Model *body, VN_Vector lever, VN_Vector *speed)
{
    *speed = body->kineInfo->v + cross(vn_bodyToChain(body, body->kineInfo->w), lever);
}

void vn_vectorClean(VN_Vector *v, int kind)
{
    struct Bounds {
        float least, most;
    };
    static constexpr Bounds lever = {0.0001f, 1e20f}, quiet = {1e-6f, 1e10f}, afterImpact = {0.0001f, 1e22f},
                            other = {0, 1e25f};
    const Bounds &bounds = kind == VN_CLEAN_LEVER                                  ? lever
                           : kind < VN_CLEAN_LEVER || kind > VN_CLEAN_ACCELERATION ? other
                           : vn_dynaCollisionFlag                                  ? afterImpact
                                                                                   : quiet;
    for (float *component : {&v->x, &v->y, &v->z})
        *component =
            fabs(double(*component)) < bounds.least ? 0 : std::clamp(*component, -bounds.most, bounds.most);
}

// ---- Impact or support

// The number of parts with contact points, for each kind of contact. Points of a part are in sequence
struct Groups {
    int count[3] = {};

    Groups(const __VN_Model *chain, const __VN_Model *body, const VN_SurfOfContact &record)
    {
        for (int i = 0; i < record.nbPoints; ++i) {
            const __VN_Model *model = record.pointModels[i];
            if (i > 0 && model == record.pointModels[i - 1])
                continue;
            const int kind = vn_contactKindOf(vn_matterOf(model, body), chain);
            if (kind >= VN_CONTACTKIND_SPHERE && kind <= VN_CONTACTKIND_GEOMETRY)
                ++count[kind];
        }
    }
    int total() const { return count[0] + count[1] + count[2]; }
};

static bool restsOnSphere(const __VN_Model *chain, const Groups &groups, __VN_Model *part,
                          const __VN_DynaConstrInfo &entry)
{
    __VN_Model *&support = entry.surfContact->supportModel;
    const bool isOtherPart = entry.prevContactState == VN_CONTACT_ROLLING && part != support;
    const bool stable =
        groups.count[VN_CONTACTKIND_SPHERE] == 1 && groups.total() == 1 && part == chain && !isOtherPart;
    if (stable || !support)
        support = part;
    return stable;
}

// Whether the body moves relative to another body that it touches. This counts as an impact even if they touched
// before: as a support, the other body would absorb it instead of passing it on. impactSpeed: change of the body's
// speed by impacts in this step
static bool movesAgainst(const __VN_Model *chain, const __VN_Model *body, const __VN_DynaConstrInfo &entry,
                         VN_Vector force, VN_Vector impactSpeed = {})
{
    if (!entry.partner || entry.surfContact->nbPoints == 0)
        return false;
    const VN_Vector point = entry.surfContact->points[0];
    VN_Vector speed;
    vn_dynaLinearSpeedCompute(body, vn_bodyToChain(body, point), &speed);
    const VN_Vector ownSpeed = vn_directionToWorld(vn_axesOfChain(chain), speed + impactSpeed),
                    partnersSpeed = vn_motionOf(entry.partner, vn_bodyToWorld(chain, body, point)).v;
    // Bodies that carry others always move a little in each step, because of the weight.
    return length(ownSpeed - partnersSpeed) > 2 * length(force) / vn_massOf(body) * chain->chnVars->deltat;
}

static bool standsOn(__VN_Model *chain, __VN_Model *body, const __VN_DynaConstrInfo &entry, VN_Vector force)
{
    VN_SurfOfContact &record = *entry.surfContact;
    const __VN_Model *part = record.pointModels[0];
    if (record.obstacleKind != VN_OBSTACLE_PLANE ||
        vn_contactKindOf(vn_matterOf(part, body), chain) != VN_CONTACTKIND_BOX)
        return vn_dynaStandsOnSeveral(chain, body, &entry, force);

    VN_Vector exit;
    return record.nbPoints >= 4 && vn_dynaEvaluateContactStability(body, &record, force, &exit);
}

// The kind of support by an obstacle that the body touched before, or VN_CONTACT_COLLISION
static VN_ContactState supportOf(__VN_Model *chain, __VN_Model *body, const __VN_DynaConstrInfo &entry,
                                 VN_Vector force)
{
    VN_SurfOfContact &record = *entry.surfContact;
    const Groups groups(chain, body, record);
    const bool isHit = movesAgainst(chain, body, entry, force);
    for (int i = 0; i < record.nbPoints; ++i) {
        __VN_Model *part = record.pointModels[i];
        switch (vn_contactKindOf(vn_matterOf(part, body), chain)) {
        case VN_CONTACTKIND_SPHERE:
            if (!restsOnSphere(chain, groups, part, entry) || isHit)
                return VN_CONTACT_COLLISION;
            return record.testMode == VN_TOUCHING_MODEL && record.nbPoints == 1 ? VN_CONTACT_ROLLING
                                                                                : VN_CONTACT_RESTING;
        case VN_CONTACTKIND_BOX:
        case VN_CONTACTKIND_GEOMETRY:
            return groups.total() <= 1 && standsOn(chain, body, entry, force) && !isHit
                       ? VN_CONTACT_RESTING
                       : VN_CONTACT_COLLISION;
        default:
            break;
        }
    }
    return VN_CONTACT_COLLISION;
}

static void stopApproach(vn_RelativeMotion &motion)
{
    if (motion.v.y < 0) {
        motion.v.y = 0;
        motion.setSpeed(motion.v);
    }
}

// Finds the animated obstacle that carries the body through the fewest other bodies. Bodies that only touch each
// other lose their ground after some steps, since `bodiesBelow` grows in each
static void findGround(__VN_DynaJntVars &vars, const __VN_Model *body)
{
    constexpr int highestPile = 20;
    vars.ground = nullptr;
    vars.bodiesBelow = highestPile;
    vn_eachObstacle(body, [&](const __VN_DynaConstrInfo &entry) {
        if (entry.contactState == VN_CONTACT_NONE)
            return;
        const __VN_DynaJntVars *below = entry.partner ? entry.partner->jntVars : nullptr;
        const bool carries = entry.contactState >= VN_CONTACT_ROLLING && vn_isMovedByAnimation(entry);
        const __VN_Model *ground = below ? below->ground : carries ? entry.model : nullptr;
        const int bodies = below ? below->bodiesBelow + 1 : 0;
        if (ground && bodies < vars.bodiesBelow) {
            vars.ground = ground;
            vars.bodiesBelow = bodies;
        }
    });
}

void vn_dynaFindCollisionState(__VN_Model *chain, __VN_Model *body, VN_Vector force)
{
    vn_eachObstacle(body, [&](__VN_DynaConstrInfo &entry) {
        if (entry.contactState == VN_CONTACT_NONE)
            return;
        const int before = entry.prevContactState;
        const VN_ContactState state =
            before > VN_CONTACT_NONE ? supportOf(chain, body, entry, force) : VN_CONTACT_COLLISION;
        if (state >= VN_CONTACT_ROLLING && before == VN_CONTACT_COLLISION) {
            vn_dynaEnterSupport(chain, body, &entry);
        } else if (state >= VN_CONTACT_ROLLING) {
            const vn_ContactAxes axes(chain, &entry);
            vn_RelativeMotion motion(axes, body, entry);
            stopApproach(motion);
        }
        entry.contactState = state;
    });
    findGround(*body->jntVars, body);
}

void vn_dynaEnterSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaConstrInfo *entry)
{
    const vn_ContactAxes axes(chain, entry);
    vn_RelativeMotion motion(axes, body, *entry);
    stopApproach(motion);

    // A body that lies on a face can only turn about the normal.
    VN_Vector w = motion.w;
    const VN_SurfOfContact &record = *entry->surfContact;
    const __VN_Model *part = record.nbPoints > 0 ? record.pointModels[0] : nullptr;
    const int kind = vn_contactKindOf(vn_matterOf(part, body), chain);
    if (kind == VN_CONTACTKIND_BOX || kind == VN_CONTACTKIND_GEOMETRY)
        w.x = w.z = 0;
    motion.setMotion(motion.v, w);
}

// ---- Response

// The change of the body's velocities in a step by a force and a torque about its origin
static vn_StepLoad loadOf(const __VN_Model *body, VN_Vector force, VN_Vector torque, float step)
{
    const __VN_DynaChnVars *chainVars = body->chnVars;
    const __VN_DynaMatterInfo &matter = *body->phyProps;
    const float mass = chainVars ? chainVars->mass : matter.mass;
    if (!(mass > 0))
        return {};
    const VN_Vector centre = chainVars ? chainVars->cdm : matter.cdm;
    const vn_Matrix3 inertia = vn_matrixFrom<3>(chainVars ? chainVars->inertieCdm : matter.inertieCdm);
    const VN_Vector torqueAtCentre = torque - cross(centre, vn_chainToBody(body, force));
    return {force * (step / mass), toFloat(inverse(inertia) * toDouble(torqueAtCentre) * step)};
}

// The speed at which the contact point slides along the ground, in the axes of the contact
static VN_Vector slipOf(const vn_ContactAxes &axes, __VN_Model *body, const __VN_DynaConstrInfo &entry)
{
    const vn_RelativeMotion motion(axes, body, entry);
    const VN_Vector lever = entry.surfContact->points[0] - vn_centreOfMass(body);
    const VN_Vector speed = motion.v + cross(motion.w, axes.chainToContact(vn_bodyToChain(body, lever)));
    return {speed.x, 0, speed.z};
}

// Support on a sphere. Friction stops the contact point, so that the body rolls, if the body is pressed on hard enough;
// otherwise the body slides and is braked. force, torque: on the body, without this support
static void rollOn(const __VN_Model *chain, __VN_Model *body, __VN_DynaConstrInfo &entry, VN_Vector force,
                   VN_Vector torque, float step)
{
    const vn_ContactAxes axes(chain, &entry);
    const VN_Vector point = entry.surfContact->points[0],
                    lever = vn_bodyToChain(body, point - vn_centreOfMass(body));
    const auto changeOf = [&](VN_Vector force, VN_Vector torque) { // change of the point's speed in this step
        const vn_StepLoad load = loadOf(body, force, torque, step);
        return axes.chainToContact(load.v + cross(vn_bodyToChain(body, load.w), lever));
    };

    // Keeps only the pressure of the support, which is never below 0, and the friction against spinning
    const float press = fmaxf(axes.chainToContact(entry.force).y, 0),
                spin = axes.chainToContact(vn_bodyToChain(body, entry.moment)).y;
    entry.force = axes.contactToChain({0, press, 0});
    entry.moment = vn_chainToBody(body, axes.contactToChain({0, spin, 0}));
    VN_Vector slip = slipOf(axes, body, entry) + changeOf(force, torque);
    slip.y = 0;

    const VN_Vector direction = axes.contactToChain(slip);
    const float speed = length(slip),
                speedPerForce = dot(slip, changeOf(direction, cross(point, vn_chainToBody(body, direction))));
    if (!(speedPerForce > 0 && press > 0))
        return;
    const __VN_DynaMatterInfo &matter = *body->phyProps;
    const float stop = speed * speed / speedPerForce, most = press / speed;
    const VN_Vector friction =
        direction * -(stop <= matter.mu_s * most ? stop : fminf(stop, matter.mu_k * most));
    entry.force += friction;
    entry.moment += cross(point - entry.point, vn_chainToBody(body, friction));
}

static const __VN_Model *chainOf(const __VN_Model *body)
{
    while (!body->chnVars)
        body = body->father;
    return body;
}

// If only one of two bodies notices an impact, the other one must get the opposite force. This happens because contact
// shapes differ: a ball may bounce off the bounding sphere of a block, while the block's own box doesn't reach the
// ball. Only new contacts count: if the weight of a resting ball were passed on in each step, it would throw a light
// block away.
static void addPartnersImpact(const __VN_Model *chain, const __VN_Model *body, __VN_DynaConstrInfo &entry)
{
    const __VN_Model *partner = entry.partner;
    vn_eachObstacle(partner, [&](const __VN_DynaConstrInfo &partnersEntry) {
        if (partnersEntry.partner != body || partnersEntry.contactState != VN_CONTACT_COLLISION ||
            partnersEntry.prevContactState != VN_CONTACT_NONE)
            return;
        const VN_Vector force = vn_directionToWorld(vn_axesOfChain(chainOf(partner)), partnersEntry.force),
                        lever =
                            vn_directionToWorld(partner, partnersEntry.point) + partner->gtrs - body->gtrs,
                        torque = cross(lever, force) + vn_directionToWorld(partner, partnersEntry.moment);
        entry.force -= vn_directionToModel(vn_axesOfChain(chain), force);
        entry.moment -= vn_directionToModel(body, torque);
    });
}

// Handles one obstacle after the other, including the effect of those before, or the body would be thrown back twice.
// Fixed obstacles come last, since they must resist what other bodies have added; otherwise the body would be pressed
// into the ground.
void vn_dynaCollisionStep(__VN_Model *chain, __VN_Model *body, float step, const VN_Vector *force,
                          const VN_Vector *torque)
{
    VN_Vector obstacleForce = {}, obstacleTorque = {};
    // Only by impacts, since weight doesn't drive bodies against each other
    VN_Vector impactForce = {}, impactTorque = {};
    const VN_Vector pull = loadOf(body, *force, {}, step).v;
    const bool isBall = vn_contactKindOf(body->phyProps, chain) == VN_CONTACTKIND_SPHERE;
    const auto respondTo = [&](__VN_DynaConstrInfo &entry) {
        entry.force = entry.point = entry.moment = {};
        if (!entry.active)
            return;
        const VN_Vector totalForce = *force + obstacleForce, totalTorque = *torque + obstacleTorque;
        if (entry.contactState >= VN_CONTACT_ROLLING &&
            movesAgainst(chain, body, entry, *force, loadOf(body, impactForce, {}, step).v))
            entry.contactState = VN_CONTACT_COLLISION;
        switch (entry.contactState) {
        case VN_CONTACT_COLLISION: {
            vn_StepLoad load = entry.prevContactState ? loadOf(body, totalForce, totalTorque, step)
                                                      : loadOf(body, obstacleForce, obstacleTorque, step);
            load.pull = pull;
            if (!isBall) { // balls that are hit by several others must fly off evenly, and keep their momentum
                const vn_StepLoad hit = loadOf(body, impactForce, impactTorque, step);
                load.hitV = hit.v;
                load.hitW = hit.w;
            }
            vn_resolveMultipleCollision(chain, body, body->jntVars, &entry, step, load);
            vn_dynaCollisionFlag = 1;
            break;
        }
        case VN_CONTACT_ROLLING:
            // A sliding body is braked only by friction, not by the damping for bodies at rest.
            if (length(slipOf(vn_ContactAxes(chain, &entry), body, entry)) > 2 * length(pull))
                vn_dynaUnsupported = 0;
            vn_dynaEvaluateSphereSupport(chain, body, body->jntVars, &entry, &totalForce, torque);
            rollOn(chain, body, entry, totalForce, totalTorque, step);
            break;
        case VN_CONTACT_RESTING:
            vn_dynaEvaluateBboxSupport(chain, body, body->jntVars, &entry, totalForce, *torque);
            break;
        default:
            // Only a new contact counts, and only with another body: otherwise the body has already responded to the
            // impact.
            if (!entry.partner || entry.prevContactState != VN_CONTACT_NONE)
                return;
            addPartnersImpact(chain, body, entry);
            break;
        }
        if (entry.contactState >= VN_CONTACT_ROLLING)
            vn_dynaUnsupported = 0;
        const VN_Vector turning = cross(entry.point, vn_chainToBody(body, entry.force)) + entry.moment;
        obstacleForce += entry.force;
        obstacleTorque += turning;
        if (entry.contactState < VN_CONTACT_ROLLING) {
            impactForce += entry.force;
            impactTorque += turning;
        }
    };
    for (const bool isBody : {true, false})
        vn_eachObstacle(body, [&](__VN_DynaConstrInfo &entry) {
            if ((entry.partner != nullptr) == isBody)
                respondTo(entry);
        });
}
