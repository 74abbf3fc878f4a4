// Control points as small squares that have the same size in any view: they are letters of a font.

#include <algorithm>
#include <array>
#include <math.h>
#include <vector>

#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/geometry/spline_types.h"
#include "core/model/control_points.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/parallel.h"
#include "draw/colours.h"
#include "draw/geometry.h"
#include "draw/overlay.h"
#include "draw/overlay/parts.h"
#include "platform/gl/gl.h"
#include "platform/gl/point_arrays.h"
#include "platform/gl/text_position.h"

int32_t VN_mdlDragPoint;
__VN_GrafNode *VN_mdlGrafnode;
int32_t VN_patchDelPoint, VN_patchDirection, VN_patchRow = -1, VN_patchRow2 = -1, VN_patchRow3 = -1;

namespace
{
// The values are the letters of the font that Marks defines. They start at 1, since a 0 would end
// the string that draw passes to charstr.
enum Mark : char { POINT = 1, HANDLE, BIG_POINT, SMALL_POINT, DOT };

// Makes the font of marks current for as long as an object lives, then restores the one before.
// Drawing a single letter needs a living object although the functions are static. The reduction
// is shared by all objects, so a second one made in between would reset it for the first.
class Marks
{
  public:
    Marks() : fontBefore(gl::getfont())
    {
        static constexpr int MARKS = 999, HEIGHT = 9;
        // The first number of a letter is its first row in raster, the next two its width and
        // height, then come the offsets that centre it. Letters and raster have to change
        // together: 5 + 5 + 9 + 3 + 1 rows make the 23 that defrasterfont is told.
        static constexpr gl::Fontchar letters[] = {{0, 0, 0, 0, 0, 0},    {0, 5, 5, -2, -2, 5},
                                                   {5, 5, 5, -2, -2, 5},  {10, 9, 9, -4, -4, 9},
                                                   {19, 3, 3, -1, -1, 3}, {22, 1, 1, 0, 0, 1}};
        static constexpr short full5 = short(0xF800), ends5 = short(0x8800), full9 = short(0xFF80),
                               full3 = short(0xE000), full1 = short(0x8000);
        static constexpr short raster[] = {full5, full5, full5, full5, full5, full5, ends5, ends5,
                                           ends5, full5, full9, full9, full9, full9, full9, full9,
                                           full9, full9, full9, full3, full3, full3, full1};
        gl::defrasterfont(MARKS, HEIGHT, 6, letters, 23, raster);
        gl::font(MARKS);
        // The reduction outlives the objects, so without this a model would inherit that of the
        // one drawn before.
        reduction = 0;
    }
    ~Marks() { gl::font(fontBefore); }
    Marks(const Marks &) = delete;

    // Depth-cued views can't colour letters.
    static bool canBeSeen() { return VN_currentDisplayType != VN_DISPLAY_DEPTH; }

    // Reduces the marks if points lie close together, since touching marks would hide the surface.
    static void fit(float pixelsApart)
    {
        // 3 pixels apart gives 2, the smallest marks; 5 gives 1; 7 or more leaves full size.
        constexpr float touching = 7, crowded = 4;
        reduction = pixelsApart < crowded ? 2 : pixelsApart < touching ? 1 : 0;
    }

    // Draws the marks of many points at once, in the present colour
    static void draw(const vn_PointRun &run, Mark mark)
    {
        // Reads three floats at the start of each element and steps by the run's stride, so it
        // needs runs with float positions in front. drawMeshPoints uses it for whole meshes.
        gl::drawsquares({reinterpret_cast<const float *>(run.first), size_t(run.count), run.stride},
                        pixelsOf(mark));
    }
    static void draw(std::vector<std::array<float, 3>> &&points, Mark mark)
    {
        gl::drawsquares(std::move(points), pixelsOf(mark));
    }

    static void draw(const VN_Vector &at, Mark mark)
    {
        static constexpr Mark smaller[][3] = {{POINT, SMALL_POINT, DOT}, {BIG_POINT, POINT, SMALL_POINT}};
        // Handles have no smaller form and stay as they are. With reduction 1 a BIG_POINT is drawn
        // as a POINT, and a POINT as a SMALL_POINT.
        if (mark == POINT || mark == BIG_POINT)
            mark = smaller[mark == BIG_POINT][reduction];
        const char text[2] = {mark, 0};
        gl::cmov(at.x, at.y, at.z);
        gl::charstr(text);
    }

  private:
    static int pixelsOf(Mark mark)
    {
        // The sides in pixels equal those of the letters in smaller, so a point drawn alone
        // matches one drawn in a batch.
        static constexpr int sides[][3] = {{5, 3, 1}, {9, 5, 3}};
        return sides[mark == BIG_POINT][reduction];
    }

