// Support of resting bodies: on their bounding sphere they roll, on a face of their box they stick or slide.

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"

static float atMost(float value, float size)
{
    return value > size ? size : value < -size ? -size : value;
}

// Friction against spinning about the normal, in the axes of the body. press: force against the ground
static VN_Vector spinFriction(const vn_ContactAxes &axes, const __VN_Model *body, VN_Vector force,
                              VN_Vector torque, float press)
{
    // Converts the torque to the centre of mass, since a force there doesn't turn the body.
    if (body->chnVars)
        torque -= cross(body->chnVars->cdm, vn_chainToBody(body, force));
    const float turning = axes.chainToContact(vn_bodyToChain(body, torque)).y;
    const __VN_DynaMatterInfo &matter = *body->phyProps;
    float counter = 0;
    if (press > 0)
        counter = fabsf(turning) <= matter.mu_s * press ? -turning
                  : turning > 0                         ? -matter.mu_k * press
                                                        : matter.mu_k * press;
    return vn_chainToBody(body, axes.contactToChain({0, atMost(counter, fabsf(turning)), 0}));
}

// Whether a force acts along the ground. Rounding can tilt forces by up to a thousandth.
static bool isDriven(VN_Vector reaction)
{
    const float drive = sqrtf(reaction.x * reaction.x + reaction.z * reaction.z);
    return drive >= 1e-4f && drive >= 1e-3f * fabsf(reaction.y);
}

// Damps the speed once per frame if no force acts along the ground. factor: the part that remains
static void dampOnce(const vn_ContactAxes &axes, __VN_Model *body, const __VN_DynaConstrInfo &entry,
                     VN_Vector reaction, double factor)
{
    if (!vn_dynaUnsupported || isDriven(reaction))
        return;

    const float remaining = float(fmax(factor, 0));
    vn_RelativeMotion motion(axes, body, entry);
    motion.setMotion({motion.v.x * remaining, motion.v.y, motion.v.z * remaining}, motion.w * remaining);
}

void vn_dynaEvaluateSphereSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                  __VN_DynaConstrInfo *entry, const VN_Vector *force, const VN_Vector *torque)
{
    const vn_ContactAxes axes(chain, entry);
    const __VN_DynaMatterInfo &matter = *body->phyProps;
    const VN_Vector load = axes.chainToContact(*force);
    const VN_Vector reaction = {-matter.mu_k * load.x, -load.y, -matter.mu_k * load.z};
    entry->force = axes.contactToChain(reaction);

    // The rest of the force makes the body roll.
    VN_Vector rolling = {};
    const float mass = vn_massOf(body), radius = vn_BoundingSphere(body).radius;
    if (mass > 0 && radius > 0) {
        const float k = matter.mu_s / radius;
        const float x = (load.x - matter.mu_k * load.x) / mass, z = (load.z - matter.mu_k * load.z) / mass;
        const VN_Vector turning = vn_turned<3>(vars->RIt, axes.contactToChain({k * z, 0, -k * x}));
        rolling =
            vn_turned<3>(vn_isRootOfJoints(chain) ? matter.inertie : body->chnVars->inertieCdm, turning);
    }
    entry->moment = rolling + spinFriction(axes, body, *force, *torque, -load.y);
    entry->point = body->chnVars ? body->chnVars->cdm : VN_Vector{};
    dampOnce(axes, body, *entry, reaction, 1 - 0.1 * matter.mu_k);
}

// Friction along one axis of the ground
static float slideFriction(const __VN_DynaMatterInfo &matter, float load, float press)
{
    if (double(fabsf(load)) <= double(matter.mu_s) * press)
        return -load;
    return -atMost(load, matter.mu_k * press);
}

// Stops a body if friction can do so within a step, or it would creep down a slope for ever. Otherwise friction slows
// its motion and its spinning, minus the part that already compensates the load. brake: change of speed in a step for a
// friction of 1
static void slide(const vn_ContactAxes &axes, __VN_Model *body, const __VN_DynaConstrInfo &entry,
                  VN_Vector load, VN_Vector reaction, float brake)
{
    const __VN_DynaMatterInfo &matter = *body->phyProps;
    vn_RelativeMotion motion(axes, body, entry);
    VN_Vector v = motion.v, w = motion.w;
    const float rim = vn_BoundingSphere(body).radius / 2,
                speed = sqrtf(v.x * v.x + v.z * v.z + rim * rim * w.y * w.y);
    if (speed <= matter.mu_s * brake) {
        if (reaction.x != -load.x || reaction.z != -load.z)
            return; // the load exceeds static friction, so the body starts to slide
        v.x = v.z = w.y = 0;
    } else if (motion.isCarried() || isDriven(reaction)) {
        const float remaining = 1 - fminf(matter.mu_k * brake / speed, 1), spent = brake / reaction.y;
        v = {v.x * remaining - reaction.x * spent, v.y, v.z * remaining - reaction.z * spent};
        w.y *= remaining;
    }
    motion.setMotion(v, w);
}

void vn_dynaEvaluateBboxSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *,
                                __VN_DynaConstrInfo *entry, VN_Vector force, VN_Vector torque)
{
    const vn_ContactAxes axes(chain, entry);
    const __VN_DynaMatterInfo &matter = *body->phyProps;
    const VN_Vector load = axes.chainToContact(force);
    const float press = -load.y;
    entry->point = vn_centreOfMass(body);
    VN_Vector reaction = {};
    if (press > 0) {
        reaction = {slideFriction(matter, load.x, press), press, slideFriction(matter, load.z, press)};
        entry->force = axes.contactToChain(reaction);
        entry->moment = spinFriction(axes, body, force, torque, press);
    }
    dampOnce(axes, body, *entry, reaction, 1 - 0.8 * matter.mu_k);
    if (press > 0)
        slide(axes, body, *entry, load, reaction, press * chain->chnVars->deltat / vn_massOf(body));
}
