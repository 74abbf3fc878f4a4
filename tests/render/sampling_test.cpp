/*
 * Checks the sampler, which turns the triangles of a Frame into a picture. It is compared with a
 * slow reference that tests each triangle for each pixel, with itself on one core or for a part of
 * the picture, and with scenes whose right result can be worked out by hand. A test fills the
 * frame, sets fields of the global VN_ren and VN_database, calls prepare() and then renders;
 * geometry that is added later needs another prepare(). The tests of Ways repeat this for each
 * combination of sampling, refinement and blur in the table near the end. The eye is at the origin
 * and looks along -Z.
 */
#include <gtest/gtest.h>

#include <math.h>
#include <sched.h>
#include <string.h>

#include <random>
#include <stdexcept>

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/ray.h"
#include "core/render/ray/eye_triangle.h"
#include "core/render/render_flags.h"
#include "core/render/sampling/sampling.h"
#include "core/system/vector_operators.h"
#include "tests/render/frame.h"

using Picture = std::vector<VN_RGBAZO>;

// Compares bits rather than values, so even a difference in the last digit of a sum, as from
// adding samples in another order, makes pictures unequal.
static bool same(const Picture &a, const Picture &b)
{
    return a.size() == b.size() && memcmp(a.data(), b.data(), a.size() * sizeof a[0]) == 0;
}

// Fills the frame with random bright, dark and transparent triangles.
static void fill(Frame &frame, int count, float size)
{
    // The fixed seed gives the same scene on each call within one build. The tolerated numbers of
    // differing pixels rely on that.
    std::mt19937 random(7);
    std::uniform_real_distribution<float> uniform(-1, 1);
    for (int i = 0; i < count; ++i) {
        __VN_Material &material =
            frame.material(VN_SHADING_CONSTANT, {fabsf(uniform(random)), fabsf(uniform(random)), 0.5f, 0});
        // Each third triangle, from the first on, is see-through. The opacity belongs to the
        // material and the flag below to the triangle, so both conditions must select the same
        // triangles.
        material.work.opacity = i % 3 ? 1 : 0.4f;
        // The middles lie at depths of 6 to 12, and a corner is at most `size` nearer or farther.
        // With a size of 1.5 the depths are 4.5 to 13.5, so the triangles stay in front of the
        // eye; a size of 6 or more could reach it.
        const VN_Vector middle = {8 * uniform(random), 6 * uniform(random), -9 + 3 * uniform(random)};
        const auto corner = [&] {
            return middle + size * VN_Vector{uniform(random), uniform(random), uniform(random)};
        };
        tn &made = frame.triangle(corner(), corner(), corner(), material);
        if (i % 3 == 0)
            made.renderFlags = VN_RENDER_TRANSPARENT;
    }
}

// Renders the frame and counts the pixels that differ by more than `tolerance` from a single sample that tests every
// triangle. The triangles must cover a good part of the picture.
static int differFromOneByOne(Frame &frame, float tolerance)
{
    // The reference takes one sample at the position (column, row) of each pixel. The comparison
    // only makes sense if the picture does the same, so callers choose VN_ANTIALIAS_FIXED and call
    // prepare() before.
    const int width = VN_ren.xres, height = VN_ren.yres;
    const Picture picture = frame.render(false);
    std::vector<slice> candidates(frame.triangles.size());
    std::vector<VN_Ray> rays(100);
    int different = 0, covered = 0;
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column) {
            // Chains all triangles into one list through nextPixel, which here links candidates
            // for the same pixel; the last entry ends it with null. The list is rebuilt for each
            // pixel, so nothing that VN_Sample may do to it carries over to the next.
            for (size_t i = 0; i < candidates.size(); ++i) {
                candidates[i].triangle = &frame.triangles[i];
                candidates[i].nextPixel = i + 1 < candidates.size() ? &candidates[i + 1] : nullptr;
            }
            VN_Vector direction = frame.seenAt(float(column), float(row));
            VN_RGBAZO alone;
            VN_Sample(candidates.data(), &direction, 0, &alone, rays.data());
            const VN_RGBAZO &pixel = picture[size_t(row) * size_t(width) + size_t(column)];
            covered += pixel.a > 0;
            // Takes the largest difference among colour, alpha, depth and blur, so a pixel counts
            // once however many of them are off.
            different += std::max({fabsf(alone.r - pixel.r), fabsf(alone.g - pixel.g),
                                   fabsf(alone.b - pixel.b), fabsf(alone.a - pixel.a),
                                   fabsf(alone.z - pixel.z), fabsf(alone.o - pixel.o)}) > tolerance;
        }
    // Guards against a test that passes because both pictures are empty. For 60 x 40 pixels, more
    // than 240 must show something.
    EXPECT_GT(covered, width * height / 10);
    return different;
}

