#include "core/kinematics/dynamics/contact.h"

#include <algorithm>

#include "core/kinematics/dynamic_constraint.h"
#include "core/system/alloc.h"

// ---- Both sides

static VN_Dvector speedBetween(const vn_BodyContact &contact, VN_Dvector point)
{
    return vn_speedAt(*contact.a.mover, point) - vn_speedAt(*contact.b.mover, point);
}

static void push(vn_BodyContact &contact, VN_Dvector point, VN_Dvector impulse)
{
    if (contact.a.chain)
        vn_chainPush(*contact.a.chain, contact.a.body, point, impulse);
    if (contact.b.chain)
        vn_chainPush(*contact.b.chain, contact.b.body, point, -impulse);
}

static vn_Matrix3 givesBetween(const vn_BodyContact &contact, VN_Dvector point)
{
    vn_Matrix3 gives = {};
    for (const vn_Side &side : {contact.a, contact.b})
        if (side.chain)
            gives += vn_chainGives(*side.chain, side.body, point);
    return gives;
}

// ---- Finding them

// Two steady directions across the normal
static void layTangents(vn_ContactPoint &point)
{
    const VN_Dvector n = point.touch.normal;
    const VN_Dvector across = fabs(n.x) < 0.6 ? VN_Dvector{0, n.z, -n.y} : VN_Dvector{-n.z, 0, n.x};
    point.tangent[0] = across * (1 / length(across));
    point.tangent[1] = cross(n, point.tangent[0]);
}

// A point of the last step that lies near goes on with its impulse.
static bool takeOver(vn_ContactPoint &point, std::vector<vn_ContactPoint> &former, double near)
{
    vn_ContactPoint *best = nullptr;
    double square = near * near;
    for (vn_ContactPoint &each : former) {
        const VN_Dvector way = each.own - point.own;
        if (dot(way, way) < square) {
            square = dot(way, way);
            best = &each;
        }
    }
    if (!best)
        return false;

    point.normalImpulse = std::max(dot(best->carried, point.touch.normal), 0.0);
    for (int i = 0; i < 2; ++i)
        point.tangentImpulse[i] = dot(best->carried, point.tangent[i]);
    point.slid = best->slid;
    best->carried = {0, 0, 0}; // once
    return true;
}

static VN_Dvector impulseOf(const vn_ContactPoint &point)
{
    return point.touch.normal * point.normalImpulse + point.tangent[0] * point.tangentImpulse[0] +
           point.tangent[1] * point.tangentImpulse[1];
}

// A point on a bone whose other end is held moves round that end, and in no other way.
static void weigh(vn_ContactPoint &point, const vn_Matrix3 &gives)
{
    const auto along = [&](VN_Dvector direction) { return dot(direction, gives * direction); };
    const double normal = along(point.touch.normal),
                 across[2] = {along(point.tangent[0]), along(point.tangent[1])};
    const double least = 1e-9 * (normal + across[0] + across[1]);
    point.normalMass = normal > least ? 1 / normal : 0;
    for (int i = 0; i < 2; ++i)
        point.tangentMass[i] = across[i] > least ? 1 / across[i] : 0;
}

void vn_contactsFind(const vn_NearContacts &contacts, double step, double gravity)
{
    std::vector<vn_Touch> touches;
    std::vector<vn_ContactPoint> former;
    for (vn_BodyContact *near : contacts) {
        vn_BodyContact &contact = *near;

        // Far enough that nothing passes through within the step
        const bool plane = contact.b.shape->kind == VN_SHAPE_PLANE;
        const double own = contact.a.shape->radius,
                     size = plane ? own : std::min(own, contact.b.shape->radius);
        const VN_Dvector between = contact.a.mover->v - contact.b.mover->v;
        const double turning = length(contact.a.mover->w) * own;
        const double reach = 0.01 * size + 2 * step * (length(between) + turning);
        vn_findTouches(vn_placed(*contact.a.shape, *contact.a.mover),
                       vn_placed(*contact.b.shape, *contact.b.mover), reach, touches);

        former.swap(contact.points);
        contact.points.clear();
        for (const vn_Touch &touch : touches) {
            vn_ContactPoint point;
            point.touch = touch;
            point.own = transposed(contact.a.mover->turn) * (touch.point - contact.a.mover->place);
            layTangents(point);
            weigh(point, givesBetween(contact, touch.point));
            const VN_Dvector speed = speedBetween(contact, touch.point);
            point.approach = dot(touch.normal, speed);
            point.slid = length(speed - touch.normal * point.approach);

            // What stood still may be held; what slides is braked less. The speed of a new point is one that forces have
            // already driven on.
            const bool known = takeOver(point, former, 0.1 * size);
            const bool slides = point.slid > (known ? 0.1 : 2.0) * gravity * step;
            point.friction = slides ? contact.slideFriction : contact.stickFriction;
            if (point.normalMass > 0)
                contact.points.push_back(point);
        }
    }
    for (vn_BodyContact *contact : contacts)
        for (const vn_ContactPoint &point : contact->points)
            if (point.normalImpulse > 0)
                push(*contact, point.touch.point, impulseOf(point));
}

