// The primitives of the engine, their groups, and the pairs of groups that don't blend.

#include <algorithm>
#include <cmath>

#include "core/deform/metaball/field.h"
#include "core/deform/metaball_engine.h"
#include "core/system/matrix.h"

// One engine serves the whole program, and ids are indices into its tables. A primitive slot is
// free when its group is negative, a group slot when its member list is empty. nbPrimitives and
// nbGroups must match the slots in use, because freeSlot relies on them.
static vn_MetaEngine engine;

const vn_MetaEngine &vn_metaEngine()
{
    return engine;
}

static bool isPrimitive(int id)
{
    return id >= 0 && size_t(id) < engine.primitives.size() && engine.primitives[id].group >= 0;
}

static bool isGroup(int id)
{
    return id >= 0 && size_t(id) < engine.groups.size() && !engine.groups[id].empty();
}

// --- ratio and weight

double VC_weightFromRatio(double ratio)
{
    return ratio > 0.0 ? 1.0 / vn_metaFalloff(ratio * ratio) : 999.0;
}

// Inverts 1 / vn_metaFalloff(ratio * ratio) by bisection between 0 and 1. The first trial is 1 - 1
// / weight, so 0.75 for a weight of 4; the other 14 rounds halve the remaining interval, which
// ends up narrower than 0.0001. Weights up to 1, and NaN, give 0.
double VC_ratioFromWeight(double weight)
{
    if (!(weight > 1.0))
        return 0.0;

    double low = 0.0, high = 1.0, ratio = 1.0 - 1.0 / weight;
    for (int i = 0; i < 15; ++i) {
        (weight <= 1.0 / vn_metaFalloff(ratio * ratio) ? high : low) = ratio;
        ratio = (low + high) / 2.0;
    }
    return ratio;
}

// --- primitives

static void setTransform(vn_MetaPrimitive &primitive, const double transform[4][4])
{
    std::copy_n(&transform[0][0], 16, &primitive.transform[0][0]);

    constexpr double margin = 1.1; // makes the box a little larger than the field, to allow for rounding
    bool finite = true;
    double upper[4][4] = {}, inverse[4][4] = {};
    upper[3][3] = 1.0;
    for (int axis = 0; axis < 3; ++axis) {
        primitive.halfExtent[axis] = 0.0;
        for (int row = 0; row < 3; ++row) {
            upper[row][axis] = transform[row][axis];
            // The sum of absolute values down a column bounds the image of the cube from -1 to 1.
            // With rows (2, 0, 0), (0, 1, 0) and (1, 0, 1), the x half extent is 1.1 * (2 + 0 + 1)
            // = 3.3.
            primitive.halfExtent[axis] += margin * std::fabs(transform[row][axis]);
        }
        finite = finite && std::isfinite(primitive.halfExtent[axis] + transform[3][axis]);
    }

    // The translation is left out of the inverse. Infinite or NaN entries skip the inversion, and
    // then hasField is false, as it is when the inversion fails.
    primitive.hasField = finite && VN_matrixInverseDouble(upper, inverse);
    for (int row = 0; row < 3; ++row)
        std::copy_n(inverse[row], 3, primitive.inverse[row]);
}

// The lowest free slot of a table; nbUsed: number of slots in use
template <class Slot, class IsFree>
static int freeSlot(std::vector<Slot> &slots, int nbUsed, IsFree isFree)
{
    // Equal numbers mean there is no gap, so a slot is appended; otherwise the search must find
    // one. With slots 0, 1 and 3 of four in use, nbUsed is 3 and the result is 2. Appending may
    // move the table, which invalidates references into it.
    if (size_t(nbUsed) == slots.size()) {
        slots.emplace_back();
        return nbUsed;
    }
    return int(std::find_if(slots.begin(), slots.end(), isFree) - slots.begin());
}

static void putInOwnGroup(int id)
{
    const int group = freeSlot(engine.groups, engine.nbGroups++,
                               [](const std::vector<int32_t> &members) { return members.empty(); });
    engine.groups[group] = {id};
    engine.primitives[id].group = group;
}

// The members' own group fields are left for the caller to set. Pairs that name the group go too,
// or the next group to get this number would inherit them.
static void endGroup(int group)
{
    engine.groups[group].clear();
    --engine.nbGroups;
    std::erase_if(engine.unblended, [=](const auto &pair) { return pair[0] == group || pair[1] == group; });
}

