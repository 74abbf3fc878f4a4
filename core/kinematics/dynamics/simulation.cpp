#include "core/kinematics/dynamics/simulation.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <string.h>
#include <unordered_set>

#include "core/channel/tablet.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics/mesh_surface.h"
#include "core/system/parallel.h"
#include "core/ui/status.h"
#include "platform/gl/gl.h"

// The steps between two looks at who is near whom
static constexpr int STRIDE = 8;

namespace
{
// Bodies that can push each other within a stride: what goes on elsewhere doesn't reach them.
struct Island {
    std::vector<vn_ActedBody *> bodies;
    std::vector<vn_Chain *> chains;
    vn_NearContacts contacts;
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
    void findContacts(double duration);
    void addContacts(int owner, __VN_DynaConstrInfo &entry, int carrier, bool pushedToo);
    const vn_Shape &obstacle(__VN_Model *model, const __VN_Model *axes, int kind);
    vn_Mover movedModel(const __VN_Model *model) const;
    int carrierOf(const __VN_Model *model) const;
    double farthest(double duration) const;
    std::vector<Island> findIslands(double duration);
    void step(const Island &island, double step) const;

    std::vector<vn_Chain> chains;
    std::vector<vn_ActedBody> bodies;
    std::vector<double> reach; // of each body, about its origin
    std::map<std::pair<const __VN_Model *, int>, vn_Shape> obstacles;
    std::vector<vn_BodyContact> contacts;
    std::vector<int> carriers;    // of each contact: the body that its second side is, or -1
    std::vector<vn_Mover> others; // of each contact: its second side, where that is no body
    double gravity = 1;           // the strongest pull; by it speeds are told that don't count
    double fastestOther = 0;
};
} // namespace

Frame::Frame(const std::vector<__VN_Model *> &models, double duration)
{
    for (__VN_Model *model : models)
        chains.push_back(vn_chainBegin(model, duration));
    for (vn_Chain &chain : chains)
        for (size_t i = 0; i < chain.bodies.size(); ++i) {
            bodies.push_back(vn_actedBody(chain, int(i)));
            chain.bodies[i].model->jntVars->running = int32_t(bodies.size());
            gravity = std::max(gravity, length(bodies.back().gravity));
        }
    findContacts(duration);
}

Frame::~Frame()
{
    for (const vn_ActedBody &acted : bodies)
        acted.body().model->jntVars->running = 0;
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
    fastest = std::max(fastest, fastestOther);
    return 2 * fastest * duration + 2 * gravity * duration * duration;
}

// A model that no simulation moves goes on as it went in the last frame.
vn_Mover Frame::movedModel(const __VN_Model *model) const
{
    vn_Mover mover;
    mover.place = toDouble(model->gtrs);
    mover.turn = transposed(vn_matrixFrom<4>(model->grot));
    if (model->kineInfo) {
        mover.v = toDouble(model->kineInfo->v);
        mover.w = toDouble(vn_directionOutOf(model, model->kineInfo->w));
    }
    return mover;
}

const vn_Shape &Frame::obstacle(__VN_Model *model, const __VN_Model *axes, int kind)
{
    const auto [place, isNew] = obstacles.try_emplace({model, kind});
    if (isNew)
        place->second = vn_obstacleShape(model, axes, kind);
    return place->second;
}

void Frame::findContacts(double duration)
{
    for (const vn_ActedBody &acted : bodies) {
        double size = 0;
        for (const vn_Part &part : acted.parts)
            size = std::max(size, length(part.shape.place) + part.shape.radius);
        reach.push_back(size);
        for (const __VN_DynaConstrInfo *entry : acted.obstacles)
            if (const __VN_KineInfo *state = entry->model->kineInfo; state && carrierOf(entry->model) < 0)
                fastestOther = std::max(fastestOther, double(length(state->v)));
    }

    struct Near {
        int owner, carrier;
        __VN_DynaConstrInfo *entry;
    };
    const double way = farthest(duration);
    std::vector<Near> near;
    std::unordered_set<uint64_t> pairs;
    const auto pair = [](int a, int b) { return uint64_t(uint32_t(a)) << 32 | uint32_t(b); };
    for (int owner = 0; owner < int(bodies.size()); ++owner) {
        const vn_Chain &chain = *bodies[owner].chain;
        if (!chain.vars->collisionActive)
            continue;
        for (__VN_DynaConstrInfo *entry : bodies[owner].obstacles) {
            const int carrier = carrierOf(entry->model);
            if (carrier == owner)
                continue;
            const double size = entry->model->radius * vn_largest(entry->model->gscl) + reach[owner] + way;
            const VN_Dvector apart = toDouble(entry->model->gtrs) - bodies[owner].body().place;
            if (entry->surfContact->obstacleKind != VN_OBSTACLE_PLANE && dot(apart, apart) > size * size) {
                entry->contactState = VN_CONTACT_NONE;
                entry->surfContact->nbPoints = 0;
                continue;
            }
            near.push_back({owner, carrier, entry});
            pairs.insert(pair(owner, carrier));
        }
    }

    // Two that are obstacles of each other push each other, once. Any other obstacle stands firm.
    for (const auto &[owner, carrier, entry] : near) {
        const bool mutual = carrier >= 0 && pairs.contains(pair(carrier, owner));
        if (!mutual || owner < carrier)
            addContacts(owner, *entry, carrier, mutual);
    }
    for (size_t i = 0; i < contacts.size(); ++i)
        if (carriers[i] < 0)
            contacts[i].b.mover = &others[i];
}

