/*
 * Projects a curve onto a surface and uses the images either to cut the surface or to add
 * projected curves to it. A Trim record holds the surface, a copy of the curve in world space and
 * the settings; the preview fills its orientList with images, and vn_nurbsTrimNext makes the
 * preview if there is none yet. For a cut, the outlines of the images are combined with those of
 * the present trims, and the resulting loops replace the trims. Lines given in (u, v) skip the
 * record and the projection, but are made into the same kind of images and take the same path
 * through cut.
 */
#include "core/geometry/trim/trim.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <utility>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/geometry/trim/projection.h"
#include "core/geometry/trim/surface_trims.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/genlist.h"
#include "core/system/matrix.h"
#include "core/system/status.h"

// --- the record

static VN_Dvector toWorld(const Trim &trim, trimCoordType coord, VN_Dvector v, double w)
{
    if (coord != trimCoordCurve && coord != trimCoordSurface)
        return v;
    const auto &m = coord == trimCoordCurve ? trim.crvMatrix : trim.srfMatrix;
    // Vectors are rows, so the fourth row of the matrix is the translation, and w tells whether it
    // counts. If the matrix only moves by (5, 0, 0), the point (1, 2, 3) with w = 1 becomes (6, 2,
    // 3), while a direction with w = 0 stays (1, 2, 3).
    const auto column = [&](int i) { return v.x * m[0][i] + v.y * m[1][i] + v.z * m[2][i] + w * m[3][i]; };
    return {column(0), column(1), column(2)};
}

// An existing preview stays as it was. It has to be made again before the new center affects a
// cut, since vn_nurbsTrimNext reuses the images it finds.
void vn_nurbsTrimSetCenter(Trim *trim, trimCoordType coord, VN_DblPnt point)
{
    trim->center = toWorld(*trim, coord, point, 1.0);
}

void vn_nurbsTrimSetDirection(Trim *trim, trimCoordType coord, VN_Dvector direction)
{
    trim->direction = toWorld(*trim, coord, direction, 0.0);
}

// The record owns its copy of the curve but only refers to the surface, which must outlive it.
// Returns null if the surface is missing or something can't be allocated.
Trim *VN_nurbsTrimCreateP(VN_NurbsSrf *srf, __VN_NurbsCrv *crv, trimOpType op, trimProjType proj,
                          trimCoordType coord, VN_DblPnt center, VN_Dvector dir, const float srfM[4][4],
                          const float crvM[4][4], int step, surfaceOpType kind)
{
    auto *trim = static_cast<Trim *>(VN_calloc(1, sizeof(Trim)));
    __VN_NurbsCrv *curve = VN_nurbsCrvCopy(crv);
    if (!trim || !curve || !srf) {
        free(trim);
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }

    trim->srf = trim->shape = srf;
    trim->worldCrv = curve;
    VN_nurbsCrvApplyMatrix(curve, crvM);
    // Both matrices have to be in the record before the center and the direction are set, because
    // toWorld reads them there.
    VN_matrixCopy(srfM, trim->srfMatrix);
    VN_matrixCopy(crvM, trim->crvMatrix);
    trim->trimOp = op;
    trim->projType = proj;
    trim->surfaceOp = kind;
    trim->step = std::max(step, 1);
    vn_nurbsTrimSetCenter(trim, coord, center);
    vn_nurbsTrimSetDirection(trim, coord, dir);
    return trim;
}

static void disposeImage(void **image)
{
    // The images were made with new, unlike the record itself, which comes from VN_calloc and is
    // released with free.
    delete static_cast<CurveOrient *>(*image);
    *image = nullptr;
}

static void disposePreview(Trim *trim)
{
    // The shape may be showing this very list, and would be left with a dangling pointer. Another
    // list that it shows isn't touched.
    if (trim->shape->curveList1 == trim->orientList)
        trim->shape->curveList1 = nullptr;
    VN_genListDestroy(&trim->orientList, disposeImage);
}

void VN_nurbsTrimDestroy(Trim **trim)
{
    if (!trim || !*trim)
        return;

    disposePreview(*trim);
    VN_nurbsCrvDispose(&(*trim)->worldCrv);
    free(*trim);
    *trim = nullptr;
}

