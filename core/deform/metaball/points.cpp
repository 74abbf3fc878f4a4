// The points by which views and boxes know metaballs: the vertices of a system's surface, the outlines of a ball.

#include <algorithm>

#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

static void visitAt(const VN_Vector &point, const float matrix[4][4], int index, VN_PointFunc visit,
                    void **data)
{
    VN_Vector placed;
    VN_vectorMultiplyMatrix(&point, matrix, &placed, 1);
    visit(&placed, index, data);
}

void vn_metaballContourTraversePnts(VN_MetaSystem *system, const float matrix[4][4], VN_PointFunc visit,
                                    void **data)
{
    VN_metaSysGetSurface(system, 0, 0);
    for (int i = 0; i < system->nbVertices; ++i) {
        const double *position = system->vertices[i].position;
        visitAt({float(position[0]), float(position[1]), float(position[2])}, matrix, i, visit, data);
    }
}

static const float (*outlineFor(double exponent))[2]
{
    return VN_metaCircle[int(std::clamp((exponent - 1.0) * 20.0, 0.0, 140.0))];
}

// Where each of the three planes of its axes cuts the ball. Without a surface of its own it shows how far its field goes.
void VN_metaballTraversePnts(VN_Metaball *ball, float matrix[4][4], int full, VN_PointFunc visit, void **data)
{
    VN_matrixMultiply(ball->matrix, matrix, matrix);

    const float radius = full || ball->weight <= 1.0 ? 1.0f : float(ball->ratio);
    const auto x = outlineFor(ball->exponents[0]), y = outlineFor(ball->exponents[1]),
               z = outlineFor(ball->exponents[2]);
    for (int i = 0; i < 24; ++i)
        visitAt({x[i][0] * radius, y[i][1] * radius, 0}, matrix, i, visit, data);
    for (int i = 0; i < 24; ++i)
        visitAt({0, y[i][0] * radius, z[i][1] * radius}, matrix, 24 + i, visit, data);
    for (int i = 0; i < 24; ++i)
        visitAt({x[i][1] * radius, 0, z[i][0] * radius}, matrix, 48 + i, visit, data);
}
