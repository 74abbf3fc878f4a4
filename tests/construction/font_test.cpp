// Letters of a font that the tests build glyph by glyph.

#include "core/construction/font.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <cmath>
#include <string>
#include <vector>

#include "core/geometry/cubic.h"
#include "core/geometry/face.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

namespace
{

// Big-endian numbers, as in font files
std::string word(int value)
{
    return {char(value >> 8), char(value)};
}
std::string longWord(size_t value)
{
    return word(int(value >> 16)) + word(int(value & 0xffff));
}

struct Point {
    int x, y;
    bool onCurve = true;
};
using Outline = std::vector<std::vector<Point>>;

std::string glyphOf(const Outline &contours)
{
    std::string ends, flags, xs, ys;
    Point last = {0, 0};
    int count = 0;
    for (const auto &contour : contours) {
        for (const Point &p : contour) {
            flags += char(p.onCurve);
            xs += word(p.x - last.x);
            ys += word(p.y - last.y);
            last = p;
        }
        ends += word((count += int(contour.size())) - 1);
    }
    return word(int(contours.size())) + std::string(8, '\0') + ends + word(0) + flags + xs + ys;
}

// Clockwise, since fonts fill the area on the right of a contour. Sizes are 64ths.
std::vector<Point> square(int left, int bottom, int side)
{
    return {{left, bottom}, {left, bottom + side}, {left + side, bottom + side}, {left + side, bottom}};
}
std::vector<Point> reversed(std::vector<Point> contour)
{
    return {contour.rbegin(), contour.rend()};
}
// Only control points beside the curve: the points on it are implied.
std::vector<Point> round(int centre, int radius)
{
    const int a = centre - radius, b = centre + radius;
    return {{a, a, false}, {a, b, false}, {b, b, false}, {b, a, false}};
}

// A part of a composite glyph: its offset is written in words, and it may be mirrored on the Y axis
std::string part(int glyph, int x, int y, bool more, bool mirrored = false)
{
    const int flags = 0x3 | (more ? 0x20 : 0) | (mirrored ? 0x40 : 0);
    return word(flags) + word(glyph) + word(x) + word(y) + (mirrored ? word(-0x4000) + word(0x4000) : "");
}
const std::string composite = word(-1) + std::string(8, '\0');

// A font with the glyphs of the characters from '@' on. `blank` is the advance width of all characters. isListed: a
// list has the numbers of the glyphs, less 5
std::string fontOf(const std::vector<std::string> &glyphs, int blank = 0, bool isListed = false)
{
    std::string offsets, outlines;
    for (const std::string &glyph : glyphs) {
        offsets += longWord(outlines.size());
        outlines += glyph;
    }
    offsets += longWord(outlines.size());

    const int last = '@' + int(glyphs.size()) - 1;
    std::string segments = word(4) + std::string(6, '\0') + word(last) + word(0xffff) + word(0) + word('@') +
                           word(0xffff) + word(isListed ? 5 : -'@') + word(1) + word(isListed ? 4 : 0) +
                           word(0);
    for (int i = 0; isListed && i < int(glyphs.size()); ++i)
        segments += word(i - 5);
    const std::pair<const char *, std::string> tables[] = {
        {"hhea", std::string(34, '\0') + word(1)},
        {"hmtx", word(64 * blank) + word(0)},
        {"cmap", word(0) + word(1) + word(3) + word(1) + longWord(12) + word(4) +
                     word(6 + int(segments.size())) + word(0) + segments},
        {"glyf", outlines},
        {"head", std::string(50, '\0') + word(1) + word(0)},
        {"loca", offsets},
        {"maxp", longWord(0x10000) + word(int(glyphs.size())) + word(200)},
        {"name", word(0) + word(1) + word(18) + word(3) + word(1) + word(1033) + word(4) + word(8) + word(0) +
                     std::string("\0T\0e\0s\0t", 8)},
    };

    std::string directory = longWord(0x10000) + word(int(std::size(tables))) + std::string(6, '\0'), data;
    for (const auto &[tag, content] : tables) {
        const size_t start = 12 + 16 * std::size(tables);
        directory += tag + longWord(0) + longWord(start + data.size()) + longWord(content.size());
        data += content;
    }
    return directory + data;
}

const Outline ring = {round(320, 320), reversed(round(320, 160))};
const std::vector<std::string> letters = {
    glyphOf({square(0, 0, 64)}),                                                  // @
    glyphOf(ring),                                                                // A: a ring
    glyphOf({square(0, 0, 128), square(0, 192, 64)}),                             // B: an i
    composite + part(1, 0, 0, /*more=*/true) + part(2, 128, 640, /*more=*/false), // C: B over A
    "",                                                                           // D: nothing to see
    composite + part(2, 128, 0, /*more=*/false, /*mirrored=*/true),               // E: B mirrored
    glyphOf({square(0, 0, 1280), reversed(square(128, 128, 1024)),                // F: a ring in a frame
             square(256, 256, 768), reversed(square(384, 384, 512))}),
    composite + part(7, 0, 0, /*more=*/true) +
        part(7, 0, 0, /*more=*/false),           // G: itself twice, an endless recursion
    composite + part(3, 0, 640, /*more=*/false), // H: C, raised
};

struct ModelFree {
    void operator()(__VN_Model *model) const { VN_modelDispose(&model, VN_WITHOUT_BROTHERS); }
};
using Text = std::unique_ptr<__VN_Model, ModelFree>;

Text textOf(std::string font, const char *text, int16_t kind = VN_LETTERS_FACES, float slant = 0)
{
    FILE *file = fmemopen(font.data(), font.size(), "r");
    Text made(vn_string2modelFile(file, text, slant, kind));
    fclose(file);
    return made;
}

// The hierarchy of a text: I is a face without holes, o a face with holes, c a curve
std::string shapeOf(const __VN_Model *model)
{
    std::string text;
    for (const __VN_Model *son = model->son; son; son = son->brother)
        text += shapeOf(son) + (son->brother ? "," : "");
    if (model->type == VN_MODELTYPE_FACE)
        text += "Io"[std::min(1, static_cast<VN_Face *>(model->definition)->nbHoles)];
    if (model->type == VN_MODELTYPE_SPLINE)
        text += "c";
    return model->son ? "(" + text + ")" : text;
}

VN_Vector sizeOf(__VN_Model *model, VN_Vector *lowest = nullptr)
{
    VN_Vector min, max;
    VN_modelHierarchyBounding(model, &min, &max);
    if (lowest)
        *lowest = min;
    return max;
}

} // namespace