// --- the preview

int vn_nurbsTrimPreview(Trim *trim)
{
    if (!trim)
        return 0;

    // This must be found out before disposePreview, which takes the list off the shape. The new
    // list is then shown only if the old one was; after a failure there is no preview at all.
    const bool shown = trim->orientList && trim->shape->curveList1 == trim->orientList;
    disposePreview(trim);
    std::vector<CurveOrient> images;
    if (!vn_projectCurve(*trim, &images) || !(trim->orientList = VN_genListCreate()))
        return 0;
    for (CurveOrient &image : images)
        VN_genListInsertE(trim->orientList, new CurveOrient(std::move(image)));
    if (shown)
        vn_nurbsTrimShowPreview(trim, /*show=*/1);
    return 1;
}

void vn_nurbsTrimShowPreview(Trim *trim, int show)
{
    if (trim)
        trim->shape->curveList1 = show ? trim->orientList : nullptr;
}

// The pointers lead into the preview, so they are valid only until it is made again or the record
// is destroyed.
static std::vector<const CurveOrient *> includedImages(const Trim &trim)
{
    std::vector<const CurveOrient *> images;
    const GenListElem *elem = trim.orientList->head;
    for (int i = 0; i < trim.orientList->count; ++i, elem = elem->next)
        if (const auto *image = static_cast<const CurveOrient *>(elem->data); !image->excluded)
            images.push_back(image);
    return images;
}

// --- projection onto the surface

static vn_CurveStyle styleOf(const Trim &trim)
{
    return {trim.worldCrv->dir.order, trim.step};
}

// Returns the smallest area of a cut, as a part of the unit square. On surfaces with many spans, smaller holes are
// possible
static double smallestCut(const VN_NurbsSrf &srf)
{
    // The limit is an area in (u, v), so it is divided by the area of the parameter range: for 10
    // by 10, the result is a hundredth of vn_smallestRegion. A range below 1 counts as 1, which
    // keeps the limit from growing on small ranges.
    const double range = (srf.uDir.end - srf.uDir.start) * (srf.vDir.end - srf.vDir.start);
    return vn_smallestRegion / std::max(range, 1.0);
}

// Returns false for an image that is tiny, or that runs straight along a direction of the surface, but not from border
// to border
static bool hasArea(const VN_NurbsSrf &srf, const std::vector<VN_Dpoint2D> &points)
{
    VN_Dpoint2D low = {HUGE_VAL, HUGE_VAL}, high = {-HUGE_VAL, -HUGE_VAL};
    for (const VN_Dpoint2D &point : points) {
        const VN_Dpoint2D p = vn_toUnitSquare(srf, point);
        low = {std::min(low.u, p.u), std::min(low.v, p.v)};
        high = {std::max(high.u, p.u), std::max(high.v, p.v)};
    }
    // The area is that of the bounding box, not of the image itself. A line at v = 0.5 has a box
    // of height 0: from u = 0.2 to 0.8 it is refused, but from 0 to 1 both corners are on the
    // border and it passes, since it divides the surface.
    return (high.u - low.u) * (high.v - low.v) >= smallestCut(srf) ||
           (vn_isOnBorder(low) && vn_isOnBorder(high));
}

// Removes repeated points. They occur where the image turns back or leaves the surface, since lines are very close
// there.
static std::vector<VN_Dpoint2D> withoutRepeats(const VN_NurbsSrf &srf, const std::vector<VN_Dpoint2D> &points)
{
    std::vector<VN_Dpoint2D> kept;
    for (const VN_Dpoint2D &point : points) {
        constexpr double SAME = 1e-6;
        const VN_Dpoint2D p = vn_toUnitSquare(srf, point),
                          last = vn_toUnitSquare(srf, kept.empty() ? point : kept.back());
        // The distance is taken from the last point that was kept, not from the one before, so
        // many tiny steps still add up to a new point. There must be at least one point; if all
        // coincide, one remains, and projectedCurve skips such a piece.
        if (kept.empty() || std::fabs(p.u - last.u) + std::fabs(p.v - last.v) > SAME)
            kept.push_back(point);
    }
    kept.back() = points.back(); // exactly on the border
    return kept;
}

