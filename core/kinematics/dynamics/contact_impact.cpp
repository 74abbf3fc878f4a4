// Impacts: the impulse that stops the contact point along the surface and makes it bounce off. It is computed in the
// axes of the contact.

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/kinematics/dynamics/matrix3.h"

// The matrix that gives the change of a point's velocity for an impulse at that point; `point` is in the world
static vn_Matrix3 responseOf(const vn_ContactAxes &axes, const __VN_Model *body, VN_Vector point)
{
    const auto toBody = [&](VN_Vector v) {
        return toDouble(vn_directionToModel(body, axes.contactToWorld(v)));
    };
    const vn_Matrix3 turned = {toBody({1, 0, 0}), toBody({0, 1, 0}), toBody({0, 0, 1})};
    const vn_Matrix3 inertia =
        vn_matrixFrom<3>(body->chnVars ? body->chnVars->inertieCdm : body->phyProps->inertieCdm);
    VN_Vector lever = axes.worldToContact(point - vn_pointToWorld(body, vn_centreOfMass(body)));
    vn_vectorClean(&lever, VN_CLEAN_LEVER);
    const vn_Matrix3 leverMatrix = vn_crossMatrix(toDouble(lever));
    return vn_diagonal(1 / double(vn_massOf(body))) -
           leverMatrix * (turned * inverse(inertia) * transposed(turned)) * leverMatrix;
}

namespace
{
// The motion of the contact point relative to the obstacle
struct ContactMotion {
    vn_Matrix3 response;
    VN_Vector speed;
    VN_Vector driven; // speed, including the effect of other forces during this step
};
} // namespace

// Takes into account that the other body moves, too, so that momentum is preserved. But if the other body is below and
// still rests after it was hit, something supports it, and it counts as fixed: otherwise a heavy body would sink into a
// light one. False: there is nothing to do, since the other body rests on this one, and computes its own support
static bool includePartner(ContactMotion &motion, const vn_ContactAxes &axes, const __VN_Model *partner,
                           VN_Vector point, bool wasTouched, float slowSpeed, VN_Vector pull,
                           VN_Vector impactSpeed)
{
    const VN_Vector partnerSpeed = axes.worldToContact(vn_motionOf(partner, point).v),
                    groundSpeed = axes.worldToContact(vn_groundMotionOf(partner, point).v);
    const float weight = axes.chainToContact(pull).y; // below 0: presses against the other body
    const bool isBeside = fabsf(weight) < 0.7f * length(pull),
               stands = wasTouched && !isBeside &&
                        length(partnerSpeed - groundSpeed) <= slowSpeed; // allows for trembling
    const VN_Vector obstacleSpeed = stands ? groundSpeed : partnerSpeed;
    motion.speed -= obstacleSpeed;
    motion.driven -= obstacleSpeed;
    if (!isBeside && weight > 0 && length(motion.speed) <= slowSpeed)
        return false;
    if (!stands || weight > 0) { // forces on the other body aren't known, so only speeds count for both
        motion.response += responseOf(axes, partner, point);
        motion.driven = motion.speed;
        // Counts earlier impacts if they drive the body away from the partner: otherwise several partners on one side
        // would throw it back with a multiple of its speed. If they drive it towards the partner, the partner
        // doesn't know of them yet, and both answer in the next step.
        if (impactSpeed.y > 0)
            motion.driven += impactSpeed;
    }
    return true;
}

// The impulse that gives the wanted change of velocity. If friction can't hold the point, it slides, and the impulse
// along the surface is limited. False: there is no solution
static bool findImpulse(const vn_Matrix3 &response, VN_Vector change, float friction, VN_Vector *impulse)
{
    const VN_Vector x = toFloat(response.x), y = toFloat(response.y), z = toFloat(response.z);
    float system[3][4] = {{x.x, x.y, x.z, change.x}, {y.x, y.y, y.z, change.y}, {z.x, z.y, z.z, change.z}};
    if (!vn_dynaSolveLinearSystem(system[0], 3, 4, 3))
        return false;
    *impulse = {system[0][3], system[1][3], system[2][3]};
    const float along = sqrtf(impulse->x * impulse->x + impulse->z * impulse->z);
    if (along <= friction * fmaxf(impulse->y, 0))
        return true;

    const VN_Vector slide = {impulse->x * friction / along, 1, impulse->z * friction / along};
    const float rise = dot(y, slide);
    *impulse = slide * (rise > 0 ? change.y / rise : 0); // 0: the impulse would press it farther in
    return true;
}

int vn_dynaResolveCollision(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                            __VN_DynaConstrInfo *entry, float friction, float elasticity, float step,
                            const vn_StepLoad &load)
{
    entry->force = {};
    const vn_ContactAxes axes(chain, entry);
    const bool stays = entry->prevContactState != VN_CONTACT_NONE;
    const float slow = 10 * length(load.pull);
    const VN_Vector point = vn_pointToWorld(body, entry->point),
                    lever = vn_turned<3>(vars->absRot, entry->point),
                    toCentre = vn_turned<3>(vars->absRot, vn_centreOfMass(body));
    ContactMotion motion = {responseOf(axes, body, point), {}, {}};
    vn_dynaLinearSpeedCompute(body, lever, &motion.speed);
    motion.speed = axes.chainToContact(motion.speed);
    const auto atPoint = [&](VN_Vector v, VN_Vector w) {
        return axes.chainToContact(v + cross(vn_turned<3>(vars->absRot, w), lever - toCentre));
    };
    motion.driven = motion.speed + atPoint(load.v, load.w);
    if (!entry->partner) { // moved by animation, so an impact doesn't change its motion
        const VN_Vector obstacleSpeed = axes.worldToContact(vn_motionOf(entry->model, point).v);
        motion.speed -= obstacleSpeed;
        motion.driven -= obstacleSpeed;
    } else if (!includePartner(motion, axes, entry->partner, point, stays, slow, load.pull,
                               atPoint(load.hitV, load.hitW))) {
        return 1;
    }
    vn_vectorClean(&motion.speed, VN_CLEAN_VELOCITY);

    // The bounce depends on the present speed only. The speed that other forces add in this step is just cancelled.
    const float bounce = stays && -motion.speed.y < slow ? 0 : elasticity;
    VN_Vector impulse;
    if (!findImpulse(motion.response, VN_Vector{0, -bounce * motion.speed.y, 0} - motion.driven, friction,
                     &impulse))
        return 0;
    if (impulse.y > 0) // contacts never pull
        entry->force = axes.contactToChain(impulse) * float(1.0 / step);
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
    VN_Vector force = {}, moment = {};

    // For a body that lies flat, all corners are hit at once.
    if (count > 3) {
        const VN_Vector normal = vn_ContactAxes(chain, entry).contactToChain({0, 1, 0});
        entry->point = vn_dynaImpactPoint(body, record, vn_chainToBody(body, normal));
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
