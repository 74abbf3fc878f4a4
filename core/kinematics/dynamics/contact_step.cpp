// Contacts of all bodies of a chain in one step.

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/kinematics/dynamics/simulation.h"

static VN_Dvector speedOfOrigin(const vn_Body &body)
{
    return body.v + cross(body.w, body.turn * body.origin);
}

// Copies position and motion of a body to its model, where the functions for contacts expect them
static void copyToModel(const vn_Body &body, const __VN_Model *chain)
{
    const __VN_Model *axes = vn_axesOfChain(chain);
    const vn_Matrix3 intoChain = axes ? vn_matrixFrom<4>(axes->grot) : vn_diagonal(1);
    __VN_DynaJntVars &vars = *body.model->jntVars;
    const vn_Matrix3 turn = intoChain * body.turn;
    vn_matrixTo<3>(turn, vars.absRot);
    vn_matrixTo<3>(transposed(turn), vars.RIt);
    vars.chnpos = vn_isRootOfJoints(chain) ? vn_pointToModel(chain, toFloat(body.position)) : VN_Vector{};

    __VN_KineInfo &state = *body.model->kineInfo;
    state.v = toFloat(intoChain * speedOfOrigin(body));
    state.w = toFloat(transposed(body.turn) * body.w);
}

static bool differ(VN_Vector a, VN_Vector b)
{
    return a.x != b.x || a.y != b.y || a.z != b.z;
}

// If two bodies are in the same place, only one moves, since both would move in the same direction.
static bool isTwin(const __VN_Model *body, const __VN_Model *partner)
{
    return partner && body->jntVars->bodyNumber < partner->jntVars->bodyNumber &&
           length(body->gtrs - partner->gtrs) < 0.001f * body->radius;
}

static void push(vn_Body &body, VN_Dvector lever, VN_Dvector force)
{
    body.force += force;
    body.torque += cross(lever, force);
}

// Corrects penetrations, which forces alone can't undo, a little in each step. A single body is moved without
// changing its speed, a body of a chain is pushed. load: force on the body; nothing is done if it already points away
// from the obstacle
static void liftOut(vn_Body &body, bool isAlone, VN_Dvector load, double step)
{
    const __VN_Model *model = body.model;
    // Small even if the origin is far away from the geometry
    const float size = fminf(model->radius, length(model->bmax - model->bmin));
    const double allowedDepth = 0.002 * size * vn_largest(model->gscl);
    vn_eachObstacle(model, [&](const __VN_DynaConstrInfo &entry) {
        if (entry.contactState == VN_CONTACT_NONE || !entry.active)
            return;
        const VN_SurfOfContact &record = *entry.surfContact;
        const float *row = record.frame[1];
        const VN_Dvector normal = toDouble(vn_directionToWorld(entry.model, {row[0], row[1], row[2]}));
        const double lift = 0.02 * (record.depth - allowedDepth);
        if (lift <= 0 || dot(load, normal) > 0.01 * length(load) || isTwin(model, entry.partner))
            return;
        if (isAlone) {
            body.position += normal * lift;
            return;
        }
        VN_Dvector point = {0, 0, 0};
        for (int i = 0; i < record.nbPoints; ++i)
            point += toDouble(record.points[i]) * (1.0 / record.nbPoints);
        const VN_Dvector lever = body.turn * point;
        const double speed = dot(normal, vn_speedAt(body, body.position + lever));
        // The push adds speed. It is weaker between bodies, or two that are stuck in each other would fly apart.
        const double missing = (entry.partner ? 0.07 : 1) * lift / step - speed;
        if (missing > 0 && speed > -10 * length(load) * step / body.mass) // otherwise an impact handles it
            push(body, lever, normal * (body.mass * missing / step));
    });
}