// Leaves primitives[id].group as it was, so the caller must give it a new value afterwards.
static void leaveGroup(int id)
{
    const int group = engine.primitives[id].group;
    if (engine.groups[group].size() == 1)
        endGroup(group);
    else
        std::erase(engine.groups[group], id);
}

int VCReInit()
{
    engine = {};
    return VC_DONE;
}

int VCCreatePrim(int type, const double transform[4][4], int *id)
{
    if (type != 0)
        return VC_BAD_TYPE;

    *id = freeSlot(engine.primitives, engine.nbPrimitives++,
                   [](const vn_MetaPrimitive &primitive) { return primitive.group < 0; });
    // A reused slot still holds the deleted primitive's values, so it is reset before the
    // transform and group are written.
    engine.primitives[*id] = {};
    setTransform(engine.primitives[*id], transform);
    putInOwnGroup(*id);
    return VC_DONE;
}

int VCCopyPrim(int source, int *id)
{
    if (!isPrimitive(source))
        return VC_NO_PRIMITIVE;

    // A copy, not a reference, because creating the new primitive may reallocate the table.
    const vn_MetaPrimitive original = engine.primitives[source];
    VCCreatePrim(/*type=*/0, original.transform, id);
    const int32_t group = engine.primitives[*id].group;
    // This overwrites the group as well, so the new primitive's own group is saved before and
    // restored after; the copy doesn't join the source's group.
    engine.primitives[*id] = original;
    engine.primitives[*id].group = group;
    return VC_DONE;
}

int VCDeletePrim(int id)
{
    if (!isPrimitive(id))
        return VC_NO_PRIMITIVE;

    leaveGroup(id);
    // Marks the slot free without shrinking the table, so the other ids stay valid. leaveGroup
    // reads the old group and has to come first.
    engine.primitives[id].group = -1;
    --engine.nbPrimitives;
    return VC_DONE;
}

// The value is 16 doubles for VC_TRANSFORM, three for VC_EXPONENTS and VC_COLOUR, and one for the
// ratio, weight and scalar. An unknown param changes nothing and still returns VC_DONE.
int VCSetPrimParam(int id, int param, const void *value)
{
    if (!isPrimitive(id))
        return VC_NO_PRIMITIVE;

    vn_MetaPrimitive &primitive = engine.primitives[id];
    const auto *numbers = static_cast<const double *>(value);
    switch (param) {
    case VC_TRANSFORM:
        setTransform(primitive, static_cast<const double(*)[4]>(value));
        break;
    case VC_RATIO:
        // Written as a negation so that NaN is refused along with ratios from 1 up.
        if (!(*numbers < 1.0))
            return VC_BAD_RATIO;
        primitive.ratio = *numbers;
        primitive.weight = 1.0 / vn_metaFalloff(*numbers * *numbers);
        break;
    case VC_WEIGHT:
        primitive.weight = *numbers;
        primitive.ratio = VC_ratioFromWeight(*numbers);
        break;
    case VC_EXPONENTS: {
        double difference = 0.0;
        for (int axis = 0; axis < 3; ++axis) {
            primitive.exponents[axis] = numbers[axis];
            difference += (numbers[axis] - 2.0) * (numbers[axis] - 2.0);
        }
        // The squared distance from (2, 2, 2) has a tolerance: 2.0005 on one axis gives 2.5e-7 and
        // is still round, 2.002 gives 4e-6 and isn't.
        primitive.isRound = !(difference > 1e-6);
        break;
    }
    case VC_SCALAR:
        primitive.scalar = *numbers;
        break;
    case VC_COLOUR:
        std::copy_n(numbers, 3, primitive.colour);
        break;
    case VC_BOX:
        return VC_READ_ONLY;
    }
    return VC_DONE;
}

int VCGetPrimParam(int id, int param, void *value)
{
    if (!isPrimitive(id))
        return VC_NO_PRIMITIVE;

    const vn_MetaPrimitive &primitive = engine.primitives[id];
    auto *numbers = static_cast<double *>(value);
    switch (param) {
    case VC_TRANSFORM:
        std::copy_n(&primitive.transform[0][0], 16, numbers);
        break;
    case VC_RATIO:
        *numbers = primitive.ratio;
        break;
    case VC_WEIGHT:
        *numbers = primitive.weight;
        break;
    case VC_EXPONENTS:
        std::copy_n(primitive.exponents, 3, numbers);
        break;
    case VC_SCALAR:
        *numbers = primitive.scalar;
        break;
    case VC_COLOUR:
        std::copy_n(primitive.colour, 3, numbers);
        break;
    case VC_BOX:
        for (int axis = 0; axis < 3; ++axis) {
            numbers[axis] = primitive.transform[3][axis] - primitive.halfExtent[axis];
            numbers[3 + axis] = primitive.transform[3][axis] + primitive.halfExtent[axis];
        }
        break;
    }
    return VC_DONE;
}

