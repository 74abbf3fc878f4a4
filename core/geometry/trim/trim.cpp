#include "core/geometry/trim/trim.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/loop_curves.h"
#include "core/geometry/trim/projection.h"
#include "core/geometry/trim/regions.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/genlist.h"
#include "core/system/matrix.h"
#include "core/ui/status.h"

// --- the record

static VN_Dvector toWorld(const Trim &trim, trimCoordType coord, VN_Dvector v, double w)
{
    if (coord != trimCoordCurve && coord != trimCoordSurface)
        return v;
    const auto &m = coord == trimCoordCurve ? trim.crvMatrix : trim.srfMatrix;
    const auto column = [&](int i) { return v.x * m[0][i] + v.y * m[1][i] + v.z * m[2][i] + w * m[3][i]; };
    return {column(0), column(1), column(2)};
}

void vn_nurbsTrimSetCenter(Trim *trim, trimCoordType coord, VN_DblPnt point)
{
    trim->center = toWorld(*trim, coord, point, 1.0);
}

void vn_nurbsTrimSetDirection(Trim *trim, trimCoordType coord, VN_Dvector direction)
{
    trim->direction = toWorld(*trim, coord, direction, 0.0);
}

Trim *VN_nurbsTrimCreateP(VN_NurbsSrf *srf, __VN_NurbsCrv *crv, trimOpType op, trimProjType proj,
                          trimCoordType coord, VN_DblPnt eye, VN_Dvector dir, const float srfM[4][4],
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
    VN_nurbsCrvApplyMatrix(curve, crvM, 0);
    VN_matrixCopy(srfM, trim->srfMatrix);
    VN_matrixCopy(crvM, trim->crvMatrix);
    trim->trimOp = op;
    trim->projType = proj;
    trim->surfaceOp = kind;
    trim->step = std::max(step, 1);
    vn_nurbsTrimSetCenter(trim, coord, eye);
    vn_nurbsTrimSetDirection(trim, coord, dir);
    return trim;
}

static void disposeImage(void **image)
{
    delete static_cast<CurveOrient *>(*image);
    *image = nullptr;
}

static void disposePreview(Trim *trim)
{
    if (trim->srf->curveList1 == trim->orientList)
        trim->srf->curveList1 = nullptr;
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

    const bool shown = trim->orientList && trim->srf->curveList1 == trim->orientList;
    disposePreview(trim);
    std::vector<CurveOrient> images;
    if (!vn_projectCurve(*trim, &images) || !(trim->orientList = VN_genListCreate()))
        return 0;
    for (CurveOrient &image : images)
        VN_genListInsertE(trim->orientList, new CurveOrient(std::move(image)));
    if (shown)
        vn_nurbsTrimShowPreview(trim, 1);
    return 1;
}

void vn_nurbsTrimShowPreview(Trim *trim, int show)
{
    if (trim)
        trim->srf->curveList1 = show ? trim->orientList : nullptr;
}

static std::vector<const CurveOrient *> includedImages(const Trim &trim)
{
    std::vector<const CurveOrient *> images;
    const GenListElem *elem = trim.orientList->head;
    for (int i = 0; i < trim.orientList->count; ++i, elem = elem->next)
        if (const auto *image = static_cast<const CurveOrient *>(elem->data); !image->excluded)
            images.push_back(image);
    return images;
}

// --- projecting

static vn_CurveStyle styleOf(const Trim &trim)
{
    return {trim.worldCrv->dir.order, trim.step};
}

// In the square from 0 to 1
static VN_Dpoint2D inSquare(const VN_NurbsSrf &srf, const VN_Dpoint2D &point)
{
    return {(point.u - srf.uDir.start) / (srf.uDir.end - srf.uDir.start),
            (point.v - srf.vDir.start) / (srf.vDir.end - srf.vDir.start)};
}

static bool isOnBorder(const VN_Dpoint2D &p) // of the square
{
    constexpr double SAME = 1e-6;
    return std::min({p.u, p.v, 1.0 - p.u, 1.0 - p.v}) < SAME;
}