static VN_NurbsCompCrv *projectedCurve(const Trim &trim, const CurveOrient &image)
{
    auto *composite = static_cast<VN_NurbsCompCrv *>(VN_calloc(1, sizeof(VN_NurbsCompCrv)));
    if (composite)
        composite->curves =
            static_cast<__VN_NurbsCrv **>(VN_calloc(unsigned(image.pieces.size()), sizeof(__VN_NurbsCrv *)));
    if (!composite || !composite->curves) {
        free(composite);
        return nullptr;
    }

    for (const std::vector<VN_Dpoint2D> &piece : image.pieces) {
        const std::vector<VN_Dpoint2D> points = withoutRepeats(*trim.srf, piece);
        if (points.size() < 2)
            continue;
        // An image in one piece that doesn't start at the border is a loop.
        const bool closed = image.pieces.size() == 1 && !vn_isOnBorder(vn_toUnitSquare(*trim.srf, points[0]));
        // The count grows only with curves that were really made, so they are without gaps at the
        // front of the array, which has room for one per piece.
        if (__VN_NurbsCrv *curve = vn_styledCurve(points, closed, styleOf(trim), "projected curve"))
            composite->curves[composite->count++] = curve;
    }
    if (composite->count == 0)
        VN_nurbsCompDispose(&composite);
    return composite;
}

static bool project(Trim *trim)
{
    std::vector<VN_NurbsCompCrv *> added;
    for (const CurveOrient *image : includedImages(*trim))
        if (image->pieces.size() == 1 && !hasArea(*trim->srf, image->pieces[0]))
            vn_printMessage(VN_SEVERITY_WARNING, "Ignoring projected curve with no area.");
        else if (VN_NurbsCompCrv *curve = projectedCurve(*trim, *image))
            added.push_back(curve);

    VN_NurbsSrf *srf = trim->srf;
    const size_t old = size_t(std::max(srf->noProjs, 0));
    auto **projs =
        static_cast<VN_NurbsCompCrv **>(VN_calloc(unsigned(old + added.size()), sizeof(VN_NurbsCompCrv *)));
    // Nothing has been moved yet, so the surface is unchanged. With no curve to add, this isn't a
    // failure, as the size asked for may have been 0.
    if (!projs) {
        for (VN_NurbsCompCrv *curve : added)
            VN_nurbsCompDispose(&curve);
        return added.empty();
    }
    std::copy_n(srf->projs, old, projs);
    std::copy(added.begin(), added.end(), projs + old);
    // The new array has taken over the old curves. Without the nulls, they would be disposed of
    // together with the old array.
    std::fill_n(srf->projs, old, nullptr);
    VN_nurbsSrfProjDispose(&srf);
    srf->projs = projs;
    srf->noProjs = int(old + added.size());
    srf->flags |= VN_NURBS_STALE;
    return true;
}

// --- trimming

// Returns the inside of the projected curve
static std::vector<vn_Outline> outlinesOf(const VN_NurbsSrf &srf, const CurveOrient &image, int source)
{
    std::vector<vn_Outline> outlines;
    for (const std::vector<VN_Dpoint2D> &piece : image.pieces) {
        // An image that crosses a seam or the border can have several pieces. They become separate
        // outlines with the same source, marked as open unless the image is closed.
        outlines.push_back({{}, source, !image.closed});
        for (const VN_Dpoint2D &point : piece)
            outlines.back().points.push_back(vn_toUnitSquare(srf, point));
    }
    return outlines;
}

static bool crossesItself(const std::vector<vn_Outline> &outlines)
{
    constexpr double SMALL = 1e-5;
    return vn_crossedArea(outlines) > SMALL;
}

