#include "core/kinematics/dynamics/simulation.h"

#include <algorithm>
#include <string.h>
#include <unordered_set>
#include <utility>

#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/model/scaling.h"
#include "core/system/event.h"
#include "core/system/groups.h"
#include "core/system/parallel.h"
#include "core/system/progress.h"
#include "core/system/user.h"
#include "platform/gl/devices.h"

// After so many steps, the bodies that can reach each other are searched again
static constexpr int STRIDE = 8;

namespace
{
// An obstacle or a nail that moves evenly during the frame
struct AnimatedObstacle {
    explicit AnimatedObstacle(const vn_MovingObstacle &obstacle, double duration);
    void placeAt(double share) const; // share: part of the frame that has passed

    __VN_Model *model;
    VN_Dvector offset, turning;
    VN_Vector position; // at the start
    float turn[4][4], matrix[4][4];
};

// A group of bodies that can touch each other within a stride. Islands don't influence each other, so they run in
// parallel.
struct Island {
    std::vector<vn_ActedBody *> bodies;
    std::vector<vn_Chain *> chains;
    std::vector<const AnimatedObstacle *> obstacles;
    bool touches = false; // whether contacts are possible
};

class Frame
{
  public:
    Frame(const std::vector<__VN_Model *> &models, double duration,
          const std::vector<vn_MovingObstacle> &obstacles);
    ~Frame();
    Frame(const Frame &) = delete;

    void stride(int firstStep, int steps, int totalSteps);
    void write();

  private:
    // A body and an obstacle that it can reach in this frame
    struct PossibleContact {
        int owner, carrier; // indexes of the body, and of the body that moves the obstacle; -1: none
        int animatedIndex;  // of the obstacle in `animated`; -1: animation doesn't move it
        __VN_DynaConstrInfo *entry;
    };

    void findPossibleContacts();
    bool areNear(const PossibleContact &contact, double distance, double time) const;
    double longestApproach(double time) const;
    void calmBodies();
    std::vector<Island> findIslands(double time);

    double duration;
    std::vector<AnimatedObstacle> animated;
    std::vector<vn_Chain> chains;
    std::vector<vn_ActedBody> bodies;
    std::vector<vn_Body> starts;
    std::vector<double> reach; // radius of each body about its place
    std::vector<PossibleContact> contacts;
    double gravity = 1; // the largest of all bodies
};
} // namespace

// The greatest distance of a model's surface or box from its origin
static double reachOf(const __VN_Model *model)
{
    const VN_Vector a = vn_scaleTimes(model->bmin, model->gscl), b = vn_scaleTimes(model->bmax, model->gscl);
    const VN_Vector corner = {fmaxf(fabsf(a.x), fabsf(b.x)), fmaxf(fabsf(a.y), fabsf(b.y)),
                              fmaxf(fabsf(a.z), fabsf(b.z))};
    return fmaxf(length(corner), model->radius * vn_largest(model->gscl));
}

static double reachOfBody(__VN_Model *body)
{
    double reach = reachOf(body);
    __VN_Model *start = body->type == VN_MODELTYPE_JOINT ? vn_bodyOfJoint(body) : body;
    vn_eachPartFrom(start, [&](__VN_Model *part) {
        reach = std::max(reach, length(part->gtrs - body->gtrs) + reachOf(part));
        return true;
    });
    return reach;
}

AnimatedObstacle::AnimatedObstacle(const vn_MovingObstacle &obstacle, double duration)
    : model(obstacle.model), offset(toDouble(obstacle.offset)), turning(toDouble(obstacle.turning)),
      position(model->gtrs)
{
    VN_matrixCopy(model->grot, turn);
    VN_matrixCopy(model->gmat, matrix);
    model->kineInfo->v = obstacle.offset * float(1 / duration);
    model->kineInfo->w = obstacle.turning * float(1 / duration);
}

