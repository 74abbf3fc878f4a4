#include "core/kinematics/dynamics/simulation.h"

#include <algorithm>
#include <numeric>
#include <string.h>
#include <unordered_set>

#include "core/channel/tablet.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/model/scaling.h"
#include "core/system/parallel.h"
#include "core/ui/status.h"
#include "platform/gl/gl.h"

// The steps between two looks at who is near whom
static constexpr int STRIDE = 8;

namespace
{
// Bodies that can touch each other within a stride: what goes on elsewhere doesn't reach them.
struct Island {
    std::vector<vn_ActedBody *> bodies;
    std::vector<vn_Chain *> chains;
    bool touches = false; // any of them may meet an obstacle
};

class Frame
{
  public:
    Frame(const std::vector<__VN_Model *> &models, double duration);
    ~Frame();
    Frame(const Frame &) = delete;

    void stride(int steps, double step);
    void write();

  private:
    // A body and an obstacle that it may reach in this frame
    struct Meeting {
        int owner, carrier; // the body that moves the obstacle, or -1
        __VN_DynaConstrInfo *entry;
    };

    void findMeetings(double duration);
    bool areNear(const Meeting &meeting, double way) const;
    int carrierOf(const __VN_Model *model) const;
    double farthest(double duration) const;
    std::vector<Island> findIslands(double duration);

    std::vector<vn_Chain> chains;
    std::vector<vn_ActedBody> bodies;
    std::vector<double> reach; // of each body, about its place
    std::vector<Meeting> meetings;
    double gravity = 1; // the strongest pull
};
} // namespace

// How far the surface of a model, or of its box, is from its origin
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
    vn_eachBeside(start, [&](__VN_Model *part) {
        reach = std::max(reach, length(part->gtrs - body->gtrs) + reachOf(part));
        return true;
    });
    return reach;
}

Frame::Frame(const std::vector<__VN_Model *> &models, double duration)
{
    for (__VN_Model *model : models)
        chains.push_back(vn_chainBegin(model, duration));
    for (vn_Chain &chain : chains)
        for (size_t i = 0; i < chain.bodies.size(); ++i) {
            bodies.push_back(vn_actedBody(chain, int(i)));
            __VN_Model *model = chain.bodies[i].model;
            model->jntVars->running = int32_t(bodies.size());
            reach.push_back(reachOfBody(model) + length(chain.bodies[i].origin));
            gravity = std::max(gravity, length(bodies.back().gravity));
        }
    findMeetings(duration);
}

Frame::~Frame()
{
    for (const vn_ActedBody &acted : bodies)
        acted.body().model->jntVars->running = 0;
    for (const Meeting &meeting : meetings)
        meeting.entry->partner = nullptr;
}

// The body that a model moves with, or -1
int Frame::carrierOf(const __VN_Model *model) const
{
    for (; model; model = model->father)
        if (model->jntVars && model->jntVars->running)
            return model->jntVars->running - 1;
    return -1;
}

// How far any two can come towards each other
double Frame::farthest(double duration) const
{
    double fastest = 0;
    for (size_t i = 0; i < bodies.size(); ++i) {
        const vn_Body &body = bodies[i].body();
        fastest = std::max(fastest, length(body.v) + length(body.w) * reach[i]);
    }
    return 0.1 + 2 * fastest * duration + 2 * gravity * duration * duration;
}

bool Frame::areNear(const Meeting &meeting, double way) const
{
    const __VN_Model *obstacle = meeting.entry->model;
    const VN_Dvector place = bodies[meeting.owner].body().place;
    const double size = reach[meeting.owner] + way;
    if (meeting.entry->surfContact->obstacleKind == VN_OBSTACLE_PLANE)
        return vn_pointInto(obstacle, toFloat(place)).y - size <=
               fmaxf(obstacle->bmin.y * obstacle->gscl.y, obstacle->bmax.y * obstacle->gscl.y);

    const VN_Dvector apart = toDouble(obstacle->gtrs) - place;
    const auto isWithin = [&](double radius) {
        return dot(apart, apart) < (size + radius) * (size + radius);
    };
    return isWithin(1.74 * obstacle->radius * vn_largest(obstacle->gscl)) && isWithin(reachOf(obstacle));
}

void Frame::findMeetings(double duration)
{
    const double way = farthest(duration);
    for (int owner = 0; owner < int(bodies.size()); ++owner) {
        const vn_ActedBody &acted = bodies[owner];
        for (__VN_DynaConstrInfo *entry = acted.body().model->consList; entry; entry = entry->next) {
            if (entry->type != VN_DYNCONS_OBSTACLE || !entry->model)
                continue;
            const Meeting meeting = {owner, carrierOf(entry->model), entry};
            entry->partner = nullptr;
            if (acted.chain->vars->collisionActive && meeting.carrier != owner && areNear(meeting, way))
                meetings.push_back(meeting);
            else
                entry->contactState = VN_CONTACT_NONE;
        }
    }

    std::unordered_set<uint64_t> pairs;
    const auto pair = [](int a, int b) { return uint64_t(uint32_t(a)) << 32 | uint32_t(b); };
    for (const Meeting &meeting : meetings)
        pairs.insert(pair(meeting.owner, meeting.carrier));
    for (const Meeting &meeting : meetings)
        if (meeting.carrier >= 0 && pairs.contains(pair(meeting.carrier, meeting.owner)))
            meeting.entry->partner = bodies[meeting.carrier].body().model;
}