// Returns the outlines of the images that cut the surface. For each of the others, a message is shown.
static std::vector<vn_Outline> cuttingOutlines(const VN_NurbsSrf &srf,
                                               const std::vector<const CurveOrient *> &images, int source)
{
    std::vector<const CurveOrient *> cutting;
    const auto refuse = [](const char *fault) {
        vn_printMessage(VN_SEVERITY_WARNING, "Ignoring projected curve %s.", fault);
    };
    for (const CurveOrient *image : images)
        if (image->endsInside)
            refuse("that ends inside the surface");
        else if (image->closed && !hasArea(srf, image->pieces[0]))
            refuse("with no area");
        else
            cutting.push_back(image);

    // Reads the list at the time of the call, so the second call below leaves out the images
    // refused in between.
    const auto allOutlines = [&] {
        std::vector<vn_Outline> all;
        for (const CurveOrient *image : cutting)
            for (vn_Outline &outline : outlinesOf(srf, *image, source))
                all.push_back(std::move(outline));
        return all;
    };
    // On a tube, an outline may need two images, so single images are tested only if all together are invalid.
    std::vector<vn_Outline> all = allOutlines();
    if (!crossesItself(all))
        return all;
    // Only images that cross themselves are dropped here. Those that merely cross one another
    // stay, and are left to vn_combineRegions.
    std::erase_if(cutting, [&](const CurveOrient *image) {
        const bool isFault = crossesItself(outlinesOf(srf, *image, source));
        if (isFault)
            refuse("containing self intersections");
        return isFault;
    });
    return allOutlines();
}

static bool cut(VN_NurbsSrf *srf, const std::vector<const CurveOrient *> &images, vn_CurveStyle style,
                trimOpType operation, vn_KnownOutlines *known = nullptr)
{
    std::vector<vn_CurveStyle> styles;
    const std::vector<vn_Outline> kept = vn_surfaceOutlines(*srf, &styles, known);
    // The source number is the index that the style of the cut gets in the next line, so this must
    // come before push_back. With two trims, styles 0 and 1 are theirs, 2 is for the border, and
    // the cut gets 3.
    const std::vector<vn_Outline> inside = cuttingOutlines(*srf, images, int(styles.size()));
    styles.push_back(style);
    if (inside.empty()) // done if the curve missed the surface, failed if all images were refused
        return images.empty();

    const double smallest = smallestCut(*srf);
    std::vector<vn_RegionLoop> loops = vn_combineRegions(kept, inside, operation, smallest);
    if (loops.empty() && operation == trimOpIntersection) // the curve lies in a hole, and becomes an island
        loops = vn_combineRegions(kept, inside, trimOpUnion, smallest);
    if (loops.empty()) {
        vn_printMessage(VN_SEVERITY_ERROR, "Nothing would be left of the surface: it stays.");
        return false;
    }
    return vn_replaceTrims(srf, loops, styles);
}

using Points = std::vector<VN_Dpoint2D>;

static std::vector<CurveOrient> imagesOf(const VN_NurbsSrf &srf, const std::vector<Points> &lines)
{
    std::vector<CurveOrient> images;
    for (const Points &line : lines) {
        // Fewer than three points can't enclose anything. If no line is left, cut gets no images,
        // and reports success without changing the surface.
        if (line.size() < 3)
            continue;
        images.push_back({.pieces = {{line[0]}}});
        // Runs one step past the end to return to the first point: for four points, 1, 2, 3 and 0
        // are added. vn_joinEnds then tells whether the image is closed.
        for (size_t i = 1; i <= line.size(); ++i)
            vn_addAcrossSeams(srf, line[i % line.size()], &images.back().pieces);
        images.back().closed = vn_joinEnds(&images.back().pieces);
    }
    return images;
}

bool vn_nurbsTrimByLines(VN_NurbsSrf *srf, const std::vector<Points> &lines, trimOpType operation)
{
    const std::vector<CurveOrient> images = imagesOf(*srf, lines);
    std::vector<const CurveOrient *> imagePointers;
    // The addresses are taken only now that the vector is complete, as growing it would move the
    // images.
    for (const CurveOrient &image : images)
        imagePointers.push_back(&image);
    return cut(srf, imagePointers, vn_linearStyle(), operation);
}

// --- trimming by lines in (u, v)

// Returns the shorter way between two parameters, over the seam if necessary
static double stepAlong(const VN_NurbsDir &dir, double from, double to)
{
    const double range = dir.end - dir.start, step = to - from;
    // With a closed range from 0 to 1, going from 0.9 to 0.1 is a step of -0.8. That is more than
    // half the range, so it becomes -0.8 + 1 = 0.2, forward over the seam.
    return dir.closed && std::fabs(step) > range / 2 ? step - std::copysign(range, step) : step;
}

