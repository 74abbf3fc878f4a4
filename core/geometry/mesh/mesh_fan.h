#pragma once

#include <algorithm>

#include "core/geometry/mesh.h"

// The fan of a vertex consists of runs. A run is a row of entries joined by polygons; its last entry has no polygon. A
// new polygon starts a run, extends one or joins two. When polygons surround the vertex completely, the run is closed.

inline int vn_fanFind(const VN_Vertex &vertex, int neighbor)
{
    // Looking at all entries is faster than stopping at the right one, since the processor can't predict where that is.
    int found = -1;
    for (int i = 0; i < vertex.nbNeighbors; ++i)
        found = vertex.neighbors[i].vertex == neighbor ? i : found;
    return found;
}

// The entries of b and a. a follows b directly, unless the vertex has other runs; b = -1: refused
struct vn_FanEntries {
    int b, a;
};

// Puts the run that starts with entry a behind the run that ends with entry b.
inline vn_FanEntries vn_fanJoinRuns(VN_Vertex &vertex, int b, int a)
{
    VN_VertexNeighbor *fan = vertex.neighbors;
    const int count = vertex.nbNeighbors;

    int start = b;
    while (fan[(start + count - 1) % count].polygon != -1)
        start = (start + count - 1) % count;
    if (start == a)
        return {b, a}; // both are the same run, which closes

    const int length = (b - start + count) % count + 1;
    const int gap = (a - start + count) % count;
    std::rotate(fan, fan + start, fan + count);
    std::rotate(fan + length, fan + gap, fan + count);
    return {length - 1, length};
}

// Adds a polygon to the fan of its corner c; its loop runs a, c, b. `room` makes room in the fan, and decides on
// polygons that run along an edge in the same direction:
//
//     bool makeRoom(VN_Vertex &vertex, int at, int count); // before entry `at`; false: no memory, nothing changed
//     bool collides(int polygon, int other, int from, int to); // true: refused; other = -1 is no polygon
template <class Room>
vn_FanEntries vn_fanLink(VN_Vertex &vertex, int polygon, int a, int c, int b, Room &&room)
{
    constexpr vn_FanEntries refused = {-1, -1};
    const int count = vertex.nbNeighbors;
    const int atB = vn_fanFind(vertex, b), atA = a == b ? atB : vn_fanFind(vertex, a);
    if (atB >= 0 && room.collides(polygon, vertex.neighbors[atB].polygon, c, b))
        return refused;
    if (atA >= 0 && room.collides(polygon, vertex.neighbors[(atA + count - 1) % count].polygon, a, c))
        return refused;

    if (atA >= 0 && atB >= 0) {
        const vn_FanEntries entries = vn_fanJoinRuns(vertex, atB, atA);
        vertex.neighbors[entries.b].polygon = polygon;
        return entries;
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

    // A new run is put after the last open run.
    int start = count;
    while (start > 0 && vertex.neighbors[start - 1].polygon != -1)
        --start;
    if (!room.makeRoom(vertex, start, 2))
        return refused;
    vertex.neighbors[start] = {b, 0, polygon};
    vertex.neighbors[start + 1] = {a, 0, -1};
    return {start, start + 1};
}
