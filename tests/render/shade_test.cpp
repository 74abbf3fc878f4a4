/*
 * Checks the colour that VN_shade gives to a single ray, without any sampling. A ray is
 * intersected with the first triangle of a Frame and the hit is shaded over a given background;
 * mirrors and glass then trace further rays through the prepared scene. Wall provides the simple
 * case, in which eye, light and normal are in one line, so that expected values follow from short
 * sums. Tests place geometry and materials before the first shade(), which prepares the frame, and
 * may change settings in VN_ren between calls. Lights and texture effects are run from tables, and
 * the texture tests work on a material alone.
 */
#include <gtest/gtest.h>

#include <math.h>

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture_effects.h"
#include "core/render/ray.h"
#include "core/render/render_flags.h"
#include "core/render/sample.h"
#include "core/system/vector_operators.h"
#include "tests/render/frame.h"

// Has no red, so where it shows through a surface it can't add to the red values that the tests
// compare.
constexpr VN_RGBAZO behind = {0, 0, 1, 1, -100000, -100000}; // blue
constexpr VN_RGBA white = {1, 1, 1, 0};

// A wall at z = -10, seen straight from the eye, with the light at the eye
struct Wall {
    // Must be declared before the two references, which the constructor obtains from it: members
    // are initialised in the order of their declaration.
    Frame frame;
    __VN_Material &material;
    light &source;

    explicit Wall(int shadingModel, VN_RGBA diffuse = {0.5f, 0.5f, 0.5f, 0})
        : material(frame.material(shadingModel, diffuse)), source(frame.pointLight({0, 0, 0}))
    {
        // Without highlights, the straight view shows the diffuse colour alone.
        material.work.specular = {0, 0, 0, 0};
        frame.triangle({-50, -50, -10}, {100, -50, -10}, {-50, 100, -10}, material);
    }

    // Returns the colour of a ray from the eye that meets the wall, laid over `over`. The
    // direction needn't have unit length. At z = -10 the wall covers x and y from -50 up to the
    // line x + y = 50, so (1, 0, -1) hits it at (10, 0, -10).
    VN_RGBAZO shade(VN_Vector direction = {0, 0, -1}, int eye = 1, VN_RGBAZO over = behind)
    {
        // Only the first call prepares the frame, so surfaces that traced rays should find must be
        // added before it.
        if (!VN_database.boxes)
            frame.prepare();
        VN_Ray ray = {};
        ray.direction = direction * (1 / length(direction));
        ray.t = 1000;
        ray.depth = 1;
        // Tests the wall's own triangle, not the scene, so the wall is hit even if another surface
        // is nearer. A result of 0 means a hit.
        EXPECT_EQ(0, VN_Intersect(&ray, &frame.triangles[0], nullptr, 0));
        return VN_shade(&ray, over, eye);
    }
};

TEST(Shading, FollowsTheModels)
{
    // Red is diffuse 0.5 times opacity 0.5, or 0.25. The vertex colour replaces the diffuse one
    // with 64 / 255, which gives about 0.125, and the last model shows its 0.5 undimmed by the
    // opacity.
    struct Case {
        int model;
        float red, alpha;
    };
    // A half transparent surface. With the first three models, the background counts twice.
    for (const Case &c : {Case{VN_SHADING_CONSTANT, 0.25f, 1}, Case{VN_SHADING_LAMBERT, 0.25f, 1},
                          Case{VN_SHADING_VERTEX_COLOUR, 0.5f * 0x40 / 255, 1},
                          Case{VN_SHADING_PHONG, 0.25f, 1}, Case{VN_SHADING_FACE_DIFFUSE, 0.5f, 1}}) {
        Wall wall(c.model);
        wall.source.position = {0, 0, 0.001f}; // the simplest model takes light as coming straight from there
        wall.material.work.opacity = 0.5f;
        wall.frame.triangles[0].renderFlags = VN_RENDER_TRANSPARENT;
        for (VN_RVertex *vertex : wall.frame.triangles[0].vertex)
            vertex->color = 0x40;
        const VN_RGBAZO colour = wall.shade();
        EXPECT_NEAR(c.red, colour.r, 1e-3) << c.model;
        EXPECT_NEAR(c.alpha, colour.a, 1e-3) << c.model;
        // The depth is that of the surface, although the background shows through it.
        EXPECT_FLOAT_EQ(-10, colour.z) << c.model;

        // Over an opaque background each model gives alpha 1, so only a half covered one tells
        // them apart. Counted once, the result is 0.5 + 0.5 x 0.5 = 0.75. Counted twice, the
        // background also covers half of the remaining 0.25, which gives 0.875.
        const VN_RGBAZO halfCovered = wall.shade({0, 0, -1}, 1, {0, 0, 0, 0.5f, -1, -100000});
        const float twice = 0.75f + 0.5f * 0.25f, once = 0.5f + 0.5f * 0.5f;
        EXPECT_NEAR(c.model == VN_SHADING_PHONG          ? once
                    : c.model == VN_SHADING_FACE_DIFFUSE ? 0.75f
                                                         : twice,
                    halfCovered.a, 1e-3)
            << c.model;
    }
}