// Returns the points without the last one, which repeats the first, oriented so that the surrounded area is on the left
static Points pointsOf(const VN_NurbsSrf &srf, const VN_trimLine &line)
{
    constexpr double SAME = 1e-5;
    Points points = vn_linePoints(line);

    double area = 0;
    VN_Dpoint2D position = {0, 0};
    for (size_t i = 0; i < points.size(); ++i) {
        const VN_Dpoint2D &from = points[i], &to = points[(i + 1) % points.size()];
        const double u = stepAlong(srf.uDir, from.u, to.u), v = stepAlong(srf.vDir, from.v, to.v);
        // Adds up twice the signed area, following the line from its first point without jumps at
        // the seams. For a unit square run counterclockwise, the four terms are 0, 1, 1 and 0.
        // Only the sign is used.
        area += position.u * v - position.v * u;
        position = {position.u + u, position.v + v};
    }
    // A line around a tube ends a whole range away from its start, though at the same place. It
    // encloses no area in the plane, so the sign would mean nothing, and the line keeps its
    // direction.
    const bool returnsToStart =
        std::fabs(position.u) < SAME && std::fabs(position.v) < SAME; // else it goes around the surface
    if (returnsToStart && area < 0)
        std::reverse(points.begin(), points.end());
    return points;
}

static bool crossEachOther(const VN_NurbsSrf &srf, const std::vector<Points> &lines)
{
    std::vector<vn_Outline> outlines;
    for (const CurveOrient &image : imagesOf(srf, lines))
        for (vn_Outline &outline : outlinesOf(srf, image, /*source=*/0))
            outlines.push_back(std::move(outline));
    return crossesItself(outlines);
}

// Returns 0 on success and 1 on failure, the reverse of vn_nurbsTrimByLines. Null entries among
// the lines are skipped.
int vn_intersectTrimLines(VN_TrimStatus *status)
{
    if (!status || !status->srf || !status->lines)
        return 1;

    VN_NurbsSrf *srf = status->srf;
    std::vector<Points> lines;
    for (int i = 0; i < std::clamp(status->numLines, 0, vn_mostTrimLines); ++i)
        if (status->lines[i])
            lines.push_back(pointsOf(*srf, *status->lines[i]));
    const trimOpType operation = status->dir ? trimOpIntersection : trimOpHole;
    // Lines that don't cross are applied in a single cut. A line that crosses itself also leads to
    // the slower way below.
    if (!crossEachOther(*srf, lines))
        return !vn_nurbsTrimByLines(srf, lines, operation);

    // The lines are applied one after the other to a copy, since a later one may be refused.
    VN_NurbsSrf *trimmed = VN_nurbsSrfCopy(srf);
    bool isDone = trimmed != nullptr;
    // Stops at the first line that fails. The surface itself hasn't been touched by then, so
    // either all lines take effect or none.
    for (size_t i = 0; isDone && i < lines.size(); ++i)
        isDone = vn_nurbsTrimByLines(trimmed, {lines[i]}, operation);
    if (isDone) {
        VN_nurbsSrfTrmDispose(&srf);
        // The trims change owner. The copy is left with none, so disposing of it below doesn't
        // release those that the surface now uses.
        srf->trims = std::exchange(trimmed->trims, nullptr);
        srf->noTrims = std::exchange(trimmed->noTrims, 0);
        srf->autoBorder = trimmed->autoBorder;
        srf->flags = trimmed->flags;
    }
    VN_nurbsSrfDispose(&trimmed);
    return !isDone;
}

bool vn_nurbsTrimNext(Trim *trim, vn_KnownOutlines *known)
{
    if (!trim || (!trim->orientList && !vn_nurbsTrimPreview(trim)))
        return false;
    // The known outlines matter only for a cut; a projection adds curves without looking at the
    // trims.
    return trim->surfaceOp == surfaceOpProject
               ? project(trim)
               : cut(trim->srf, includedImages(*trim), styleOf(*trim), trim->trimOp, known);
}

int VN_nurbsTrimTrim(Trim *trim)
{
    return vn_nurbsTrimNext(trim, /*known=*/nullptr);
}