void AnimatedObstacle::placeAt(double share) const
{
    model->gtrs = position + toFloat(offset * share);
    vn_matrixTo<4>(vn_turnBy(turning * -share) * vn_matrixFrom<4>(turn), model->grot);
    for (int i = 0; i < 3; ++i) {
        const VN_Vector row = {matrix[i][0], matrix[i][1], matrix[i][2]},
                        turned = vn_directionToWorld(model, vn_turned<4>(turn, row));
        std::copy(&turned.x, &turned.x + 3, model->gmat[i]);
        model->gmat[3][i] = matrix[3][i] + (&model->gtrs.x)[i] - (&position.x)[i];
    }
}

Frame::Frame(const std::vector<__VN_Model *> &models, double duration,
             const std::vector<vn_MovingObstacle> &obstacles)
    : duration(duration)
{
    for (__VN_Model *model : models)
        chains.push_back(vn_chainFromModels(model, duration));
    for (vn_Chain &chain : chains)
        for (size_t i = 0; i < chain.bodies.size(); ++i) {
            bodies.push_back(vn_actedBody(chain, int(i)));
            starts.push_back(chain.bodies[i]);
            __VN_Model *model = chain.bodies[i].model;
            model->jntVars->bodyNumber = int32_t(bodies.size());
            reach.push_back(reachOfBody(model) + length(chain.bodies[i].origin));
            gravity = std::max(gravity, length(bodies.back().gravity));
        }

    // Clears speeds of obstacles and nails that were measured in the last frame.
    for (const vn_ActedBody &acted : bodies)
        for (__VN_DynaConstrInfo *entry = acted.body().model->consList; entry; entry = entry->next)
            if ((entry->type == VN_DYNCONS_OBSTACLE || entry->type == VN_DYNCONS_NAIL) && entry->model &&
                entry->model->kineInfo && !vn_carrierOf(entry->model))
                entry->model->kineInfo->v = entry->model->kineInfo->w = {};
    for (const vn_MovingObstacle &obstacle : obstacles)
        if (!vn_carrierOf(obstacle.model))
            animated.emplace_back(obstacle, duration);
    findPossibleContacts();
}

Frame::~Frame()
{
    for (const vn_ActedBody &acted : bodies)
        acted.body().model->jntVars->bodyNumber = 0;
    for (const PossibleContact &contact : contacts)
        contact.entry->partner = nullptr;
}

// The greatest distance by which two bodies can approach each other: both move with the highest speed, and fall. The
// distance of the fall is doubled, and 0.1 added, to allow for other forces
double Frame::longestApproach(double time) const
{
    double fastest = 0;
    for (size_t i = 0; i < bodies.size(); ++i) {
        const vn_Body &body = bodies[i].body();
        fastest = std::max(fastest, length(body.v) + length(body.w) * reach[i]);
    }
    return 0.1 + 2 * fastest * time + 2 * gravity * time * time;
}

bool Frame::areNear(const PossibleContact &contact, double distance, double time) const
{
    const __VN_Model *obstacle = contact.entry->model;
    const VN_Dvector position = bodies[contact.owner].body().position;
    double size = reach[contact.owner] + distance;
    if (contact.carrier < 0) {
        const vn_GroundMotion motion = vn_motionOf(obstacle, toFloat(position));
        size += (length(motion.v) + length(motion.w) * size) * time;
    }
    if (contact.entry->surfContact->obstacleKind == VN_OBSTACLE_PLANE)
        return vn_pointToModel(obstacle, toFloat(position)).y - size <=
               fmaxf(obstacle->bmin.y * obstacle->gscl.y, obstacle->bmax.y * obstacle->gscl.y);

    const VN_Dvector apart = toDouble(obstacle->gtrs) - position;
    const auto isWithin = [&](double radius) {
        return dot(apart, apart) < (size + radius) * (size + radius);
    };
    // 1.74 is above the square root of 3, the ratio between the corner and the side of a box, seen from its centre.
    return isWithin(1.74 * obstacle->radius * vn_largest(obstacle->gscl)) && isWithin(reachOf(obstacle));
}

