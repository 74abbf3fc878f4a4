/*
 * Computes small preview pictures on the CPU, by following one ray per pixel from the origin to a
 * ball or to the wall behind it. picture() drives this: for each hit it resets the working values
 * of a private copy of the material, lets a callback apply the texture, and then shades the point.
 * The variants for a plain material, a solid texture and a flat picture differ only in that
 * callback, while a slice samples the pattern directly without rays. The resulting pixels are kept
 * by the caller and copied into a dialog area by the drawing functions at the end.
 */
#include "editor/matter/editors/ball.h"

#include <math.h>

#include <algorithm>
#include <optional>

#include "core/dialog/items.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/render/sample.h"
#include "core/system/vector_operators.h"
#include "core/tt/txt3d.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

// ---- The scene: the camera is at the origin and looks along -Z

static constexpr VN_Vector centre = {0, 0, -15}, lamp = {10, 10, 0};
// The back of the ball is at z = -20, so the wall stands 1 unit behind it.
static constexpr float radius = 5, wallZ = -21;
// Must stay above 0.35355, the tangent of the angle whose sine is 5/15, or the outline of the ball
// is cut off. With this value the ball fills about 95% of the width.
static constexpr float halfView = 0.37389f; // half the width of the view, at a distance of 1

// The vector must not be zero, since its length is a divisor.
static VN_Vector normalized(const VN_Vector &v)
{
    return v * (1 / sqrtf(dot(v, v)));
}

// Returns the nearer point where a ray from the origin meets the ball, or empty if it misses. The
// direction must have length 1. Straight ahead, along is 15 and the discriminant 225 - 225 + 25 =
// 25, so the hit is at 15 - 5 = 10, at z = -10.
static std::optional<VN_Vector> hitBall(const VN_Vector &direction)
{
    const float along = dot(direction, centre),
                discriminant = along * along - dot(centre, centre) + radius * radius;
    if (discriminant < 0)
        return {};
    return direction * (along - sqrtf(discriminant));
}

static VN_RGBA dialogColour(int red, int green, int blue)
{
    return {float(red) / 255, float(green) / 255, float(blue) / 255, 0};
}

// Returns the colour behind the camera. Reflected rays need it, since near the edge of the ball the lines of a wall
// would be finer than pixels.
static VN_RGBA sky()
{
    const VN_Fog &fog = VN_defaultControl.fog;
    return {fog.fored, fog.fogreen, fog.foblue, 0};
}

// Returns the colour for a ray that doesn't hit the ball.
static VN_RGBA surroundingColour(const VN_Vector &point, const VN_Vector &direction)
{
    // Such a ray never reaches the wall, and a z of 0 would be a divisor below. Rays straight from
    // the camera pass this test, but refracted ones may not.
    if (!(direction.z < 0))
        return sky();
    // The sine is zero every pi / 1.5389 = 2.04 units, which is the spacing of the lines. The
    // limit is the sine of 0.2, so a line reaches 0.2 / 1.5389 = 0.13 units to each side and is
    // 0.26 wide.
    constexpr float lineWidth = 0.19866933f, linesPerUnit = 1.5389282545f;
    const VN_Vector wall = point + direction * ((wallZ - point.z) / direction.z);
    const auto isLine = [](float coordinate) { return fabsf(sinf(linesPerUnit * coordinate)) <= lineWidth; };
    return isLine(wall.x) || isLine(wall.y) ? dialogColour(VN_rgbDialBackR, VN_rgbDialBackG, VN_rgbDialBackB)
                                            : dialogColour(VN_rgbDialGrayR, VN_rgbDialGrayG, VN_rgbDialGrayB);
}

// ---- Light on the ball

static void add(VN_RGBA &colour, const VN_RGBA &other, float amount)
{
    colour.red += amount * other.red;
    colour.green += amount * other.green;
    colour.blue += amount * other.blue;
}

static VN_RGBA mix(const VN_RGBA &a, const VN_RGBA &b, float fraction)
{
    VN_RGBA mixed = {};
    add(mixed, a, 1 - fraction);
    add(mixed, b, fraction);
    return mixed;
}

// Expects material.work to be set for this point already. Constant shading ignores the lamp; for
// the others the ambient term remains where the surface is turned away from it.
static VN_RGBA litColour(const __VN_Material &material, const VN_Vector &point, const VN_Vector &direction,
                         const VN_Vector &normal)
{
    const VN_MatSample &terms = material.work;
    if (material.shadingModel == VN_SHADING_CONSTANT)
        return terms.diffuse;
    VN_RGBA colour = terms.ambient;
    const VN_Vector toLamp = normalized(lamp - point);
    const float facing = dot(normal, toLamp);
    if (facing <= 0)
        return colour;
    add(colour, terms.diffuse, facing);
    // The highlight is strongest where the normal lies halfway between the lamp and the viewer.
    // The ray points away from the viewer, so subtracting it adds the direction towards him.
    const float shine = dot(normal, normalized(toLamp - direction));
    // A negative base with a fractional exponent would make powf() return NaN, hence the test of
    // shine.
    if ((material.shadingModel == VN_SHADING_PHONG || material.shadingModel == VN_SHADING_BLINN) && shine > 0)
        add(colour, terms.specular, powf(shine, material.exponent));
    return colour;
}

