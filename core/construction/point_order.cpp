/*
 * Changes the order of the points of splines, patches, NURBS curves and NURBS surfaces. It builds
 * an order, which lists the old index for each new place, and copies the point arrays through it
 * from a separate source into the geometry. vn_shiftStart and VN_modelShift both end in shift(),
 * which also adapts knots, trims and projected curves and then updates the dependent data.
 * vn_shapesRenumberPoints does the same for the other shapes of a model with a table, which is the
 * inverse of an order: it lists the new place for each old index.
 */
#include "core/construction/point_order.h"

#include <string.h>

#include <utility>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/geometry/trim/seam_move.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"

// While this is null, VN_modelShift with `fromCurrent` 0 changes nothing.
void *vn_shiftSource = nullptr;

namespace
{
struct Column { // an array with an entry for each point
    void *first;
    size_t size;
};

// Point (a, b) has the index a * nbInner + b; a curve has one row. The shifts are numbers of points.
struct Grid {
    // With 3 rows of 4 points, point (2, 1) has the index 2 * 4 + 1 = 9.
    int nbOuter, nbInner;
    // They may be negative or larger than the number of points, as turned() wraps them.
    int shiftOuter, shiftInner;
};
} // namespace

// The columns of a type come in a fixed order, so column k of the source belongs to column k of
// the target. An empty result means that the type has no points to reorder, and the callers that
// take a model stop there.
static std::vector<Column> columnsOf(VN_ModelType type, void *geometry)
{
    switch (type) {
    case VN_MODELTYPE_SPLINE:
        return {{static_cast<VN_Spline *>(geometry)->keys, sizeof(VN_SplineKey)}};
    case VN_MODELTYPE_PATCH: {
        const auto *patch = static_cast<VN_Patch *>(geometry);
        return {{patch->points, sizeof *patch->points}, {patch->pointFlags, sizeof *patch->pointFlags}};
    }
    case VN_MODELTYPE_NURBS_CURVE:
        return {{static_cast<__VN_NurbsCrv *>(geometry)->points, sizeof(VN_NurbsPoint)}};
    case VN_MODELTYPE_NURBS_SURFACE:
        return {{static_cast<VN_NurbsSrf *>(geometry)->points, sizeof(VN_NurbsPoint)}};
    default:
        return {};
    }
}

// Point i of `to` becomes point order[i] of `from`.
static void copyReordered(VN_ModelType type, void *from, void *to, const std::vector<int> &order)
{
    // `from` and `to` must not share their arrays: a point that is overwritten may still be needed
    // for a later place. A column that is null on either side is skipped.
    const std::vector<Column> source = columnsOf(type, from), target = columnsOf(type, to);
    for (size_t k = 0; k < source.size(); ++k)
        for (size_t i = 0; source[k].first && target[k].first && i < order.size(); ++i)
            memcpy(static_cast<char *>(target[k].first) + i * target[k].size,
                   static_cast<char *>(source[k].first) + size_t(order[i]) * source[k].size, source[k].size);
}

// Updates the data that depend on the places of the points.
static void updateMovedPoints(VN_ModelType type, void *geometry)
{
    if (type == VN_MODELTYPE_SPLINE) {
        VN_splineTouch(static_cast<VN_Spline *>(geometry));
    } else if (type == VN_MODELTYPE_PATCH) {
        VN_patchComputeSurface(static_cast<VN_Patch *>(geometry));
    } else if (type == VN_MODELTYPE_NURBS_CURVE) {
        auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        curve->flags |= VN_NURBS_CHANGED;
        VN_nurbsCrvAnimUpdate(curve);
    } else if (type == VN_MODELTYPE_NURBS_SURFACE) {
        auto *surface = static_cast<VN_NurbsSrf *>(geometry);
        surface->flags |= VN_NURBS_CHANGED;
        VN_nurbsSrfDisposeLines(surface);
    }
}

// ---- Shifting the start

static int turned(int index, int by, int count)
{
    // by % count can be negative, so count is added before the last remainder. For index 1, by -3
    // and count 5 this gives (1 - 3 + 5) % 5 = 3. The sum has 64 bits and can't overflow. count
    // must be above 0; the loops of turnedOrder don't get here with an empty grid.
    return int((int64_t(index) + by % count + count) % count);
}

