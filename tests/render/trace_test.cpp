/*
 * Compares what the ray tracer finds through its trees with what a plain loop over the triangles
 * finds, and checks cases that rounding could decide, such as crossing surfaces and the edges of a
 * closed one. A test fills a Frame with triangles, calls prepare() and then traces rays through
 * the global VN_database. After triangles have moved, prepare() has to run again before the next
 * ray. Tests with parameters run once for each scene listed near the end. As VN_database is
 * shared, a test that swaps the tree or moves the camera puts it back.
 */
#include <gtest/gtest.h>

#include <math.h>

#include <algorithm>
#include <array>
#include <random>

#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/light_rays.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/system/vector_operators.h"
#include "tests/render/frame.h"

// The direction is brought to length 1, so that t is a distance in units of the scene. It must not
// be zero, as its length is divided by. Tests that call the functions of the box tree directly set
// t to a far limit first.
static VN_Ray rayFrom(VN_Vector origin, VN_Vector direction)
{
    VN_Ray ray = {};
    ray.origin = origin;
    ray.direction = direction * (1 / length(direction));
    return ray;
}

// Returns the nearest hit of a ray, found by testing every triangle.
static VN_Ray nearest(Frame &frame, VN_Ray ray)
{
    // The same ray goes through the whole loop, so a later triangle has to be nearer than ray.t to
    // replace an earlier hit. The ray is a copy: the caller's stays untouched and can then be
    // traced through the tree.
    ray.t = 1e30f;
    for (tn &triangle : frame.triangles)
        VN_Intersect(&ray, &triangle, nullptr, vn_sightMargin);
    return ray;
}

// Corners lie between -size and size on each axis, the other two corners of a triangle at most
// size times triangle away from the first. With 10 and 0.3, a corner at x = 4 has its neighbours
// between 1 and 7.
struct Extent {
    const char *what;
    VN_Vector size;
    float triangle;
    bool walkable = true; // false: too large for the margins of cells
};

// Scenes whose box trees are built differently: by all cores or one, down to the depth limit or not divided at all
class TracedRays : public testing::TestWithParam<std::pair<Extent, int>>
{
};

TEST_P(TracedRays, MeetWhatLookingAtEveryTriangleFinds)
{
    const auto &[extent, count] = GetParam();
    Frame frame;
    __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
    // With a fixed seed, a failure reported for ray i can be repeated.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> uniform(-1, 1);
    const auto inside = [&](float scale) {
        return VN_Vector{uniform(random) * extent.size.x * scale, uniform(random) * extent.size.y * scale,
                         uniform(random) * extent.size.z * scale};
    };
    for (int i = 0; i < count; ++i) {
        const VN_Vector corner = inside(1);
        frame.triangle(corner, corner + inside(extent.triangle), corner + inside(extent.triangle), material);
    }
    VN_ren.treestat = 1; // also builds the cells
    frame.prepare();

    int hits = 0, walked = 0;
    // The walk below sets the global pointer to null, so that vn_trace has to use the cells. The
    // tree is put back before the next ray, which needs it again.
    const vn_BoxTree *boxes = VN_database.boxes;
    for (int i = 0; i < 300; ++i) {
        const VN_Vector origin = inside(1);
        VN_Vector towards = inside(1) - origin;
        if (i % 4 == 0) // parallel to an axis, with zeros of both signs
            towards = {towards.x, -0.0f, 0};
        // The factor in rayFrom is positive, so the zeros keep their signs: a division by the
        // direction gives minus infinity for y and plus infinity for z.
        VN_Ray ray = rayFrom(origin, towards);
        const VN_Ray expected = nearest(frame, ray);
        ASSERT_EQ(expected.triangle != nullptr, vn_trace(&ray, nullptr)) << i;
        if (!expected.triangle)
            continue;
        ++hits;
        // Compared without tolerance: the tree may spare triangles, but must not change the
        // numbers of the one it finds.
        ASSERT_EQ(expected.t, ray.t) << i;
        ASSERT_EQ(expected.weights[1], ray.weights[1]) << i;

        // Walking from cell to cell must find the same. Only hits within the margin of a cell border may differ.
        VN_database.boxes = nullptr;
        // The direction is normalised a second time, which may change its last bits. The distances
        // are therefore compared with a tolerance.
        VN_Ray walker = rayFrom(origin, ray.direction);
        walker.cell = vn_search(origin, VN_database.bspRoot);
        ASSERT_NE(nullptr, walker.cell);
        walked += vn_trace(&walker, nullptr) && fabsf(walker.t - ray.t) <= 0.0002f;
        VN_database.boxes = boxes;
    }
    // Without enough hits, the comparisons above would prove little.
    EXPECT_GT(hits, 30);
    if (extent.walkable) {
        // One hit in fifty may differ, rounded down: of 120 hits 118 must agree, and below 50 hits
        // all of them.
        EXPECT_GE(walked, hits - hits / 50);
    }
}