    static inline int reduction = 0;
    const int fontBefore;
};
} // namespace

float vn_pixelsApart(const __VN_Model *model)
{
    struct ShownPoint {
        int x = 0, y = 0;
        bool isSeen = false;
    };
    const auto shownPointOf = [](const VN_Vector &point) {
        ShownPoint shownPoint;
        // Moving the text position lets the graphics library project the point with the present
        // matrix; reading it back gives pixels.
        gl::cmov(point.x, point.y, point.z);
        shownPoint.isSeen = gl::textPosition(&shownPoint.x, &shownPoint.y);
        return shownPoint;
    };

    constexpr int MOST = 200;
    std::vector<float> distances;
    vn_PointRun run;
    // MOST limits the work twice. A run of 1000 points is sampled at step 1000 / 200 + 1 = 6,
    // which gives 167 pairs of neighbours, and the inner loop also stops once 200 distances are
    // gathered. A short run has step 1, so its pairs are taken in turn.
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int index = 1, step = run.count / MOST + 1; index < run.count && distances.size() < MOST;
             index += step) {
            const ShownPoint a = shownPointOf(vn_readPosition(run, index - 1)),
                             b = shownPointOf(vn_readPosition(run, index));
            if (a.isSeen && b.isSeen)
                distances.push_back(hypotf(float(a.x - b.x), float(a.y - b.y)));
        }
    // Far above the limits in fit, so the marks keep their full size.
    if (distances.empty())
        return 1000;
    const auto middle = distances.begin() + ptrdiff_t(distances.size() / 2);
    // Puts the median in place without sorting the rest. Of 2, 3, 8 and 9 it is 8, the upper of
    // the two in the middle.
    std::nth_element(distances.begin(), middle, distances.end());
    return *middle;
}

static bool isDragging(const __VN_GrafNode &node)
{
    return VN_mdlDragPoint && &node == VN_mdlGrafnode;
}

// Whether the point is in the row that a command lets the user pick
static bool isInPickedRow(const __VN_GrafNode &node, const __VN_Model *model, int point)
{
    if (model->type == VN_MODELTYPE_PATCH && VN_patchDelPoint && &node == VN_mdlGrafnode) {
        const int across = static_cast<const VN_Patch *>(model->definition)->vNbPoints;
        // With 4 points across, point 9 is in row 1 for direction 0 and in row 2 for direction 1.
        // A row variable that is -1 matches no point.
        const int row = VN_patchDirection ? point / across : point % across;
        return row == VN_patchRow || row == VN_patchRow2 || row == VN_patchRow3;
    }
    if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition);
        const int across = surface->uDir.noPoints;
        // Here a set direction takes the remainder, the opposite of the patch above: with 5 points
        // in u, point 13 is in row 3 if pickDirection is set and in row 2 if not.
        return surface->showPickedRow &&
               surface->pickedRow == (surface->pickDirection ? point % across : point / across);
    }
    return false;
}

static bool isSkin(const __VN_Model *model)
{
    return model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_GLOBAL ||
           model->envRole == VN_ENV_FLEXIBLE;
}

static void drawUnselectedPoint(const VN_Vector &position, bool tagged)
{
    // A tagged point whose flag is off falls back to the ordinary mark, if ordinary points are
    // shown.
    if (tagged && VN_shwTagUns)
        Marks::draw(position, BIG_POINT);
    else if (VN_shwPntUns)
        Marks::draw(position, POINT);
}

static void drawSelectedPoint(const VN_Vector &position, bool tagged)
{
    if (tagged && VN_shwTag) {
        VN_winColour(VN_select2WM);
        Marks::draw(position, BIG_POINT);
    } else if (VN_shwPnt) {
        VN_winColour(VN_select1WM);
        Marks::draw(position, POINT);
    }
}

// Has the colour of the joint with the largest weight
static void drawSkinPoint(__VN_Model *model, int point, const VN_Vector &position, bool tagged)
{
    // The big mark comes first and the joint's colour goes over it, 5 pixels on 9 at full size, so
    // a tagged point shows both. With a colour of 0 or less there is no second mark.
    if (tagged) {
        VN_winColour(VN_select2WM);
        Marks::draw(position, BIG_POINT);
    }
    if (const int colour = VN_envelopVrtColGet(model, point); colour > 0) {
        VN_winColour(colour);
        Marks::draw(position, POINT);
    }
}

static void highlightPoint(const VN_Vector &position)
{
    VN_winColour(VN_select3WM);
    Marks::draw(position, BIG_POINT);
}

// ---- Bezier handles