std::vector<Island> Frame::findIslands(double duration)
{
    // Union-find: each chain names one of its island, which names itself.
    std::vector<int> of(chains.size());
    std::iota(of.begin(), of.end(), 0);
    const auto find = [&](const vn_Chain *chain) {
        int island = int(chain - chains.data());
        while (of[island] != island)
            island = of[island] = of[of[island]];
        return island;
    };

    const double way = farthest(duration);
    std::vector<bool> isMet(chains.size());
    for (const vn_ActedBody &acted : bodies)
        acted.body().model->jntVars->nearObstacles = nullptr;
    for (size_t i = meetings.size(); i-- > 0;) { // so that the lists keep their order
        const Meeting &meeting = meetings[i];
        if (!areNear(meeting, way)) {
            meeting.entry->contactState = VN_CONTACT_NONE;
            continue;
        }
        const vn_ActedBody &owner = bodies[meeting.owner];
        __VN_DynaConstrInfo *&first = owner.body().model->jntVars->nearObstacles;
        meeting.entry->nextNear = first;
        first = meeting.entry;
        isMet[owner.chain - chains.data()] = true;
        if (meeting.carrier >= 0)
            of[find(bodies[meeting.carrier].chain)] = find(owner.chain);
    }

    std::vector<Island> islands;
    std::vector<int> number(chains.size(), -1);
    const auto islandOf = [&](const vn_Chain *chain) -> Island & {
        int &place = number[find(chain)];
        if (place < 0) {
            place = int(islands.size());
            islands.emplace_back();
        }
        return islands[place];
    };
    for (vn_Chain &chain : chains) {
        islandOf(&chain).chains.push_back(&chain);
        islandOf(&chain).touches |= isMet[&chain - chains.data()];
    }
    for (vn_ActedBody &acted : bodies)
        islandOf(acted.chain).bodies.push_back(&acted);
    return islands;
}

// ---- Steps

// All meet each other where the last step left them, then all move.
static void stepIsland(const Island &island, double step)
{
    for (vn_ActedBody *acted : island.bodies)
        vn_gatherForces(*acted);
    for (vn_Chain *chain : island.chains) {
        vn_chainArticulate(*chain, step);
        if (island.touches)
            vn_meetObstacles(*chain, step);
    }
    for (vn_Chain *chain : island.chains)
        vn_chainAccelerate(*chain, step);
    for (vn_ActedBody *acted : island.bodies)
        vn_holdNails(*acted, step);
    for (vn_Chain *chain : island.chains) {
        vn_chainMove(*chain, step);
        if (island.touches)
            vn_chainEnd(*chain);
    }
}

void Frame::stride(int steps, double duration)
{
    const std::vector<Island> islands = findIslands(steps * duration);
    size_t work = 0;
    for (const Island &island : islands)
        work += island.bodies.size() * (island.touches ? 5 : 1);
    const size_t piece = std::max<size_t>(1, 20 * islands.size() / work);
    VN_parallelFor(int64_t(islands.size()), int64_t(piece), [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            for (int n = 0; n < steps; ++n)
                stepIsland(islands[i], duration);
    });
}

void Frame::write()
{
    for (const vn_Chain &chain : chains)
        vn_chainEnd(chain);
}

int vn_simulationStopped()
{
    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    return gl::getbutton(gl::RIGHTMOUSE) || VN_tabletButton == gl::RIGHTMOUSE || gl::getbutton(gl::ESCKEY);
}

int vn_simulateTogether(const std::vector<__VN_Model *> &models, double duration)
{
    std::vector<__VN_Model *> chains;
    for (__VN_Model *model : models)
        if (vn_firstBody(model))
            chains.push_back(model);
    if (chains.empty())
        return 1;

    // Of two that touch each other the first one moves first, so their order counts. Of a scene that was saved only the
    // names keep theirs.
    std::stable_sort(chains.begin(), chains.end(),
                     [](const __VN_Model *a, const __VN_Model *b) { return strcmp(a->name, b->name) < 0; });

    const __VN_DynaChnVars &vars = *chains[0]->chnVars; // the steps follow from the frame rate alone
    vn_dynaMeshesForget();
    const VN_KeepThreads threads; // for the booleans, too
    Frame frame(chains, duration);
    for (int done = 0; done < vars.nbStep; done += STRIDE) {
        VN_showActivity();
        if (vn_simulationStopped()) {
            frame.write();
            return 0;
        }
        frame.stride(std::min(STRIDE, vars.nbStep - done), duration / vars.nbStep);
    }
    frame.write();
    return 1;
}
