#include "core/kinematics/dynamics/simulation.h"

#include <algorithm>
#include <deque>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "core/channel/tablet.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics/mesh_surface.h"
#include "core/system/alloc.h"
#include "core/ui/status.h"
#include "platform/gl/gl.h"

// ---- Who may touch whom

namespace
{
class Frame
{
  public:
    Frame(const std::vector<__VN_Model *> &models, double duration);
    ~Frame();
    Frame(const Frame &) = delete;

    void step(double step, bool lookAround);
    void write();

  private:
    void findContacts(double duration);
    void addContacts(int owner, __VN_DynaConstrInfo &entry, int carrier, bool pushedToo);
    const vn_Shape &obstacle(__VN_Model *model, const __VN_Model *axes, int kind);
    vn_Mover &movedModel(const __VN_Model *model);
    int carrierOf(const __VN_Model *model) const;
    double farthest(double duration) const;
    void takeNear(double duration);

    std::vector<vn_Chain> chains;
    std::vector<vn_ActedBody> bodies;
    std::vector<double> reach; // of each body, about its origin
    std::unordered_map<const __VN_Model *, vn_Mover> others;
    std::map<std::pair<const __VN_Model *, int>, vn_Shape> obstacles;
    std::vector<vn_BodyContact> contacts;
    double gravity = 0;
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
    for (const auto &[model, mover] : others)
        fastest = std::max(fastest, length(mover.v));
    return 2 * fastest * duration + 2 * gravity * duration * duration;
}

// A model that no simulation moves goes on as it went in the last frame.
vn_Mover &Frame::movedModel(const __VN_Model *model)
{
    const auto [place, isNew] = others.try_emplace(model);
    vn_Mover &mover = place->second;
    if (isNew) {
        mover.place = toDouble(model->gtrs);
        mover.turn = transposed(vn_matrixFrom<4>(model->grot));
        if (model->kineInfo) {
            mover.v = toDouble(model->kineInfo->v);
            mover.w = toDouble(vn_directionOutOf(model, model->kineInfo->w));
        }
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
            if (carrierOf(entry->model) < 0)
                movedModel(entry->model);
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
        contact.b = {&movedModel(entry.model), nullptr, 0, nullptr};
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
    }
}

void Frame::takeNear(double duration)
{
    const double way = farthest(duration);
    for (vn_BodyContact &contact : contacts) {
        const vn_Placed a = vn_placed(*contact.a.shape, *contact.a.mover),
                        b = vn_placed(*contact.b.shape, *contact.b.mover);
        const double size = 1.01 * a.shape.radius + way;
        if (b.shape.kind == VN_SHAPE_PLANE) {
            VN_Dvector normal;
            contact.near = vn_distance(b, a.place, size, &normal) < size;
        } else {
            contact.near = length(a.place - b.place) < size + b.shape.radius;
        }
        if (!contact.near)
            contact.points.clear();
    }
}

// ---- Steps

void Frame::step(double step, bool lookAround)
{
    if (lookAround)
        takeNear(8 * step);

    for (vn_ActedBody &acted : bodies)
        vn_gatherForces(acted);
    for (vn_Chain &chain : chains) {
        vn_chainArticulate(chain, step);
        vn_chainAccelerate(chain, step);
    }
    for (vn_ActedBody &acted : bodies)
        vn_holdNails(acted, step);
    vn_contactsFind(contacts, step, gravity);
    for (vn_Chain &chain : chains)
        chain.touches = false;
    for (const vn_BodyContact &contact : contacts)
        for (vn_Chain *chain : {contact.a.chain, contact.b.chain})
            if (chain && !contact.points.empty())
                chain->touches = true;
    vn_contactsSolve(contacts, step, gravity);

    for (vn_Chain &chain : chains)
        vn_chainMove(chain, step);
    for (auto &[model, mover] : others) {
        mover.place += mover.v * step;
        mover.turn = vn_turnBy(mover.w * step) * mover.turn;
    }
    vn_contactsBounce(contacts, step, gravity);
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

static bool isStopped()
{
    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    return vn_simulationStopped();
}

int vn_simulateTogether(const std::vector<__VN_Model *> &models, double duration)
{
    std::vector<__VN_Model *> chains;
    for (__VN_Model *model : models)
        if (vn_firstBody(model))
            chains.push_back(model);
    if (chains.empty())
        return 1;

    const __VN_DynaChnVars &vars = *chains[0]->chnVars; // the steps follow from the frame rate alone
    Frame frame(chains, duration);
    bool stopped = false;
    for (int i = 0; i < vars.nbStep && !stopped; ++i) {
        if (i % 5 == 0)
            VN_showActivity();
        stopped = isStopped();
        if (!stopped)
            frame.step(duration / vars.nbStep, i % 8 == 0);
    }
    frame.write();
    return !stopped;
}
