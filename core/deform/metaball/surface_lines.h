#pragma once

#include <algorithm>
#include <cmath>

#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/system/vector_operators.h"

// The surface of a system as lines, for drawing

inline VN_Vector vn_metaCorner(const VN_MetaSystem *system, int polygon, int corner)
{
    const double *position = system->vertices[system->polygons[polygon].vertices[corner]].position;
    return {float(position[0]), float(position[1]), float(position[2])};
}

// Calls line(from, to) for each edge that lies in a plane perpendicular to an axis. These edges show where the planes
// of the grid cut the surface; the others would only add clutter.
template <class Line>
void vn_metaEachContourLine(const VN_MetaSystem *system, Line line)
{
    constexpr double FLAT = 0.01;
    for (int i = 0; i < system->nbPolygons; ++i)
        for (int corner = 0; corner < 3; ++corner) {
            const VN_Vector from = vn_metaCorner(system, i, corner), to = vn_metaCorner(system, i, (corner + 1) % 3);
            const VN_Dvector offset = toDouble(to) - toDouble(from);
            if (std::min({std::fabs(offset.x), std::fabs(offset.y), std::fabs(offset.z)}) < FLAT)
                line(from, to);
        }
}