static double mean(float a, float b)
{
    return (double(a) + b) / 2;
}

void Frame::addContacts(int owner, __VN_DynaConstrInfo &entry, int carrier, bool pushedToo)
{
    vn_ActedBody &acted = bodies[owner];
    vn_BodyContact contact;
    contact.entry = &entry;
    contact.a = {&acted.body(), acted.chain, acted.index, nullptr};
    if (carrier >= 0) {
        vn_ActedBody &other = bodies[carrier];
        contact.b = {&other.body(), pushedToo ? other.chain : nullptr, other.index, nullptr};
        contact.b.shape = &obstacle(entry.model, other.body().model, entry.surfContact->obstacleKind);
    } else {
        contact.b.shape = &obstacle(entry.model, entry.model, entry.surfContact->obstacleKind);
    }

    for (const vn_Part &part : acted.parts) {
        const __VN_DynaMatterInfo &own = *part.matter;
        const __VN_DynaMatterInfo &other = entry.model->phyProps ? *entry.model->phyProps : own;
        contact.a.shape = &part.shape;
        contact.elasticity = std::clamp(mean(own.elast, other.elast), 0.0, 1.0);
        contact.stickFriction = std::max(mean(own.mu_s, other.mu_s), 0.0);
        contact.slideFriction = std::max(mean(own.mu_k, other.mu_k), 0.0);
        contact.rollFriction = part.shape.kind == VN_SHAPE_BALL ? 0.05 * contact.slideFriction : 0;
        vn_contactRemember(contact);
        contacts.push_back(contact);
        carriers.push_back(carrier);
        others.push_back(carrier < 0 ? movedModel(entry.model) : vn_Mover{});
    }
}

static bool areNear(const vn_BodyContact &contact, double way)
{
    const vn_Placed a = vn_placed(*contact.a.shape, *contact.a.mover),
                    b = vn_placed(*contact.b.shape, *contact.b.mover);
    const double size = 1.01 * a.shape.radius + way;
    VN_Dvector normal;
    return b.shape.kind == VN_SHAPE_PLANE ? vn_distance(b, a.place, size, &normal) < size
                                          : length(a.place - b.place) < size + b.shape.radius;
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
    std::vector<bool> near(contacts.size());
    for (size_t i = 0; i < contacts.size(); ++i) {
        near[i] = areNear(contacts[i], way);
        if (!near[i])
            contacts[i].points.clear();
        else if (carriers[i] >= 0)
            of[find(bodies[carriers[i]].chain)] = find(contacts[i].a.chain);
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
    for (vn_Chain &chain : chains)
        islandOf(&chain).chains.push_back(&chain);
    for (vn_ActedBody &acted : bodies)
        islandOf(acted.chain).bodies.push_back(&acted);
    for (size_t i = 0; i < contacts.size(); ++i)
        if (near[i])
            islandOf(contacts[i].a.chain).contacts.push_back(&contacts[i]);
    return islands;
}

// ---- Steps

void Frame::step(const Island &island, double step) const
{
    for (vn_ActedBody *acted : island.bodies)
        vn_gatherForces(*acted);
    for (vn_Chain *chain : island.chains) {
        vn_chainArticulate(*chain, step);
        vn_chainAccelerate(*chain, step);
        chain->touches = false;
    }
    for (vn_ActedBody *acted : island.bodies)
        vn_holdNails(*acted, step);

    vn_contactsFind(island.contacts, step, gravity);
    for (const vn_BodyContact *contact : island.contacts)
        for (vn_Chain *chain : {contact->a.chain, contact->b.chain})
            if (chain && !contact->points.empty())
                chain->touches = true;
    vn_contactsSolve(island.contacts, step, gravity);

    for (vn_Chain *chain : island.chains)
        vn_chainMove(*chain, step);
    for (const vn_BodyContact *contact : island.contacts) {
        vn_Mover &other = *contact->b.mover;
        if (carriers[contact - contacts.data()] >= 0 ||
            (dot(other.v, other.v) == 0 && dot(other.w, other.w) == 0))
            continue;
        other.place += other.v * step;
        other.turn = vn_turnBy(other.w * step) * other.turn;
    }
    vn_contactsBounce(island.contacts, step, gravity);
}

void Frame::stride(int steps, double duration)
{
    const std::vector<Island> islands = findIslands(steps * duration);
    size_t work = 0;
    for (const Island &island : islands)
        work += island.bodies.size() + 4 * island.contacts.size();
    const size_t piece = std::max<size_t>(1, 20 * islands.size() / work);
    VN_parallelFor(int64_t(islands.size()), int64_t(piece), [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            for (int n = 0; n < steps; ++n)
                step(islands[i], duration);
    });
}

void Frame::write()
{
    for (const vn_BodyContact &contact : contacts) {
        contact.entry->contactState = VN_CONTACT_NONE;
        contact.entry->surfContact->nbPoints = 0;
    }
    for (const vn_BodyContact &contact : contacts)
        vn_contactRecord(contact);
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

    // Of two that push each other the first one meets the other as its obstacle, so their order counts. Of a scene that
    // was saved only the names keep theirs.
    std::stable_sort(chains.begin(), chains.end(),
                     [](const __VN_Model *a, const __VN_Model *b) { return strcmp(a->name, b->name) < 0; });

    const __VN_DynaChnVars &vars = *chains[0]->chnVars; // the steps follow from the frame rate alone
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
