/*
 * Computes the density of the metaball field near a place, and from it normals and colours. A
 * point is brought into the space of each primitive, measured there by a squared distance that
 * depends on the shape, and turned into a strength by the falloff and the weight. Where groups
 * that don't blend meet, sumFields keeps only the strongest set of groups that may blend. It
 * leaves the share of each primitive in `fields`, which the colour is then mixed from. Many points
 * at once take a shorter way if all groups blend.
 */
#include "core/deform/metaball/field.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

// One axis' part of vn_metaSquaredDistance. For any exponent it is ratio^2 at a distance of `ratio`, so the
// surfaces of all shapes cross the axis there.
static double alongAxis(double distance, double ratio, double exponent)
{
    // Splits the exponent: 2.5 gives the integer 2 and the fraction 0.5, which later mixes the
    // powers 2 and 3. The limits keep the conversion to int in range; -1 and below end up with the
    // power 7, just as 7 and above do.
    const int integer = int(std::clamp(exponent, -1.0, 7.0));
    const double fraction = integer >= 1 && integer <= 6 ? exponent - integer : 0.0;
    const double linear = distance * ratio;

    if (integer == 0) { // blends from the fourth root through the square root to a linear function
        const double root = std::sqrt(linear) * ratio, fourthRoot = std::sqrt(root) * ratio;
        if (exponent < 0.25)
            return fourthRoot;
        const bool upper = exponent >= 0.5;
        const double blend = upper ? 2.0 * (exponent - 0.5) : 4.0 * (exponent - 0.25);
        const double from = upper ? root : fourthRoot, to = upper ? linear : root;
        // Near the lower end of each range the shape doesn't change yet: exponents from 0.25 to
        // 0.3125 keep the fourth root, 0.5 to 0.625 the square root. An exponent of 0.75 is half
        // square root, half linear.
        return blend < 0.25 ? from : blend * to + (1.0 - blend) * from;
    }

    const double relative = distance / ratio;
    // Example: distance 0.25, ratio 0.5 and exponent 2.5 give `relative` 0.5. Two rounds bring
    // `power` from 0.25 to 0.0625, the next power is 0.03125, and the mean of both is 0.046875.
    double power = ratio * ratio;
    for (int i = 0; i < (integer >= 1 ? integer : 7); ++i)
        power *= relative;
    return fraction * (power * relative) + (1.0 - fraction) * power;
}

double vn_metaSquaredDistance(const vn_MetaPrimitive &primitive, const double local[3])
{
    // With exponent 2 the ratio cancels out, so the plain sum of squares gives the same result
    // faster.
    if (primitive.isRound)
        return local[0] * local[0] + local[1] * local[1] + local[2] * local[2];

    // Weights up to 1 have the ratio 0, for which the formulas don't work.
    const double ratio = std::max(primitive.ratio, 0.001);
    double sum = 0.0;
    for (int axis = 0; axis < 3; ++axis) {
        const double distance = std::fabs(local[axis]);
        // Ends the field at 1 along each axis. The sum alone wouldn't: with exponent 0 and ratio
        // 0.5, a distance of 1.2 gives only about 0.31, which would still be inside.
        if (distance >= 1.0)
            return 1.0;
        sum += alongAxis(distance, ratio, primitive.exponents[axis]);
    }
    return sum;
}

static void toLocal(const vn_MetaPrimitive &primitive, const double point[3], double local[3])
{
    // Points are row vectors: row 3 of the transform is the translation, taken off before the 3x3
    // inverse is applied.
    const auto &inverse = primitive.inverse;
    const double x = point[0] - primitive.transform[3][0], y = point[1] - primitive.transform[3][1],
                 z = point[2] - primitive.transform[3][2];
    for (int axis = 0; axis < 3; ++axis)
        local[axis] = x * inverse[0][axis] + y * inverse[1][axis] + z * inverse[2][axis];
}

static double fieldOf(const vn_MetaPrimitive &primitive, const double point[3])
{
    double local[3];
    toLocal(primitive, point, local);
    const double distance = vn_metaSquaredDistance(primitive, local);
    // The test is needed because the falloff is a polynomial that is 0 at 1 but not beyond; at 2
    // it gives about 0.11.
    return distance < 1.0 ? primitive.weight * vn_metaFalloff(distance) : 0.0;
}