// A positive shift makes a later point the first one: 5 points shifted by 2 give the order 2, 3,
// 4, 0, 1. Rows and columns turn independently.
static std::vector<int> turnedOrder(const Grid &grid)
{
    std::vector<int> order;
    for (int a = 0; a < grid.nbOuter; ++a)
        for (int b = 0; b < grid.nbInner; ++b)
            order.push_back(turned(a, grid.shiftOuter, grid.nbOuter) * grid.nbInner +
                            turned(b, grid.shiftInner, grid.nbInner));
    return order;
}

// The phantom keys at the ends keep their places.
static std::vector<int> splineOrder(const VN_Spline &spline, int by)
{
    const bool hasPhantoms = spline.phantom && !spline.closed && spline.nbKey > 2 &&
                             (spline.type == VN_SPLINETYPE_BSPLINE || spline.type == VN_SPLINETYPE_CARDINAL);
    if (!hasPhantoms)
        return turnedOrder({1, spline.nbKey, 0, by});
    // Only the keys between the phantoms turn. 6 keys shifted by 1 give 0, 2, 3, 4, 1, 5.
    std::vector<int> order = {0};
    for (const int inner : turnedOrder({1, spline.nbKey - 2, 0, by}))
        order.push_back(inner + 1);
    order.push_back(spline.nbKey - 1);
    return order;
}

// Curves use countU alone.
static std::vector<int> shiftedOrder(VN_ModelType type, void *geometry, int countU, int countV)
{
    switch (type) {
    case VN_MODELTYPE_SPLINE:
        return splineOrder(*static_cast<VN_Spline *>(geometry), countU);
    case VN_MODELTYPE_PATCH: {
        const auto *patch = static_cast<VN_Patch *>(geometry);
        // A bezier segment takes 3 points, so 2 steps move the start by 6 points. Taking the
        // remainder first keeps the product small and doesn't change the place after wrapping.
        const auto points = [](VN_SplineType basis, int steps, int count) {
            return count < 1 ? 0 : steps % count * (basis == VN_SPLINETYPE_BEZIER ? 3 : 1);
        };
        return turnedOrder({patch->uNbPoints, patch->vNbPoints,
                            points(patch->uType, countU, patch->uNbPoints),
                            points(patch->vType, countV, patch->vNbPoints)});
    }
    case VN_MODELTYPE_NURBS_CURVE:
        return turnedOrder({1, static_cast<__VN_NurbsCrv *>(geometry)->dir.noPoints, 0, countU});
    case VN_MODELTYPE_NURBS_SURFACE: {
        const auto *surface = static_cast<VN_NurbsSrf *>(geometry);
        // Here V is the outer direction and U the inner one, the reverse of a patch, so the counts
        // are swapped.
        return turnedOrder({surface->vDir.noPoints, surface->uDir.noPoints, countV, countU});
    }
    default:
        return {};
    }
}

// Starts from the knots of the source, not from those in `to`, so that repeated shifts from one
// source don't add up. An open direction keeps its knots.
static void shiftKnots(const VN_NurbsDir &from, VN_NurbsDir *to, int by)
{
    if (!to->closed || !from.knots || !to->knots || to->noPoints < 1)
        return;
    VN_nurbsTransferDirKnots(&from, to);
    VN_shiftDirKnotsClosed(to, turned(/*index=*/0, by, to->noPoints));
}

// Trims and projected curves stay where they are on the surface.
static void shiftCurvesOn(const VN_NurbsSrf &from, VN_NurbsSrf *to, int countU, int countV)
{
    if (from.noTrims < 1 && from.noProjs < 1)
        return;
    // The curves are replaced by those of the source, since the ones in `to` may have been moved
    // by an earlier shift.
    VN_nurbsSrfTrmDispose(&to);
    VN_nurbsSrfTrmCpy(to, &from);
    VN_nurbsSrfProjDispose(&to);
    VN_nurbsSrfProjCpy(to, &from);
    // The copied curves belong to the parameters of the source, so its knots are restored before
    // the seam moves. Knot arrays of different lengths are left alone.
    for (const auto &[fromDir, toDir] : {std::pair{&from.uDir, &to->uDir}, {&from.vDir, &to->vDir}})
        if (fromDir->knots && toDir->knots && fromDir->noKnots == toDir->noKnots)
            VN_nurbsTransferDirKnots(fromDir, toDir);
    vn_moveSeam(to, VN_NURBS_U, countU);
    vn_moveSeam(to, VN_NURBS_V, countV);
}