TEST(Sampling, FindsTheSameSurfacesForAllSamplesOfARow)
{
    Frame frame(60, 40);
    fill(frame, 300, 1.5f);
    VN_ren.antalias = VN_ANTIALIAS_FIXED;
    frame.prepare();
    EXPECT_LE(differFromOneByOne(frame, 1e-5f), 2); // on an edge
}

// Neighbouring samples are shaded together, which must not change the result for any material or light.
TEST(Sampling, ColoursManyOpaqueSurfacesAsOneByOne)
{
    Frame frame(40, 30);
    // The number of the model also serves to vary colour, depth and place. The remainder gives the
    // three spheres of a model the heights -3, 0 and 3 in an order that depends on the model.
    for (const int model : {VN_SHADING_LAMBERT, VN_SHADING_PHONG, VN_SHADING_BLINN}) {
        __VN_Material &material = frame.material(model, {0.3f, 0.2f * float(model), 0.5f, 0});
        material.work.ambient = {0.1f, 0.05f, 0, 0};
        for (int i = 0; i < 3; ++i)
            frame.sphere({float(3 * i - 3), float(3 * ((i + model) % 3) - 3), -6 - float(model)}, 1.5f, 4,
                         material);
        frame.rectangle({float(5 * model - 22), -6, -12}, {5, 0, 0}, {0, 12, -3}, material);
    }
    frame.pointLight({-5, 6, 2}).shadowType = VN_SHADOW_TRACED;
    // This light fades between distances of 3 and 9, so surfaces shaded together can get quite
    // different amounts from it.
    light &near = frame.pointLight({4, -3, -3});
    near.start = 3;
    near.end = 9;
    near.falloffOn = 1;
    near.shadowType = VN_SHADOW_TRACED;
    light &spot = frame.pointLight({0, 5, 0});
    spot.type = VN_LIGHT_SPOT;
    spot.interest = {0, 0, -8};
    light &sun = frame.pointLight({1, 1, 1});
    sun.type = VN_LIGHT_INFINITE;
    VN_ren.antalias = VN_ANTIALIAS_FIXED;
    frame.prepare();
    EXPECT_LE(differFromOneByOne(frame, 1e-4f), 4); // on an edge
}