// Handles that don't mirror each other have a different colour.
static int handleColour(const VN_SplineKey &key)
{
    switch (key.constraint) {
    case VN_HANDLES_FREE:
        return VN_select4WM;
    case VN_HANDLES_ALIGNED:
        return VN_select6WM;
    default:
        return VN_select1WM;
    }
}

static void drawHandleLines(const VN_Spline &spline, bool selected)
{
    for (int i = 0; i < spline.nbKey; ++i) {
        const VN_SplineKey &key = spline.keys[i];
        if (selected)
            VN_winColour(handleColour(key));
        gl::bgnline();
        for (const VN_Vector *point : {&key.inHandle, &key.position, &key.outHandle})
            gl::v3f(&point->x);
        gl::endline();
    }
}

static void drawHandleMarks(const VN_Spline &spline, bool selected)
{
    for (int i = 0; i < spline.nbKey; ++i) {
        const VN_SplineKey &key = spline.keys[i];
        if (selected)
            VN_winColour(handleColour(key));
        for (const VN_Vector *handle : {&key.inHandle, &key.outHandle})
            Marks::draw(*handle, HANDLE);
    }
}

// ---- Points

// The outer keys of an open curve may follow their neighbours; the user can't edit such keys.
static int phantomsOf(const __VN_Model *model)
{
    const auto *spline =
        model->type == VN_MODELTYPE_SPLINE ? static_cast<const VN_Spline *>(model->definition) : nullptr;
    // The count applies to each end: of 6 keys on such a curve, numbers 1 to 4 are shown.
    return spline && spline->phantom && !spline->closed ? 1 : 0;
}

// A mesh may have a million points, so points with the same mark are drawn together, the tagged ones last.
static void drawMeshPoints(VN_Mesh *mesh, const vn_PointRun &run, bool selected)
{
    const bool showsTags = selected ? VN_shwTag : VN_shwTagUns,
               showsPoints = selected ? VN_shwPnt : VN_shwPntUns;
    // Null if tags aren't shown; tagged then stays empty and the last call below gets no points.
    const vn_Numbers numbers = showsTags ? vn_meshTaggedVertices(mesh) : nullptr;
    const bool areAllTagged = numbers && int(numbers->size()) == run.count;
    std::vector<std::array<float, 3>> tagged;
    if (numbers && !areAllTagged) {
        tagged.resize(numbers->size());
        // The vector has its final size beforehand and each i writes its own element, so the
        // threads need no lock.
        VN_parallelFor(int64_t(numbers->size()), 1 << 14, [&](int64_t first, int64_t last) {
            for (auto i = size_t(first); i < size_t(last); ++i) {
                const VN_Vector &at = mesh->vertices[(*numbers)[i]].position;
                tagged[i] = {at.x, at.y, at.z};
            }
        });
    }
    if (selected)
        VN_winColour(VN_select1WM);
    if (showsPoints)
        Marks::draw(run, POINT);
    if (selected)
        VN_winColour(VN_select2WM);
    areAllTagged ? Marks::draw(run, BIG_POINT) : Marks::draw(std::move(tagged), BIG_POINT);
}

void vn_drawPoints(const __VN_GrafNode &node, __VN_Model *model)
{
    const bool selected = node.selected, dragging = selected && isDragging(node);
    const bool asSkin = selected && VN_shwAss && isSkin(model);
    // A selected NURBS surface gets through with the flags off, since it may have a picked row to
    // highlight; the same goes for VN_patchDelPoint and for dragging.
    const bool wanted = selected ? VN_shwPnt || VN_shwTag || VN_shwAss || dragging || VN_patchDelPoint ||
                                       model->type == VN_MODELTYPE_NURBS_SURFACE
                                 : VN_shwPntUns || VN_shwTagUns;
    if (!wanted || !Marks::canBeSeen())
        return;

    const bool withHandles = selected ? VN_shwLin && VN_shwPnt : VN_shwLinUns && VN_shwPntUns;
    const int phantoms = phantomsOf(model);
    const Marks marks;
    // Distances are sampled just for selected nodes in shaded views. This has to follow the
    // constructor, which resets the reduction.
    if (VN_currentDisplayType == VN_DISPLAY_SHADE && selected)
        Marks::fit(vn_pixelsApart(model));
    vn_PointRun run;
    // number runs on through the runs while index restarts: after a run of 4 points, index 2 of
    // the next is number 6. Skin colours, picked rows and the dragged point are looked up by
    // number.
    for (int i = 0, number = 0; vn_pointRun(model->definition, model->type, i, &run); ++i) {
        const VN_Spline *spline = vn_splineOfRun(model->definition, model->type, i);
        if (model->type == VN_MODELTYPE_MESH && !dragging && !asSkin) {
            drawMeshPoints(static_cast<VN_Mesh *>(model->definition), run, selected);
            continue;
        }
        // VN_mdlPnt counts three places to a key of a spline: 7 / 3 gives key 2. -1 equals no
        // number, so no point counts as dragged.
        const int dragged = !dragging ? -1 : spline ? VN_mdlPnt / 3 : VN_mdlPnt;
        for (int index = 0; index < run.count; ++index, ++number) {
            // number still advances for a key that is left out, since the loop's header counts it.
            if (index < phantoms || index >= run.count - phantoms)
                continue;
            const VN_Vector point = vn_readPosition(run, index);
            const bool tagged = vn_isTagged(run, index);
            if (!selected)
                drawUnselectedPoint(point, tagged);
            else if (asSkin)
                drawSkinPoint(model, number, point, tagged);
            else
                drawSelectedPoint(point, tagged);
            // Comes after the ordinary mark, so the highlight covers it. While dragging, points of
            // rational runs that carry VN_NURBSPT_MOVING are highlighted too, so more than the
            // dragged point can light up.
            if (selected &&
                (number == dragged || isInPickedRow(node, model, number) ||
                 (dragging && run.rational && vn_readPoint(run, index).flags & VN_NURBSPT_MOVING)))
                highlightPoint(point);
        }
        if (withHandles && spline && spline->type == VN_SPLINETYPE_BEZIER)
            drawHandleMarks(*spline, selected);
    }
}