// A body counts as lying on a face of its box even if some corners are slightly above the ground, so it could rest at
// an angle, such as a coin on its edge. Turns it about its lowest contact point until it lies flat, a bit in each step.
// Only for contacts by the body's box: a cone on its side lies flat though its box doesn't.
static void layFlat(vn_Body &body, const __VN_Model *chain)
{
    const __VN_Model *model = body.model;
    vn_eachObstacle(model, [&](const __VN_DynaConstrInfo &entry) {
        const VN_SurfOfContact &record = *entry.surfContact;
        const bool liesOnBox =
            vn_contactKindOf(model->phyProps, chain) == VN_CONTACTKIND_BOX &&
            (record.obstacleKind == VN_OBSTACLE_BOX || record.obstacleKind == VN_OBSTACLE_PLANE);
        if (entry.contactState != VN_CONTACT_RESTING || !entry.active || !liesOnBox ||
            record.pointModels[0] != model)
            return;

        const float *row = record.frame[1];
        const VN_Dvector normal = toDouble(vn_directionToWorld(entry.model, {row[0], row[1], row[2]}));
        VN_Dvector tilt = normal;
        for (const VN_Dvector axis : {VN_Dvector{1, 0, 0}, VN_Dvector{0, 1, 0}, VN_Dvector{0, 0, 1}}) {
            const VN_Dvector side = body.turn * axis, across = cross(side, normal);
            if (length(across) < length(tilt))
                tilt = dot(side, normal) < 0 ? -across : across;
        }

        // The contact of boxes that are nearly parallel comes from a boolean operation, which may miss a wide ground.
        constexpr double nearlyParallel = 0.006;
        if (record.obstacleKind == VN_OBSTACLE_BOX && length(tilt) < nearlyParallel)
            return;

        VN_Dvector lowest = vn_bodyPointToWorld(body, toDouble(record.points[0]));
        for (int i = 1; i < record.nbPoints; ++i) {
            const VN_Dvector point = vn_bodyPointToWorld(body, toDouble(record.points[i]));
            if (dot(point - lowest, normal) < 0)
                lowest = point;
        }
        const vn_Matrix3 turn = vn_turnBy(tilt * 0.02);
        body.position = lowest + turn * (body.position - lowest);
        body.turn = turn * body.turn;
    });
}

void vn_addObstacleForces(vn_Chain &chain, double step)
{
    chain.touches = chain.rolls = false;
    if (!chain.vars->collisionActive)
        return;

    const bool wasHeld = chain.wasHeld;
    vn_dynaCollisionFlag = chain.wasHit;
    for (const vn_Body &body : chain.bodies)
        copyToModel(body, chain.model);

    const __VN_Model *axes = vn_axesOfChain(chain.model);
    const auto toWorld = [=](VN_Vector v) { return toDouble(vn_directionToWorld(axes, v)); };
    const bool isAlone = chain.bodies.size() == 1 && !chain.held;
    for (size_t i = chain.bodies.size(); i-- > 0;) {
        vn_Body &body = chain.bodies[i];
        __VN_Model *model = body.model;
        const VN_Dvector load = body.force;
        const VN_Dvector origin = body.turn * body.origin; // contacts use torques about the model's origin
        const VN_Vector force = vn_directionToModel(axes, toFloat(load)),
                        torque = toFloat(transposed(body.turn) * (body.torque - cross(origin, load)));
        const VN_Vector v = model->kineInfo->v, w = model->kineInfo->w;
        vn_dynaUnsupported = !wasHeld; // reset for each body, or a rope would never stop sliding
        vn_dynaDetectCollision(chain.model, model);
        vn_dynaFindCollisionState(chain.model, model, force);
        vn_dynaCollisionStep(chain.model, model, float(step), &force, &torque);

        int touched = 0;
        bool touchesBody = false, isNearBody = false;
        vn_eachObstacle(model, [&](const __VN_DynaConstrInfo &entry) {
            if (entry.contactState == VN_CONTACT_NONE && !entry.partner)
                return;
            isNearBody |= entry.partner != nullptr;
            if (entry.contactState != VN_CONTACT_NONE) {
                ++touched;
                touchesBody |= entry.partner != nullptr;
                chain.rolls |= !entry.partner && entry.contactState == VN_CONTACT_ROLLING;
            }
            const VN_Vector moment = cross(entry.point, vn_chainToBody(model, entry.force)) + entry.moment;
            push(body, origin, toWorld(entry.force));
            body.torque += body.turn * toDouble(moment);
        });
        chain.touches |= touched > 0;
        chain.wasAmong |= touched > 1 && touchesBody;

        liftOut(body, isAlone, load, step);
        // In a heap, it would push against others for ever. With locked angles, it would wander.
        if (isAlone && touched == 1 && !isNearBody && !chain.vars->rotLock)
            layFlat(body, chain.model);

        // Supports have removed speeds that they don't allow. In a chain, this must be done by a force.
        const bool turnsLess = differ(w, model->kineInfo->w);
        if (turnsLess)
            body.w = body.turn * toDouble(model->kineInfo->w);
        if (turnsLess || differ(v, model->kineInfo->v)) {
            const VN_Dvector allowed = toWorld(model->kineInfo->v) - cross(body.w, origin);
            if (isAlone)
                body.v = allowed;
            else
                push(body, body.turn * body.centre, (allowed - body.v) * (body.mass / step));
        }
        model->kineInfo->v = toFloat(speedOfOrigin(body)); // in the world, as other bodies expect it
        chain.wasHeld |= !vn_dynaUnsupported;
    }
    chain.wasHit = vn_dynaCollisionFlag;
    chain.wasFree |= !chain.touches;
}
