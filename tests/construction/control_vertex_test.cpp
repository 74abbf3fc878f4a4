/*
 * Reads control vertices through the client call and checks the division by weight and the index
 * limits.
 */
#include <gtest/gtest.h>

#include "core/construction/control_vertex.h"
#include "core/model/model_types.h"
#include "core/system/errors.h"
#include "tests/geometry/sample_nurbs.h"

TEST(ControlVertex, ClientsGetThePlaceWithoutItsWeight)
{
    const CurvePtr curve = makeCurve({4, 4, 0, {}});
    // Stored coordinates carry the weight as a factor: 4, 8, 32 at weight 2 is the place 2, 4, 16.
    curve->points[1] = {4, 8, 32, 2, 1};
    VN_CtrlVertex vertex;
    ASSERT_EQ(VN_nurbsCrvGetCtrlVertex(curve.get(), 1, &vertex), 0);
    expectNear({vertex.x, vertex.y, vertex.z}, {2, 4, 16}, 1e-12);
    EXPECT_EQ(vertex.w, 2);
    EXPECT_EQ(VN_nurbsCrvGetCtrlVertex(curve.get(), 4, &vertex), VN_ERR_VERTEX_INDEX);
    EXPECT_EQ(VN_nurbsCrvGetCtrlVertex(curve.get(), -1, &vertex), VN_ERR_VERTEX_INDEX);
}
