#pragma once

#include <algorithm>

#include "core/geometry/mesh.h"

// A fan is one or more runs: entries joined by polygons, up to one that names none. A new polygon starts a run,
// makes one longer or joins two, until at an inner vertex the run closes.

inline int vn_fanFind(const VN_Vertex &vertex, int neighbor)
{
    // Where it is can't be foreseen: to look at all is faster than to stop there.
    int at = -1;
    for (int i = 0; i < vertex.nbNeighbors; ++i)
        at = vertex.neighbors[i].vertex == neighbor ? i : at;
    return at;
}

// Where the entries of b and a stand, a right behind b unless the vertex has other runs; b -1: refused
struct vn_CornerPlace {
    int b, a;
};

// Puts the run that begins with a behind the run that ends with b.
inline vn_CornerPlace vn_fanJoinRuns(VN_Vertex &vertex, int b, int a)
{
    VN_VertexNeighbor *fan = vertex.neighbors;
    const int count = vertex.nbNeighbors;

    int start = b;
    while (fan[(start + count - 1) % count].polygon != -1)
        start = (start + count - 1) % count;
    if (start == a)
        return {b, a}; // the run closes

    const int length = (b - start + count) % count + 1;
    const int gap = (a - start + count) % count;
    std::rotate(fan, fan + start, fan + count);
    std::rotate(fan + length, fan + gap, fan + count);
    return {length - 1, length};
}

// Gives the fan of corner c the polygon that comes from a and goes on to b. `room` opens places in the fan, and judges
// polygons that run the same edge the same way:
//
//     bool makeRoom(VN_Vertex &vertex, int at, int count); // in front of entry `at`; false: no memory, nothing changed
//     bool collides(int polygon, int other, int from, int to); // other -1: no
template <class Room>
vn_CornerPlace vn_fanLink(VN_Vertex &vertex, int polygon, int a, int c, int b, Room &&room)
{
    constexpr vn_CornerPlace refused = {-1, -1};
    const int count = vertex.nbNeighbors;
    const int atB = vn_fanFind(vertex, b), atA = a == b ? atB : vn_fanFind(vertex, a);
    if (atB >= 0 && room.collides(polygon, vertex.neighbors[atB].polygon, c, b))
        return refused;
    if (atA >= 0 && room.collides(polygon, vertex.neighbors[(atA + count - 1) % count].polygon, a, c))
        return refused;

    if (atA >= 0 && atB >= 0) {
        const vn_CornerPlace place = vn_fanJoinRuns(vertex, atB, atA);
        vertex.neighbors[place.b].polygon = polygon;
        return place;
    }
    if (atB >= 0) {
        if (!room.makeRoom(vertex, atB + 1, 1))
            return refused;
        vertex.neighbors[atB].polygon = polygon;
        vertex.neighbors[atB + 1] = {a, 0, -1};
        return {atB, atB + 1};
    }
    if (atA >= 0) {
        if (!room.makeRoom(vertex, atA, 1))
            return refused;
        vertex.neighbors[atA] = {b, 0, polygon};
        return {atA, atA + 1};
    }

    if (a == b && count == 0) {
        if (!room.makeRoom(vertex, 0, 1))
            return refused;
        vertex.neighbors[0] = {b, 0, polygon};
        return {0, 0};
    }

    // A new run stands behind the last that is open.
    int at = count;
    while (at > 0 && vertex.neighbors[at - 1].polygon != -1)
        --at;
    if (!room.makeRoom(vertex, at, 2))
        return refused;
    vertex.neighbors[at] = {b, 0, polygon};
    vertex.neighbors[at + 1] = {a, 0, -1};
    return {at, at + 1};
}
