// The support of a selected model's current 2D texture: the box, cylinder or sphere from which the picture is
// projected, and the tiles of the picture on it

#include <math.h>

#include <algorithm>
#include <functional>
#include <optional>

#include "core/database/settings.h"
#include "core/geometry/bound.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "draw/icons.h"
#include "draw/overlay.h"
#include "draw/planes.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

namespace
{
// The point in space for a point of the picture, counted from its upper left corner; nothing beyond the support's end
using PointOfPicture = std::function<std::optional<VN_Vector>(float u, float v)>;

// Measures of the box, cylinder or sphere round the model. It is created with empty measures,
// which VN_txtProjectionInfo must fill before onFlat or onRound is called. The texture is held by
// reference, so it must outlive this object, and changes made to it later are seen here.
struct Support {
    const __VN_LclMap &texture;
    VN_Bound bound;
    VN_Vector size, centre;

    bool isRound() const
    {
        return texture.method == VN_T2D_CYLINDRICAL || texture.method == VN_T2D_SPHERICAL;
    }
    // `far` chooses between the two opposite faces that carry the picture: false is the face at
    // the maximum of the fixed axis, true the one at its minimum.
    VN_Vector onFlat(float u, float v, bool far) const;
    std::optional<VN_Vector> onRound(float u, float v) const;
};
} // namespace

static void drawLine(const VN_Vector &from, const VN_Vector &to)
{
    gl::move(from.x, from.y, from.z);
    gl::draw(to.x, to.y, to.z);
}

// Draws the line at(t) for t from 0 to 1, without the parts where `at` returns nothing
template <class At>
static void drawStrip(int steps, At at)
{
    // Keeps the previous point, so `at` is called once for each step. `steps` must be at least 1,
    // since it divides.
    std::optional<VN_Vector> last;
    for (int i = 0; i <= steps; ++i) {
        const std::optional<VN_Vector> next = at(float(i) / float(steps));
        // A missing point breaks the line and is not bridged. With 4 steps and nothing at t = 0.5,
        // only 0 to 0.25 and 0.75 to 1 are drawn.
        if (last && next)
            drawLine(*last, *next);
        last = next;
    }
}

// ---- The support

VN_Vector Support::onFlat(float u, float v, bool far) const
{
    // v counts downwards, so it is taken off the maximum. With xMin 2 and size.x 4, u = 0.25 gives
    // x = 3.
    const float x = bound.xMin + u * size.x, y = bound.yMax - v * size.y;
    switch (texture.method) {
    case VN_T2D_XY:
        return {x, y, far ? bound.zMin : bound.zMax};
    case VN_T2D_XZ:
        return {x, far ? bound.yMin : bound.yMax, bound.zMax - v * size.z};
    default:
        // Seen along x, the picture's u runs along z and its v still down y.
        return {far ? bound.xMin : bound.xMax, y, bound.zMin + u * size.z};
    }
}

std::optional<VN_Vector> Support::onRound(float u, float v) const
{
    constexpr float turn = 6.2831853f, rounding = 0.0001f;
    // u runs backwards round the y axis: 0 and 1 both lie on the +x side, and 0.25 gives three
    // quarters of a turn, on the -z side.
    const float radius = texture.geo.z, angle = (1 - u) * turn;
    const bool isSphere = texture.method == VN_T2D_SPHERICAL;
    // A sphere ends at its poles, with a little room for rounding. A cylinder has no such limit,
    // so its tiles may run past its ends.
    if (isSphere && (v < -rounding || v > 1 + rounding))
        return {};
    // v covers half a turn from the upper pole to the lower. With radius 2, v = 0 gives width 0
    // and v = 0.5 the full width 2 at height 0.
    const float wide = isSphere ? radius * sinf(v * turn / 2) : radius;
    // The cylinder's height comes from the bound and is not scaled. centre.y is taken off here
    // because the return adds it again.
    const float up =
        isSphere ? radius * cosf(v * turn / 2) * texture.scal.y : bound.yMax - v * size.y - centre.y;
    return centre + VN_Vector{wide * cosf(angle) * texture.scal.x, up, wide * sinf(angle) * texture.scal.z};
}

