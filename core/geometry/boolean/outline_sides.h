/*
 * Passes the sides round a cut face to a caller's function: the stored ones if the face was cut,
 * otherwise sides built from the loops of its source polygon, with their ends swapped where the
 * source is turned.
 */
#pragma once

#include "core/geometry/boolean/outline.h"
#include "core/geometry/mesh/mesh_edit.h"

// visit(side) for each; those of whole faces are made on the way and may have equal ends
template <class Visit>
void vn_CutShape::eachSide(const vn_CutFace &face, Visit visit) const
{
    if (!face.whole) {
        for (const vn_CutSide &side : face.sides)
            visit(side);
        return;
    }

    const vn_CutSource &source = sources[size_t(face.source)];
    const VN_Polygon &polygon = source.mesh->polygons[face.polygon];
    vn_eachLoop(polygon, [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
            // The last corner of a loop joins its first: corners 4 to 6 give 4-5, 5-6 and 6-4.
            const VN_Node &corner = polygon.nodes[i], &next = polygon.nodes[i < last ? i + 1 : first];
            if (!vn_meshHasVertex(source.mesh, corner.vertex) || !vn_meshHasVertex(source.mesh, next.vertex))
                continue;
            const int32_t a = vertexOf(source, corner.vertex), b = vertexOf(source, next.vertex);
            visit(vn_CutSide{source.turned ? b : a, source.turned ? a : b, face.source, face.polygon,
                             corner.edge});
        }
        return true;
    });
}