// Mirrors show each other, textured surfaces and glass, all in fog.
TEST(Sampling, ColoursWhatMirrorsShowAsOneByOne)
{
    Frame frame(40, 30);
    // Reflection and opacity follow from the flags, so the two can't disagree. The return type is
    // written out because the lambda would otherwise return a copy, while the triangles must share
    // the frame's material.
    const auto materialOf = [&](uint32_t flags, VN_RGBA diffuse) -> __VN_Material & {
        __VN_Material &material = frame.material(VN_SHADING_PHONG, diffuse);
        material.renderFlags = flags;
        material.work.reflect = flags & VN_RENDER_TRACED_REFLECTION ? 0.5f : 0;
        material.work.opacity = flags & VN_RENDER_TRANSPARENT ? 0.4f : 1;
        material.work.diffuse.green = 0.5f; // unlike the colour that textures start from
        return material;
    };
    __VN_Material &mirror = materialOf(VN_RENDER_TRACED_REFLECTION, {0.1f, 0.1f, 0.3f, 0}),
                  &painted = materialOf(VN_RENDER_TEXTURED, {0.9f, 0.2f, 0.1f, 0}),
                  &glass = materialOf(VN_RENDER_TRANSPARENT, {0.2f, 0.9f, 0.1f, 0});
    frame.rectangle({-8, -3, -2}, {16, 0, 0}, {0, 0, -14}, mirror);
    frame.rectangle({-8, -3, -14}, {16, 0, 0}, {0, 9, 0}, mirror);
    frame.sphere({-3, 0, -8}, 1.5f, 6, painted);
    frame.sphere({3, 0, -8}, 1.5f, 6, mirror);
    frame.sphere({0, 3, -8}, 1, 6, glass);
    // The shapes are made from the material alone, so its flags are passed on to each triangle
    // here. They are added to the flags already there, and this must happen before prepare().
    for (tn &triangle : frame.triangles)
        triangle.renderFlags |= uint16_t(triangle.material->renderFlags);
    frame.pointLight({-5, 6, 2}).shadowType = VN_SHADOW_TRACED;
    VN_ren.antalias = VN_ANTIALIAS_FIXED;
    VN_ren.dotxt = VN_ren.doreflct = 1;
    VN_ren.rtdepth = 3;
    VN_Fog &fog = VN_ren.fog;
    fog.fogactiv = 1;
    fog.fobase = -20;
    fog.fothick = 40;
    fog.fostrt = 2;
    fog.fostop = 30;
    frame.prepare();
    EXPECT_LE(differFromOneByOne(frame, 1e-4f), 4); // on an edge
}

struct SamplingMode {
    const char *what;
    int sampling, maxlevel; // 0: fixed
    bool blurred;
};

// Both functions derive from maxlevel whether to sample adaptively: 0 means fixed, more means
// adaptive. A test must therefore call prepare() before render(), or the globals wouldn't fit the
// mode.
class Ways : public testing::TestWithParam<SamplingMode>
{
  protected:
    void prepare(Frame &frame) const
    {
        const SamplingMode &mode = GetParam();
        VN_ren.antalias = mode.maxlevel > 0;
        VN_ren.maxlevel = int16_t(mode.maxlevel);
        VN_ren.sampling = int16_t(mode.sampling);
        // Distances from 8 to 9 are sharp. The triangles of fill() reach from 4.5 to 13.5 at a
        // size of 1.5, so some are blurred in front of that range and others behind it.
        if (mode.blurred) {
            VN_Camera &camera = VN_database.camera;
            camera.dofType = VN_DOF_EXPLICIT;
            camera.nearFocus = 8;
            camera.farFocus = 9;
            camera.outOfFocus = 14;
            camera.maxCoc = 6;
        }
        frame.prepare();
    }
    Picture render(Frame &frame) const { return frame.render(GetParam().maxlevel > 0); }
};

TEST_P(Ways, GiveTheSamePictureOnOneCoreAndOnAll)
{
    Frame frame(90, 70);
    fill(frame, 300, 1.5f);
    prepare(frame);
    const Picture all = render(frame);

    // Takes the first core that this thread may use rather than core 0, which a restricted process
    // may not be allowed to run on. Threads started afterwards inherit the mask.
    cpu_set_t former, one;
    sched_getaffinity(0, sizeof former, &former);
    CPU_ZERO(&one);
    for (int i = 0; i < CPU_SETSIZE && CPU_COUNT(&one) == 0; ++i)
        if (CPU_ISSET(i, &former))
            CPU_SET(i, &one);
    sched_setaffinity(0, sizeof one, &one);
    const Picture alone = render(frame);
    // Restored before the check, so that the tests that follow aren't confined to one core.
    sched_setaffinity(0, sizeof former, &former);
    EXPECT_TRUE(same(all, alone));
}

