// Converts letters of fonts into faces with holes, or into curves.

#include "core/construction/font.h"

#include <math.h>
#include <string.h>

#include <algorithm>
#include <iterator>

#include "core/geometry/face.h"
#include "core/geometry/font/font_file.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/status.h"
#include "core/system/user.h"
#include "core/system/vector_operators.h"
#include "platform/gl/devices.h"

namespace
{
struct Style {
    float slope; // shift to the right per unit of height
    bool curves;
};

// A contour as spline keys, and as an approximate polygon
struct Loop {
    std::vector<VN_SplineKey> keys;
    std::vector<VN_Vector> polygon;
    float area = 0; // positive: turns left, as holes do in fonts
};

} // namespace

// --- contours

// Adds the points that fonts leave out: between two points off the curve, there is one on it. The result starts with a
// point on the curve.
static Contour withImpliedPoints(const Contour &contour)
{
    // Off-curve neighbours at (0, 0) and (2, 0) get the point (1, 0) between them. So even a
    // contour with no point on the curve has some afterwards, and the rotation below finds a start
    // unless the contour is empty.
    Contour points;
    for (size_t i = 0; i < contour.size(); ++i) {
        const OutlinePoint &point = contour[i], &next = contour[(i + 1) % contour.size()];
        points.push_back(point);
        if (!point.onCurve && !next.onCurve)
            points.push_back({(point.x + next.x) / 2, (point.y + next.y) / 2, true});
    }
    std::rotate(points.begin(),
                std::find_if(points.begin(), points.end(), [](const OutlinePoint &p) { return p.onCurve; }),
                points.end());

    // A last point that repeats the first would give a closing segment of no length.
    if (points.size() > 1 && points.back().onCurve && points.back().x == points[0].x &&
        points.back().y == points[0].y)
        points.pop_back();
    return points;
}

// Sums the cross products of neighbouring corners, which gives twice the signed area. The unit
// square (0, 0), (1, 0), (1, 1), (0, 1) turns left and yields 2 / 2 = 1; in reverse order it
// yields -1.
static float areaOf(const std::vector<VN_Vector> &polygon)
{
    float twice = 0;
    for (size_t i = 0; i < polygon.size(); ++i)
        twice += cross(polygon[i], polygon[(i + 1) % polygon.size()]).z;
    return twice / 2;
}

// Makes all keys first, because the second pass writes to two neighbouring keys at a time and
// holds references into the vector. The last key wraps round to the first, which closes the loop.
static Loop loopOf(const Contour &contour, float slope)
{
    const Contour points = withImpliedPoints(contour);
    const auto positionOf = [&](size_t i) {
        const OutlinePoint &p = points[i % points.size()];
        return VN_Vector{p.x + slope * p.y, p.y, 0};
    };

    Loop loop;
    for (size_t i = 0; i < points.size(); ++i)
        if (points[i].onCurve) {
            VN_SplineKey key{};
            key.position = positionOf(i);
            key.segment = VN_SEGMENT_CURVED;
            loop.keys.push_back(key);
        }

    size_t number = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        if (!points[i].onCurve)
            continue;
        VN_SplineKey &from = loop.keys[number++], &to = loop.keys[number % loop.keys.size()];
        loop.polygon.push_back(from.position);
        // Handles at the thirds of the line keep it straight: from 0 to 3 they lie at 1 and 2. The
        // segment type is set on the key where the line ends.
        if (points[(i + 1) % points.size()].onCurve) {
            from.outHandle = (2 * from.position + to.position) * (1 / 3.0f);
            to.inHandle = (from.position + 2 * to.position) * (1 / 3.0f);
            to.segment = VN_SEGMENT_STRAIGHT;
        } else {
            // The point after a bend is on the curve, so each bend makes one quadratic piece,
            // written here as a cubic. With ends 0 and 6 and the bend at 3, the handles are 2 and
            // 4. The polygon also gets the middle of the piece, so that area and inside tests
            // notice its bulge.
            const VN_Vector bend = positionOf(i + 1);
            from.outHandle = (from.position + 2 * bend) * (1 / 3.0f);
            to.inHandle = (to.position + 2 * bend) * (1 / 3.0f);
            loop.polygon.push_back((from.position + 2 * bend + to.position) * 0.25f);
        }
    }
    loop.area = areaOf(loop.polygon);
    return loop;
}

