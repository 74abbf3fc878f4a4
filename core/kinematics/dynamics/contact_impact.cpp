// What an impact does: the impulse that stops the point of contact along the surface and throws it back out of it.

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"

namespace
{
struct Mass {
    float amount;
    VN_Vector centre;
    const float (*inertia)[3]; // about the centre
};
} // namespace

static Mass massOf(const __VN_Model *body)
{
    if (const __VN_DynaChnVars *whole = body->chnVars)
        return {whole->mass, whole->cdm, whole->inertieCdm};
    return {body->phyProps->mass, body->phyProps->cdm, body->phyProps->inertieCdm};
}

namespace
{
// A body at its point of contact, in the axes of the contact
struct Impact {
    float mass;
    VN_Vector inertia[3]; // columns; about the centre of mass
    VN_Vector r;          // from the centre of mass to the point
    VN_Vector u, w;       // velocity of the centre of mass, angular velocity
    VN_Vector momentum;   // angular
    float share = 1;      // of what has to change, that the body takes upon itself

    VN_Vector speed() const { return u + cross(w, r); } // of the point
    VN_Vector momentumOf(VN_Vector turning) const
    {
        return inertia[0] * turning.x + inertia[1] * turning.y + inertia[2] * turning.z;
    }
};
} // namespace

static Impact impactOf(const vn_ContactAxes &axes, const __VN_Model *body, const __VN_DynaJntVars &vars,
                       VN_Vector point)
{
    const Mass mass = massOf(body);
    const auto up = [&](VN_Vector v) { return axes.up(vn_turned<3>(vars.absRot, v)); };
    Impact impact = {};
    impact.share = 1;
    impact.mass = mass.amount;
    for (int i = 0; i < 3; ++i) {
        VN_Vector axis = {};
        (&axis.x)[i] = 1;
        impact.inertia[i] = up(vn_turned<3>(mass.inertia, vn_turned<3>(vars.RIt, axes.down(axis))));
    }
    impact.r = up(point - mass.centre);
    vn_dynaLinearSpeedCompute(body, vn_turned<3>(vars.absRot, mass.centre), &impact.u);
    impact.u = axes.up(impact.u);
    impact.w = up(body->kineInfo->w);
    impact.momentum = up(vn_turned<3>(mass.inertia, body->kineInfo->w));
    return impact;
}

// Two that are simulated both give way, by their masses. What only trembles on the other rests. 0: the body does nothing, since
// the other one rests on it and holds itself
static int meetPartner(Impact &impact, const vn_ContactAxes &axes, const __VN_Model *partner, VN_Vector point,
                       bool stays, float slow, VN_Vector pull)
{
    const VN_Vector met = axes.worldToContact(vn_motionOf(partner, point).v),
                    ride = axes.worldToContact(vn_rideOf(partner, point).v);
    impact.u -= !stays || length(met - ride) > slow ? met : ride;
    const bool isFast = length(impact.speed()) > slow;
    if (!isFast && axes.up(pull).y > 0)
        return 0;
    const float other = massOf(partner).amount;
    if (!stays || isFast)
        impact.share = other / (impact.mass + other);
    return 1;
}