// Returns the direction of a refracted ray. index: refractive index relative to the medium that the ray leaves. Empty:
// total reflection.
static std::optional<VN_Vector> refracted(const VN_Vector &direction, const VN_Vector &normal, float index)
{
    // The normal must face against the ray, which makes the cosine positive. With index 1.5 and a
    // head-on ray the discriminant is 2.25 and the ray goes straight on. With index 0.667 and
    // cosine 0.5 it is 0.444 - 1 + 0.25, which is negative: total reflection.
    const float cosine = -dot(normal, direction), discriminant = index * index - 1 + cosine * cosine;
    if (discriminant <= 0)
        return {};
    return normalized(direction + normal * (cosine - sqrtf(discriminant)));
}

static VN_RGBA colourBehind(const __VN_Material &material, const VN_Vector &point, const VN_Vector &direction,
                            const VN_Vector &normal)
{
    // The sign is dropped, and the lower limit keeps the reciprocal below finite.
    const float index = std::max(fabsf(material.refraction), 0.01f);
    if (index == 1)
        return surroundingColour(point, direction);
    const std::optional<VN_Vector> inside = refracted(direction, normal, index);
    if (!inside)
        return sky();
    // The chord through a ball is twice the projection of the way to the centre on the ray. From
    // (0, 0, -10) straight back that is 2 * 5 = 10, so the ray leaves at z = -20.
    const VN_Vector exit = point + *inside * (2 * dot(centre - point, *inside));
    // The ray now meets the surface from inside, so the normal points to the centre and the index
    // is inverted. With the ball's own normal it leaves at the angle at which it entered, so the
    // fallback to the diffuse colour is rare.
    const std::optional<VN_Vector> outside = refracted(*inside, normalized(centre - exit), 1 / index);
    return outside ? surroundingColour(exit, *outside) : material.work.diffuse;
}

static VN_RGBA shade(const __VN_Material &material, const VN_Vector &point, const VN_Vector &direction,
                     const VN_Vector &normal)
{
    constexpr float leastVisible = 0.01f;
    VN_RGBA colour = litColour(material, point, direction, normal);
    const float mirror = material.work.reflect, clear = 1 - material.work.opacity;
    // Reflection is mixed in first and transparency after it, so the latter weakens both. With
    // reflect 0.5 and opacity 0.25, the lit colour and the sky each keep 0.125 and the view behind
    // gets 0.75. Shares up to 1% are skipped, which also saves the refraction.
    if (mirror > leastVisible)
        colour = mix(colour, sky(), std::min(mirror, 1.0f));
    if (clear > leastVisible)
        colour = mix(colour, colourBehind(material, point, direction, normal), std::min(clear, 1.0f));
    return colour;
}

// ---- The picture

static uint32_t packed(const VN_RGBA &colour)
{
    // Values outside 0 to 1 are clamped, and NaN becomes 0 because it fails the comparison. Red
    // goes into the lowest byte: red 1, green 0.5 and blue 0 give 0xff007fff.
    const auto byte = [](float value) { return value > 0 ? uint32_t(255 * std::min(value, 1.0f)) : 0; };
    return 0xff000000 | byte(colour.blue) << 16 | byte(colour.green) << 8 | byte(colour.red);
}

// Sets the values of the material as the renderer does before textures are applied.
static void setTerms(__VN_Material &material)
{
    const VN_RenControl &scene = VN_defaultControl;
    const VN_RGBA &ambient = material.ambient;
    material.work.ambient = {ambient.red * scene.ambiencr, ambient.green * scene.ambiencg,
                             ambient.blue * scene.ambiencb, 0};
    material.work.diffuse = material.diffuse;
    material.work.specular = material.specular;
    material.work.reflect = material.reflect;
    material.work.opacity = 1 - material.transp;
}

static float meanAmbience()
{
    const VN_RenControl &scene = VN_defaultControl;
    return (scene.ambiencr + scene.ambiencg + scene.ambiencb) / 3;
}

// Renders the ball. texture(column, row, point, &normal) changes the values of the material at a point.
template <class Texture>
static vn_BallPicture picture(__VN_Material &material, int size, const Texture &texture)
{
    vn_BallPicture pixels;
    pixels.reserve(size_t(size) * size_t(size));
    // Rays go through the middle of each pixel, hence the 0.5. Row 0 has the most negative y, so
    // the lowest row comes first in the result.
    const float step = 2 * halfView / float(size);
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            const VN_Vector direction = normalized(
                {(float(column) + 0.5f) * step - halfView, (float(row) + 0.5f) * step - halfView, -1});
            const std::optional<VN_Vector> hit = hitBall(direction);
            if (!hit) {
                pixels.push_back(packed(surroundingColour({0, 0, 0}, direction)));
                continue;
            }
            VN_Vector normal = normalized(*hit - centre);
            // Must run for every pixel, since the texture changes these values in place and its
            // effect would otherwise carry over to the next one. Shading has to come last.
            setTerms(material);
            texture(column, row, *hit, &normal);
            pixels.push_back(packed(shade(material, *hit, direction, normal)));
        }
    return pixels;
}