static bool inBox(const vn_MetaPrimitive &primitive, const double point[3])
{
    // Points exactly on a face are outside, and so are coordinates that are not a number, since
    // the comparison is negated.
    for (int axis = 0; axis < 3; ++axis)
        if (!(std::fabs(point[axis] - primitive.transform[3][axis]) < primitive.halfExtent[axis]))
            return false;
    return true;
}

// --- groups that don't blend

vn_NearField::vn_NearField(const std::vector<const vn_MetaPrimitive *> &near)
    : primitives(near), fields(near.size())
{
    // Leaving `groups` empty is the sign for the other methods that everything blends.
    // `primitives` is a reference, so the vector passed in must outlive this object.
    if (vn_metaEngine().unblended.empty())
        return;

    // The keys are the groups present here, so pairs with an absent group are skipped below. The
    // value 0 means that a group has no bit and blends with all others.
    std::unordered_map<int32_t, Groups> bits;
    for (const vn_MetaPrimitive *primitive : primitives)
        bits[primitive->group] = 0;

    // If more than 64 groups with unblended pairs meet at one place, the rest of them blend.
    int nbMarked = 0;
    for (const auto &[a, b] : vn_metaEngine().unblended) {
        const auto first = bits.find(a), second = bits.find(b);
        if (first == bits.end() || second == bits.end())
            continue;
        for (Groups *bit : {&first->second, &second->second})
            if (!*bit && nbMarked < 64)
                *bit = Groups(1) << nbMarked++;
        if (first->second && second->second)
            unblended.push_back({first->second, second->second});
    }
    if (unblended.empty())
        return;

    for (const vn_MetaPrimitive *primitive : primitives)
        groups.push_back(bits[primitive->group]);
}

// All maximal sets of the present groups without unblended pairs (maximal independent sets). If there are 100 or more,
// each group forms a set of its own instead.
const std::vector<vn_NearField::Groups> &vn_NearField::blendingSets(Groups present)
{
    // The result is a reference into the cache, which may move when an entry is added, so it is
    // good only until the next call.
    for (const auto &[groupsThere, sets] : cachedSets)
        if (groupsThere == present)
            return sets;

    std::vector<Groups> sets = {present};
    // Each pair splits the sets that hold both of its groups. With A=1, B=2, C=4 and the pairs AB
    // and BC, set 7 becomes 6 and 5. Then 6 splits into 4 and 2; 4 is dropped, being part of 5,
    // which leaves {A, C} and {B}.
    for (const auto &[a, b] : unblended) {
        const auto split = std::stable_partition(sets.begin(), sets.end(),
                                                 [&](Groups set) { return !(set & a) || !(set & b); });
        const std::vector<Groups> both(split, sets.end());
        sets.erase(split, sets.end());
        const size_t nbWhole = sets.size();
        for (Groups set : both)
            for (Groups half : {set & ~a, set & ~b})
                if (std::none_of(sets.begin(), sets.begin() + nbWhole,
                                 [&](Groups whole) { return (half & ~whole) == 0; }))
                    sets.push_back(half);
        if (sets.size() >= 100) {
            sets.clear();
            // `rest & -rest` is the lowest set bit, and the loop step clears it: 6 gives 2, then
            // 4.
            for (Groups rest = present; rest; rest &= rest - 1)
                sets.push_back(rest & -rest);
            break;
        }
    }
    return cachedSets.emplace_back(present, std::move(sets)).second;
}

// --- sum of the fields

