// Builds the chains for a simulated frame from the models, and writes the result back.

#include <math.h>

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/system/check.h"

// The rows of rot are the body's axes in the world, so turning back by it leads from these axes to
// the world. kineInfo keeps w and dw in the body's own axes.
static VN_Dvector inWorld(const __VN_Model *body, VN_Vector ownAxes)
{
    return toDouble(vn_turnedBack<3>(body->kineInfo->rot, ownAxes));
}

static vn_Body bodyOf(__VN_Model *model)
{
    const __VN_KineInfo &state = *model->kineInfo;
    vn_Body body;
    body.model = model;
    body.position = toDouble(state.pos);
    body.turn = transposed(vn_matrixFrom<3>(state.rot));
    body.v = toDouble(state.v);
    body.w = inWorld(model, state.w);
    body.dw = inWorld(model, state.dw);

    // A dynamic model has the mass of its whole hierarchy.
    const __VN_DynaMatterInfo &matter = *model->phyProps;
    const __VN_DynaChnVars *chainVars = model->chnVars;
    body.mass = chainVars ? chainVars->mass : matter.mass;
    body.centre = toDouble(chainVars ? chainVars->cdm : matter.cdm);
    body.inertia = vn_matrixFrom<3>(chainVars ? chainVars->inertie : matter.inertie);
    return body;
}

// Locked axes follow the animation; with followRot off they don't turn at all.
static void lockTurns(vn_Chain &chain, double duration)
{
    vn_Body &first = chain.bodies[0];
    const __VN_DynaChnVars &vars = *chain.vars;
    // Turning speed that covers the animated rotation within the frame: a turn of 0.1 over a
    // duration of 0.04 gives 2.5 radians per second, times followRot.
    const VN_Dvector animated =
        toDouble(vn_turnBetween(first.model->kineInfo->rot, first.model->grot)) * (vars.followRot / duration);
    // The locks apply to the body's own axes, so w is compared there. Axes without a lock keep
    // their simulated speed.
    VN_Dvector w = transposed(first.turn) * first.w;
    const int32_t locks[3] = {vars.rotLockX, vars.rotLockY, vars.rotLockZ};
    for (int i = 0; i < 3; ++i)
        if ((chain.locked[i] = locks[i]))
            (&w.x)[i] = (&animated.x)[i];
    first.turn = transposed(vn_matrixFrom<4>(first.model->grot));
    first.w = first.turn * w;
    // vn_chainAccelerate looks half a step ahead with dw, and the former value doesn't belong to
    // the speeds set here.
    first.dw = {0, 0, 0};
}

// Moves the first body as in the last frame of its animation. The speed changes evenly over the frame, not at once.
static void hold(vn_Chain &chain, double duration)
{
    vn_Body &first = chain.bodies[0];
    const VN_Dvector former = first.position;
    first.position = toDouble(first.model->gtrs);
    // The acceleration brings v to the mean speed of the animated path by the end of the frame.
    // From 0 to 2 in a duration of 0.5 is a speed of 4; with v = 1 this gives (4 - 1) / 0.5 = 6.
    if (chain.vars->followTrans)
        chain.heldAcceleration = ((first.position - former) * (1 / duration) - first.v) * (1 / duration);
    else
        first.v = {0, 0, 0};
}

// Computes with the centre of mass, since the model's origin may be far away from it, which would cost precision.
static void useCentreAsPosition(vn_Body &body)
{
    // Must be taken before centre is cleared. With lever (0, 2, 0) and w (0, 0, 3), the centre
    // moves by (-6, 0, 0) relative to the origin, which is added to v.
    const VN_Dvector lever = body.turn * body.centre;
    body.position += lever;
    body.v += cross(body.w, lever);
    body.origin = -body.centre;
    body.centre = {0, 0, 0};
    body.inertia = vn_matrixFrom<3>(body.model->chnVars->inertieCdm);
}

vn_Chain vn_chainFromModels(__VN_Model *model, double duration)
{
    vn_Chain chain;
    chain.model = model;
    chain.vars = model->chnVars;
    chain.held = chain.vars->posLock;
    const VN_Vector factors = chain.vars->friction;
    std::vector<VN_Dvector> shares;
    // Parents come first, so a parent is already in the list when its child looks for it, and its
    // index is lower, as vn_chainPrepareStep demands.
    vn_eachBody(model, [&](__VN_Model *each) {
        vn_Body body = bodyOf(each);
        if (const __VN_Model *parent = each->jntVars->parentJnt) {
            for (size_t i = 0; i < chain.bodies.size(); ++i)
                if (chain.bodies[i].model == parent)
                    body.parent = int(i);
            VN_CHECK(body.parent >= 0);
            // Taken from the present placement of both models and not from the last simulated
            // state, in the parent's axes but with the lengths of the world.
            body.offset = toDouble(vn_pointToModel(parent, each->gtrs));
        }
        chain.bodies.push_back(body);
        const float *friction = each->jntInfo->friction;
        shares.push_back({double(factors.x) * friction[0], double(factors.y) * friction[1],
                          double(factors.z) * friction[2]});
    });
    // A root without joints gives a chain without bodies; the steps below need bodies[0].
    if (chain.bodies.empty())
        return chain;

    if (chain.vars->rotLock)
        lockTurns(chain, duration);
    if (chain.held)
        hold(chain, duration);
    // Only for a free single body: offsets of attached joints count from the parent's joint, and a
    // held body must stay at its animated place.
    if (!chain.held && !chain.vars->rotLock && !vn_isRootOfJoints(model))
        useCentreAsPosition(chain.bodies[0]);
    // lockTurns and hold may have moved the first body, so the joints are placed anew from it
    // outwards.
    for (vn_Body &body : chain.bodies)
        if (body.parent >= 0)
            body.position = chain.bodies[body.parent].position + chain.bodies[body.parent].turn * body.offset;
    // Comes last, since it adds up the inertia from the final turn, centre and offset of each
    // body.
    vn_chainSetFriction(chain, shares);
    return chain;
}