// ---- Solving them

namespace
{
// What is inside each other is pushed apart like a damped spring would: at once it would fly apart.
struct Spring {
    double speed, mass, impulse; // factors of the depth, of the impulse, and of that which is there
};
} // namespace

static constexpr Spring rigid = {0, 1, 0};

static Spring springFor(double step)
{
    const double damping = 10, frequency = 2 * M_PI * 0.125 / step;
    const double a = 2 * damping + step * frequency, b = step * frequency * a;
    return {frequency / a, b / (1 + b), 1 / (1 + b)};
}

static void solveFriction(vn_BodyContact &contact, vn_ContactPoint &point)
{
    const VN_Dvector speed = speedBetween(contact, point.touch.point);
    double wanted[2];
    for (int i = 0; i < 2; ++i)
        wanted[i] = point.tangentImpulse[i] - dot(speed, point.tangent[i]) * point.tangentMass[i];

    const double size = sqrt(wanted[0] * wanted[0] + wanted[1] * wanted[1]),
                 most = point.friction * point.normalImpulse;
    const double factor = size > most ? most / size : 1;
    VN_Dvector impulse = {0, 0, 0};
    for (int i = 0; i < 2; ++i) {
        impulse += point.tangent[i] * (wanted[i] * factor - point.tangentImpulse[i]);
        point.tangentImpulse[i] = wanted[i] * factor;
    }
    push(contact, point.touch.point, impulse);
}

// A ball that rolls is braked a little, and comes to rest.
static void solveRolling(vn_BodyContact &contact, const vn_ContactPoint &point)
{
    const VN_Dvector w = contact.a.mover->w - contact.b.mover->w;
    const double speed = length(w);
    if (contact.rollFriction == 0 || speed < 1e-9)
        return;

    const VN_Dvector axis = w * (1 / speed);
    const double gives = dot(axis, vn_chainTurns(*contact.a.chain, contact.a.body) * axis);
    const double most = contact.rollFriction * point.normalImpulse * contact.a.shape->radius;
    if (gives > 0)
        vn_chainTwist(*contact.a.chain, contact.a.body, axis * -std::min(most, speed / gives));
}

// The change of speed that it took
static double solveNormal(vn_BodyContact &contact, vn_ContactPoint &point, double step, const Spring *spring)
{
    double wanted = 0; // speed at which the gap may close; below 0 it opens
    Spring used = rigid;
    if (point.touch.gap > 0) {
        wanted = point.touch.gap / step;
    } else if (spring) {
        // A little depth stays, so that what rests goes on touching.
        const double little = 0.001 * contact.a.shape->radius, depth = -point.touch.gap - little;
        if (depth > 0) {
            used = *spring;
            wanted = -std::min(depth * used.speed, 20 * contact.a.shape->radius);
        }
    }

    const double speed = dot(point.touch.normal, speedBetween(contact, point.touch.point));
    const double change =
        -(speed + wanted) * used.mass * point.normalMass - used.impulse * point.normalImpulse;
    const double impulse = std::max(point.normalImpulse + change, 0.0);
    const double taken = impulse - point.normalImpulse;
    push(contact, point.touch.point, point.touch.normal * taken);
    point.normalImpulse = impulse;
    point.strongest = std::max(point.strongest, impulse);
    return fabs(taken / point.normalMass);
}

