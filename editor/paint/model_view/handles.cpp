// Handles: the corners of polygons at their texture coordinates, drawn over the picture view. They can be moved if the
// texture uses the mesh's own coordinates.

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_seam.h"
#include "editor/paint/clips.h"
#include "editor/paint/model_view/parts.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "platform/gl/gl.h"

namespace
{
// Draws polygon outlines over the picture and lets the user tag and move their corners. Frame
// converts between texture coordinates and picture pixels, while onScreen() and pointerInPicture()
// convert between those and the screen. Tagging, transforming and dragging reach the corners
// through eachHandle(), which visits just those that may be changed. Both kinds of move go through
// HandleMove, which remembers the old coordinates once and writes each step into the mesh. Tags
// are undone with the model's history, moves with that of the clip.
struct Point {
    float x, y;
};

// Converts between texture coordinates and pixels of the current clip's picture, counted from its lower left corner.
class Frame
{
  public:
    // Needs a current clip with a texture, so callers check canShowHandles() first. It describes
    // the clip that is current at this moment and must not outlive its texture.
    Frame() : texture(*vn_paintSession->clip->texture), cropped(vn_paintCroppedArea(*vn_paintSession->clip))
    {
        // Gives the part of the coordinate range that one copy of the picture covers: scale 1 with
        // 2 repeats gives 0.5, so u = 0.5 is already the picture's right edge. A repeat count of 0
        // counts as 1.
        uScale = nonZero(texture.uScale) / float(std::max<int>(texture.uRepeat, 1));
        vScale = nonZero(texture.vScale) / float(std::max<int>(texture.vRepeat, 1));
    }

    // Finds the same pixel as the renderer: v goes up in meshes, but down in textures.
    Point toPicture(Point position) const
    {
        // For scale 1, no offsets and an area of 200 by 100 pixels from (0, 0), the position
        // (0.25, 0.75) gives column 0.25 and row 0.25, thus the pixel position (50, 75).
        float column = (position.x - texture.uOffset) / uScale,
              row = (1 - position.y - texture.vOffset) / vScale;
        // Swapping follows the scaling, so that each scale and offset still applies to its own
        // coordinate.
        if (texture.uvSwap)
            std::swap(column, row);
        // Rows count down from the top edge, which is at y1 + 1 because y1 is the last row inside.
        return {float(cropped.x0) + column * float(cropped.width()),
                float(cropped.y1 + 1) - row * float(cropped.height())};
    }

    Point toTexture(Point pixel) const
    {
        // Undoes toPicture() in reverse order, swap before scale and offset. In the example there,
        // (50, 75) gives 0.25 and 0.25 and then (0.25, 0.75) again. Both must be changed together,
        // or handles would drift during a move.
        float u = (pixel.x - float(cropped.x0)) / float(cropped.width()),
              v = (float(cropped.y1 + 1) - pixel.y) / float(cropped.height());
        if (texture.uvSwap)
            std::swap(u, v);
        return {u * uScale + texture.uOffset, 1 - (v * vScale + texture.vOffset)};
    }

    // Converts coordinates of a projection. Where a projection has a seam, its coordinates also cover a second copy of
    // the picture, as in VN_txtApplyTransform().
    Point ofProjection(Point position) const
    {
        // With a seam, scale 1 gives 2 copies and scale 2 gives 1.
        const float copies = vn_textureHasSeam(texture) ? 3 - texture.uScale : 1;
        if (texture.uvSwap) // u goes down in the picture
            return {float(cropped.x0) + position.x * float(cropped.width() * texture.vRepeat),
                    float(cropped.y1 + 1) -
                        (1 - position.y) * copies * float(cropped.height() * texture.uRepeat)};
        // In an area 200 pixels wide with one repeat and 2 copies, u = 0.5 lies 200 pixels to the
        // right of x0, where the second copy starts. Here v goes up from the lower edge without
        // being flipped.
        return {float(cropped.x0) + position.x * copies * float(cropped.width() * texture.uRepeat),
                float(cropped.y0) + position.y * float(cropped.height() * texture.vRepeat)};
    }

  private:
    // toPicture() divides by the scale, so zero is replaced with a tiny value.
    static float nonZero(float scale) { return scale ? scale : 1e-5f; }

    const __VN_LclMap &texture;
    const vn_PaintArea cropped;
    float uScale, vScale;
};
} // namespace