// An interrupted picture is finished by rendering the missing part: its lines must equal those of the whole picture.
TEST_P(Ways, GiveTheSameLinesForAPart)
{
    Frame frame(90, 70);
    fill(frame, 300, 1.5f);
    prepare(frame);
    const Picture fullPicture = render(frame);
    // Both limits are inclusive: columns 10 to 59 are the 50 pixels compared below. The part is
    // stored at the same indices as in the whole picture, with 90 pixels a line. Equality to the
    // bit means that samples may depend on a pixel's place in the picture, but not on where the
    // part begins.
    VN_database.lineMax = 44;
    VN_database.lineMin = 3;
    VN_database.colMin = 10;
    VN_database.colMax = 59;
    const Picture part = render(frame);
    for (int line = 3; line <= 44; ++line)
        ASSERT_EQ(0, memcmp(&fullPicture[line * 90 + 10], &part[line * 90 + 10], 50 * sizeof fullPicture[0]))
            << line;
}

// Rays along the edge between two triangles must hit at least one of them.
TEST(Sampling, LeavesNoGapsBetweenTriangles)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<float> uniform(-1, 1);
    int gaps = 0;
    for (int i = 0; i < 2000; ++i) {
        Frame frame;
        const VN_Vector from = {uniform(random), uniform(random), -10},
                        to = from + 0.05f * VN_Vector{uniform(random), uniform(random), uniform(random)};
        // At right angles to the edge and parallel to the picture plane, so that the two triangles
        // lie on opposite sides of the edge.
        const VN_Vector across = 0.05f * cross(to - from, VN_Vector{0, 0, 1}) * (1 / length(to - from));
        frame.triangle(from, to, from + across, frame.material(VN_SHADING_CONSTANT));
        // Runs along the shared edge in the opposite direction, which gives both triangles the
        // same facing. The intersection thus meets the same edge with its ends exchanged, where
        // rounding could differ.
        frame.triangle(to, from, from - across, frame.material(VN_SHADING_CONSTANT));
        frame.prepare();
        vn_EyeRays rays;
        for (int k = 0; k < 8; ++k) {
            // The eight points lie at 1/9 to 8/9 of the edge, so no ray aims at a corner.
            const VN_Vector point = from + (float(k + 1) / 9) * (to - from), d = point * (1 / length(point));
            rays.direction[0][k] = d.x;
            rays.direction[1][k] = d.y;
            rays.direction[2][k] = d.z;
        }
        VN_Floats key, weights[3];
        VN_Ints hits[2];
        tn *const triangles[] = {&frame.triangles[0], &frame.triangles[1]};
        vn_EyeTriangle prepared[2];
        vn_prepareTriangles(triangles, 2, prepared);
        for (int k = 0; k < 2; ++k)
            prepared[k].intersect(rays, key, weights, hits[k]);
        // Hitting both triangles is fine; a gap is a ray that neither mask contains.
        for (int k = 0; k < 8; ++k)
            gaps += !hits[0][k] && !hits[1][k];
    }
    EXPECT_EQ(0, gaps);
}

// The bottom of a glass lies in the plane of the table below. Rounding must not decide which of the two is seen.
TEST(Sampling, ShowsWhatIsSeeThroughBeforeWhatLiesInItsPlane)
{
    // Both rectangles are multiples of the same two vectors around the same point, the glass from
    // -23 to 24 and the table from -31 to 30. They share a plane but no corner, so their computed
    // depths differ by rounding.
    const VN_Vector middle = {0, 0, -10}, side = {1, 0.1f, -0.05f}, up = {0.05f, 1, -0.1f};
    for (const bool isGlassFirst : {false, true}) {
        Frame frame(60, 40);
        __VN_Material &table = frame.material(VN_SHADING_CONSTANT, {0, 0, 0, 0}),
                      &glass = frame.material(VN_SHADING_CONSTANT, {1, 1, 1, 0});
        glass.work.opacity = 0.5f;
        // Tries both orders of insertion, so a result that merely follows the order of the
        // triangles fails in one of them.
        for (const bool isGlass : {isGlassFirst, !isGlassFirst})
            frame.rectangle(middle - (isGlass ? 23 : 31) * (side + up), (isGlass ? 47 : 61) * side,
                            (isGlass ? 47 : 61) * up, isGlass ? glass : table);
        for (tn &triangle : frame.triangles)
            if (triangle.material == &glass)
                triangle.renderFlags = VN_RENDER_TRANSPARENT;
        VN_ren.antalias = VN_ANTIALIAS_FIXED;
        frame.prepare();
        int different = 0;
        // White glass of opacity 0.5 over a black table gives 0.5. Where the table won, the pixel
        // would be 0.
        for (const VN_RGBAZO &pixel : frame.render(false))
            different += fabsf(pixel.r - 0.5f) > 1e-5f;
        EXPECT_EQ(0, different) << isGlassFirst;
    }
}