// The tree of boxes is reused while the triangles move, first only a little, then anywhere.
TEST_P(TracedRays, MeetTrianglesThatHaveMoved)
{
    const auto &[extent, count] = GetParam();
    Frame frame;
    __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
    std::mt19937 random(3);
    std::uniform_real_distribution<float> uniform(-1, 1);
    const auto inside = [&](float scale) {
        return VN_Vector{uniform(random) * extent.size.x * scale, uniform(random) * extent.size.y * scale,
                         uniform(random) * extent.size.z * scale};
    };
    for (int i = 0; i < count; ++i) {
        const VN_Vector corner = inside(1);
        frame.triangle(corner, corner + inside(extent.triangle), corner + inside(extent.triangle), material);
    }
    frame.prepare();

    int hits = 0;
    // These are fractions of the scene's size: for 10, a step of 0.01 moves a triangle by up to
    // 0.1 along each axis. With 0 the triangles stay where the tree was built.
    for (const float distance : {0.0f, 0.01f, 1.0f}) {
        for (tn &triangle : frame.triangles) {
            const VN_Vector step = inside(distance);
            // The corners take the same step, so the triangle keeps its shape.
            for (VN_RVertex *vertex : triangle.vertex)
                vertex->camPosition += step;
        }
        frame.prepare();
        for (int i = 0; i < 100; ++i) {
            const VN_Vector origin = inside(1);
            VN_Ray ray = rayFrom(origin, inside(1) - origin);
            const VN_Ray expected = nearest(frame, ray);
            ASSERT_EQ(expected.triangle != nullptr, vn_trace(&ray, nullptr))
                << i << ", moved by " << distance;
            ASSERT_EQ(expected.triangle, ray.triangle) << i << ", moved by " << distance;
            hits += expected.triangle != nullptr;
        }
    }
    EXPECT_GT(hits, 30);
}

TEST_P(TracedRays, FindTheSameInBundlesAsAlone)
{
    const auto &[extent, count] = GetParam();
    Frame frame;
    __VN_Material &wall = frame.material(VN_SHADING_CONSTANT), &glass = frame.material(VN_SHADING_CONSTANT);
    glass.renderFlags |= VN_RENDER_TRANSPARENT;
    std::mt19937 random(2);
    std::uniform_real_distribution<float> uniform(-1, 1);
    const auto inside = [&](float scale) {
        return VN_Vector{uniform(random) * extent.size.x * scale, uniform(random) * extent.size.y * scale,
                         uniform(random) * extent.size.z * scale};
    };
    VN_Vector corner = {};
    for (int i = 0; i < count; ++i) {
        if (i % 8 == 0) // the others touch the first one
            corner = inside(1);
        tn &made = frame.triangle(corner, corner + inside(extent.triangle), corner + inside(extent.triangle),
                                  i % 3 ? glass : wall);
        made.renderFlags |= VN_RENDER_SMOOTH;
    }
    frame.prepare();

    // Indexed by the kind of obstacle, so VN_OPAQUE must be the largest kind.
    int counts[VN_OPAQUE + 1] = {};
    for (int round = 0; round < 24; ++round) {
        // Rounds 0, 3, 6 and so on up to 21 use bundles of 1, 4, 7 up to 22 rays, the others full
        // ones.
        const int size = round % 3 == 0 ? 1 + round : vn_mostBundled;
        const bool isBeam = round % 2; // from neighbouring points to a light
        const VN_Vector position = inside(1), light = inside(1);
        VN_Ray rays[vn_mostBundled], alone[vn_mostBundled];
        const tn *from[vn_mostBundled];
        for (int i = 0; i < size; ++i) {
            // Rays with an odd number leave a triangle, the others begin in space. The remainder
            // is needed for scenes with fewer triangles than rays: with 5 triangles, ray 7 leaves
            // number 2.
            from[i] = i % 2 ? &frame.triangles[size_t(i) % frame.triangles.size()] : nullptr;
            VN_Vector origin = isBeam ? position + inside(0.02f) : inside(1);
            // Such an i is odd, so from[i] is not null here.
            if (i % 4 == 3) // near triangles that touch the one that the ray leaves
                origin = from[i]->vertex[0]->camPosition + inside(extent.triangle / 8);
            rays[i] = rayFrom(origin, (isBeam ? light : inside(1)) - origin);
            rays[i].t = 1e30f;
            // Copied before tracing, which writes the hits into the rays.
            alone[i] = rays[i];
        }
        vn_LightRays together;
        for (int i = 0; i < size; ++i)
            together.add(rays[i].origin, rays[i].direction, rays[i].t, from[i]);
        const vn_Obstacles obstacles = vn_boxTreeObstacles(VN_database.boxes, together, vn_rayMargin);
        int hits[vn_mostBundled];
        vn_boxTreeTraceBundle(VN_database.boxes, rays, from, size, vn_rayMargin, hits);
        for (int i = 0; i < size; ++i) {
            // The obstacle is asked for first, while alone[i].t is still the far limit.
            // vn_boxTreeTrace then stores its hit in the same ray.
            ASSERT_EQ(vn_boxTreeObstacle(VN_database.boxes, &alone[i], from[i], vn_rayMargin),
                      obstacles.of(i));
            ASSERT_EQ(vn_boxTreeTrace(VN_database.boxes, &alone[i], from[i], vn_rayMargin), hits[i]);
            ASSERT_EQ(alone[i].triangle, rays[i].triangle);
            ASSERT_EQ(alone[i].t, rays[i].t);
            ASSERT_EQ(alone[i].weights[2], rays[i].weights[2]);
            ++counts[obstacles.of(i)];
        }
    }
    EXPECT_GT(counts[VN_NO_OBSTACLE], 0);
    EXPECT_GT(counts[VN_OPAQUE], 0);
    if (count >= 8) {
        EXPECT_GT(counts[VN_ADJACENT], 0);
    }
}