static void shift(VN_ModelType type, void *source, void *geometry, int countU, int countV)
{
    copyReordered(type, source, geometry, shiftedOrder(type, geometry, countU, countV));
    if (type == VN_MODELTYPE_NURBS_CURVE) {
        auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        shiftKnots(static_cast<__VN_NurbsCrv *>(source)->dir, &curve->dir, countU);
        // These knots depend on the distances between neighbouring points, which change where the
        // old ends meet. So they are computed anew, after the points have been copied.
        if (!curve->dir.closed &&
            (curve->uniformity == VN_KNOTS_CHORD_LENGTH || curve->uniformity == VN_KNOTS_CENTRIPETAL))
            VN_knotsCrvReparametrization(curve);
    } else if (type == VN_MODELTYPE_NURBS_SURFACE) {
        auto *from = static_cast<VN_NurbsSrf *>(source), *to = static_cast<VN_NurbsSrf *>(geometry);
        // This must come before shiftKnots, because it can put the unshifted knots of the source
        // back into `to`.
        shiftCurvesOn(*from, to, countU, countV);
        shiftKnots(from->uDir, &to->uDir, countU);
        shiftKnots(from->vDir, &to->vDir, countV);
    }
    updateMovedPoints(type, geometry);
}

void vn_shiftStart(VN_ModelType type, void *geometry, int countU, int countV, int *table)
{
    // The order is also needed for the table. For 5 points shifted by 2, order[0] is 2, so
    // table[2] = 0, and table[0] = 3. The table needs room for all points.
    const std::vector<int> order = shiftedOrder(type, geometry, countU, countV);
    for (size_t i = 0; table && i < order.size(); ++i)
        table[order[i]] = int(i);
    void *source = vn_geometryKind(type)->copy(geometry);
    shift(type, source, geometry, countU, countV);
    vn_geometryKind(type)->dispose(source);
}

void VN_modelShift(__VN_Model *model, int fromCurrent, int countU, int countV)
{
    const vn_GeometryKind *kind = model ? vn_geometryKind(model->type) : nullptr;
    if (!kind || !model->data || model->curdef < 0 || model->curdef >= model->nbdef)
        return;

    void *geometry = model->data[model->curdef];
    if (columnsOf(model->type, geometry).empty())
        return;
    void *source = fromCurrent ? kind->copy(geometry) : vn_shiftSource;
    // The order is made for the size of the geometry, so a source with another number of points
    // would be read at wrong places or past its end.
    if (source && kind->nbPoints(source) == kind->nbPoints(geometry))
        shift(model->type, source, geometry, countU, countV);
    if (fromCurrent && source)
        kind->dispose(source);
}

// ---- Renumbering

void vn_shapesRenumberPoints(__VN_Model *model, const int32_t *table)
{
    const vn_GeometryKind *kind = model ? vn_geometryKind(model->type) : nullptr;
    if (!kind || !table || !model->data || model->curdef < 0 || model->curdef >= model->nbdef)
        return;

    void *current = model->data[model->curdef];
    if (columnsOf(model->type, current).empty())
        return;
    const int count = kind->nbPoints(current);
    std::vector<int> order(size_t(count), -1);
    for (int i = 0; i < count; ++i) {
        // With `count` entries, all in range and none twice, each number occurs exactly once. This
        // is checked before any shape is touched, so a bad table changes nothing. The table 2, 0,
        // 1 gives the order 1, 2, 0.
        if (table[i] < 0 || table[i] >= count || order[size_t(table[i])] >= 0)
            return;
        order[size_t(table[i])] = i;
    }

    int next = 0;
    while (void *geometry = VN_modelNextDefGet(model, &next)) {
        // The current shape is expected to have the new order already. Shapes with another number
        // of points don't fit the table.
        if (geometry == current || kind->nbPoints(geometry) != count)
            continue;
        if (void *before = kind->copy(geometry)) {
            copyReordered(model->type, before, geometry, order);
            updateMovedPoints(model->type, geometry);
            kind->dispose(before);
        }
    }
}