// `change` is a plain function pointer, so the lambdas in the table can't capture anything.
struct Lamp {
    const char *what;
    void (*change)(light &source);
    float red; // of a white wall
};

class Lamps : public testing::TestWithParam<Lamp>
{
};

// Unchanged, the light stands at the eye, 10 in front of a white wall, and gives 1. Each case
// changes just the light, so the expected value is the share of light that remains.
TEST_P(Lamps, LightAWall)
{
    Wall wall(VN_SHADING_LAMBERT, white);
    GetParam().change(wall.source);
    EXPECT_NEAR(GetParam().red, wall.shade().r, 1e-4);
}

// Turns the axis of the spot away from the ray by the given angle. It assumes that the light is
// still at the origin, so that the point seen at (0, 0, -10) is that many degrees off the axis.
static void makeSpot(light &source, float degreesOff)
{
    source.type = VN_LIGHT_SPOT;
    source.interest = {tanf(degreesOff * float(M_PI) / 180), 0, -1};
}

// The wall is at a distance of 10. Light that fades from 5 to 15 is therefore at (15 - 10) / (15 -
// 5) = 0.5, and light that ends at 9 doesn't arrive.
INSTANTIATE_TEST_SUITE_P(
    Table, Lamps,
    testing::Values(
        Lamp{"Plain", [](light &) {}, 1}, Lamp{"Off", [](light &source) { source.visible = 0; }, 0},
        Lamp{"Aslant",
             [](light &source) {
                 // As far to the side as the wall is deep, so the light arrives at 45 degrees and
                 // the cosine is sqrt(0.5).
                 source.position = {10, 0, 0};
             },
             sqrtf(0.5f)},
        Lamp{"FromBehind",
             [](light &source) {
                 source.position = {0, 0, -20};
             },
             0},
        Lamp{"FallingOff", [](light &source) { source.start = 5, source.end = 15; }, 0.5f},
        Lamp{"TooFar", [](light &source) { source.start = 5, source.end = 9; }, 0},
        Lamp{"SpotCentre", [](light &source) { makeSpot(source, 0); }, 1},
        Lamp{"SpotRim", [](light &source) { makeSpot(source, 16.25f); }, 0.5187f}, // halfway by the cosines
        Lamp{"BesideSpot", [](light &source) { makeSpot(source, 18); }, 0},
        Lamp{"Sun",
             [](light &source) {
                 // Here the position serves as a direction: (0, 1, 1) is 45 degrees off the wall's
                 // normal.
                 source.type = VN_LIGHT_SUN, source.position = {0, 1, 1};
             },
             sqrtf(0.5f)},
        Lamp{"SunFallingOff", // the sun is infinitely far away
             [](light &source) {
                 source.type = VN_LIGHT_SUN, source.position = {0, 0, 1}, source.start = 5;
             },
             0},
        Lamp{"Selective", [](light &source) { source.selective = 1; }, 0},
        Lamp{"SelectiveForOthers", [](light &source) { source.selective = 1, source.include = 0; }, 1}),
    [](const auto &info) { return info.param.what; });