static bool isInside(VN_Vector point, const std::vector<VN_Vector> &polygon)
{
    bool inside = false;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const VN_Vector a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        // Counts the edges crossed to the right of the point; an odd number means inside. As one
        // end is tested with > and the other is not above, a corner shared by two edges isn't
        // counted twice, and level edges are skipped before the division by their height.
        if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (point.y - a.y) / (b.y - a.y) * (b.x - a.x))
            inside = !inside;
    }
    return inside;
}

// Whether most points of the hole are inside; a hole may touch its face.
static bool isInside(const Loop &hole, const Loop &face)
{
    // Tests a sample of a long polygon: with 20 points the step is 2, so 10 are tested. A tie
    // counts as outside.
    const size_t step = std::max<size_t>(1, hole.polygon.size() / 8);
    int balance = 0;
    for (size_t i = 0; i < hole.polygon.size(); i += step)
        balance += isInside(hole.polygon[i], face.polygon) ? 1 : -1;
    return balance > 0;
}

// --- models

// Reverses the contour: fonts have the filled side on its right, faces on its left.
static bool setCurve(const Loop &loop, VN_Spline *spline)
{
    spline->keys = VN_splineKeyAllocate(int(loop.keys.size()));
    if (!spline->keys)
        return false;

    std::copy(loop.keys.begin(), loop.keys.end(), spline->keys);
    spline->nbKey = int(loop.keys.size());
    spline->type = VN_SPLINETYPE_BEZIER;
    spline->closed = 1;
    VN_splineUpdateMatrix(spline);
    VN_splineInverse(spline);
    VN_bezierSetMaximumConstraint(spline);
    return true;
}

static VN_Face *makeFace(const Loop &outline, const std::vector<const Loop *> &holes)
{
    VN_Face *face = VN_faceAllocate();
    if (!face || !setCurve(outline, &face->contour)) {
        VN_faceDispose(&face);
        return nullptr;
    }

    if (!holes.empty())
        face->holes = static_cast<VN_Spline *>(VN_calloc(holes.size(), sizeof(VN_Spline)));
    for (const Loop *hole : holes)
        if (face->holes) {
            VN_splineInit(&face->holes[face->nbHoles]);
            setCurve(*hole, &face->holes[face->nbHoles++]);
        }
    return face;
}

// Puts the son in front, so children end up in the reverse order of their adding. The son's own
// brother link is overwritten, so it must not have brothers yet.
static void addFirstChild(__VN_Model *father, __VN_Model *son)
{
    son->father = father;
    son->brother = father->son;
    father->son = son;
}

static void addGeometry(__VN_Model *letter, VN_ModelType type, void *geometry)
{
    if (__VN_Model *model = geometry ? VN_modelGetNode(geometry, type, "chr_") : nullptr)
        addFirstChild(letter, model);
}

// A hole belongs to the smallest face around it: in a letter inside a ring, to the letter.
static void addFaces(__VN_Model *letter, const std::vector<Loop> &loops)
{
    std::vector<std::vector<const Loop *>> holes(loops.size());
    for (const Loop &hole : loops) {
        // The value loops.size() stands for no owner. Face areas are negative, so the smallest
        // face has the greatest area. With a ring of -100 and 60 around a letter of -30 and 5, the
        // hole of 60 fits only the face of -100, while the hole of 5 lies in both faces and goes
        // to -30. A hole without an owner is left out.
        size_t owner = loops.size();
        for (size_t i = 0; hole.area > 0 && i < loops.size(); ++i)
            if (loops[i].area < -hole.area && (owner == loops.size() || loops[i].area > loops[owner].area) &&
                isInside(hole, loops[i]))
                owner = i;
        if (owner < loops.size())
            holes[owner].push_back(&hole);
    }

    for (size_t i = 0; i < loops.size(); ++i)
        if (loops[i].area < 0)
            addGeometry(letter, VN_MODELTYPE_FACE, makeFace(loops[i], holes[i]));
}

static void addCurves(__VN_Model *letter, const std::vector<Loop> &loops)
{
    for (const Loop &loop : loops) {
        VN_Spline *spline = VN_splineAllocate();
        if (spline && !setCurve(loop, spline))
            VN_splineDispose(&spline);
        addGeometry(letter, VN_MODELTYPE_SPLINE, spline);
    }
}