// ---- Writing back

VN_Vector vn_speedInFather(const __VN_Model *model, VN_Vector world)
{
    const __VN_Model *father = model->father;
    return father ? vn_scaleOver(vn_directionToModel(father, world), father->gscl, 1e-4f) : world;
}

VN_Vector vn_speedOutOfFather(const __VN_Model *model, VN_Vector speed)
{
    const __VN_Model *father = model->father;
    return father ? vn_directionToWorld(father, vn_scaleTimes(speed, father->gscl)) : speed;
}

// Sets the angles that aren't locked to the equivalent nearest to the present ones: from 6.2 to an
// extracted 0.1, the remainder of -6.1 is about 0.183, giving 6.383.
static void turnModel(__VN_Model *model, const vn_Matrix3 &local, const bool locked[3])
{
    float turn[4][4];
    VN_matrixCopy(VN_identite, turn);
    vn_matrixTo<4>(local, turn);
    VN_Vector angles = model->vrot;
    VN_matrixExtractXyzRotation(turn, &angles);

    // Doesn't wrap angles at whole turns, since the animation interpolates between frames.
    for (int i = 0; i < 3; ++i)
        if (float &angle = (&model->vrot.x)[i]; !locked[i])
            angle += float(remainder(double((&angles.x)[i]) - angle, 2 * M_PI));
}

static void placeModel(__VN_Model *model, VN_Vector world)
{
    float back[4][4];
    VN_matrixCopy(VN_identite, back);
    if (model->father)
        vn_placementInverse(model->father->gmat, back);
    VN_vectorMultiplyMatrix(&world, back, &model->trans, 1);
}

static bool isSound(const vn_Chain &chain)
{
    // The squares and lengths can't cancel out, so one infinite or undefined value spoils the
    // whole sum. Finite but huge values fail too: a speed of 1e20 has the square 1e40, too large
    // for a float.
    double sum = 0;
    for (const vn_Body &body : chain.bodies)
        sum += dot(body.position, body.position) + dot(body.v, body.v) + dot(body.w, body.w) +
               length(body.turn.x) + length(body.turn.y) + length(body.turn.z);
    return std::isfinite(float(sum)); // in single precision, as models store it
}

void vn_chainToModels(const vn_Chain &chain)
{
    // Extreme settings can lead to infinite speeds. The bodies then stay where they were in the last frame.
    if (!isSound(chain)) {
        for (const vn_Body &body : chain.bodies)
            body.model->kineInfo->v = body.model->kineInfo->w = {};
        return;
    }

    // Needs at least one body; isSound also accepts an empty chain.
    const vn_Body &first = chain.bodies[0];
    // The root moves by the same way as the first body. For a single body both are the same model,
    // and the two gtrs cancel out.
    if (!chain.held)
        placeModel(chain.model,
                   chain.model->gtrs + toFloat(vn_bodyPointToWorld(first, {0, 0, 0})) - first.model->gtrs);

    static constexpr bool free[3] = {};
    for (const vn_Body &body : chain.bodies) {
        const __VN_Model *father = body.model->father;
        const vn_Matrix3 world = transposed(body.turn);
        // Uses the parent's simulated rotation, since the grot of its model is still that from
        // before this update.
        const vn_Matrix3 local = body.parent >= 0 ? world * chain.bodies[body.parent].turn
                                 : father         ? world * transposed(vn_matrixFrom<4>(father->grot))
                                                  : world;
        turnModel(body.model, local, body.parent < 0 ? chain.locked : free);

        __VN_KineInfo &state = *body.model->kineInfo;
        // Leads from the simulated place back to the model's origin, to which the stored state
        // refers. It is zero unless useCentreAsPosition was applied.
        const VN_Dvector lever = body.turn * body.origin;
        state.pos = body.parent < 0 && chain.held ? body.model->gtrs : toFloat(body.position + lever);
        vn_matrixTo<3>(world, state.rot);
        state.v = toFloat(body.v + cross(body.w, lever));
        state.a = toFloat(body.a + cross(body.dw, lever) + cross(body.w, cross(body.w, lever)));
        state.w = toFloat(world * body.w);
        state.dw = toFloat(world * body.dw);
    }
    // A root of joints isn't among the bodies, so it gets its speed here.
    if (!chain.held && chain.model->kineInfo)
        chain.model->kineInfo->v = first.model->kineInfo->v;
    vn_modelUpdateBranch(chain.model->father, chain.model);
}