// Outlines are also drawn for highlighted polygons and for projections, but only corners that pass
// this test can be tagged or moved.
static bool hasHandles(const vn_ViewPoly &polygon)
{
    return polygon.isSelected && polygon.ownsCoordinates && vn_paintPolygonShowsClip(polygon);
}

// Visits the corners of one polygon directly after each other. vn_paintUVHandleDrag relies on this
// order.
template <class Visit>
static void eachHandle(const Visit &visit)
{
    for (vn_ViewPoly &polygon : vn_viewpolys)
        if (hasHandles(polygon))
            for (vn_ViewVertex &vertex : polygon.vertices)
                visit(vertex);
}

// The pointers lead into vn_viewpolys and are valid only until its polygons are read again.
static std::vector<vn_ViewVertex *> taggedHandles()
{
    std::vector<vn_ViewVertex *> tagged;
    eachHandle([&tagged](vn_ViewVertex &vertex) {
        if (vertex.isTagged)
            tagged.push_back(&vertex);
    });
    return tagged;
}

// ---- Between picture and screen, in fractions of a pixel

static Point onScreen(Point pixel)
{
    // Only the picture's origin is taken from vn_paintToScreen; the rest is computed in floating
    // point to keep fractions. With the origin at 100 and zoom 4, the position 2.5 is at 110.
    const auto [x, y] = vn_paintToScreen(0, 0);
    return {float(x) + pixel.x * float(vn_paintView.zoom), float(y) + pixel.y * float(vn_paintView.zoom)};
}

static Point pointerInPicture()
{
    // The added half aims at the middle of the screen pixel. With the origin at 100 and zoom 4, a
    // pointer at 109 gives 9.5 / 4 = 2.375.
    const auto [x, y] = vn_paintToScreen(0, 0);
    return {(float(gl::getvaluator(VN_coordx) - x) + 0.5f) / float(vn_paintView.zoom),
            (float(gl::getvaluator(VN_coordy) - y) + 0.5f) / float(vn_paintView.zoom)};
}

// ---- Drawing

static void drawHandle(Point position, bool isTagged)
{
    // The size is in screen pixels, so handles don't grow with the zoom. Tagged ones are filled
    // and 6 wide, others are frames 4 wide.
    const float half = isTagged ? 3 : 2;
    (isTagged ? gl::rectf : gl::rect)(position.x - half, position.y - half, position.x + half,
                                      position.y + half);
}

static void drawLoops(const vn_ViewPoly &polygon, const std::vector<Point> &corners)
{
    gl::setlinestyle(polygon.isSelected ? 0 : 1);
    gl::bgnclosedline();
    for (size_t i = 0; i < corners.size(); ++i) {
        // Reads two floats from this address, so Point must keep x and y next to each other and in
        // this order.
        gl::v2f(&corners[i].x);
        // A hole needs a closed line of its own, or an edge would join it to the outer loop. After
        // the last corner no new line is begun.
        if (polygon.vertices[i].endsLoop && i + 1 < corners.size()) {
            gl::endclosedline();
            gl::bgnclosedline();
        }
    }
    gl::endclosedline();
    gl::setlinestyle(0);
}

static bool canShowHandles()
{
    const vn_PaintClip *clip = vn_paintSession->clip;
    // Also false for models that aren't meshes, as they have no polygons in vn_viewpolys.
    return !vn_viewpolys.empty() && clip && clip->texture && clip->picture;
}

static bool showsCentre()
{
    switch (vn_paintSession->heldMode) {
    case VN_KEYMODE_ROTATION:
    case VN_KEYMODE_SCALE:
    case VN_KEYMODE_TRANSLATION:
    case VN_KEYMODE_TAG:
        return true;
    default:
        return false;
    }
}

// Draws lines through the centre of rotation, across the whole view.
static void drawCentre(const Frame &frame)
{
    // The centre is stored in texture coordinates, so it stays at its place in the picture when
    // the view is zoomed or scrolled.
    const auto [x, y] = onScreen(frame.toPicture({vn_paintSession->centre[0], vn_paintSession->centre[1]}));
    const VN_Irect view = vn_paintViewArea();
    gl::rectf(std::floor(x), float(view.ymin), std::floor(x), float(view.ymax));
    gl::rectf(float(view.xmin), std::floor(y), float(view.xmax), std::floor(y));
}