// Null: the glyph has nothing visible.
static __VN_Model *makeLetter(const Glyph &glyph, const Style &style)
{
    std::vector<__VN_Model *> parts;
    for (const Glyph &part : glyph.parts)
        if (__VN_Model *model = makeLetter(part, style))
            parts.push_back(model);
    // A single visible part is returned as it is, without a model around it.
    if (parts.size() == 1)
        return parts[0];

    __VN_Model *letter = VN_modelAllocate(parts.empty() ? "basech" : "char_comp");
    if (!letter)
        return nullptr;
    for (__VN_Model *part : parts)
        addFirstChild(letter, part);

    // Contours without area, such as a lone point, are dropped, since the sign of the area decides
    // between face and hole.
    std::vector<Loop> loops;
    for (const Contour &contour : glyph.contours)
        if (Loop loop = loopOf(contour, style.slope); loop.area != 0)
            loops.push_back(std::move(loop));
    if (style.curves)
        addCurves(letter, loops);
    else
        addFaces(letter, loops);

    if (!letter->son)
        VN_modelDispose(&letter, VN_WITHOUT_BROTHERS);
    return letter;
}

// --- text

static int nextUtf8(const char *&text)
{
    // The cast keeps bytes above 127 positive where char is signed. The terminating zero never
    // counts as a following byte, so the tests stop at the end of the text.
    const auto byte = [&](int i) { return int(uint8_t(text[i])); };
    const auto follows = [&](int i) { return (byte(i) & 0xc0) == 0x80; };

    const int first = byte(0);
    if ((first & 0xe0) == 0xc0 && follows(1)) {
        text += 2;
        // The text has already advanced, so negative indices read the bytes just passed: c3 a9
        // gives 3 << 6 | 0x29 = 0xe9.
        return (first & 0x1f) << 6 | (byte(-1) & 0x3f);
    }
    if ((first & 0xf0) == 0xe0 && follows(1) && follows(2)) {
        text += 3;
        return (first & 0x0f) << 12 | (byte(-2) & 0x3f) << 6 | (byte(-1) & 0x3f);
    }
    // A byte that fits neither pattern stands for itself.
    ++text;
    return first;
}

// Returns -1 at the end, or if the code of a character is cut off.
static int nextCharacter(const char *&text)
{
    if (*text == '\0')
        return -1;
    if (*text != '\\')
        return nextUtf8(text);
    // A doubled backslash is one backslash; otherwise four decimal digits follow, so \0233 gives
    // 233.
    if (text[1] == '\\') {
        text += 2;
        return '\\';
    }
    if (strnlen(text + 1, 4) < 4)
        return -1;

    int code = 0;
    for (int i = 1; i <= 4; ++i)
        code = 10 * code + (text[i] - '0');
    text += 5;
    // The mask keeps the code from 0 to 65535, so it can't be mistaken for the -1 that ends the
    // text.
    return code & 0xffff;
}

// Sets the letters side by side under one new model, which is returned even if no letter is
// visible. The middle mouse button ends the loop early and keeps the letters made so far.
__VN_Model *vn_string2modelFile(void *font, const char *text, float slant, int16_t kind)
{
    constexpr float gap = 1, leastSpace = 2;

    FontFile file(static_cast<FILE *>(font));
    if (!file.readOutlines()) {
        VN_displayStatusError("The font isn't a TrueType font, or it is damaged.");
        return nullptr;
    }
    __VN_Model *line = VN_modelAllocate("str_");
    if (!line)
        return nullptr;

    const float space = std::max(leastSpace, file.advance(file.glyphOf(' ')));
    // The slant is an angle in radians: 0.25 gives a slope of about 0.255, which shifts a point at
    // height 100 by 25.5. An infinite or undefined slant leaves the letters upright.
    const Style style = {isfinite(slant) ? tanf(slant) : 0, kind == VN_LETTERS_CURVES};
    VN_Vector pen = {};
    for (int character;
         (character = nextCharacter(text)) >= 0 && !vn_user().wantsToStop({gl::MIDDLEMOUSE});) {
        if (character == ' ') {
            pen.x += space;
            continue;
        }
        __VN_Model *letter = makeLetter(file.glyph(file.glyphOf(character)), style);
        if (!letter)
            continue;

        addFirstChild(line, letter);
        VN_modelSetTranslation(letter, &pen, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_Vector min, max;
        VN_modelHierarchyBounding(letter, &min, &max);
        // Spacing follows the bounding box of the letter, not the advance width of the font, which
        // is used only for the space.
        pen.x += max.x + gap;
    }
    return line;
}

// The caller owns the returned copy and releases it with free. Null if the font yields no name.
char *vn_getFontNameFromFile(FILE *font)
{
    const std::string name = FontFile(font).name();
    return name.empty() ? nullptr : strdup(name.c_str());
}