TEST(Font, LettersAreFacesWithTheirHoles)
{
    const struct {
        const char *text, *shape;
        int16_t kind;
    } cases[] = {
        {"A", "((o))", VN_LETTERS_FACES},
        {"A", "((c,c))", VN_LETTERS_CURVES},
        {"B", "((I,I))", VN_LETTERS_FACES},
        {"F", "((o,o))", VN_LETTERS_FACES}, // each ring has one hole
        {"C", "(((I,I),(o)))", VN_LETTERS_FACES},
        {"AB", "((I,I),(o))", VN_LETTERS_FACES}, // the last letter comes first
        {"D", "", VN_LETTERS_FACES},
        {"", "", VN_LETTERS_FACES},
        {"~", "((I))", VN_LETTERS_FACES}, // a character that the font lacks
        {"\u20ac", "((I))", VN_LETTERS_FACES},
        {"\\0065\\0066\\00", "((I,I),(o))", VN_LETTERS_FACES},
        {"\\\\", "((I))", VN_LETTERS_FACES},
        {"G", "", VN_LETTERS_FACES},
    };
    for (const auto &[text, shape, kind] : cases) {
        EXPECT_EQ(shape, shapeOf(textOf(fontOf(letters, /*blank=*/0, /*isListed=*/true), text, kind).get()))
            << text;
        const Text made = textOf(fontOf(letters), text, kind);
        ASSERT_TRUE(made);
        EXPECT_EQ(shape, shapeOf(made.get())) << text;
        EXPECT_EQ(nullptr, VN_modelHierarchyFault(made.get()));
    }
}

TEST(Font, FacesLookAtTheReader)
{
    for (const char *letter : {"A", "B", "E"}) {
        const Text made = textOf(fontOf(letters), letter);
        const __VN_Model *model = made.get();
        while (model->son)
            model = model->son;
        EXPECT_EQ(1, VN_isFaceVisible(static_cast<VN_Face *>(model->definition), /*towardsZ=*/1)) << letter;
    }
}