// The order in which a ray meets two surfaces must not depend on the order in which they were added.
TEST(SurfacesThatCross, AreMetAlikeInWhateverOrder)
{
    const auto met = [](std::array<int32_t, 2> order) {
        Frame frame;
        __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
        for (const int32_t model : order) {
            // Both planes contain the line y = 0, z = -10. At height y they lie at z = -10 + y and
            // z = -10 - 0.3y, so model 0 is nearer above the line and model 1 below it.
            const float slope = model == 0 ? 1 : -0.3f;
            const VN_Vector top = {0, 9, -10 + 9 * slope};
            frame.triangle({-9, -9, -10 - 9 * slope}, {9, -9, -10 - 9 * slope}, top, material).elemIndex =
                model;
        }
        frame.prepare();

        std::vector<int32_t> models;
        std::mt19937 random(1);
        std::uniform_real_distribution<float> uniform(-1, 1);
        for (int i = 0; i < 1000; ++i) {
            // At the planes, y is at most 1e-5, so the two hits are no more than about 1.3e-5
            // apart. The seed is the same in both calls of met, which makes their results
            // comparable ray by ray.
            VN_Ray ray = rayFrom({0, 0, 0}, {uniform(random), uniform(random) * 1e-5f, -10});
            models.push_back(vn_trace(&ray, nullptr) ? ray.triangle->elemIndex : -1);
        }
        return models;
    };
    const std::vector<int32_t> models = met({0, 1});
    EXPECT_EQ(models, met({1, 0}));
    EXPECT_EQ(0, std::ranges::count(models, -1));
    EXPECT_GT(std::ranges::count(models, 0), 0);
    EXPECT_GT(std::ranges::count(models, 1), 0);
}

// Far from the origin, positions are less exact: without a larger margin, a wall would cast its shadow on a label in
// its plane.
TEST(RaysFarFromTheOrigin, LeaveTheSurfaceThatTheyBeginOn)
{
    Frame frame;
    frame.triangle({-9, -9, -5}, {9, -9, -5}, {0, 9, -5}, frame.material(VN_SHADING_CONSTANT));
    frame.prepare();
    for (const float far : {0.0f, 5000.0f}) {
        VN_database.camera.position = {far, 0, far};
        // The ray begins 0.0003 behind the wall and meets it after about 0.00032. Only the camera
        // moves between the two rounds, after prepare(), so the larger margin has to come from
        // vn_trace.
        VN_Ray ray = rayFrom({0, 0, -5.0003f}, {0.3f, 0.2f, 1});
        ray.t = 1e30f;
        EXPECT_EQ(far == 0, vn_trace(&ray, nullptr)) << far;
    }
    VN_database.camera.position = {};
}

