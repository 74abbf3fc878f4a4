#pragma once

#include <algorithm>
#include <cmath>

#include "core/database/elementfile/records.h"
#include "core/geometry/mesh/mesh_edit.h"

// The current layout of meshes in files: vertices, corners and edges are records of fixed size.

constexpr size_t vertexBytes = 14, cornerBytes = 28, edgeBytes = 10;

inline VN_Vector readVector(const unsigned char *&cursor)
{
    const float x = readNumber<float>(cursor), y = readNumber<float>(cursor), z = readNumber<float>(cursor);
    return {x, y, z};
}

// A polygon begins with the number of its corners.
inline int cornersAt(const unsigned char *cursor)
{
    return std::max<int>(int16_t(readNumber<uint16_t>(cursor)), 0);
}

inline void readCorner(const unsigned char *cursor, VN_Node &corner)
{
    corner.vertex = readNumber<int32_t>(cursor);
    corner.edge = 0;
    corner.normal = readVector(cursor);
    corner.u = readNumber<float>(cursor);
    corner.v = readNumber<float>(cursor);
    corner.color = readNumber<uint32_t>(cursor);
}

inline vn_StoredEdge readEdge(const unsigned char *cursor)
{
    const auto vertex1 = readNumber<int32_t>(cursor), vertex2 = readNumber<int32_t>(cursor);
    return {vertex1, vertex2, readNumber<uint16_t>(cursor)};
}

// Whether records of a kind (RECORD_...) have the current layout
inline bool hasCurrentLayout(const RecordReader &in, int kind)
{
    const uint16_t *codes = in.codes(kind);
    if (!codes)
        return false;

    for (const uint16_t code : recordLayout(kind).groups[0].codes)
        if (*codes++ != code)
            return false;
    return *codes == 0;
}

// Whether polygons consist of corners, the material and, in most files, the flags
inline bool hasCurrentPolygonLayout(const RecordReader &in, bool *withFlags)
{
    const uint16_t *codes = in.codes(RECORD_POLYGON);
    enum : uint16_t { CORNERS = 2, MATERIAL, FLAGS };
    const bool isCurrentLayout = codes && codes[0] == CORNERS && codes[1] == MATERIAL &&
                                 (codes[2] == 0 || (codes[2] == FLAGS && codes[3] == 0)) &&
                                 hasCurrentLayout(in, RECORD_CORNER);
    *withFlags = isCurrentLayout && codes[2] == FLAGS;
    return isCurrentLayout;
}

inline void setCreaseAngle(VN_Mesh *mesh, float degrees)
{
    constexpr float radiansPerDegree = 0.0174532925f;
    mesh->creaseAngle = degrees;
    mesh->creaseCos = std::cos(degrees * radiansPerDegree);
}

// Whether a polygon has vertices that don't exist, as in a damaged file.
inline bool isStray(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    return std::any_of(polygon.nodes, polygon.nodes + polygon.nbNodes, [=](const VN_Node &corner) {
        return corner.vertex < -1 || corner.vertex >= mesh->nbVertices;
    });
}