static void drawSupport(const Support &support)
{
    const VN_Vector middle = vn_txtTranslatedCentre(&support.texture, support.centre);
    // The symbol's own shift and scale must not reach the support drawn after it.
    gl::pushmatrix();
    gl::translate(middle.x, middle.y, middle.z);
    gl::scale(support.texture.geo.x, support.texture.geo.y, support.texture.geo.z);
    VN_drawCenter();
    gl::popmatrix();
    if (!support.isRound()) {
        const VN_Bound &bound = support.bound;
        const VN_Vector min = {bound.xMin, bound.yMin, bound.zMin},
                        max = {bound.xMax, bound.yMax, bound.zMax};
        return VN_drawBox(&min, &max);
    }

    const bool isSphere = support.texture.method == VN_T2D_SPHERICAL;
    // The cylinder needs few rings but more lines along it. The sphere's first and last rings
    // shrink to its poles.
    const int rings = isSphere ? 10 : 4, meridians = isSphere ? 10 : 20;
    for (int ring = 0; ring <= rings; ++ring)
        drawStrip(40, [&](float t) { return support.onRound(t, float(ring) / float(rings)); });
    // Stops before `meridians`, since u = 1 would repeat the line at u = 0. A cylinder's line is
    // straight and needs one step, a sphere's is curved.
    for (int i = 0; i < meridians; ++i)
        drawStrip(isSphere ? 20 : 1,
                  [&](float t) { return support.onRound(float(i) / float(meridians), t); });
}

// ---- The tiles

// Draws the lines between tiles, and calls drawCrossing(position) where they cross
static void drawTiles(const __VN_LclMap &texture, int steps, const PointOfPicture &pointAt,
                      const std::function<void(const VN_Vector &position)> &drawCrossing)
{
    // A repeat count of 0 is taken as 1, as the counts are divisors below.
    const int nbU = std::max<int>(texture.uRepeat, 1), nbV = std::max<int>(texture.vRepeat, 1);
    // The scale covers all repeats together: with offset 0.25, scale 0.5 and 2 repeats, the lines
    // lie at u = 0.25, 0.5 and 0.75.
    const auto u = [&](float t) { return texture.uOffset + t * texture.uScale; };
    const auto v = [&](float t) { return texture.vOffset + t * texture.vScale; };
    for (int i = 0; i <= nbU; ++i)
        drawStrip(steps, [&](float t) { return pointAt(u(float(i) / float(nbU)), v(t)); });
    for (int j = 0; j <= nbV; ++j)
        drawStrip(steps, [&](float t) { return pointAt(u(t), v(float(j) / float(nbV))); });
    // An empty drawCrossing must not be called, so it is tested before the first turn. Crossings
    // without a point are passed over.
    for (int i = 0; VN_shwPrj && drawCrossing && i <= nbU; ++i)
        for (int j = 0; j <= nbV; ++j)
            if (const std::optional<VN_Vector> crossing =
                    pointAt(u(float(i) / float(nbU)), v(float(j) / float(nbV))))
                drawCrossing(*crossing);
}

static void drawProjection(const Support &support)
{
    const __VN_LclMap &texture = support.texture;
    if (!support.isRound()) {
        // Both faces get tiles, but only the pass with `far` draws connecting lines, or each would
        // be drawn twice. Such a line keeps two coordinates and goes to the maximum of the third.
        for (const bool far : {false, true})
            drawTiles(
                texture, /*steps=*/1, [&](float u, float v) { return support.onFlat(u, v, far); },
                [&](const VN_Vector &position) {
                    if (far) // one line connects the two faces
                        drawLine(position, {texture.method == VN_T2D_YZ ? support.bound.xMax : position.x,
                                            texture.method == VN_T2D_XZ ? support.bound.yMax : position.y,
                                            texture.method == VN_T2D_XY ? support.bound.zMax : position.z});
                });
        return;
    }

    // If a picture goes round the support more than once, only its last turn is visible.
    const float lastU = texture.uOffset + texture.uScale, turns = fabsf(texture.uScale);
    const VN_Vector middle = vn_txtTranslatedCentre(&texture, support.centre);
    // Takes 20 steps for each turn begun, up to 400, so that long lines stay round: 2.5 turns give
    // 60.
    drawTiles(
        texture, 20 * std::clamp(int(ceilf(turns)), 1, 20),
        [&](float u, float v) -> std::optional<VN_Vector> {
            // With offset 0 and scale 2.5 the last u is 2.5, and only 1.5 to 2.5 is shown. The
            // absolute distance makes this work for a negative scale too, and the small excess
            // keeps the line at exactly one turn.
            return fabsf(lastU - u) > 1.0001f ? std::nullopt : support.onRound(u, v);
        },
        [&](const VN_Vector &position) {
            // On a cylinder the line leaves the axis at the height of the crossing; on a sphere
            // all lines start from the middle.
            const bool fromAxis = texture.method == VN_T2D_CYLINDRICAL;
            drawLine({middle.x, fromAxis ? position.y : middle.y, middle.z}, position);
        });
}

// ---- On the surface itself

// Returns a value from 0 to 1, or nothing beyond an open border
static std::optional<float> inside(float fraction, bool closed)
{
    constexpr float rounding = 0.0001f;
    // Wraps round: 1.25 becomes 0.25 and -0.25 becomes 0.75.
    if (closed)
        return fraction - floorf(fraction);
    if (fraction < -rounding || fraction > 1 + rounding)
        return {};
    // Brings a value such as 1.00005, let through above, back into the range.
    return std::clamp(fraction, 0.f, 1.f);
}