// Such rays leave glass with damaged normals.
TEST(RaysWithoutNumbers, MeetNothing)
{
    Frame frame;
    frame.sphere({0, 0, -5}, 1, 20, frame.material(VN_SHADING_CONSTANT));
    frame.prepare();
    const VN_Vector o = {0, 0, 0}, d = {0, 0, -1};
    const VN_Ray good = rayFrom(o, d);
    for (int component = 0; component < 6; ++component)
        for (const float odd : {NAN, INFINITY}) {
            VN_Ray rays[vn_mostBundled];
            const tn *from[vn_mostBundled] = {};
            std::fill_n(rays, vn_mostBundled, good);
            for (VN_Ray &ray : rays)
                ray.t = 1e30f;
            // One ray of the bundle is damaged, and its neighbours must still hit the sphere.
            VN_Ray &ray = rays[5];
            float *const parts[] = {&ray.origin.x,    &ray.origin.y,    &ray.origin.z,
                                    &ray.direction.x, &ray.direction.y, &ray.direction.z};
            *parts[component] = odd;
            EXPECT_EQ(VN_NO_OBSTACLE, vn_boxTreeObstacle(VN_database.boxes, &ray, nullptr, vn_rayMargin));
            EXPECT_EQ(0, vn_boxTreeTrace(VN_database.boxes, &ray, nullptr, vn_rayMargin));

            int hits[vn_mostBundled];
            vn_boxTreeTraceBundle(VN_database.boxes, rays, from, vn_mostBundled, vn_rayMargin, hits);
            EXPECT_EQ(vn_mostBundled - 1, std::count(hits, std::end(hits), 1));
            EXPECT_EQ(0, hits[5]);

            vn_LightRays together;
            // The limit is given as 1e30f instead of ray.t, which by now holds the distance of the
            // hit.
            for (const VN_Ray &ray : rays)
                together.add(ray.origin, ray.direction, 1e30f, nullptr);
            const vn_Obstacles actual = vn_boxTreeObstacles(VN_database.boxes, together, vn_rayMargin);
            // One bit for each ray: all are set except that of the damaged ray 5.
            EXPECT_EQ(~(1u << 5), actual.opaque);
        }
}

// The number after each Extent is the count of triangles. The lambda makes what the name of the
// test, so it must be unique and consist of letters and digits.
INSTANTIATE_TEST_SUITE_P(Scenes, TracedRays,
                         testing::Values(std::pair(Extent{"few", {10, 10, 10}, 1}, 5),
                                         std::pair(Extent{"small", {10, 10, 10}, 0.3f}, 500),
                                         std::pair(Extent{"flat", {50, 1e-5f, 50}, 0.2f}, 300),
                                         std::pair(Extent{"tiny", {0.05f, 0.05f, 0.05f}, 0.2f}, 500),
                                         std::pair(Extent{"huge", {1e6f, 1e6f, 1e6f}, 0.3f, false}, 500),
                                         std::pair(Extent{"many", {100, 100, 100}, 0.03f}, 70000)),
                         [](const auto &info) { return info.param.first.what; });

// No plane divides them, so they stay one part of the tree, however many they are.
TEST(TrianglesInOnePlace, AreMetAndHideNoOthers)
{
    Frame frame;
    __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
    for (int i = 0; i < 9000; ++i)
        frame.triangle({-1, -1, 0}, {1, -1, 0}, {0, 1, 0}, material);
    // A single triangle beside the pile, which the ray at x = 5 must still find.
    frame.triangle({4, -1, 0}, {6, -1, 0}, {5, 1, 0}, material);
    frame.prepare();
    for (const float x : {0.0f, 5.0f}) {
        VN_Ray ray = rayFrom({x, 0, 5}, {0, 0, -1});
        EXPECT_TRUE(vn_trace(&ray, nullptr)) << x;
        EXPECT_EQ(5, ray.t) << x;
    }
}

// Rays towards edges and corners of the triangles must not leave a closed surface more often than others.
TEST(ClosedSurface, LetsNoRayOut)
{
    Frame frame;
    __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
    const VN_Vector centre = {0.3f, -0.2f, -7};
    frame.sphere(centre, 2, 24, material);
    frame.prepare();

    std::mt19937 random(5);
    std::uniform_real_distribution<float> uniform(-0.5f, 0.5f), along(0, 1);
    int lost = 0, lostAlone = 0;
    for (int round = 0; round < 20; ++round) {
        const VN_Vector lamp = centre + VN_Vector{uniform(random), uniform(random), uniform(random)};
        for (const tn &triangle : frame.triangles)
            for (int i = 0; i < 3; ++i) {
                const VN_Vector &a = triangle.vertex[i]->camPosition,
                                &b = triangle.vertex[i == 2 ? 0 : i + 1]->camPosition;
                // Every fourth round aims exactly at corners, the others at random points of the
                // edges.
                const VN_Vector target = round % 4 == 0 ? a : a + (b - a) * along(random);
                VN_Ray ray = rayFrom(lamp, target - lamp);
                lostAlone += !nearest(frame, ray).triangle;
                // Farther than any way out of the sphere, whose radius is 2.
                ray.t = 100;
                lost += vn_boxTreeObstacle(VN_database.boxes, &ray, nullptr, 0.0001f) == VN_NO_OBSTACLE;
            }
    }
    // lostAlone does without the tree. If only lost rises, the triangles themselves are met and
    // the search through the boxes is the place to look.
    EXPECT_EQ(0, lost);
    EXPECT_EQ(0, lostAlone);
}