TEST(Shading, ShowsHighlightsWhereTheLightIsMirrored)
{
    for (const int model : {VN_SHADING_PHONG, VN_SHADING_BLINN}) {
        Wall wall(model, {0, 0, 0, 0});
        wall.material.work.specular = {0.5f, 0.5f, 0.5f, 0};
        EXPECT_NEAR(0.5, wall.shade().r, 1e-3);
        // Eye and light are at the same place, so only a ray at right angles to the wall sees the
        // mirrored light. This one arrives about 27 degrees aslant, and the light is mirrored away
        // from the eye by twice that.
        EXPECT_LT(wall.shade({0.5f, 0, -1}).r, 0.01);
    }
}

TEST(Shading, LightsBothSidesOfASurface)
{
    for (const float size : {1.0f, 1e-5f}) { // also for very small triangles
        Wall wall(VN_SHADING_LAMBERT, white);
        tn &triangle = wall.frame.triangles[0];
        // Exchanging two corners reverses the direction in which the triangle runs and thus its
        // plane.
        std::swap(triangle.vertex[0], triangle.vertex[1]); // the plane and the normals now face away
        for (VN_RVertex *vertex : triangle.vertex) {
            vertex->camNormal = {0, 0, -1};
            // Scaling x and y about the axis keeps the triangle under the ray at a depth of 10.
            // The cross product of its short sides falls from 150 x 150 to about 0.000002, so a
            // fixed threshold for empty triangles could reject it.
            vertex->camPosition.x *= size;
            vertex->camPosition.y *= size;
        }
        EXPECT_NEAR(1, wall.shade().r, 1e-4) << size;
    }
}

// ---- Traced rays

TEST(Mirrors, ShowWhatIsInFrontOfThem)
{
    // The mirror itself is black and reflects fully, so the colours seen come from the reflected
    // ray.
    Wall wall(VN_SHADING_CONSTANT, {0, 0, 0, 0});
    wall.material.work.reflect = 1;
    wall.frame.triangles[0].renderFlags = VN_RENDER_TRACED_REFLECTION;
    // Two surfaces beside the eye that face the mirror: red on the right, green on the left
    wall.frame.rectangle({20, -5, -5}, {0, 0, 10}, {0, 10, 0},
                         wall.frame.material(VN_SHADING_CONSTANT, {1, 0, 0, 0}));
    wall.frame.rectangle({-20, -5, -5}, {0, 0, 10}, {0, 10, 0},
                         wall.frame.material(VN_SHADING_CONSTANT, {0, 1, 0, 0}));

    // The ray goes from the eye over (10, 0, -10) to (20, 0, 0).
    EXPECT_EQ(1, wall.shade({1, 0, -1}).r);
    EXPECT_EQ(1, wall.shade({-1, 0, -1}).g);
    const VN_RGBAZO past = wall.shade({0, 0, -1});
    EXPECT_EQ(0, past.r + past.g + past.b); // back past the eye and out of the scene

    // No reflected ray may be traced now, so the red surface disappears.
    VN_ren.rtdepth = 0;
    EXPECT_EQ(0, wall.shade({1, 0, -1}).r);

    // A reflection takes this colour both if its ray leaves the scene, at depth 1, and if no ray
    // is traced, at depth 0.
    VN_ren.fade.fdred = 1; // the background, which must not shine through
    for (const int depth : {0, 1}) {
        VN_ren.rtdepth = int16_t(depth);
        EXPECT_EQ(1, wall.shade({0, 0, -1}).r) << depth;
    }
}

// At the outline of a round mirror, the smooth normal can face away from the eye or send the ray into the triangle.
TEST(Mirrors, ShowWhatIsBesideThemAtTheirOutline)
{
    // The ray is (1, 0, -0.25). With a bend of 0.25 its product with the normal is 0.25 - 0.25 x
    // 0.968 = 0.008, which is positive: the normal faces away from the eye. With 0.2 it is -0.045,
    // but the reflected ray still has a z of about -0.16 and would enter the wall.
    for (const auto &[bend, side] : {std::pair(0.25f, 1.0f), {0.2f, 1.0f}, {0.25f, -1.0f}, {0.2f, -1.0f}}) {
        Wall wall(VN_SHADING_CONSTANT, {0, 0, 0, 0});
        wall.material.work.reflect = 1;
        tn &mirror = wall.frame.triangles[0];
        mirror.renderFlags = VN_RENDER_TRACED_REFLECTION | VN_RENDER_SMOOTH;
        for (VN_RVertex *vertex : mirror.vertex)
            vertex->camNormal = VN_Vector{bend, 0, sqrtf(1 - bend * bend)} * side;
        if (side < 0) // seen from behind
            std::swap(mirror.vertex[1], mirror.vertex[2]);
        // The ray meets the mirror at (40, 0, -10). A reflection that leaves the wall at a low
        // angle, rising by less than 10 over the next 20 in x, hits this surface.
        wall.frame.rectangle({60, -5, -10}, {0, 0, 10}, {0, 10, 0},
                             wall.frame.material(VN_SHADING_CONSTANT, {1, 0, 0, 0}));
        EXPECT_EQ(1, wall.shade({1, 0, -0.25f}).r) << bend << " " << side;
    }
}