// There and back again, so that no corner is always served last. The largest change of speed
static double solve(const vn_NearContacts &contacts, double step, const Spring *spring, bool friction,
                    bool back)
{
    const auto eachPoint = [back](vn_BodyContact &contact, auto visit) {
        const size_t count = contact.points.size();
        for (size_t i = 0; i < count; ++i)
            visit(contact.points[back ? count - 1 - i : i]);
    };
    double largest = 0;
    for (size_t i = 0; i < contacts.size(); ++i) {
        vn_BodyContact &contact = *contacts[back ? contacts.size() - 1 - i : i];
        eachPoint(contact, [&](vn_ContactPoint &point) {
            largest = std::max(largest, solveNormal(contact, point, step, spring));
        });
        if (friction)
            eachPoint(contact, [&](vn_ContactPoint &point) { solveFriction(contact, point); });
    }
    return largest;
}

void vn_contactsSolve(const vn_NearContacts &contacts, double step, double gravity)
{
    // What rests begins with the right impulses. Impacts take some rounds, and friction waits for them: it would hold on to
    // what turns only because one corner was served before the other.
    const Spring spring = springFor(step);
    double change = 1e300;
    for (int round = 0; round < 20 && change > 0.1 * gravity * step; ++round)
        change = solve(contacts, step, &spring, false, round % 2);
    for (int round = 0; round < 4; ++round)
        solve(contacts, step, &spring, true, round % 2);
    for (vn_BodyContact *contact : contacts)
        for (const vn_ContactPoint &point : contact->points)
            solveRolling(*contact, point);
}

// Where several points bounce at once, each impulse changes the speed of the others: one round alone would set a box spinning
// that falls flat.
static void bounce(const vn_NearContacts &contacts, double slow)
{
    std::vector<std::pair<vn_BodyContact *, vn_ContactPoint *>> bouncing;
    for (vn_BodyContact *contact : contacts)
        for (vn_ContactPoint &point : contact->points)
            if (contact->elasticity > 0 && point.approach < -slow && point.strongest > 0)
                bouncing.emplace_back(contact, &point);

    double largest = 1;
    for (int round = 0; round < 100 && largest > 1e-6; ++round) {
        largest = 0;
        for (const auto &[contact, point] : bouncing) {
            const double speed = dot(point->touch.normal, speedBetween(*contact, point->touch.point));
            const double missing = -contact->elasticity * point->approach - speed;
            const double impulse = std::max(missing * point->normalMass, -point->normalImpulse);
            push(*contact, point->touch.point, point->touch.normal * impulse);
            point->normalImpulse += impulse;
            largest = std::max(largest, fabs(impulse / point->normalMass / point->approach));
        }
    }
    for (const auto &[contact, point] : bouncing)
        point->carried = {0, 0, 0};
}

void vn_contactsBounce(const vn_NearContacts &contacts, double step, double gravity)
{
    // The push out of each other is no speed that bodies keep.
    solve(contacts, step, nullptr, true, false);
    for (vn_BodyContact *contact : contacts)
        for (vn_ContactPoint &point : contact->points) {
            const VN_Dvector between = speedBetween(*contact, point.touch.point);
            point.slid = length(between - point.touch.normal * dot(point.touch.normal, between));
            point.carried = impulseOf(point);
        }
    bounce(contacts, 10 * gravity * step); // what only fell for some steps rests
}

// ---- From frame to frame

void vn_contactRemember(vn_BodyContact &contact)
{
    const VN_SurfOfContact &record = *contact.entry->surfContact;
    contact.points.resize(record.nbPoints);
    for (int i = 0; i < record.nbPoints; ++i) {
        contact.points[i].own = toDouble(record.points[i].place);
        contact.points[i].carried = toDouble(record.points[i].impulse);
    }
}

void vn_contactRecord(const vn_BodyContact &contact)
{
    __VN_DynaConstrInfo &entry = *contact.entry;
    VN_SurfOfContact &record = *entry.surfContact;
    for (const vn_ContactPoint &point : contact.points) {
        if (point.strongest == 0)
            continue;
        if (record.nbPoints == record.maxPoints) {
            auto *grown = static_cast<VN_ContactPoint *>(
                VN_realloc(record.points, (record.maxPoints + 8) * sizeof(VN_ContactPoint)));
            if (!grown)
                return;
            record.points = grown;
            record.maxPoints += 8;
        }
        record.points[record.nbPoints++] = {toFloat(point.own), toFloat(point.carried)};
        entry.contactState = dot(point.carried, point.carried) == 0   ? VN_CONTACT_COLLISION
                             : contact.a.shape->kind == VN_SHAPE_BALL ? VN_CONTACT_ROLLING
                                                                      : VN_CONTACT_RESTING;
    }
}
