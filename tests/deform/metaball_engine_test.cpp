// The surface of metaballs, whose fields add up

#include "core/deform/metaball_engine.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <vector>

class MetaballEngine : public testing::Test
{
  protected:
    void SetUp() override { VCReInit(); }
    void TearDown() override
    {
        vc_freeSurface(vertices, triangles);
        VCReInit();
    }

    static int add(double x, double weight = 2, double size = 1, double exponent = 2)
    {
        // Turned about z, so that the axes of the ball aren't those of the grid.
        const double c = size * 0.8, s = size * 0.6;
        const double transform[4][4] = {{c, s, 0, 0}, {-s, c, 0, 0}, {0, 0, size, 0}, {x, 0.1, -0.2, 1}};
        const double exponents[3] = {exponent, exponent, exponent};
        int id = -1;
        VCCreatePrim(/*type=*/0, transform, &id);
        VCSetPrimParam(id, VC_WEIGHT, &weight);
        VCSetPrimParam(id, VC_EXPONENTS, exponents);
        return id;
    }

    static int groupOf(int id)
    {
        int type, group = -1;
        VCInfoPrim(id, &type, &group);
        return group;
    }

    int build(double cell = 1 / 16.0, int level = 7)
    {
        vc_freeSurface(vertices, triangles);
        const double corner = -0.5 * cell * (1 << level);
        const vcGrid grid = {{corner, corner, corner}, cell, level};
        return VCGenPolyData(&grid, 1, &nbVertices, &vertices, &nbTriangles, &triangles);
    }

    double volume() const
    {
        double sixfold = 0;
        for (int i = 0; i < nbTriangles; ++i)
            for (int axis = 0; axis < 3; ++axis)
                sixfold += vertices[triangles[i].vertices[0]].position[axis] * triangles[i].normal[axis];
        return sixfold / 6;
    }

    // Each edge must have a triangle on either side, and the two must run along it in opposite directions.
    void expectClosed() const
    {
        std::map<std::pair<int, int>, int> edges;
        for (int i = 0; i < nbTriangles; ++i)
            for (int k = 0; k < 3; ++k) {
                const int from = triangles[i].vertices[k], to = triangles[i].vertices[(k + 1) % 3];
                edges[{std::min(from, to), std::max(from, to)}] += from < to ? 1 : -1;
            }
        int open = 0;
        for (const auto &[edge, balance] : edges)
            open += balance != 0;
        EXPECT_EQ(open, 0);
        EXPECT_GT(nbTriangles, 0);
    }

    int nbVertices = 0, nbTriangles = 0;
    vcVtxDataStruct *vertices = nullptr;
    vcPolyDataStruct *triangles = nullptr;
};

TEST_F(MetaballEngine, LoneBallsAreAsLargeAsTheirWeightSays)
{
    const struct {
        const char *guards;
        double weight, size;
    } cases[] = {{"the default", 2, 1},
                 {"a scaled one", 2, 1.7},
                 {"nearly its whole field", 200, 1},
                 {"small", 1.2, 2}};
    for (const auto &ball : cases) {
        SCOPED_TRACE(ball.guards);
        VCReInit();
        const int id = add(0.3, ball.weight, ball.size);
        double ratio;
        VCGetPrimParam(id, VC_RATIO, &ratio);
        ASSERT_EQ(build(), VC_DONE);
        expectClosed();

        const double radius = ratio * ball.size, centre[3] = {0.3, 0.1, -0.2};
        EXPECT_NEAR(volume() / (4 / 3.0 * M_PI * std::pow(radius, 3)), 1, 0.03);
        double worst = 0, leastOutwards = 1;
        for (int i = 0; i < nbVertices; ++i) {
            double square = 0, outwards = 0;
            for (int axis = 0; axis < 3; ++axis) {
                const double from = vertices[i].position[axis] - centre[axis];
                square += from * from;
                outwards += from * vertices[i].normal[axis];
            }
            worst = std::max(worst, std::fabs(std::sqrt(square) - radius));
            leastOutwards = std::min(leastOutwards, outwards / std::sqrt(square));
        }
        EXPECT_LT(worst, 0.003 * ball.size);
        EXPECT_GT(leastOutwards, 0.999);
    }
}