// Small both ways, or straight along a direction of the surface and not from border to border
static bool hasArea(const VN_NurbsSrf &srf, const std::vector<VN_Dpoint2D> &points)
{
    VN_Dpoint2D low = {HUGE_VAL, HUGE_VAL}, high = {-HUGE_VAL, -HUGE_VAL};
    for (const VN_Dpoint2D &point : points) {
        const VN_Dpoint2D p = inSquare(srf, point);
        low = {std::min(low.u, p.u), std::min(low.v, p.v)};
        high = {std::max(high.u, p.u), std::max(high.v, p.v)};
    }
    constexpr double SMALL = 1e-6;
    return (high.u - low.u) * (high.v - low.v) >= SMALL || (isOnBorder(low) && isOnBorder(high));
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
        // One that begins inside the surface is taken for a loop.
        const bool closed = image.pieces.size() == 1 && !isOnBorder(inSquare(*trim.srf, piece[0]));
        __VN_NurbsCrv *curve = vn_trimCurve(piece, closed, styleOf(trim));
        if (!curve) {
            VN_nurbsCompDispose(&composite);
            return nullptr;
        }
        composite->curves[composite->count++] = curve;
    }
    return composite;
}

static int project(Trim *trim)
{
    std::vector<VN_NurbsCompCrv *> added;
    for (const CurveOrient *image : includedImages(*trim))
        if (image->pieces.size() == 1 && !hasArea(*trim->srf, image->pieces[0]))
            vn_printMessage(VN_SEVERITY_WARNING, "Ignoring projected curve with no area.");
        else if (VN_NurbsCompCrv *curve = projectedCurve(*trim, *image))
            added.push_back(curve);

    VN_NurbsSrf *srf = trim->srf;
    const size_t old = size_t(std::max(srf->noProjs, 0));
    auto **all =
        static_cast<VN_NurbsCompCrv **>(VN_calloc(unsigned(old + added.size()), sizeof(VN_NurbsCompCrv *)));
    if (!all) {
        for (VN_NurbsCompCrv *curve : added)
            VN_nurbsCompDispose(&curve);
        return added.empty();
    }
    std::copy_n(srf->projs, old, all);
    std::copy(added.begin(), added.end(), all + old);
    std::fill_n(srf->projs, old, nullptr);
    VN_nurbsSrfProjDispose(&srf);
    srf->projs = all;
    srf->noProjs = int(old + added.size());
    srf->flags |= 0x20000000;
    return 1;
}

// --- trimming

// What lies inside the projected curve
static std::vector<vn_Outline> outlinesOf(const Trim &trim, const CurveOrient &image, int source)
{
    std::vector<vn_Outline> outlines;
    for (const std::vector<VN_Dpoint2D> &piece : image.pieces) {
        vn_Outline outline = {{}, source};
        for (const VN_Dpoint2D &point : piece)
            outline.points.push_back(inSquare(*trim.srf, point));
        if (!image.closed)
            vn_closeAlongBorder(&outline.points);
        outlines.push_back(std::move(outline));
    }
    return outlines;
}

static bool crossesItself(const std::vector<vn_Outline> &outlines)
{
    constexpr double SMALL = 1e-5;
    return vn_crossedArea(outlines) > SMALL;
}

// Only those images that part the surface; of the others the user hears.
static std::vector<vn_Outline> cuttingOutlines(const Trim &trim, int source)
{
    std::vector<const CurveOrient *> images;
    const auto refuse = [](const char *fault) {
        vn_printMessage(VN_SEVERITY_WARNING, "Ignoring projected curve %s.", fault);
    };
    for (const CurveOrient *image : includedImages(trim))
        if (image->endsInside)
            refuse("that ends inside the surface");
        else if (image->closed && !hasArea(*trim.srf, image->pieces[0]))
            refuse("with no area");
        else
            images.push_back(image);

    const auto allOutlines = [&] {
        std::vector<vn_Outline> all;
        for (const CurveOrient *image : images)
            for (vn_Outline &outline : outlinesOf(trim, *image, source))
                all.push_back(std::move(outline));
        return all;
    };
    // On a ring, two images may enclose something only together. So one alone is looked at when something is wrong.
    std::vector<vn_Outline> all = allOutlines();
    if (!crossesItself(all))
        return all;
    std::erase_if(images, [&](const CurveOrient *image) {
        const bool isFault = crossesItself(outlinesOf(trim, *image, source));
        if (isFault)
            refuse("containing self intersections");
        return isFault;
    });
    return allOutlines();
}

