#pragma once

#include <stdlib.h>

#include "core/geometry/render_triangle.h"
#include "core/system/vector_operators.h"

// The triangles that a conversion returns, freed with the object
struct Triangles {
    int nbVertices = -1, nbTriangles = -1;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;

    ~Triangles()
    {
        free(vertices);
        free(triangles);
    }

    VN_Vector sumOfAreas() const // the sum of the triangles' area vectors
    {
        VN_Vector sum{};
        for (const tn *t = triangles; t < triangles + nbTriangles; ++t) {
            const VN_Vector a = t->vertex[0]->position;
            sum += 0.5f * cross(t->vertex[1]->position - a, t->vertex[2]->position - a);
        }
        return sum;
    }

    // True if every triangle runs counterclockwise, seen from the side to which its normals point
    bool looksAlongNormals() const
    {
        for (const tn *t = triangles; t < triangles + nbTriangles; ++t) {
            const VN_Vector a = t->vertex[0]->position;
            const VN_Vector side = cross(t->vertex[1]->position - a, t->vertex[2]->position - a);
            for (const VN_RVertex *vertex : t->vertex)
                if (dot(side, vertex->normal) < -1e-5f)
                    return false;
        }
        return true;
    }
};
