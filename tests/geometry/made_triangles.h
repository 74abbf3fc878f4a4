#pragma once

#include <stdlib.h>

#include "core/geometry/render_triangle.h"
#include "core/system/vector_operators.h"

// The results of one conversion
struct Triangles {
    int nbVertices = -1, nbTriangles = -1;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;

    ~Triangles()
    {
        free(vertices);
        free(triangles);
    }

    VN_Vector sumOfAreas() const // as vectors
    {
        VN_Vector sum{};
        for (const tn *t = triangles; t < triangles + nbTriangles; ++t) {
            const VN_Vector a = t->vertex[0]->position;
            sum += 0.5f * cross(t->vertex[1]->position - a, t->vertex[2]->position - a);
        }
        return sum;
    }

    // 1: every triangle turns left seen from the side of its normals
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