void vn_paintUVOutlinesDraw()
{
    if (!canShowHandles())
        return;

    vn_refreshCoordinates();
    const Frame frame;
    vn_paintDrawMode(VN_PAINT_DRAW_OVERLAY);
    for (const vn_ViewPoly &polygon : vn_viewpolys) {
        if ((!polygon.isSelected && !polygon.isHighlighted) || !vn_paintPolygonShowsClip(polygon))
            continue;
        std::vector<Point> corners;
        // Coordinates of a projection need their own conversion, as they relate differently to
        // repeats and seams.
        for (const vn_ViewVertex &vertex : polygon.vertices)
            corners.push_back(onScreen(polygon.ownsCoordinates ? frame.toPicture({vertex.u, vertex.v})
                                                               : frame.ofProjection({vertex.u, vertex.v})));
        drawLoops(polygon, corners);
        if (hasHandles(polygon))
            for (size_t i = 0; i < corners.size(); ++i)
                drawHandle(corners[i], polygon.vertices[i].isTagged);
    }
    if (showsCentre())
        drawCentre(frame);
    vn_paintDrawMode(VN_PAINT_DRAW_PICTURE);
}

static void showMoved()
{
    vn_paintOverlaysRedraw();
    // Without updatesModel the 3D view lags behind during a drag. The callers redraw it once the
    // button is released.
    if (vn_paintSession->updatesModel)
        vn_paintElemDraw();
}

// ---- The centre of rotation and scaling

static void centreOnTagged()
{
    const std::vector<vn_ViewVertex *> tagged = taggedHandles();
    // Without tagged handles the old centre stays, which also avoids a division by zero.
    if (tagged.empty())
        return;
    Point sum = {0, 0};
    // Each corner counts, even where several coincide: two at u = 0 and one at 0.9 give 0.3, not
    // 0.45.
    for (const vn_ViewVertex *vertex : tagged)
        sum = {sum.x + vertex->u, sum.y + vertex->v};
    vn_paintSession->centre[0] = sum.x / float(tagged.size());
    vn_paintSession->centre[1] = sum.y / float(tagged.size());
}

void vn_paintCentrePosition(int button)
{
    if (!canShowHandles() || button != VN_buttonMiddle)
        return;
    const Frame frame;
    float *centre = vn_paintSession->centre;
    // The centre moves by the pointer's way since the press and doesn't jump to the pointer.
    const Point from = frame.toTexture(pointerInPicture()), start = {centre[0], centre[1]};
    while (vn_stillHeld(button)) {
        const Point position = frame.toTexture(pointerInPicture());
        const Point moved = {start.x + position.x - from.x, start.y + position.y - from.y};
        if (moved.x == centre[0] && moved.y == centre[1])
            continue;
        centre[0] = moved.x;
        centre[1] = moved.y;
        vn_paintOverlaysRedraw();
    }
}

void vn_paintCentreReset(int button)
{
    if (!canShowHandles() || button != VN_buttonRight)
        return;
    centreOnTagged();
    vn_paintOverlaysRedraw();
    // Waits for the release, so that one press resets the centre just once.
    while (vn_stillHeld(button))
        ;
}

// ---- Tags

// Lets the user drag a rectangle until the button is released. Drawing a rubber box again removes it.
static vn_PaintArea dragBox(int button)
{
    const auto [x, y] = vn_paintPixelAtPointer();
    vn_PaintArea box = {x, y, x, y};
    vn_paintRubberBox(box);
    while (vn_stillHeld(button)) {
        const auto [nowX, nowY] = vn_paintPixelAtPointer();
        // Without this test the box would be erased and drawn again on every pass, even while the
        // pointer rests.
        if (nowX == box.x1 && nowY == box.y1)
            continue;
        vn_paintRubberBox(box);
        box.x1 = nowX;
        box.y1 = nowY;
        vn_paintRubberBox(box);
    }
    vn_paintRubberBox(box);
    // A drag to the left or down leaves x1 or y1 below the start, but the test in
    // vn_paintTagHandles needs ascending corners.
    return box.ordered();
}