int vn_dynaResolveCollision(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                            __VN_DynaConstrInfo *entry, float friction, float elasticity, float step,
                            const vn_StepLoad &load)
{
    entry->force = {};
    const vn_ContactAxes axes(chain, entry);
    const bool stays = entry->prevContactState != VN_CONTACT_NONE;
    const float slow = 10 * length(load.pull);
    Impact impact = impactOf(axes, body, *vars, entry->point);
    const VN_Vector point = vn_pointOutOf(body, entry->point);
    if (!entry->partner) // animation moves it, whatever it meets
        impact.u -= axes.worldToContact(vn_motionOf(entry->model, point).v);
    else if (!meetPartner(impact, axes, entry->partner, point, stays, slow, load.pull))
        return 1;
    vn_vectorClean(&impact.r, VN_CLEAN_LEVER);
    vn_vectorClean(&impact.u, VN_CLEAN_VELOCITY);
    vn_vectorClean(&impact.w, VN_CLEAN_VELOCITY);
    vn_vectorClean(&impact.momentum, VN_CLEAN_VELOCITY);

    // The point bounces by the speed that it has. What drives it on in this step is only stopped.
    const VN_Vector before = impact.speed();
    if (stays && -before.y < slow)
        elasticity = 0;
    const float kept = 1 - impact.share;
    const VN_Vector after = {kept * before.x, (kept - impact.share * elasticity) * before.y, kept * before.z};
    const VN_Vector u = impact.u + axes.up(load.v), r = impact.r, *inertia = impact.inertia;
    const VN_Vector momentum =
        impact.momentum + impact.momentumOf(axes.up(vn_turned<3>(vars->absRot, load.w)));

    // Unknown are the impulse, the velocity of the centre of mass after it, and the angular velocity.
    const float m = impact.mass;
    float system[9][10] = {
        // Velocity of the point of contact
        {0, 0, 0, 1, 0, 0, 0, r.z, -r.y, after.x},
        {0, 0, 0, 0, 1, 0, -r.z, 0, r.x, after.y},
        {0, 0, 0, 0, 0, 1, r.y, -r.x, 0, after.z},
        // Momentum
        {1, 0, 0, m, 0, 0, 0, 0, 0, m * u.x},
        {0, 1, 0, 0, m, 0, 0, 0, 0, m * u.y},
        {0, 0, 1, 0, 0, m, 0, 0, 0, m * u.z},
        // Angular momentum
        {0, -r.z, r.y, 0, 0, 0, inertia[0].x, inertia[1].x, inertia[2].x, momentum.x},
        {r.z, 0, -r.x, 0, 0, 0, inertia[0].y, inertia[1].y, inertia[2].y, momentum.y},
        {-r.y, r.x, 0, 0, 0, 0, inertia[0].z, inertia[1].z, inertia[2].z, momentum.z},
    };
    if (!vn_dynaSolveLinearSystem(system[0], 9, 10, 9))
        return 0;

    // The body gets the opposite of what it gives, and is never pulled back. More friction than sticks would throw it back.
    const float grip = fminf(friction, 1);
    VN_Vector impulse = {-grip * system[0][9], -system[1][9], -grip * system[2][9]};
    if (vn_isCarriedOn(*entry)) { // else what lies on a cart would be knocked over when it starts
        const float along = sqrtf(impulse.x * impulse.x + impulse.z * impulse.z), most = grip * impulse.y;
        if (along > most && most >= 0) {
            impulse.x *= most / along;
            impulse.z *= most / along;
        }
    }
    if (impulse.y >= 0)
        entry->force = axes.down(impulse) * float(1.0 / step);
    return 1;
}

static void resolveAt(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars, __VN_DynaConstrInfo *entry,
                      const __VN_Model *part, float step, const vn_StepLoad &load)
{
    const __VN_DynaMatterInfo *matter = vn_matterOf(part, body);
    vn_dynaResolveCollision(chain, body, vars, entry, matter->mu_s, matter->elast, step, load);
}

void vn_resolveMultipleCollision(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                 __VN_DynaConstrInfo *entry, float step, const vn_StepLoad &load)
{
    const VN_SurfOfContact &record = *entry->surfContact;
    const int count = record.nbPoints;
    const auto momentOf = [&] { return cross(entry->point, vn_turned<3>(vars->RIt, entry->force)); };
    VN_Vector force = {}, moment = {}, points = {};
    for (int i = 0; i < count; ++i)
        points += record.points[i];

    // What lies flat is hit in the middle.
    if (count > 3) {
        entry->point = points * float(1.0 / count);
        resolveAt(chain, body, vars, entry, record.pointModels[0], step, load);
        force = entry->force;
        moment = momentOf();
    } else {
        for (int i = 0; i < count; ++i) {
            entry->point = record.points[i];
            resolveAt(chain, body, vars, entry, record.pointModels[i], step, load);
            entry->force *= float(1.0 / count);
            force += entry->force;
            moment += momentOf();
        }
    }
    entry->point = {};
    entry->force = force;
    entry->moment = moment;
}