static void drawOnPatch(VN_Patch *patch, const __VN_LclMap &texture)
{
    int nbU, nbV, step;
    VN_splineNbSegmentStep(patch->uType, patch->uNbPoints, patch->uClosed, &nbU, &step);
    VN_splineNbSegmentStep(patch->vType, patch->vNbPoints, patch->vClosed, &nbV, &step);
    const PointOfPicture pointAt = [&](float u, float v) -> std::optional<VN_Vector> {
        // Picture and patch run in opposite directions both ways. With 4 segments along u, u =
        // 0.25 becomes 0.75 and then the patch parameter 3.
        const std::optional<float> s = inside(1 - u, patch->uClosed), t = inside(1 - v, patch->vClosed);
        VN_Vector point, tangents[2];
        // s and t are tested first because the call reads their values.
        if (!s || !t ||
            !VN_patchValueAndTangent(patch, *s * float(nbU), *t * float(nbV), &point, &tangents[0],
                                     &tangents[1]))
            return {};
        return point;
    };
    // Five steps for each segment of the longer direction; the added 1 keeps the count above zero.
    // There is no support here, so no function for crossings is given.
    drawTiles(texture, 5 * std::max(nbU, nbV) + 1, pointAt, nullptr);
}

static void drawOnNurbs(const VN_NurbsSrf &srf, const __VN_LclMap &texture)
{
    // Maps 0 to 1 onto the direction's own range: from 2 to 6, a fraction of 0.25 gives 3.
    const auto at = [](const VN_NurbsDir &dir, float fraction) {
        return dir.start + double(fraction) * (dir.end - dir.start);
    };
    const PointOfPicture pointAt = [&](float u, float v) -> std::optional<VN_Vector> {
        // Unlike on a patch, only v is reversed here.
        const std::optional<float> s = inside(u, srf.uDir.closed), t = inside(1 - v, srf.vDir.closed);
        if (!s || !t)
            return {};
        return toFloat(VN_nurbsSrfValue(&srf, at(srf.uDir, *s), at(srf.vDir, *t)));
    };
    const int spans = std::max(srf.uDir.noPoints * srf.uNoStep, srf.vDir.noPoints * srf.vNoStep);
    // The lower limit keeps drawStrip from dividing by zero, the upper one bounds the work on a
    // dense surface.
    drawTiles(texture, std::clamp(spans, 1, 1000), pointAt, nullptr);
}

// ---- All kinds

static void drawTexture(__VN_Model *model, __VN_LclMap *texture)
{
    // This method has no support: the tiles are drawn on the surface itself, and models of other
    // types show nothing.
    if (texture->method == VN_T2D_UV) {
        vn_setGlyphColour(gl::getcolor(), VN_select2WM);
        if (model->type == VN_MODELTYPE_PATCH)
            drawOnPatch(static_cast<VN_Patch *>(model->definition), *texture);
        else if (model->type == VN_MODELTYPE_NURBS_SURFACE)
            drawOnNurbs(*static_cast<const VN_NurbsSrf *>(model->definition), *texture);
        return;
    }
    // Relies on the methods from XY to SPHERICAL having consecutive values.
    if (texture->method < VN_T2D_XY || texture->method > VN_T2D_SPHERICAL)
        return;

    Support support = {*texture, {}, {}, {}};
    VN_texture2DSetDirty(texture);
    // Fills the measures that all drawing below reads.
    VN_txtProjectionInfo(model, texture, &support.bound, &support.size, &support.centre);
    vn_adjustTxtSupportCoords(texture);
    gl::pushmatrix();
    gl::multmatrix(texture->txtsup); // its rows lead to the support, so its columns lead back
    // The switch hides only the support; the tiles are drawn either way.
    if (VN_shwSup) {
        vn_setGlyphColour(gl::getcolor(), VN_select1WM);
        drawSupport(support);
    }
    vn_setGlyphColour(gl::getcolor(), VN_select2WM);
    drawProjection(support);
    gl::popmatrix();
}

void vn_textureFunc(__VN_Grafport *, __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    __VN_LclMap *texture = VN_modelGetCurrentTexture(model);
    if (!texture)
        return;
    // A named object, so it lives until the function returns, after the drawing. It is created
    // before the planes are changed.
    const vn_KeepPlanes kept;
    vn_drawIntoPlanes(VN_select7WM);
    // The texture stays that of the node's model, while type and definition are read from the
    // model handed to the callback.
    vn_drawInPlace(model, [=](__VN_Model *shown) { drawTexture(shown, texture); });
}