void vn_paintTagHandles()
{
    if (!canShowHandles() || vn_paintSession->previewsVertices)
        return;
    // The button is settled before the drag, as it decides both when the drag ends and what
    // happens to the tags.
    const int button = vn_buttonHeld(VN_buttonRight)    ? VN_buttonRight
                       : vn_buttonHeld(VN_buttonMiddle) ? VN_buttonMiddle
                                                        : VN_buttonLeft;
    const vn_PaintArea box = dragBox(button);

    const Frame frame;
    VN_UndoList &history = vn_paintSession->modelHistory;
    VN_startRemember(&history);
    bool isAny = false;
    eachHandle([&](vn_ViewVertex &vertex) {
        const auto [x, y] = frame.toPicture({vertex.u, vertex.v});
        // The box includes its last pixels, hence the added 1: from 3 to 5 it reaches from 3.0 to
        // 6.0. A click without motion covers one pixel.
        const bool isInside =
            x >= float(box.x0) && x <= float(box.x1 + 1) && y >= float(box.y0) && y <= float(box.y1 + 1);
        // Left tags, middle removes the tag and right toggles it. Handles that already have the
        // wanted state are not remembered.
        const bool isTagged = button == VN_buttonLeft || (button == VN_buttonRight && !vertex.isTagged);
        if (!isInside || vertex.isTagged == isTagged)
            return;
        vn_rememberTag(vertex);
        vertex.isTagged = isTagged;
        isAny = true;
    });
    // If no tag changed, the undo step is dropped and the centre stays where the user put it.
    if (!isAny)
        return VN_abortRemember(&history);
    VN_stopRemember(&history);
    centreOnTagged();
    vn_paintTaggedBuild();
    vn_paintOverlaysRedraw();
    vn_paintElemDraw();
}

// ---- Moves

namespace
{
// Moves handles. Each step of a move starts from their original positions.
class HandleMove
{
  public:
    explicit HandleMove(std::vector<vn_ViewVertex *> which) : vertices(std::move(which))
    {
        // Reads the member, because the parameter was already moved into it. The starts have the
        // same order as the vertices and are matched by index.
        for (const vn_ViewVertex *vertex : vertices)
            starts.push_back({vertex->u, vertex->v});
    }

    // Moves each handle to place(original position).
    template <class Place>
    void move(const Place &place)
    {
        // True only on the first call. All old coordinates are remembered before one is changed,
        // so the whole drag is one undo step, and a press without motion leaves none.
        if (!std::exchange(hasMoved, true)) {
            VN_startRemember(&vn_paintSession->clip->history);
            for (const vn_ViewVertex *vertex : vertices)
                vn_rememberCoordinates(*vertex);
            VN_stopRemember(&vn_paintSession->clip->history);
        }
        for (size_t i = 0; i < vertices.size(); ++i) {
            // Starting from the original position keeps rounding errors from adding up over a long
            // drag.
            const Point position = place(starts[i]);
            vertices[i]->u = position.x;
            vertices[i]->v = position.y;
            vn_paintWriteVertex(*vertices[i]);
        }
        showMoved();
    }

    // Tells the caller whether a final redraw of the 3D view is needed.
    bool hasMoved = false;

  private:
    const std::vector<vn_ViewVertex *> vertices;
    std::vector<Point> starts;
};
} // namespace

// Turns counterclockwise for positive angles, as y goes up: (1, 0) turned by a quarter about (0,
// 0) becomes (0, 1).
static Point turned(Point position, Point centre, float angle)
{
    const float x = position.x - centre.x, y = position.y - centre.y, c = std::cos(angle),
                s = std::sin(angle);
    return {centre.x + x * c - y * s, centre.y + x * s + y * c};
}