// An even grey wall must be rendered evenly, up to the edges of the picture.
TEST_P(Ways, LeaveAnEvenSurfaceEven)
{
    Frame frame(40, 30);
    frame.rectangle({-90, -90, -10}, {180, 0, 0}, {0, 180, 0}, frame.material(VN_SHADING_CONSTANT));
    prepare(frame);
    for (const VN_RGBAZO &pixel : render(frame)) {
        // The weights of the samples must add up to 1 even at the border, where a filter has no
        // neighbours on one side; otherwise colour and alpha would drop there.
        ASSERT_NEAR(0.5, pixel.r, 1e-5);
        ASSERT_NEAR(1, pixel.a, 1e-5);
        ASSERT_FLOAT_EQ(-10, pixel.z);
    }
}

// A white area ends within a pixel: only that pixel may be grey, by its covered part.
TEST_P(Ways, ShareThePixelsAtAnEdge)
{
    // Blur spreads the edge over several pixels, so the limits below don't apply.
    if (GetParam().blurred)
        return;
    Frame frame(40, 30);
    prepare(frame);
    // seenAt() counts in samples: with a sampling of 3, column 20.3 is position 60.9. This is why
    // prepare() comes first, and why it is called again once the rectangle exists.
    const VN_Vector edge = frame.seenAt(20.3f * float(GetParam().sampling), 0);
    frame.rectangle({edge.x / -edge.z * 10, -90, -10}, {90, 0, 0}, {0, 180, 0},
                    frame.material(VN_SHADING_CONSTANT, {1, 1, 1, 0}));
    frame.prepare();
    const Picture picture = render(frame);
    EXPECT_EQ(0, picture[15 * 40 + 17].r);
    EXPECT_EQ(1, picture[15 * 40 + 22].r);
    float sum = 0;
    for (int i = 17; i < 23; ++i)
        sum += picture[15 * 40 + i].r;
    // Column 20.3 to the end of column 22 is 2.7 pixels wide. The margin is wide because a single
    // sample can only give whole numbers: it finds white at columns 21 and 22 and gives 2.
    EXPECT_NEAR(2.7, sum, 0.75);
}

// The names become part of the test names, so they must be unique and without spaces.
INSTANTIATE_TEST_SUITE_P(
    Samplers, Ways,
    testing::Values(SamplingMode{"Single", 1, 0, false}, SamplingMode{"Filtered", 3, 0, false},
                    SamplingMode{"Corners", 1, 1, false}, SamplingMode{"Adaptive", 1, 2, false},
                    SamplingMode{"Fine", 1, 5, false}, SamplingMode{"FilteredBlur", 2, 0, true},
                    SamplingMode{"AdaptiveBlur", 1, 2, true}),
    [](const auto &info) { return info.param.what; });

// The exception must reach the caller, and no further line may be delivered after it although 295
// are left.
TEST(Sampling, StopsWhenALineCannotBeWritten)
{
    Frame frame(40, 300);
    fill(frame, 50, 2);
    frame.prepare();
    int lines = 0;
    EXPECT_THROW(vn_samplePicture(true,
                                  [&](VN_RGBAZO *, int) {
                                      if (++lines == 5)
                                          throw std::runtime_error("disk full");
                                  }),
                 std::runtime_error);
    EXPECT_EQ(5, lines);
}