TEST_F(MetaballEngine, ExponentsMakeBoxesAndKeepTheRadius)
{
    add(0, 2, 1, 2);
    build();
    const double round = volume();
    VCReInit();
    add(0, 2, 1, 6);
    build();
    expectClosed();
    EXPECT_GT(volume(), 1.5 * round);
    EXPECT_LT(volume(), 1.01); // a cube as wide as the ball

    VCReInit();
    add(0, 2, 1, 1);
    build();
    expectClosed();
    EXPECT_LT(volume(), round);
}

// Blended balls have more volume than their union. Without blending, the surface is that of the union.
TEST_F(MetaballEngine, GroupsBlendUnlessTheyAreLinked)
{
    const int left = add(-0.4), right = add(0.4), third = add(0.4, 1);
    build();
    expectClosed();
    const double blended = volume();

    EXPECT_EQ(VCAddToGroup(third, groupOf(right)), VC_DONE);
    EXPECT_EQ(VCUnBlendGroups(groupOf(left), groupOf(right)), VC_DONE);
    EXPECT_EQ(VCUnBlendGroups(groupOf(right), groupOf(left)), VC_UNBLENDED_ALREADY);
    build();
    expectClosed();
    const double apart = volume();
    EXPECT_LT(apart, 0.9 * blended);

    // The right balls alone have the volume that they had before, except for the part that the left ball covered.
    VCDeletePrim(left);
    build();
    EXPECT_LT(volume(), apart);
    EXPECT_GT(volume() + 4 / 3.0 * M_PI * 0.125, apart);
}

TEST_F(MetaballEngine, SurfacesOfManyBallsStayClosed)
{
    // All in one place: together they have a surface far outside, where a single ball has none
    for (int i = 0; i < 2000; ++i)
        add(0, 0.5);
    EXPECT_EQ(build(1 / 8.0, 5), VC_DONE);
    expectClosed();
    EXPECT_GT(volume(), 3.5);

    // Many groups that don't blend, with negative balls between them
    VCReInit();
    std::vector<int> balls;
    for (int i = 0; i < 24; ++i)
        balls.push_back(add(0.15 * i - 1.8, i % 5 == 4 ? -1 : 2));
    for (int i = 0; i + 2 < 24; i += 2)
        VCUnBlendGroups(groupOf(balls[i]), groupOf(balls[i + 2]));
    EXPECT_EQ(build(), VC_DONE);
    expectClosed();
}

TEST_F(MetaballEngine, DamagedBallsHaveNoField)
{
    for (double size : {0.0, double(NAN), double(INFINITY)}) {
        VCReInit();
        add(0, 2, size);
        EXPECT_EQ(build(), VC_NO_SURFACE) << size;
        add(0);
        EXPECT_EQ(build(), VC_DONE) << size;
    }
}

TEST_F(MetaballEngine, IdsAndGroupsAreUsedAgain)
{
    int ids[6];
    for (int &id : ids)
        id = add(0);
    EXPECT_EQ(VCAddToGroup(ids[1], groupOf(ids[0])), VC_DONE);
    EXPECT_EQ(VCAddToGroup(ids[1], groupOf(ids[2])), VC_GROUPED);
    EXPECT_EQ(VCUnBlendGroups(groupOf(ids[2]), groupOf(ids[0])), VC_DONE);

    // The group stays while it has another member. It is deleted with its last member: a new group with its number
    // blends again.
    EXPECT_EQ(VCDeletePrim(ids[1]), VC_DONE);
    const int group = groupOf(ids[0]);
    EXPECT_EQ(VCRemoveFromGroup(ids[0], group), VC_ONLY_MEMBER);
    EXPECT_EQ(VCDeletePrim(ids[0]), VC_DONE);
    EXPECT_EQ(add(0), ids[0]);
    EXPECT_EQ(groupOf(ids[0]), group);
    EXPECT_EQ(VCBlendGroups(group, groupOf(ids[2])), VC_BLENDED_ALREADY);

    int count;
    const int32_t *list;
    VCListPrims(&count, &list);
    EXPECT_EQ(count, 5);
    EXPECT_EQ(VCGetPrimParam(ids[1], VC_RATIO, nullptr), VC_NO_PRIMITIVE);
}