vn_BallPicture vn_ballOfMaterial(const __VN_Material &material, int size)
{
    // A copy, since rendering writes to the working values and the caller's material must stay as
    // it is.
    __VN_Material shown = material;
    return picture(shown, size, [](int, int, const VN_Vector &, VN_Vector *) {});
}

vn_BallPicture vn_ballOfTexture(const __VN_Material &material, const __VN_Texture3D &texture, int size)
{
    __VN_Material shown = material;
    __VN_Texture3D solid = texture;
    // Done on the copy before it is attached, so that the amounts are ready when the first pixel
    // calls VN_renderTxt3d().
    vn_setRenderAmounts(&solid, meanAmbience());
    shown.texture3D = &solid;
    return picture(shown, size, [&](int, int, const VN_Vector &point, VN_Vector *normal) {
        VN_renderTxt3d(&shown, point, normal);
    });
}

vn_BallPicture vn_sliceOfTexture(const __VN_Texture3D &texture, char axis, int size)
{
    vn_BallPicture pixels;
    pixels.reserve(size_t(size) * size_t(size));
    const float step = 10 / float(size), half = 5;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            const float along = (float(column) + 0.5f) * step - half, up = (float(row) + 0.5f) * step - half;
            // Along z the plane is z = 5 with x to the right; along x it is x = 5 with -z to the
            // right, as seen from outside. At size 10 a step is 1 unit, and the first column lies
            // at -4.5.
            const float point[] = {axis == 'x' ? half : along, up, axis == 'x' ? -along : half};
            // Stays black if the texture has no pattern.
            VN_RGBA colour = {};
            if (texture.txt3d)
                VN_ttApplyTxt3d(texture.txt3d, point, &colour);
            pixels.push_back(packed(colour));
        }
    return pixels;
}

static VN_RGBAI texel(uint32_t pixel)
{
    const float r = float(pixel & 0xff), g = float(pixel >> 8 & 0xff), b = float(pixel >> 16 & 0xff);
    const auto [darkest, brightest] = std::minmax({r, g, b});
    // The channels keep the range 0 to 255. The last value is the mean of the darkest and the
    // brightest channel, so 200, 100, 50 gives 125.
    return {r, g, b, float(pixel >> 24), (darkest + brightest) / 2};
}

vn_BallPicture vn_ballOfTexture(const __VN_Material &material, const __VN_LclMap &texture, int width,
                                int height, const uint32_t *pixels, int size)
{
    __VN_Material shown = material;
    __VN_LclMap flat = texture;
    vn_setRenderAmounts(&flat, meanAmbience());
    // Only every second texel is used, which halves the picture, and it is centred. With size 100
    // and width 80, left is 30: column 30 reads texel 0 and column 69 reads texel 78. Outside the
    // picture the plain material remains, and a width or height of 0 means that pixels is never
    // read.
    const int left = (size - width / 2) / 2, low = (size - height / 2) / 2;
    return picture(shown, size, [&](int column, int row, const VN_Vector &, VN_Vector *) {
        const int x = 2 * (column - left), y = 2 * (row - low);
        if (x >= 0 && x < width && y >= 0 && y < height)
            VN_renderTxt2d(&shown, &flat, texel(pixels[int64_t(y) * width + x]));
    });
}

// ---- Drawing

int vn_ballSize(const __VN_Dialog *dialog, int item)
{
    const VN_Scroll *area = vn_dialogItem(dialog, item);
    // From x1 + 1 to x2 - 1 there are x2 - x1 - 1 pixels inside the frame. A missing or tiny area
    // still gives 1, so callers can divide by the size.
    return area ? std::max(std::min(area->x2 - area->x1, area->y2 - area->y1) - 1, 1) : 1;
}

void vn_ballDraw(__VN_Dialog *dialog, int item, const vn_BallPicture &picture)
{
    const VN_Scroll *area = vn_dialogItem(dialog, item);
    if (!area || !vn_isOpen(dialog))
        return;
    const vn_DialogDrawing drawing(area);
    int left = 0, low = 0;
    gl::getorigin(&left, &low);
    // The picture is square, so its side follows from the number of pixels. lrectwrite() counts
    // from the corner of the window, so the window's origin is subtracted.
    const int size = int(sqrtf(float(picture.size()))), x = area->x1 + 1 - left, y = area->y1 + 1 - low;
    gl::lrectwrite(x, y, x + size - 1, y + size - 1, picture.data());
}

void vn_ballHide(__VN_Dialog *dialog, int item)
{
    const VN_Scroll *area = vn_dialogItem(dialog, item);
    if (!area || !vn_isOpen(dialog))
        return;
    const vn_DialogDrawing drawing(area);
    vn_dialogFill(VN_dialogLight, area->x1 + 1, area->y1 + 1, area->x2 - 1, area->y2 - 1);
}
