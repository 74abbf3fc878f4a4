#include "core/geometry/boolean/outline.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/boolean/outline_sides.h"
#include "core/system/vector_operators.h"

int32_t vn_CutShape::addVertex(VN_Dvector place)
{
    places.push_back(place);
    standsFor.push_back(int32_t(places.size()) - 1);
    return standsFor.back();
}

void vn_CutShape::addPolygons(int32_t source)
{
    for (int i = 0; i < sources[size_t(source)].mesh->nbPolygons; ++i)
        faces.push_back({source, i, true, {}});
}

void vn_CutShape::openSides(vn_CutFace &face) const
{
    if (!face.whole)
        return;
    std::vector<vn_CutSide> sides;
    eachSide(face, [&](const vn_CutSide &side) {
        if (side.from != side.to)
            sides.push_back(side);
    });
    face.sides = std::move(sides);
    face.whole = false;
}

VN_Dvector vn_CutShape::faceNormal(const vn_CutFace &face) const
{
    VN_Dvector sum = {0, 0, 0}, start = {0, 0, 0};
    bool isFirst = true;
    eachSide({face.source, face.polygon, true, {}}, [&](const vn_CutSide &side) {
        if (isFirst)
            start = places[size_t(side.from)];
        isFirst = false;
        sum += cross(places[size_t(side.from)] - start, places[size_t(side.to)] - start);
    });
    const double size = length(sum);
    return size > 0 ? sum * (1 / size) : sum;
}

// ---- Sides

void vn_cancelSides(std::vector<vn_CutSide> &sides)
{
    std::vector<int32_t> order;
    for (size_t i = 0; i < sides.size(); ++i)
        if (sides[i].from != sides[i].to)
            order.push_back(int32_t(i));
    const auto keyOf = [&](int32_t i) {
        const vn_CutSide &side = sides[size_t(i)];
        return std::make_pair(std::min(side.from, side.to), std::max(side.from, side.to));
    };
    std::sort(order.begin(), order.end(), [&](int32_t a, int32_t b) {
        return std::make_pair(keyOf(a), a) < std::make_pair(keyOf(b), b);
    });

    // What is left of the sides between two vertices all runs one way.
    std::vector<int32_t> kept;
    for (size_t first = 0, last; first < order.size(); first = last) {
        int balance = 0;
        for (last = first; last < order.size() && keyOf(order[last]) == keyOf(order[first]); ++last)
            balance += sides[size_t(order[last])].from < sides[size_t(order[last])].to ? 1 : -1;
        for (size_t i = first; i < last && balance != 0; ++i)
            if (const int way = sides[size_t(order[i])].from < sides[size_t(order[i])].to ? 1 : -1;
                way * balance > 0) {
                kept.push_back(order[i]);
                balance -= way;
            }
    }
    if (kept.size() == sides.size())
        return;

    std::sort(kept.begin(), kept.end());
    for (size_t i = 0; i < kept.size(); ++i)
        sides[i] = sides[size_t(kept[i])];
    sides.resize(kept.size());
}

std::vector<std::vector<int32_t>> vn_traceLoops(const std::vector<vn_CutSide> &sides,
                                                const std::vector<VN_Dvector> &places, VN_Dvector normal)
{
    std::vector<int32_t> byStart(sides.size());
    for (size_t i = 0; i < sides.size(); ++i)
        byStart[i] = int32_t(i);
    std::sort(byStart.begin(), byStart.end(), [&](int32_t a, int32_t b) {
        return std::make_pair(sides[size_t(a)].from, a) < std::make_pair(sides[size_t(b)].from, b);
    });
    std::vector<bool> used(sides.size());

    // Where several begin, the one with nothing but polygon between it and the side that arrives
    const auto follow = [&](const vn_CutSide &side) {
        auto at = std::partition_point(byStart.begin(), byStart.end(),
                                       [&](int32_t i) { return sides[size_t(i)].from < side.to; });
        const VN_Dvector here = places[size_t(side.to)], back = places[size_t(side.from)] - here;
        int32_t best = -1;
        double least = 0;
        for (; at != byStart.end() && sides[size_t(*at)].from == side.to; ++at) {
            if (used[size_t(*at)])
                continue;
            const VN_Dvector next = places[size_t(sides[size_t(*at)].to)] - here;
            double angle = -std::atan2(dot(normal, cross(back, next)), dot(back, next));
            if (angle <= 0)
                angle += 2 * M_PI;
            if (best < 0 || angle < least) {
                best = *at;
                least = angle;
            }
        }
        return best;
    };

    std::vector<std::vector<int32_t>> loops;
    for (const int32_t start : byStart) {
        if (used[size_t(start)])
            continue;
        // Closed is only what comes back to the same side: it may pass the vertex before.
        std::vector<int32_t> loop = {start};
        int32_t next = follow(sides[size_t(start)]);
        for (; next >= 0 && next != start; next = follow(sides[size_t(next)])) {
            used[size_t(next)] = true;
            loop.push_back(next);
        }
        used[size_t(start)] = true;
        if (next == start && loop.size() > 2)
            loops.push_back(std::move(loop));
    }
    return loops;
}