// The curve passes through the middle of each side of the square of control points. Halfway between them it lies where
// a quadratic curve does.
TEST(Font, ImpliedPointsLieOnTheCurve)
{
    const Text made = textOf(fontOf(letters), "A");
    auto *face = static_cast<VN_Face *>(made->son->son->definition);
    ASSERT_EQ(4, face->contour.nbKey);
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(VN_HANDLES_SYMMETRIC, face->contour.keys[i].constraint) << "stays round when it is edited";
    for (float u = 0; u < 4; u += 0.5f) {
        VN_Vector p;
        VN_splineValue(&face->contour, u, &p);
        const float distance = std::hypot(p.x - 5, p.y - 5);
        EXPECT_NEAR(u == std::floor(u) ? 5 : 5.303f, distance, 0.01f) << u;
    }
}

// Views draw each curve by its matrix.
TEST(Font, ViewsDrawCurvesAsTheyRun)
{
    for (const int16_t kind : {VN_LETTERS_FACES, VN_LETTERS_CURVES}) {
        const Text made = textOf(fontOf(letters), "A", kind);
        const __VN_Model *part = made->son->son;
        std::vector<VN_Spline *> curves;
        if (kind == VN_LETTERS_CURVES)
            for (; part; part = part->brother)
                curves.push_back(static_cast<VN_Spline *>(part->definition));
        else if (auto *face = static_cast<VN_Face *>(part->definition))
            curves = {&face->contour, &face->holes[0]};
        ASSERT_EQ(2u, curves.size());
        for (VN_Spline *curve : curves)
            for (int segment = 0; segment < 4; ++segment) {
                VN_Vector points[4], expected;
                vn_splineSegmentPoints(curve, segment, points);
                const vn_Lanes control[4] = {toLanes(points[0]), toLanes(points[1]), toLanes(points[2]),
                                             toLanes(points[3])};
                vn_CurveDifferences drawn = curveDifferences(curve->matrix, control);
                for (int i = 0; i <= curve->step; ++i, drawn.advance()) {
                    VN_splineValue(curve, float(segment) + float(i) / float(curve->step), &expected);
                    EXPECT_LT(length(toVector(drawn.value()) - expected), 1e-4f) << segment << " " << i;
                }
            }
    }
}

TEST(Font, LettersStandSideBySide)
{
    const Text made = textOf(fontOf(letters), "B D A");
    const __VN_Model *a = made->son, *b = a->brother;
    EXPECT_EQ(0, b->trans.x);
    EXPECT_NEAR(2 + 1 + 2 + 2, a->trans.x, 1e-4f) << "what has no outline takes no room";

    const Text apart = textOf(fontOf(letters, 9), "B A");
    EXPECT_NEAR(2 + 1 + 9, apart->son->trans.x, 1e-4f) << "a blank is as wide as the font has it";

    VN_Vector lowest;
    const Text accented = textOf(fontOf(letters), "C");
    EXPECT_NEAR(10 + 4, sizeOf(accented.get()).y, 1e-3f);
    const Text raised = textOf(fontOf(letters), "H");
    EXPECT_NEAR(10 + 10 + 4, sizeOf(raised.get()).y, 1e-3f);
    const Text mirrored = textOf(fontOf(letters), "E");
    EXPECT_NEAR(2, sizeOf(mirrored.get(), &lowest).x, 1e-3f);
    EXPECT_NEAR(0, lowest.x, 1e-3f);

    const Text slanted = textOf(fontOf(letters), "@", VN_LETTERS_FACES, std::atan(0.5f));
    EXPECT_NEAR(1.5f, sizeOf(slanted.get()).x, 1e-3f);
}

TEST(Font, TellsItsName)
{
    std::string font = fontOf(letters);
    FILE *file = fmemopen(font.data(), font.size(), "r");
    char *name = vn_getFontNameFromFile(file);
    EXPECT_STREQ("Test", name);
    free(name);
    fclose(file);
}

// Whichever byte of the font is damaged, reading must end, and the models that are made must be valid.
TEST(Font, DamageIsHarmless)
{
    const std::string font = fontOf(letters);
    const auto tryFont = [](const std::string &damaged, size_t position) {
        const Text made = textOf(damaged, "@ABCDEFG");
        EXPECT_TRUE(!made || !VN_modelHierarchyFault(made.get())) << position;
        std::string bytes = damaged;
        FILE *file = fmemopen(bytes.data(), bytes.size(), "r");
        free(vn_getFontNameFromFile(file));
        fclose(file);
    };

    testing::internal::CaptureStderr();
    for (size_t i = 0; i < font.size(); ++i) {
        for (const int value : {0x00, 0x7f, 0xff}) {
            std::string damaged = font;
            damaged[i] = char(value);
            tryFont(damaged, i);
        }
        if (i > 0)
            tryFont(font.substr(0, i), i);
    }
    testing::internal::GetCapturedStderr();
}