void Frame::findPossibleContacts()
{
    const double distance = longestApproach(duration);
    for (int owner = 0; owner < int(bodies.size()); ++owner) {
        const vn_ActedBody &acted = bodies[owner];
        for (__VN_DynaConstrInfo *entry = acted.body().model->consList; entry; entry = entry->next) {
            if (entry->type != VN_DYNCONS_OBSTACLE || !entry->model)
                continue;
            const __VN_Model *carrier = vn_carrierOf(entry->model);
            const auto moving =
                std::find_if(animated.begin(), animated.end(),
                             [=](const AnimatedObstacle &each) { return each.model == entry->model; });
            const PossibleContact contact = {owner, carrier ? carrier->jntVars->bodyNumber - 1 : -1,
                                             moving == animated.end() ? -1 : int(moving - animated.begin()),
                                             entry};
            entry->partner = nullptr;
            if (acted.chain->vars->collisionActive && contact.carrier != owner &&
                areNear(contact, distance, duration))
                contacts.push_back(contact);
            else
                entry->contactState = VN_CONTACT_NONE;
        }
    }

    std::unordered_set<uint64_t> pairs;
    const auto pair = [](int a, int b) { return uint64_t(uint32_t(a)) << 32 | uint32_t(b); };
    for (const PossibleContact &contact : contacts)
        pairs.insert(pair(contact.owner, contact.carrier));
    for (const PossibleContact &contact : contacts)
        if (contact.carrier >= 0 && pairs.contains(pair(contact.carrier, contact.owner)))
            contact.entry->partner = bodies[contact.carrier].body().model;
}

std::vector<Island> Frame::findIslands(double time)
{
    vn_Groups groups(chains.size());
    const auto numberOf = [&](const vn_Chain *chain) { return int32_t(chain - chains.data()); };

    const double distance = longestApproach(time);
    std::vector<bool> hasContacts(chains.size());
    std::vector<const vn_Chain *> chainAtObstacle(
        animated.size()); // chains with the same one share an island
    const auto joinAtObstacle = [&](size_t moving, const vn_Chain *chain) {
        if (const vn_Chain *other = std::exchange(chainAtObstacle[moving], chain))
            groups.join(numberOf(other), numberOf(chain));
    };
    for (const vn_ActedBody &acted : bodies)
        acted.body().model->jntVars->nearObstacles = nullptr;
    for (size_t i = contacts.size(); i-- > 0;) { // backwards, since entries are added at the start of lists
        const PossibleContact &contact = contacts[i];
        if (!areNear(contact, distance, time)) {
            contact.entry->contactState = VN_CONTACT_NONE;
            continue;
        }
        const vn_ActedBody &owner = bodies[contact.owner];
        __VN_DynaConstrInfo *&first = owner.body().model->jntVars->nearObstacles;
        contact.entry->nextNear = first;
        first = contact.entry;
        hasContacts[numberOf(owner.chain)] = true;
        if (contact.carrier >= 0)
            groups.join(numberOf(bodies[contact.carrier].chain), numberOf(owner.chain));
        if (contact.animatedIndex >= 0)
            joinAtObstacle(size_t(contact.animatedIndex), owner.chain);
    }
    for (const vn_ActedBody &acted : bodies)
        for (const __VN_DynaConstrInfo *entry : acted.forces)
            for (size_t i = 0; entry->type == VN_DYNCONS_NAIL && i < animated.size(); ++i)
                if (animated[i].model == entry->model)
                    joinAtObstacle(i, acted.chain);

    std::vector<Island> islands;
    std::vector<int> islandIndexes(chains.size(), -1); // index of the island for each leading chain
    const auto islandOf = [&](const vn_Chain *chain) -> Island & {
        int &index = islandIndexes[groups.leader(numberOf(chain))];
        if (index < 0) {
            index = int(islands.size());
            islands.emplace_back();
        }
        return islands[index];
    };
    for (vn_Chain &chain : chains) {
        islandOf(&chain).chains.push_back(&chain);
        islandOf(&chain).touches |= hasContacts[numberOf(&chain)];
    }
    for (vn_ActedBody &acted : bodies)
        islandOf(acted.chain).bodies.push_back(&acted);
    for (size_t i = 0; i < animated.size(); ++i)
        if (chainAtObstacle[i])
            islandOf(chainAtObstacle[i]).obstacles.push_back(&animated[i]);
    return islands;
}

