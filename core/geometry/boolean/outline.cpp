/*
 * Holds polygons as lists of directed sides and supplies cancelling, the operation that cutting
 * and joining rest on. A face starts as a mere reference to its source's polygon, and openSides
 * gives it a list of its own once something must change. Cancelling compares vertex numbers, not
 * places, so vertices that coincide need one number beforehand.
 */
#include "core/geometry/boolean/outline.h"

#include <algorithm>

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
    // The sum holds for concave outlines too, since parts that run the other way subtract. Without
    // area it is returned as the zero vector, so nothing is divided by zero.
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
        // Of 3→7, 7→3 and 3→7 the balance is 1 - 1 + 1 = 1: the first 3→7 stays, the other two go.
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

    // Back in the order of the input. kept[i] is then never below i, so copying forward overwrites
    // nothing that is still to be read.
    std::sort(kept.begin(), kept.end());
    for (size_t i = 0; i < kept.size(); ++i)
        sides[i] = sides[size_t(kept[i])];
    sides.resize(kept.size());
}
