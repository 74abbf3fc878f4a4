// The points of metaballs for drawing and bounding boxes: vertices of a system's surface, outlines of a ball.

#include <algorithm>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball_engine.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

// The visitor gets a pointer to a local variable, so it must copy the point if it needs it after
// the call.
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
    VN_metaSysGetSurface(system, VN_META_WITHOUT_NORMALS, VN_META_NORMAL_STEP);
    for (int i = 0; i < system->nbVertices; ++i) {
        const double *position = system->vertices[i].position;
        visitAt({float(position[0]), float(position[1]), float(position[2])}, matrix, i, visit, data);
    }
}

// Chooses a row of the table, with steps of 0.05 from exponent 1 to 8. Exponent 2 gives row 20 and
// 2.52 gives 30.4, cut to 30. Limiting comes before the conversion to int, so exponents outside
// this range use row 0 or 140.
static const float (*outlineFor(double exponent))[2]
{
    return VN_metaCircle[int(std::clamp((exponent - 1.0) * 20.0, 0.0, 140.0))];
}

// Each outline lies in the plane of two axes, and each axis takes its coordinate from the row for
// its own exponent.
vn_MetaOutlines vn_metaOutlines(const VN_Metaball *ball, float radius)
{
    const auto x = outlineFor(ball->exponents[0]), y = outlineFor(ball->exponents[1]),
               z = outlineFor(ball->exponents[2]);
    vn_MetaOutlines outlines;
    for (int i = 0; i < 24; ++i) {
        outlines[0][i] = {x[i][0] * radius, y[i][1] * radius, 0};
        outlines[1][i] = {0, y[i][0] * radius, z[i][1] * radius};
        outlines[2][i] = {x[i][1] * radius, 0, z[i][0] * radius};
    }
    return outlines;
}

float vn_metaShownRadius(const VN_Metaball *ball)
{
    return ball->weight <= 1.0 ? 1.0f : float(ball->ratio);
}

void VN_metaballTraversePnts(VN_Metaball *ball, float matrix[4][4], int full, VN_PointFunc visit, void **data)
{
    // The product replaces the caller's matrix, which therefore can't be reused for another ball
    // afterwards.
    VN_matrixMultiply(ball->matrix, matrix, matrix);
    // Counts on through all outlines: with 24 points in each, point 5 of the second one has index
    // 29.
    int index = 0;
    for (const auto &outline : vn_metaOutlines(ball, full ? 1.0f : vn_metaShownRadius(ball)))
        for (const VN_Vector &point : outline)
            visitAt(point, matrix, index++, visit, data);
}