// ---- Steps

// All contacts are computed from the state after the last step; then all bodies move. share: part of the frame that has
// passed
static void stepIsland(const Island &island, double share, double step)
{
    for (const AnimatedObstacle *obstacle : island.obstacles)
        obstacle->placeAt(share);
    for (vn_ActedBody *acted : island.bodies)
        vn_gatherForces(*acted);
    for (vn_Chain *chain : island.chains) {
        vn_chainPrepareStep(*chain, step);
        if (island.touches)
            vn_addObstacleForces(*chain, step);
    }
    for (vn_Chain *chain : island.chains)
        vn_chainAccelerate(*chain, step);
    for (vn_ActedBody *acted : island.bodies)
        vn_holdNails(*acted, step);
    for (vn_Chain *chain : island.chains) {
        vn_chainMove(*chain, step);
        if (island.touches)
            vn_chainToModels(*chain);
    }
}

void Frame::stride(int firstStep, int steps, int totalSteps)
{
    for (const AnimatedObstacle &obstacle : animated)
        obstacle.placeAt(double(firstStep) / totalSteps);
    const double step = duration / totalSteps;
    const std::vector<Island> islands = findIslands(steps * step);
    size_t work = 0; // in bodies without contacts; one with contacts takes longer
    for (const Island &island : islands)
        work += island.bodies.size() * (island.touches ? 5 : 1);
    const size_t batchSize = std::max<size_t>(1, 20 * islands.size() / work);
    VN_parallelFor(int64_t(islands.size()), int64_t(batchSize), [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            for (int k = 0; k < steps; ++k)
                stepIsland(islands[i], double(firstStep + k) / totalSteps, step);
    });
}

// The distance between two positions of a body, for points at its surface
static double distanceBetween(const vn_Body &body, VN_Dvector position, const vn_Matrix3 &turn, double reach)
{
    double distance = 0;
    for (const VN_Dvector point : {VN_Dvector{reach, 0, 0}, VN_Dvector{0, reach, 0}, VN_Dvector{0, 0, reach}})
        distance = std::max(distance, length(body.position + body.turn * point - position - turn * point));
    return distance;
}

// The acceleration of a body by gravity, wind and other forces, if it were in this position
static VN_Dvector pullAt(vn_ActedBody &acted, VN_Dvector position, const vn_Matrix3 &turn)
{
    vn_Body &body = acted.body();
    const VN_Dvector formerPosition = std::exchange(body.position, position);
    const vn_Matrix3 formerTurn = std::exchange(body.turn, turn);
    vn_gatherForces(acted);
    body.position = formerPosition;
    body.turn = formerTurn;
    return body.force * (1 / body.mass);
}

// Whether a body keeps moving to and fro in one place. It is decided anew every 0.9 s, and when other forces than
// before act there, so that a slight force can move the body again. The wind also changes with the position of the
// body, so forces are compared for the same position. moved, fall: the distances that the body has moved, and that it
// would fall freely, in this frame
static bool trembles(vn_ActedBody &acted, double reach, double moved, double fall, double duration)
{
    const vn_Body &body = acted.body();
    vn_TrembleCheck &tremble = body.model->jntVars->tremble;
    const VN_Dvector position = toDouble(tremble.pos);
    const vn_Matrix3 turn = vn_matrixFrom<3>(tremble.rot);
    const double apart = distanceBetween(body, position, turn, reach);
    tremble.time += float(duration);
    tremble.distance += float(moved);
    tremble.farthest = fmaxf(tremble.farthest, float(apart));
    const bool leaves = apart > 0.2 * reach || length(pullAt(acted, position, turn) -
                                                      toDouble(tremble.pull)) > 0.02 * length(acted.gravity);
    if (leaves || tremble.time > 0.9f) {
        const bool isVisible = tremble.distance * duration > 0.01 * fall * tremble.time;
        const bool trembled = !leaves && isVisible && tremble.distance > 4 * tremble.farthest;
        tremble = {toFloat(body.position),
                   /*rot=*/{},
                   toFloat(pullAt(acted, body.position, body.turn)),
                   /*time=*/0,
                   /*distance=*/0,
                   /*farthest=*/0,
                   trembled};
        vn_matrixTo<3>(body.turn, tremble.rot);
    }
    return tremble.trembled;
}