// Reflections between two facing mirrors end at the chosen depth, or earlier if the stack would overflow.
TEST(Mirrors, MayFaceEachOther)
{
    Wall wall(VN_SHADING_CONSTANT, {1, 1, 1, 0});
    wall.material.work.reflect = 0.5f;
    wall.frame.triangle({-50, -50, 10}, {-50, 100, 10}, {100, -50, 10}, wall.material);
    for (tn &triangle : wall.frame.triangles)
        triangle.renderFlags = VN_RENDER_TRACED_REFLECTION;
    // Each hit gives half its own white and half of what it reflects, and the last reflection is
    // black. That makes 1 - 0.5^(depth + 1): 0.75 for 1 and 0.875 for 2. For the huge depth, a
    // limit set by the stack passes unnoticed as long as it allows at least 13 reflections, since
    // 0.5^14 is below the tolerance.
    for (const auto &[depth, expected] :
         {std::pair(1, 0.75f), std::pair(2, 0.875f), std::pair(32000, 1.0f)}) {
        VN_ren.rtdepth = int16_t(depth);
        EXPECT_NEAR(expected, wall.shade().r, 1e-4) << depth;
    }
}

// A pane with a thickness of 2 and an index of 1.5 shifts the view sideways. The stripe behind it stands where a ray
// arrives that was refracted twice.
TEST(Glass, BendsRaysInAndOut)
{
    Frame frame;
    __VN_Material &glass = frame.material(VN_SHADING_CONSTANT, {0, 0, 0, 0});
    // Fully transparent and black, so the pane adds nothing and only bends the ray.
    glass.work.opacity = 0;
    glass.work.refraction = 1.5f;
    frame.triangle({-50, -50, -10}, {100, -50, -10}, {-50, 100, -10}, glass);
    frame.triangle({-50, -50, -12}, {-50, 100, -12}, {100, -50, -12}, glass); // faces away
    for (tn &triangle : frame.triangles)
        triangle.renderFlags = VN_RENDER_REFRACTIVE;

    // The ray enters at 45 degrees, is refracted to asin(sin 45 / 1.5), and leaves at 45 degrees.
    const float within = asinf(sqrtf(0.5f) / 1.5f), x = 10 + 2 * tanf(within) + 8;
    // Inside the pane the angle is about 28.1 degrees, so the ray shifts by 2 x 0.535 = 1.07
    // there. With 10 before the pane and 8 behind it, it arrives at 19.07; an unbent ray would
    // arrive at 20.
    frame.rectangle({x - 0.01f, -5, -20}, {0.02f, 0, 0}, {0, 10, 0},
                    frame.material(VN_SHADING_CONSTANT, {1, 0, 0, 0}));
    frame.prepare();
    VN_ren.rtdepth = 1;

    // The stripe reaches 0.01 to either side. An aim that is off by 0.01 moves the arrival by more
    // than 0.18 and must miss it.
    for (const auto &[aim, isSeen] :
         {std::pair(1.0f, true), std::pair(1.01f, false), std::pair(0.99f, false)}) {
        VN_Ray ray = {};
        ray.direction = VN_Vector{aim, 0, -1} * (1 / sqrtf(aim * aim + 1));
        ray.t = 1000;
        ray.depth = 1;
        VN_Intersect(&ray, &frame.triangles[0], nullptr, 0);
        EXPECT_EQ(isSeen, VN_shade(&ray, behind, 1).r > 0.99f) << aim;
    }
}