// What the trims leave of the surface now, and how their curves were made
static std::vector<vn_Outline> currentOutlines(const VN_NurbsSrf &srf, std::vector<vn_CurveStyle> *styles)
{
    std::vector<vn_Outline> outlines;
    bool bounded = false;
    for (int i = 0; i < srf.noTrims; ++i) {
        vn_CurveStyle style = {2, 1};
        if (const VN_NurbsCompCrv *trim = srf.trims[i]) {
            vn_Outline outline = {vn_compositePoints(*trim, false), i};
            double area = 0.0;
            for (size_t k = 0, before = outline.points.size() - 1; k < outline.points.size(); before = k++) {
                outline.points[k] = inSquare(srf, outline.points[k]);
                if (k > 0)
                    area += outline.points[before].u * outline.points[k].v -
                            outline.points[k].u * outline.points[before].v;
            }
            if (!outline.points.empty())
                area += outline.points.back().u * outline.points[0].v -
                        outline.points[0].u * outline.points.back().v;
            if ((area > 0.0) != (trim->boundary != 0))
                std::reverse(outline.points.begin(), outline.points.end());
            for (int k = 0; k < trim->count; ++k)
                style = {std::max(style.order, trim->curves[k]->dir.order),
                         std::max(style.steps, trim->curves[k]->noStep)};
            outlines.push_back(std::move(outline));
            bounded = bounded || trim->boundary;
        }
        styles->push_back(style);
    }
    if (!bounded)
        outlines.push_back({{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, srf.noTrims});
    styles->push_back({2, 1});
    return outlines;
}

static bool isWholeSurface(const std::vector<vn_RegionLoop> &loops)
{
    return loops.size() == 1 && std::all_of(loops[0].sources.begin(), loops[0].sources.end(),
                                            [](int source) { return source == VN_REGION_BORDER; });
}

// Loops that nothing touched keep their curves.
static int storeLoops(VN_NurbsSrf *srf, const std::vector<vn_RegionLoop> &loops,
                      const std::vector<vn_CurveStyle> &styles)
{
    std::vector<VN_NurbsCompCrv *> trims;
    for (const vn_RegionLoop &loop : loops) {
        const bool isOld = loop.whole >= 0 && loop.whole < srf->noTrims;
        VN_NurbsCompCrv *trim = isOld ? srf->trims[loop.whole] : vn_trimLoop(*srf, loop, styles);
        if (isOld)
            srf->trims[loop.whole] = nullptr;
        if (trim)
            trims.push_back(trim);
    }

    VN_nurbsSrfTrmDispose(&srf);
    srf->autoBorder = 0;
    srf->flags |= 0x01000000 | 0x20000000 | 0x40000000;
    srf->trims =
        static_cast<VN_NurbsCompCrv **>(VN_calloc(unsigned(trims.size()), sizeof(VN_NurbsCompCrv *)));
    if (srf->trims)
        std::copy(trims.begin(), trims.end(), srf->trims);
    srf->noTrims = srf->trims ? int(trims.size()) : 0;
    return 1;
}

static int cut(Trim *trim)
{
    std::vector<vn_CurveStyle> styles;
    const std::vector<vn_Outline> kept = currentOutlines(*trim->srf, &styles);
    const std::vector<vn_Outline> inside = cuttingOutlines(*trim, int(styles.size()));
    styles.push_back(styleOf(*trim));
    if (inside.empty()) // missed, when the projection has nothing else to show
        return includedImages(*trim).empty();

    std::vector<vn_RegionLoop> loops = vn_combineRegions(kept, inside, trim->trimOp);
    if (loops.empty() && trim->trimOp == trimOpIntersection) // drawn in a hole: an island
        loops = vn_combineRegions(kept, inside, trimOpUnion);
    if (loops.empty()) {
        vn_printMessage(VN_SEVERITY_ERROR, "Nothing of the surface would be left: it stays as it is.");
        return 0;
    }
    if (isWholeSurface(loops))
        loops.clear();
    return storeLoops(trim->srf, loops, styles);
}

int VN_nurbsTrimTrim(Trim *trim)
{
    if (!trim || (!trim->orientList && !vn_nurbsTrimPreview(trim)))
        return 0;
    return trim->surfaceOp == surfaceOpProject ? project(trim) : cut(trim);
}