// Calms bodies that would creep or tremble for ever. Bodies with a noticeable speed were just hit, and go on.
// - Those that lean on several others stay where they are, since the others hit them in turns.
// - Others may be about to fall, and balls on the ground about to roll. They are only braked, and only if they tremble,
//   so that they still settle, tip over or slide off.
void Frame::calmBodies()
{
    const auto hangs = [](const vn_Chain *chain) { return chain->held || chain->bodies.size() > 1; };
    for (const Island &island : findIslands(/*time=*/0)) {
        if (!island.obstacles.empty() ||
            std::ranges::any_of(island.chains, hangs)) // bodies of such chains could be moved by others
            continue;
        for (vn_ActedBody *acted : island.bodies) {
            const vn_Chain &chain = *acted->chain;
            const size_t i = size_t(acted - bodies.data());
            vn_Body &body = acted->body();
            const vn_Body &start = starts[i];
            const double fall = length(acted->gravity) * duration * duration / 2,
                         ahead = (length(body.v) + length(body.w) * reach[i]) * duration,
                         moved = distanceBetween(body, start.position, start.turn, reach[i]);
            const bool leans = chain.wasAmong && !chain.wasFree && !chain.rolls,
                       isSupported = chain.wasHeld || chain.wasHit,
                       shakes = trembles(*acted, reach[i], moved, fall, duration) && isSupported &&
                                ahead < 2 * fall,
                       creeps = moved < fall / 18 && ahead < fall * 4 / 9;
            if (leans && (creeps || (shakes && moved < fall / 2))) {
                body.position = start.position;
                body.turn = start.turn;
                body.v = body.w = {0, 0, 0};
            } else if (shakes) {
                body.v = body.v * 0.5;
                body.w = body.w * 0.5;
            }
        }
    }
}

void Frame::write()
{
    calmBodies();
    for (const vn_Chain &chain : chains)
        vn_chainToModels(chain);
    for (const AnimatedObstacle &obstacle : animated)
        obstacle.placeAt(/*share=*/1);
}

static bool isStopped = false;

void vn_simulationBegins()
{
    isStopped = false;
}

bool vn_simulationStopped()
{
    isStopped = isStopped || vn_user().wantsToStop({gl::RIGHTMOUSE});
    return isStopped;
}

bool vn_simulateTogether(const std::vector<__VN_Model *> &models, double duration,
                         const std::vector<vn_MovingObstacle> &obstacles)
{
    std::vector<__VN_Model *> chains;
    for (__VN_Model *model : models)
        if (vn_firstBody(model))
            chains.push_back(model);
    if (chains.empty())
        return true;

    // The result depends on the order of the chains, since the first of two touching bodies moves first. Sorting by
    // name gives the same order after a scene was saved and loaded.
    std::stable_sort(chains.begin(), chains.end(),
                     [](const __VN_Model *a, const __VN_Model *b) { return strcmp(a->name, b->name) < 0; });

    const __VN_DynaChnVars &vars = *chains[0]->chnVars; // steps depend only on the frame rate
    vn_dynaMeshesForget();
    const VN_KeepThreads threads; // also used by boolean operations
    Frame frame(chains, duration, obstacles);
    for (int step = 0; step < vars.nbStep; step += STRIDE) {
        VN_showActivity();
        if (vn_simulationStopped()) {
            frame.write();
            return false;
        }
        frame.stride(step, std::min(STRIDE, vars.nbStep - step), vars.nbStep);
    }
    frame.write();
    return true;
}
