/*
 * Draws small figures through the GL calls and compares pixels, or whole pictures, with computed
 * values. The fixture binds a material, a light and a lighting model, so a normal decides the
 * colour of the vertices after it; tests of plain colours unbind the model first. A vertex takes
 * the colour, normal and texture coordinates that are current when it is given, so those calls
 * come before it. Pixels hold alpha, blue, green and red from the highest byte down, and the usual
 * window has 20 by 20 of them.
 */
#include <cmath>

#include "tests/gl/screen.h"

using namespace gl;

static const float identity[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

// A view in eye coordinates from -1 to 1, with a light along z and a red material.
class Shading : public Screen
{
  protected:
    void SetUp() override
    {
        Screen::SetUp();
        mmode(MVIEWING);
        ortho(-1, 1, -1, 1, -1, 1);
        const float material[] = {AMBIENT, 0, 0, 0, DIFFUSE, 1, 0, 0, LMNULL};
        const float light[] = {LCOLOR, 1, 1, 1, POSITION, 0, 0, 1, 0, LMNULL};
        const float model[] = {AMBIENT, 0, 0, 0, LMNULL};
        // The count covers names, values and the closing LMNULL: two colours of 1 + 3 floats and
        // the end make 9.
        lmdef(DEFMATERIAL, 1, 9, material);
        lmdef(DEFLIGHT, 1, 10, light);
        lmdef(DEFLMODEL, 1, 5, model);
        lmbind(MATERIAL, 1);
        lmbind(LIGHT0, 1);
        lmbind(LMODEL, 1);
    }

    static void normal(float x, float y, float z)
    {
        const float n[] = {x, y, z};
        n3f(n);
    }

    // Redefines material 1 and model 1 while they are bound, so no new lmbind is needed. With
    // LOCALVIEWER the highlight depends on the vertex's place, so a NAN in the place or the normal
    // reaches that calculation.
    static void shine()
    {
        const float material[] = {SPECULAR, 1, 1, 1, SHININESS, 20, LMNULL};
        const float model[] = {AMBIENT, 0, 0, 0, LOCALVIEWER, 1, LMNULL};
        lmdef(DEFMATERIAL, 1, 7, material);
        lmdef(DEFLMODEL, 1, 7, model);
    }

    // Fills the window under the fixture's projection. Texture coordinates run from 0 at the left
    // and bottom to s and t at the right and top, so the centre of pixel x has s * (x + 0.5) / 20.
    static void square(float s = 0, float t = 0)
    {
        bgnpolygon();
        for (const auto &[x, y] : {std::pair(-1, -1), std::pair(1, -1), std::pair(1, 1), std::pair(-1, 1)}) {
            const float p[] = {float(x), float(y)}, at[] = {x < 0 ? 0 : s, y < 0 ? 0 : t};
            t2f(at);
            v2f(p);
        }
        endpolygon();
    }
};

TEST_F(Shading, LightComesFromItsPlace)
{
    // Halfway turned, the normal (0, 1, 1.732) has length 2 and is scaled to (0, 0.5, 0.866), and
    // 0.866 * 255 is 221, or 0xdd. Where the view turns, rot follows the normal and still counts:
    // it takes (1, 0, 0) to (0, 0, 1), straight at the light.
    const struct {
        const char *what;
        std::function<void()> set;
        uint32_t colour;
    } cases[] = {
        {"facing the light", [] { normal(0, 0, 1); }, RED},
        {"edge on", [] { normal(0, 1, 0); }, BLACK},
        {"halfway turned", [] { normal(0, 1, 1.7320508f); }, 0xff0000dd},
        {"a colour after the normal",
         [] {
             const float green[] = {0, 1, 0};
             normal(0, 0, 1);
             c3f(green);
         },
         GREEN},
        {"normals turn with the view", [] { normal(1, 0, 0), rot(-90, 'y'); }, RED},
        {"without a model there is no light", [] { cpack(BLUE), normal(0, 0, 1), lmbind(LMODEL, 0); }, BLUE},
        {"from behind", [] { normal(0, 0, -1); }, BLACK},
        {"two sides",
         [] {
             const float model[] = {AMBIENT, 0, 0, 0, TWOSIDE, 1, LMNULL};
             lmdef(DEFLMODEL, 1, 7, model);
             translate(0, 0, -0.5f);
             normal(0, 0, -1);
         },
         RED},
        {"two sides, behind the origin of a parallel projection",
         [] {
             // The surface is at z = 0.5, behind the origin. A parallel projection looks along z
             // everywhere; if the direction were taken from the origin instead, this normal would
             // seem to face away, be reversed and give black.
             const float model[] = {AMBIENT, 0, 0, 0, TWOSIDE, 1, LMNULL};
             lmdef(DEFLMODEL, 1, 7, model);
             translate(0, 0, 0.5f);
             normal(0, 0, 1);
         },
         RED},
        {"ambient light and a highlight",
         [] {
             // Ambient light gives half of the blue, 0x80. Light, normal and viewer are in line,
             // so the highlight is at its peak and gives the full green.
             const float material[] = {AMBIENT,  0, 0, 0.5f, DIFFUSE,   0,  0,     0,
                                       SPECULAR, 0, 1, 0,    SHININESS, 20, LMNULL};
             const float model[] = {AMBIENT, 1, 1, 1, LMNULL};
             lmdef(DEFMATERIAL, 1, 15, material);
             lmdef(DEFLMODEL, 1, 5, model);
             normal(0, 0, 1);
         },
         0xff80ff00},
        {"a light keeps the place it was bound at",
         [] {
             // A light is placed by the matrix of the moment it is bound: the turn takes (0, 0, 1)
             // to (1, 0, 0), and loading the identity afterwards doesn't move it back.
             rot(90, 'y');
             lmbind(LIGHT0, 1);
             loadmatrix(identity);
             normal(1, 0, 0);
         },
         RED},
        {"a shiny surface without a direction", [] { shine(), normal(NAN, 0, 1); }, BLACK},
        {"one that lies nowhere", [] { shine(), normal(0, 0, 1), translate(NAN, 0, 0); }, 0},
        {"outside a spot's cone",
         [] {
             // The light is at (0, 0, 1) and shines along x. The middle of the square is 90
             // degrees off that axis, and the corner (9, 9, 0) still about 45.
             const float spot[] = {LCOLOR,        1, 1, 1, POSITION,  0, 0,  1,     1,
                                   SPOTDIRECTION, 1, 0, 0, SPOTLIGHT, 0, 30, LMNULL};
             lmdef(DEFLIGHT, 1, 17, spot);
             normal(0, 0, 1);
         },
         BLACK},
    };
    for (const auto &test : cases) {
        // Cases redefine materials, rebind lights and turn the matrix, so each needs a new setup,
        // or it would inherit these from the case before.
        SetUp();
        test.set();
        // Only the light is tested, so the square always faces the eye.
        bgntmesh();
        const float corners[][3] = {{-9, -9, 0}, {9, -9, 0}, {-9, 9, 0}, {9, 9, 0}};
        float m[4][4];
        getmatrix(m);
        for (const float *p : corners) {
            // After a quarter turn about y, m[2][2] is the cosine of 90 degrees, 0, and a square
            // in the xy plane would be seen edge on. It is then laid into the yz plane, which the
            // turn brings to face the eye.
            const bool turned = m[2][2] < 0.5f;
            const float q[] = {turned ? 0 : p[0], p[1], turned ? p[0] : 0};
            v3f(q);
        }
        endtmesh();
        EXPECT_EQ(test.colour, value(10, 10)) << test.what;
    }
}

TEST_F(Shading, ColoursRunBetweenTheCorners)
{
    lmbind(LMODEL, 0);
    bgnpolygon();
    for (int i = 0; i < 4; i++) {
        const bool right = i == 1 || i == 2;
        const float colour[] = {right ? 1.0f : 0.0f, 0, 0},
                    p[] = {right ? 1.0f : -1.0f, i > 1 ? 1.0f : -1.0f};
        c3f(colour);
        v2f(p);
    }
    endpolygon();
    for (int x = 0; x < 20; x++)
        EXPECT_NEAR((x + 0.5) * 255 / 20, value(x, 3) & 0xff, 1);
}

TEST_F(Shading, TexturesCoverAndRepeat)
{
    lmbind(LMODEL, 0);
    cpack(WHITE);
    const uint32_t words[] = {RED, GREEN, BLUE, WHITE};
    const float props[] = {TX_WRAP, TX_REPEAT, 0};
    texdef2d(3, 4, 2, 2, words, 0, props);
    texbind(0, 3);
    square(1, 1);
    EXPECT_EQ(RED, value(0, 0));
    EXPECT_EQ(GREEN, value(19, 9));
    EXPECT_EQ(BLUE, value(9, 19));

    square(2, 1);
    EXPECT_EQ(RED, value(12, 0));

    // Bytes of three components are in the order blue, green, red. When a texture is clamped, its border continues.
    // Modulation darkens the picture.
    const uint8_t bytes[] = {255, 0, 0, 0, 255, 0};
    const float clamp[] = {TX_WRAP, TX_CLAMP, 0};
    texdef2d(3, 3, 2, 1, bytes, 0, clamp);
    cpack(0xff808080);
    square(2, 1);
    EXPECT_EQ(0xff800000, value(4, 4));
    EXPECT_EQ(0xff008000, value(14, 4));

    // Every other repeat is mirrored, and after the last repeat there is no texture.
    const float mirrored[] = {TX_WRAP_S, TX_MIRROR_ODD, TX_END_S, 2, 0};
    texdef2d(3, 4, 2, 2, words, 0, mirrored);
    cpack(WHITE);
    // Here s is (x + 0.5) / 5. Pixel 6 has 1.3, mirrored to 0.7, which is green; pixel 9 has 1.9,
    // mirrored to 0.1, red; pixel 11 has 2.3, past the end at 2.
    square(4, 1);
    EXPECT_EQ(RED, value(1, 4));
    EXPECT_EQ(GREEN, value(6, 4));
    EXPECT_EQ(RED, value(9, 4));
    EXPECT_EQ(WHITE, value(11, 4));
    EXPECT_EQ(WHITE, value(19, 4));

    // At the end of the last repeat, smooth textures must not blend with their other end, since the sides of a box end
    // there.
    const float smooth[] = {TX_MAGFILTER, TX_BILINEAR, TX_WRAP, TX_REPEAT, TX_END_S, 2, TX_END_T, 1, 0};
    texdef2d(3, 4, 2, 2, words, 0, smooth);
    // Pixel 0 has s = 0.05, left of the first texel's middle at 0.25, where ordinary repetition
    // would mix in the texel from the other end.
    square(2, 1);
    EXPECT_EQ(RED, value(0, 0));
    EXPECT_EQ(WHITE, value(19, 19));
    cpack(0xff808080);

    // A decal covers the colour as far as it is opaque.
    const uint32_t half[] = {0x000000ff};
    texdef2d(3, 4, 1, 1, half, 0, nullptr);
    const float decal[] = {TV_DECAL, 0};
    tevdef(1, 0, decal);
    tevbind(0, 1);
    square(1, 1);
    EXPECT_EQ(0xff808080, value(4, 4));

    texdef2d(3, 4, 64, 64, nullptr, 0, nullptr);
    cpack(GREEN);
    square(1, 1);
    EXPECT_EQ(GREEN, value(4, 4));
}

// On a floor that reaches far away, the middle of the texture lies far above that of the floor's area.
TEST_F(Shading, TexturesObeyPerspective)
{
    lmbind(LMODEL, 0);
    cpack(WHITE);
    perspective(900, 1, 1, 100);
    const uint32_t words[] = {RED, BLUE};
    texdef2d(1, 4, 1, 2, words, 0, nullptr);
    texbind(0, 1);
    bgntmesh();
    const float floor[][5] = {{-1, -1, -1, 0, 0}, {1, -1, -1, 1, 0}, {-9, -1, -9, 0, 1}, {9, -1, -9, 1, 1}};
    for (const float *corner : floor) {
        t2f(corner + 3);
        v3f(corner);
    }
    endtmesh();
    // The view is 90 degrees high, so the floor at distance d appears in row 10 - 10 / d. The
    // centre of row 7 is at d = 4, where t = 3 / 8 is still red; row 8 is at 6.7, where t = 0.71
    // is blue. Blending evenly across the screen would change colour near row 4.
    EXPECT_EQ(RED, value(10, 7)); // at a distance of 4 units
    EXPECT_EQ(BLUE, value(10, 8));
}

TEST_F(Shading, FogThickensWithDistance)
{
    lmbind(LMODEL, 0);
    ortho(-1, 1, -1, 1, 0, 10);
    const float fog[] = {2, 6, 0, 0, 1}, on[] = {1};
    fogvertex(FOG_DEFINE, fog);
    fogvertex(FOG_ON, on);
    cpack(RED);
    // The fog begins at distance 2 and is complete at 6. At 3, (6 - 3) / 4 of the red remains, 191
    // of 255, and blue fills the rest.
    for (const auto &[z, red] : {std::pair(-1.0f, 255), std::pair(-3.0f, 191), std::pair(-8.0f, 0)}) {
        loadmatrix(identity);
        translate(0, 0, z);
        square();
        EXPECT_NEAR(red, value(5, 5) & 0xff, 2) << z;
        EXPECT_NEAR(255 - red, value(5, 5) >> 16 & 0xff, 2) << z;
    }

    // This also holds for a floor of a single polygon, which begins before the fog and ends behind it
    loadmatrix(identity);
    bgnpolygon();
    for (const auto &[x, y, z] : {std::tuple(-1, -1, 0), {1, -1, 0}, {1, 1, -10}, {-1, 1, -10}}) {
        const float p[] = {float(x), float(y), float(z)};
        v3f(p);
    }
    endpolygon();
    // Each row is half a unit farther away. Row 1 is at 0.75, before the fog, and must be pure
    // red; fog computed at the corners and blended between them would leave only 236 there.
    for (int row = 1; row < 20; row += 3)
        EXPECT_NEAR(255 * std::clamp((6 - (row + 0.5) / 2) / 4, 0.0, 1.0), value(5, row) & 0xff, 2) << row;
}

TEST_F(Shading, SphereMapsMirrorTheSurroundings)
{
    lmbind(LMODEL, 0);
    cpack(WHITE);
    const uint32_t words[] = {RED, GREEN};
    texdef2d(1, 4, 2, 1, words, 0, nullptr);
    texbind(0, 1);
    const float one[] = {1};
    for (int coordinate : {0, 1}) {
        texgen(coordinate, TEXGEN_SPHERE_MAP, one);
        texgen(coordinate, TEXGEN_ON, one);
    }
    translate(0, 0, 0.9f); // behind the origin, as in parallel views
    // The parallel view along -z is reflected to (-0.8, 0, 0.6), for which a sphere map gives s =
    // 0.28, in the red half; the opposite tilt gives 0.72, green. A view ray from the origin to z
    // = 0.9 would meet the surface from behind and swap the colours.
    normal(-0.5f, 0, 1);
    square();
    EXPECT_EQ(RED, value(10, 10));
    normal(0.5f, 0, 1);
    square();
    EXPECT_EQ(GREEN, value(10, 10));
}

TEST_F(Shading, LinesFadeWithDepth)
{
    lmbind(LMODEL, 0);
    depthcue(1);
    lRGBrange(0, 0, 200, 200, 0, 0, 0, Z_FAR);
    move(-1, 0, 1); // the near end
    draw(1, 0, -1);
    EXPECT_NEAR(200, value(0, 10) & 0xff, 12);
    EXPECT_NEAR(200, value(19, 10) >> 16 & 0xff, 12);
    EXPECT_NEAR(100, value(10, 10) & 0xff, 12);
}

// Many triangles are drawn on several processors, and must look as if drawn on one.
TEST_F(Shading, ManyTrianglesGiveThePictureOfFew)
{
    // Both calls draw the same 3000 triangles, since the random numbers start again from 3. With 0
    // there is no flush in between; with 10 the triangles go out in small portions.
    const auto draw = [](int flushEvery) {
        const int own = canvas(300, 300);
        RGBmode();
        gconfig();
        zbuffer(1);
        uint32_t random = 3;
        const auto next = [&random] {
            return static_cast<float>((random = random * 1664525u + 1013904223u) >> 8) / (1 << 24);
        };
        for (int i = 0; i < 3000; i++) {
            bgnpolygon();
            const float x = next() * 280, y = next() * 280;
            for (int k = 0; k < 3; k++) {
                const float p[] = {x + next() * 40, y + next() * 40, next() - 0.5f},
                            c[] = {next(), next(), next()};
                c3f(c);
                v3f(p);
            }
            endpolygon();
            if (flushEvery && i % flushEvery == 0)
                gflush();
        }
        const Image seen = image(own);
        winclose(own);
        return seen.pixels;
    };
    EXPECT_TRUE(draw(0) == draw(10));
}

// Views only draw parts that have changed. These must get the same colours as in a whole picture.
TEST_F(Shading, PartsHaveTheColoursOfTheWhole)
{
    constexpr int WIDTH = 500, HEIGHT = 60;
    std::vector<Arrays::Vertex> vertices;
    std::vector<uint32_t> corners;
    uint32_t seed = 5;
    const auto random = [&seed] {
        seed = seed * 1664525 + 1013904223;
        return float(seed >> 8) / float(1 << 24);
    };
    for (uint32_t i = 0; i < 300; i++) {
        vertices.push_back({{WIDTH * (2 * random() - 0.5f), HEIGHT * (2 * random() - 0.5f), random() - 0.5f},
                            {random(), random(), random()},
                            {},
                            0});
        corners.push_back(i);
    }
    const std::shared_ptr<const Arrays> arrays = keepArrays(vertices, corners);

    const int own = open(0, 0, WIDTH, HEIGHT);
    RGBmode();
    gconfig();
    mmode(MVIEWING);
    ortho(0, WIDTH, 0, HEIGHT, -1, 1);
    const float material[] = {DIFFUSE, 0.9f, 0.7f, 0.5f, LMNULL}, light[] = {POSITION, 0, 0, 1, 0, LMNULL},
                model[] = {AMBIENT, 0, 0, 0, LMNULL};
    lmdef(DEFMATERIAL, 1, 5, material);
    lmdef(DEFLIGHT, 1, 6, light);
    lmdef(DEFLMODEL, 1, 5, model);
    lmbind(MATERIAL, 1);
    lmbind(LIGHT0, 1);
    lmbind(LMODEL, 1);
    zbuffer(1);
    // The right column is included, so callers subtract 1. The mask has to limit the clearing too,
    // or each strip would wipe out those before it.
    const auto draw = [&](int left, int right) {
        scrmask(left, right, 0, HEIGHT - 1);
        czclear(BLACK, Z_FAR);
        drawarrays(arrays, ARRAY_LIT);
    };
    draw(0, WIDTH - 1);
    const std::vector<uint32_t> expected = values();
    // The mask still spans the whole window here. Without this clearing, a strip that draws
    // nothing could pass thanks to the first picture.
    cpack(0);
    clear();
    // The strips are 1, 8, 15 and so on columns wide and start at 0, 1, 9, 24. The last starts at
    // 474 and is cut at 500.
    for (int left = 0, width = 1; left < WIDTH; left += width, width += 7)
        draw(left, std::min(left + width, WIDTH) - 1);
    EXPECT_EQ(expected, values());
    winclose(own);
}

// Triangles of all sizes, many of which cross the near plane or the border of the view, in turns with single calls
TEST_F(Shading, VertexArraysGiveThePictureOfSingleCalls)
{
    uint32_t seed = 1;
    const auto random = [&seed] {
        seed = seed * 1664525 + 1013904223;
        return float(seed >> 8) / float(1 << 23) - 1;
    };
    std::vector<Arrays::Vertex> vertices;
    std::vector<uint32_t> corners;
    for (uint32_t i = 0; i < 9000; i++) {
        const float size = i % 50 ? 0.1f : 3;
        // The second and third vertex stay around the first of their triangle: vertex 4 starts
        // from the place of vertex 3. With z from -2.5 to -0.5, triangles can cross the near plane
        // at distance 1.
        const float x = i % 3 ? vertices[i - i % 3].place[0] : 2 * random(),
                    y = i % 3 ? vertices[i - i % 3].place[1] : 2 * random();
        vertices.push_back({{x + size * random(), y + size * random(), -1.5f + random()},
                            {random(), random(), random()},
                            {random(), random()},
                            0xff000000 | seed >> 8});
        corners.push_back(i);
    }
    const std::shared_ptr<const Arrays> arrays = keepArrays(vertices, corners);

    // Draws all triangles by one drawarrays call or, if single, vertex by vertex. The state before
    // and after is the same in both, so a difference can only come from the way of drawing.
    // ARRAY_PLAIN takes the current green.
    const auto picture = [&](int colouring, bool single) {
        SetUp();
        perspective(900, 1, 1, 10);
        zbuffer(1);
        czclear(BLACK, Z_FAR);
        normal(0, 0, 1);
        square();
        cpack(GREEN);
        if (!single)
            drawarrays(arrays, colouring);
        for (size_t i = 0; single && i < corners.size(); i += 3) {
            bgntmesh();
            for (size_t k = i; k < i + 3; k++) {
                const Arrays::Vertex &vertex = vertices[corners[k]];
                if (colouring == ARRAY_COLOURS)
                    cpack(vertex.colour);
                if (colouring == ARRAY_LIT)
                    n3f(vertex.normal);
                v3f(vertex.place);
            }
            endtmesh();
        }
        const float other[] = {DIFFUSE, 0, 0, 1, LMNULL}; // must not change what is already drawn
        lmdef(DEFMATERIAL, 1, 5, other);
        normal(0, 0, 1);
        square();
        return values();
    };
    for (const int colouring : {+ARRAY_LIT, +ARRAY_COLOURS, +ARRAY_PLAIN})
        EXPECT_EQ(picture(colouring, true), picture(colouring, false)) << colouring;
}