TEST(Shading, TakesWhatIsNoNumberForBlack)
{
    // A NaN would spread to each sum that it enters, and so from one sample to whole pixels.
    // Infinity is cut to 1 instead.
    Wall wall(VN_SHADING_PHONG, {NAN, 0.5f, INFINITY, 0});
    const VN_RGBAZO colour = wall.shade();
    EXPECT_EQ(0, colour.r);
    EXPECT_EQ(1, colour.b);
}

// ---- Distance

TEST(Shading, FadesWithThePath)
{
    // The wall is 10 away and fades to black, so red is the share that remains: 1 before the
    // start, (15 - 10) / (15 - 5) = 0.5 between, and 0 past the stop.
    for (const auto &[start, stop, expected] :
         {std::tuple(20, 40, 1.0f), std::tuple(5, 15, 0.5f), std::tuple(1, 5, 0.0f)}) {
        Wall wall(VN_SHADING_CONSTANT, white);
        VN_ren.fade.fadactiv = 1;
        VN_ren.fade.fdstrt = float(start);
        VN_ren.fade.fdstop = float(stop);
        VN_ren.fade.fdred = VN_ren.fade.fdgreen = VN_ren.fade.fdblue = 0;
        EXPECT_NEAR(expected, wall.shade().r, 1e-4) << start;
    }
}

TEST(Shading, IsDimmedByTheFogThatTheRayCrossed)
{
    // The ray stays at height 0. A layer reaches from its base up by its thickness: -5 to 5
    // contains the ray, -5 to -1 lies below it and 1 to 5 above it. A thickness of 0 must not lead
    // to a division by zero.
    struct Case {
        const char *what;
        VN_Vector direction;
        float base, thickness, red;
    };
    // In the middle of the layer, both halves of the distribution count: the fog takes 0.2 x 0.5 x 2 x 10 / 10 of the
    // colour.
    for (const Case &c : {Case{"level", {0, 0, -1}, -5, 10, 0.8f}, Case{"above", {0, 0, -1}, -5, 4, 1},
                          Case{"below", {0, 0, -1}, 1, 4, 1}, Case{"no layer", {0, 0, -1}, 0, 0, 1}}) {
        Wall wall(VN_SHADING_CONSTANT, white);
        VN_ren.fog.fogactiv = 1;
        VN_ren.fog.fostrt = 0;
        VN_ren.fog.fobase = c.base;
        VN_ren.fog.fothick = c.thickness;
        VN_ren.fog.fored = 0;
        EXPECT_NEAR(c.red, wall.shade(c.direction).r, 1e-4) << c.what;
    }
}

// The table of the fog must be interpolated, or horizontal lines would appear on everything in it.
TEST(Shading, HasNoStepsInTheFog)
{
    Wall wall(VN_SHADING_CONSTANT, white);
    VN_Fog &fog = VN_ren.fog;
    fog.fogactiv = 1;
    fog.fostrt = fog.fored = 0;
    fog.fodens = 1;
    fog.fothick = 18;
    fog.fobase = -10;
    float before = 0, largestStep = 0;
    // The rays rise from 0 to 5 on the wall, in steps of 0.05, within a layer from -10 to 8.
    // Neighbouring colours may thus differ only slightly, while a jump between table entries would
    // exceed the limit below.
    for (int i = 0; i <= 100; ++i) {
        const float now = wall.shade({0, float(i) / 200, -1}).r;
        if (i > 0)
            largestStep = std::max(largestStep, std::fabs(now - before));
        before = now;
    }
    EXPECT_LT(largestStep, 0.01f);
}

TEST(Shading, TellsHowBlurredADepthIs)
{
    // The wall at distance 10 is compared with the sharp range. Within it the blur is 0, beyond
    // `far` it is negative, and nearer than `near` it is positive.
    for (const auto &[near, far, out, expected] :
         {std::tuple(5, 20, 30, 0.0f), std::tuple(2, 5, 15, -7.5f), std::tuple(2, 5, 8, -8.0f),
          std::tuple(11, 20, 30, 10.0f), std::tuple(80, 90, 100, 100.0f)}) {
        Wall wall(VN_SHADING_CONSTANT);
        VN_Camera &camera = VN_database.camera;
        camera.dofType = VN_DOF_EXPLICIT;
        camera.nearFocus = float(near);
        camera.farFocus = float(far);
        camera.outOfFocus = float(out);
        camera.maxCoc = 5;
        EXPECT_NEAR(expected, wall.shade().o, 1e-4) << near;
        EXPECT_EQ(-300, wall.shade({0, 0, -1}, 1, {0, 0, 0, 0, -1, -300}).o); // shows through, more blurred
    }
}