void vn_drawPoints(const __VN_GrafNode &node, const VN_Lattice &lattice)
{
    const bool selected = node.selected, dragging = selected && isDragging(node);
    const bool wanted = selected ? VN_shwPnt || VN_shwTag || dragging : VN_shwPntUns || VN_shwTagUns;
    if (!wanted || !Marks::canBeSeen())
        return;

    const Marks marks;
    const int count = int(lattice.nx) * lattice.ny * lattice.nz;
    for (int i = 0; i < count; ++i) {
        (selected ? drawSelectedPoint : drawUnselectedPoint)(lattice.points[i],
                                                             lattice.flags[i] & VN_POINT_TAGGED);
        if (dragging && i == VN_mdlPnt)
            highlightPoint(lattice.points[i]);
    }
}

void vn_drawPickedParameter(const __VN_Model *model)
{
    const auto *curve = static_cast<const __VN_NurbsCrv *>(model->definition);
    // Written as a negated range test, so a pickParam that is not a number is refused as well as
    // one outside the curve.
    if (!Marks::canBeSeen() || !curve->highlighted ||
        !(curve->pickParam >= curve->dir.start && curve->pickParam <= curve->dir.end))
        return;

    const Marks marks;
    const VN_Dvector position = VN_nurbsCrvValue(curve, curve->pickParam);
    Marks::draw({float(position.x), float(position.y), float(position.z)}, BIG_POINT);
}

// ---- Hulls

static void drawThrough(const vn_PointRun &run, int phantoms, bool closed)
{
    (closed ? gl::bgnclosedline : gl::bgnline)();
    // Leaves out the phantom keys at both ends. A closed line has none, because phantomsOf gives 0
    // for a closed spline.
    for (int i = phantoms; i < run.count - phantoms; ++i) {
        const VN_Vector point = vn_readPosition(run, i);
        gl::v3f(&point.x);
    }
    (closed ? gl::endclosedline : gl::endline)();
}

static bool isClosed(const __VN_Model *model)
{
    switch (model->type) {
    case VN_MODELTYPE_SPLINE:
        return static_cast<const VN_Spline *>(model->definition)->closed;
    case VN_MODELTYPE_NURBS_CURVE:
        return static_cast<const __VN_NurbsCrv *>(model->definition)->dir.closed;
    default:
        return true; // the contours of a face close
    }
}

void vn_drawHull(__VN_Model *model, bool selected)
{
    if (model->type == VN_MODELTYPE_PATCH)
        return VN_patchDrawControlMesh(static_cast<VN_Patch *>(model->definition));
    if (model->type == VN_MODELTYPE_NURBS_SURFACE)
        return VN_nurbsSrfDrawControlMesh(static_cast<VN_NurbsSrf *>(model->definition));
    if (model->type == VN_MODELTYPE_MESH)
        return; // a mesh's edges are its hull

    vn_PointRun run;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i) {
        const VN_Spline *spline = vn_splineOfRun(model->definition, model->type, i);
        // A Bezier spline shows its handles instead of a polygon through the keys.
        if (spline && spline->type == VN_SPLINETYPE_BEZIER)
            drawHandleLines(*spline, selected);
        else
            drawThrough(run, phantomsOf(model), isClosed(model));
    }
}