void vn_paintTransformHandles()
{
    if (!canShowHandles())
        return;
    const vn_PaintTool tool = vn_paintSession->tool;
    const Frame frame;
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    // Centre and starting point are taken once and stay fixed during the drag, since each step is
    // computed from the start.
    const Point centre = {vn_paintSession->centre[0], vn_paintSession->centre[1]},
                centrePixel = frame.toPicture(centre), from = pointerInPicture();
    const auto angleOf = [&](Point pixel) {
        // The angle jumps where it passes half a turn, but that does no harm: from 170 to -170
        // degrees the difference is -340, which turns like 20.
        return std::atan2(pixel.y - centrePixel.y, pixel.x - centrePixel.x);
    };

    HandleMove handles(taggedHandles());
    Point last = from;
    while (vn_stillHeld(VN_buttonLeft)) {
        vn_paintShowPosition();
        const Point position = pointerInPicture(), by = {position.x - from.x, position.y - from.y};
        if (position.x == last.x && position.y == last.y)
            continue;
        last = position;
        // Computed in picture pixels, so that a rotation keeps shapes whatever the texture's scaling is.
        const float wider = 1 + by.x / float(picture.width), higher = 1 + by.y / float(picture.height),
                    angle = angleOf(position) - angleOf(from);
        // Dragging right by the picture's width makes wider 2 and doubles distances from the
        // centre; the same way to the left makes it 0, and going further mirrors the handles.
        // Tools other than rotation and scaling just add the pointer's way.
        handles.move([&](Point start) {
            const Point pixel = frame.toPicture(start);
            return frame.toTexture(tool == VN_PAINT_ROTATE ? turned(pixel, centrePixel, angle)
                                   : tool == VN_PAINT_SCALE
                                       ? Point{centrePixel.x + (pixel.x - centrePixel.x) * wider,
                                               centrePixel.y + (pixel.y - centrePixel.y) * higher}
                                       : Point{pixel.x + by.x, pixel.y + by.y});
        });
    }
    if (handles.hasMoved)
        vn_paintElemDraw();
}

// Returns the pointer's position in the picture, snapped to the grid if that is on, and limited to the visible part.
static Point snappedPointer()
{
    Point position = pointerInPicture();
    if (vn_paintSnaps()) {
        const auto [x, y] = vn_paintSnapPointer();
        // The half puts the position in the middle of the snapped pixel.
        position = {float(x) + 0.5f, float(y) + 0.5f};
    }
    const VN_Irect view = vn_paintViewArea();
    const auto [left, low] = vn_paintToPicture(view.xmin, view.ymin);
    const auto [right, top] = vn_paintToPicture(view.xmax, view.ymax);
    // The added 1 includes the whole last pixel at the right and top edges.
    return {std::clamp(position.x, float(left), float(right + 1)),
            std::clamp(position.y, float(low), float(top + 1))};
}

// Moves one corner of each polygon below the pointer, so that connected corners stay together.
void vn_paintUVHandleDrag(int button)
{
    constexpr float NEAR = 4.5f; // screen pixels

    if (!canShowHandles())
        return;
    const Frame frame;
    const Point from = pointerInPicture();
    // Makes the reach independent of the zoom: at zoom 4 it is 1.125 picture pixels.
    const float reach = NEAR / float(vn_paintView.zoom);
    std::vector<vn_ViewVertex *> picked;
    eachHandle([&](vn_ViewVertex &vertex) {
        const auto [x, y] = frame.toPicture({vertex.u, vertex.v});
        const bool isNear = std::fabs(x - from.x) <= reach && std::fabs(y - from.y) <= reach;
        // Comparing with the last picked corner is enough, because a polygon's corners come in one
        // run. If several are within reach, the first one is taken, not the nearest.
        if (isNear && (picked.empty() || picked.back()->polygon != vertex.polygon))
            picked.push_back(&vertex);
    });
    if (picked.empty())
        return;

    HandleMove handles(std::move(picked));
    Point last = from;
    while (vn_stillHeld(button)) {
        vn_paintShowPosition();
        const Point position = snappedPointer();
        // With the grid on, the position changes only from one grid point to the next, so most
        // small motions end here.
        if (position.x == last.x && position.y == last.y)
            continue;
        last = position;
        handles.move([&](Point start) {
            const Point pixel = frame.toPicture(start);
            return frame.toTexture({pixel.x + position.x - from.x, pixel.y + position.y - from.y});
        });
    }
    if (handles.hasMoved)
        vn_paintElemDraw();
}

// ---- Converting textures without handles

void vn_paintUVConvertCommand()
{
    vn_PaintClip *clip = vn_paintSession->clip;
    const __VN_Model *model = vn_paintSession->model;
    // The conversion asks the user, so it comes last and runs only if the cheaper tests pass. It
    // returns false if the dialog is cancelled, and the views then stay as they are.
    if (vn_viewpolys.empty() || !model || !clip->texture || clip->texture->method == VN_T2D_UV ||
        !vn_paintConvertToUVMapping(clip->texture))
        return;
    vn_paintClipTexture3D(*clip);
    vn_paintElemDraw();
}