double vn_NearField::sumFields(const double point[3])
{
    double sum = 0.0;
    for (size_t i = 0; i < primitives.size(); ++i)
        sum += fields[i] = fieldOf(*primitives[i], point);
    if (groups.empty())
        return sum;

    Groups present = 0;
    for (size_t i = 0; i < primitives.size(); ++i)
        if (groups[i] && inBox(*primitives[i], point))
            present |= groups[i];
    const std::vector<Groups> &sets = blendingSets(present);
    // With a single set no two groups present exclude each other, so the plain sum holds.
    if (sets.size() < 2)
        return sum;

    double strongest = 0.0;
    // If no set has a sum above 0, all bits stay set here, and the fields of all primitives with a
    // group bit are cleared below.
    Groups weaker = ~Groups(0);
    for (Groups set : sets) {
        sum = 0.0;
        // Primitives whose group has no bit pass this test for each set, so they are added to all
        // of them.
        for (size_t i = 0; i < primitives.size(); ++i)
            if (!(groups[i] & ~set))
                sum += fields[i];
        if (sum > strongest) {
            strongest = sum;
            weaker = ~set;
        }
    }
    // Suppressed fields must become 0, since colour would otherwise mix them in. If {A, C} sums to
    // 0.9 and {B} to 1.2, the fields of A and C are cleared.
    for (size_t i = 0; i < primitives.size(); ++i)
        if (groups[i] & weaker)
            fields[i] = 0.0;
    return strongest;
}

double vn_NearField::density(const double point[3])
{
    return vn_metaEmptyDensity + sumFields(point);
}

void vn_NearField::densities(const double points[3][ROW], double density[ROW])
{
    // The strongest set can change from point to point, so each point needs the full computation
    // here.
    if (!groups.empty()) {
        for (int i = 0; i < ROW; ++i) {
            const double point[3] = {points[0][i], points[1][i], points[2][i]};
            density[i] = this->density(point);
        }
        return;
    }

    std::fill_n(density, ROW, 0.0);
    for (const vn_MetaPrimitive *primitive : primitives) {
        if (!primitive->isRound) {
            for (int i = 0; i < ROW; ++i) {
                const double point[3] = {points[0][i], points[1][i], points[2][i]};
                density[i] += fieldOf(*primitive, point);
            }
            continue;
        }

        // The same formula as in fieldOf, but without branches, so that the compiler can vectorise it.
        const vn_MetaPrimitive ball = *primitive;
        for (int i = 0; i < ROW; ++i) {
            const double x = points[0][i] - ball.transform[3][0], y = points[1][i] - ball.transform[3][1],
                         z = points[2][i] - ball.transform[3][2];
            const double a = x * ball.inverse[0][0] + y * ball.inverse[1][0] + z * ball.inverse[2][0];
            const double b = x * ball.inverse[0][1] + y * ball.inverse[1][1] + z * ball.inverse[2][1];
            const double c = x * ball.inverse[0][2] + y * ball.inverse[1][2] + z * ball.inverse[2][2];
            const double distance = a * a + b * b + c * c;
            const double field = ball.weight * vn_metaFalloff(distance);
            density[i] += distance < 1.0 ? field : 0.0;
        }
    }
    for (int i = 0; i < ROW; ++i)
        density[i] = vn_metaEmptyDensity + density[i];
}

void vn_NearField::normal(const double point[3], double step, double normal[3])
{
    double square = 0.0;
    // Doubles the step until the density differs, at most up to 512 times the first step. The
    // differences are taken so that the normal points to where the density falls, which is out of
    // the surface.
    for (int tries = 0; tries < 10 && square == 0.0; ++tries, step *= 2.0)
        for (int axis = 0; axis < 3; ++axis) {
            double before[3] = {point[0], point[1], point[2]}, behind[3] = {point[0], point[1], point[2]};
            before[axis] -= step;
            behind[axis] += step;
            normal[axis] = density(before) - density(behind);
            square += normal[axis] * normal[axis];
        }

    for (int axis = 0; square > 0.0 && axis < 3; ++axis)
        normal[axis] /= std::sqrt(square);
}

void vn_NearField::colour(const double point[3], double colour[3])
{
    const double sum = sumFields(point);
    std::fill_n(colour, 3, 0.0);
    if (sum < 1e-6)
        return;

    // Shares are relative to the sum: fields of 0.6 and 0.2 count for 0.75 and 0.25 of the colour.
    for (size_t i = 0; i < primitives.size(); ++i)
        for (int channel = 0; channel < 3; ++channel)
            colour[channel] += fields[i] / sum * primitives[i]->colour[channel];
}