int VCInfoPrim(int id, int *type, int *group)
{
    if (!isPrimitive(id))
        return VC_NO_PRIMITIVE;

    *type = 0;
    *group = engine.primitives[id].group;
    return VC_DONE;
}

int VCListPrims(int *count, const int32_t **ids)
{
    // The caller gets a pointer into this list, which is refilled by the next call and doesn't
    // follow later changes to the engine.
    static std::vector<int32_t> list;
    list.clear();
    for (int id = 0; size_t(id) < engine.primitives.size(); ++id)
        if (isPrimitive(id))
            list.push_back(id);
    *count = int(list.size());
    *ids = list.data();
    return VC_DONE;
}

// --- groups

int VCAddToGroup(int id, int group)
{
    if (!isPrimitive(id))
        return VC_NO_PRIMITIVE;
    if (!isGroup(group))
        return VC_NO_GROUP;
    const int formerGroup = engine.primitives[id].group;
    // A primitive can join another group only while it is alone in its own, so ending the former
    // group below leaves no other member behind.
    if (formerGroup == group || engine.groups[formerGroup].size() > 1)
        return VC_GROUPED;

    endGroup(formerGroup);
    engine.groups[group].push_back(id);
    engine.primitives[id].group = group;
    return VC_DONE;
}

int VCRemoveFromGroup(int id, int group)
{
    if (!isPrimitive(id))
        return VC_NO_PRIMITIVE;
    if (!isGroup(group))
        return VC_NO_GROUP;
    if (engine.primitives[id].group != group)
        return VC_NOT_IN_GROUP;
    if (engine.groups[group].size() == 1)
        return VC_ONLY_MEMBER;

    leaveGroup(id);
    putInOwnGroup(id);
    return VC_DONE;
}

int VCDissolveGroup(int group)
{
    if (!isGroup(group))
        return VC_NO_GROUP;

    // Copied because endGroup clears the list. The freed number can be reused at once: with groups
    // 0 = {0, 1}, 1 free and 2 = {2}, dissolving 0 puts primitive 0 in group 0 again and primitive
    // 1 in group 1.
    const std::vector<int32_t> members = engine.groups[group];
    endGroup(group);
    for (int32_t id : members)
        putInOwnGroup(id);
    return VC_DONE;
}

int VCDeleteGroup(int group)
{
    if (!isGroup(group))
        return VC_NO_GROUP;

    for (int32_t id : engine.groups[group])
        engine.primitives[id].group = -1;
    // Has to precede endGroup, which empties the list that is counted here.
    engine.nbPrimitives -= int32_t(engine.groups[group].size());
    endGroup(group);
    return VC_DONE;
}

int VCListGroups(int *count, const int32_t **ids)
{
    static std::vector<int32_t> list;
    list.clear();
    for (int id = 0; size_t(id) < engine.groups.size(); ++id)
        if (isGroup(id))
            list.push_back(id);
    *count = int(list.size());
    *ids = list.data();
    return VC_DONE;
}

// --- pairs of groups that don't blend

static auto findUnblended(int a, int b)
{
    return std::find_if(engine.unblended.begin(), engine.unblended.end(), [=](const auto &pair) {
        return (pair[0] == a && pair[1] == b) || (pair[0] == b && pair[1] == a);
    });
}

int VCUnBlendGroups(int a, int b)
{
    if (!isGroup(a) || !isGroup(b))
        return VC_NO_GROUP;
    if (a == b)
        return VC_SAME_GROUP;
    if (findUnblended(a, b) != engine.unblended.end())
        return VC_UNBLENDED_ALREADY;

    engine.unblended.push_back({a, b});
    return VC_DONE;
}

int VCBlendGroups(int a, int b)
{
    if (!isGroup(a) || !isGroup(b))
        return VC_NO_GROUP;
    const auto pair = findUnblended(a, b);
    if (pair == engine.unblended.end())
        return VC_BLENDED_ALREADY;

    engine.unblended.erase(pair);
    return VC_DONE;
}