// ---- Textures

struct Blend {
    const char *what;
    void (*change)(__VN_LclMap &texture);
    VN_RGBAI texel;
    float diffuse, reflect, opacity;
};

class Texels : public testing::TestWithParam<Blend>
{
};

// Blends a texel into a surface with diffuse 0.5, reflection 0.5 and opacity 0.5.
TEST_P(Texels, ChangeTheTermsThatTheyAreMeantFor)
{
    const Blend &blend = GetParam();
    __VN_Material material;
    VN_materialInitialize(&material);
    material.work.diffuse.red = material.work.reflect = material.work.opacity = 0.5f;
    __VN_LclMap texture = VN_defaultMap;
    // Switches off whatever the default map has on, so that only the change of the case takes
    // effect.
    std::fill_n(texture.effectOn, 10, 0);
    // About 1 / 255, which turns a full channel of 255 into 1.
    std::fill_n(texture.renderAmount, 8, 0.003922f);
    blend.change(texture);
    VN_renderTxt2d(&material, &texture, blend.texel);
    EXPECT_NEAR(blend.diffuse, material.work.diffuse.red, 1e-3);
    EXPECT_NEAR(blend.reflect, material.work.reflect, 1e-3);
    EXPECT_NEAR(blend.opacity, material.work.opacity, 1e-3);
}

// Alpha is 0, so a texture masked by it leaves the surface as it was.
constexpr VN_RGBAI bright = {255, 255, 200, 0, 255};
INSTANTIATE_TEST_SUITE_P(
    Table, Texels,
    testing::Values(
        Blend{"Nothing", [](__VN_LclMap &) {}, bright, 0.5f, 0.5f, 0.5f},
        Blend{"Diffuse", [](__VN_LclMap &texture) { texture.effectOn[VN_EFFECT_DIFFUSE] = 1; }, bright, 1,
              0.5f, 0.5f},
        Blend{"Half",
              [](__VN_LclMap &texture) { texture.effectOn[VN_EFFECT_DIFFUSE] = 1, texture.blending = 0.5f; },
              bright, 0.75f, 0.5f, 0.5f},
        Blend{"ByAlpha",
              [](__VN_LclMap &texture) { texture.effectOn[VN_EFFECT_DIFFUSE] = 1, texture.masking = 1; },
              bright, 0.5f, 0.5f, 0.5f},
        Blend{"Reflection", [](__VN_LclMap &texture) { texture.effectOn[VN_EFFECT_REFLECTION] = 1; }, bright,
              0.5f, 1, 0.5f},
        Blend{"ReflectionInverted",
              [](__VN_LclMap &texture) {
                  // A negative amount inverts the texel: full brightness then gives a reflection
                  // of 0 instead of 1.
                  texture.effectOn[VN_EFFECT_REFLECTION] = 1,
                  texture.renderAmount[VN_EFFECT_REFLECTION] *= -1;
              },
              bright, 0.5f, 0, 0.5f},
        Blend{"Transparency", [](__VN_LclMap &texture) { texture.effectOn[VN_EFFECT_TRANSPARENCY] = 1; },
              bright, 0.5f, 0.5f, 0},
        Blend{"TransparencyInverted",
              [](__VN_LclMap &texture) {
                  // The effect sets transparency, the opposite of the opacity that is checked. A
                  // full texel gives opacity 0, and inverted it gives 1.
                  texture.effectOn[VN_EFFECT_TRANSPARENCY] = 1,
                  texture.renderAmount[VN_EFFECT_TRANSPARENCY] *= -1;
              },
              bright, 0.5f, 0.5f, 1},
        Blend{"WhiteIsClear",
              [](__VN_LclMap &texture) { texture.forceTransparency = 1; },
              {255, 255, 255, 9, 255},
              0.5f,
              0.5f,
              0},
        Blend{"GreyIsNot",
              [](__VN_LclMap &texture) { texture.forceTransparency = 1; },
              {9, 9, 9, 9, 9},
              0.5f,
              0.5f,
              0.5f}),
    [](const auto &info) { return info.param.what; });
