// Finds points by their distance from the pointer. The points of one node are projected once and kept with the view,
// for repeated searches during a drag. The functions at the end search all nodes.

#include <cmath>
#include <stdlib.h>

#include "core/anim/fcurve.h"
#include "core/database/playctrl.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/model/control_points.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"
#include "draw/view_projection.h"
#include "editor/fcurve_editor.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"

static constexpr int HIT_SIZE = 50;
static int hitSize = HIT_SIZE;

void VN_getHitSize(int *size)
{
    *size = hitSize;
}

void VN_setHitSize(int size)
{
    hitSize = size;
}

// ---- The points of a node

// Each key of a spline takes three numbers, but only the keys of bezier curves have handles.
template <class Visit>
static void eachKeyPoint(const VN_Spline &spline, int firstKey, Visit visit)
{
    for (int i = 0; i < spline.nbKey; ++i) {
        const VN_SplineKey &key = spline.keys[i];
        const int number = 3 * (firstKey + i);
        const bool tagged = key.flags & VN_POINT_TAGGED;
        if (spline.type == VN_SPLINETYPE_BEZIER)
            visit(number, key.inHandle, tagged);
        visit(number + 1, key.position, tagged);
        if (spline.type == VN_SPLINETYPE_BEZIER)
            visit(number + 2, key.outHandle, tagged);
    }
}

// Calls visit(number, position, tagged) for the points that can be dragged: those of an active lattice, else those of
// the geometry. Numbers run on over the contours of a face.
template <class Visit>
static void eachPoint(__VN_Model *model, Visit visit)
{
    if (const VN_Lattice *lattice = VN_modelLattice(model, nullptr)) {
        for (int i = 0; i < int(lattice->nx) * lattice->ny * lattice->nz; ++i)
            visit(i, lattice->points[i], lattice->flags[i] & VN_POINT_TAGGED);
        return;
    }

    vn_PointRun run;
    int number = 0;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); number += run.count, ++i) {
        if (const VN_Spline *spline = vn_splineOfRun(model->definition, model->type, i)) {
            eachKeyPoint(*spline, number, visit);
            continue;
        }
        for (int index = 0; index < run.count; ++index)
            visit(number + index, vn_readPosition(run, index), vn_isTagged(run, index) != 0);
    }
}

// Returns whether a deformation or another model moves the points, so that they can't be dragged. Lattice points can be
// dragged.
static bool isMovedByOthers(__VN_Model *model)
{
    return model->latdep != model || VN_modelSplineFitting(model, nullptr) ||
           VN_modelPatchFitting(model, nullptr) || VN_modelNodeWave(model) || VN_modelBranchWave(model) ||
           VN_quickStretchActive(model);
}

static const float (*matrixOf(const __VN_Model *model))[4]
{
    return (model->latdep ? model->latdep : model)->gmat;
}

// Returns the end of a key's slope handle, in frames and values. Handles are equally long in every view.
static VN_Vector handleOf(const VN_Fcvkey &key, const VN_Camera *camera, bool isOut)
{
    constexpr float LENGTH = 5;
    const float angle = std::atan((isOut ? key.rightSlope : key.leftSlope) / VN_frameRate),
                ratio = camera && camera->aspectScale > 0 ? camera->aspectScale : 1;
    const VN_Vector direction = {std::cos(angle), std::sin(angle), 0};
    const float length = std::hypot(direction.x, direction.y * ratio);
    const VN_Vector position = {VN_secAsFrame(key.time), key.value, 0};
    return position + direction * ((isOut ? LENGTH : -LENGTH) / length);
}

// ---- The projected points kept with a view

static void addPoint(VN_PickProjection *table, int index, int x, int y)
{
    constexpr int BLOCK = 1024;
    if (table->count % BLOCK == 0) {
        void *grown = VN_realloc(table->entries, (size_t(table->count) + BLOCK) * sizeof(VN_PickPoint));
        if (!grown)
            return;
        table->entries = static_cast<VN_PickPoint *>(grown);
    }
    table->entries[table->count++] = {index, x, y};
}

static void projectModel(const VN_Camera &camera, VN_PickProjection *table, __VN_Model *model,
                         bool onlyTagged)
{
    VN_matrixCopy(matrixOf(model), table->matrix);
    VN_matrixInverse(table->matrix, table->inverse);
    float toScreen[4][4];
    VN_matrixMultiply(table->matrix, camera.screenMatrix, toScreen);
    eachPoint(model, [&](int number, const VN_Vector &position, bool tagged) {
        int x, y;
        if ((tagged || !onlyTagged) && VN_pointProjection(&position, toScreen, &x, &y))
            addPoint(table, number, x, y);
    });
}

// Adds three entries for each key, even if some aren't visible: callers compute the key from the index.
static void projectCurve(const VN_Camera &camera, VN_PickProjection *table, const fcurve &curve,
                         bool onlyKeys)
{
    constexpr int FAR_AWAY = -1000000;
    for (int i = 0; i < curve.nbKeys; ++i) {
        const VN_Fcvkey &key = curve.keys[i];
        const VN_Vector points[] = {{VN_secAsFrame(key.time), key.value, 0},
                                    handleOf(key, &camera, /*isOut=*/false),
                                    handleOf(key, &camera, /*isOut=*/true)};
        for (int handle = 0; handle < (onlyKeys ? 1 : 3); ++handle) {
            int x, y;
            if (!VN_pointProjection(&points[handle], camera.screenMatrix, &x, &y))
                x = y = FAR_AWAY;
            addPoint(table, table->count, x, y);
        }
    }
}

int VN_grafnodeInitProjection(__VN_Grafport *view, __VN_GrafNode *node, int, int selectedOnly,
                              int checkFitting)
{
    if (!view->pickProjection)
        view->pickProjection = static_cast<VN_PickProjection *>(VN_calloc(1, sizeof(VN_PickProjection)));
    VN_PickProjection *table = view->pickProjection;
    if (!table)
        return 0;

    free(table->entries);
    table->entries = nullptr;
    table->count = 0;
    VN_matrixCopy(VN_identite, table->matrix);
    VN_matrixCopy(VN_identite, table->inverse);
    if (!view->camera || view->camera->viewType == VN_VIEW_SCHEMATIC || !node || !node->data)
        return 0;

    if (__VN_Model *model = vn_modelOf(node)) {
        if (checkFitting && isMovedByOthers(model))
            return 0;
        projectModel(*view->camera, table, model, selectedOnly);
    } else if (node->type == VN_GRAF_FCURVE) {
        projectCurve(*view->camera, table, *vn_curveOf(node), selectedOnly);
    }
    return 1;
}

void VN_initProj(__VN_Grafport *view)
{
    const VN_GrafList *list = vn_viewGrafList(view);
    VN_grafnodeInitProjection(view, list ? list->lastSelected : nullptr, /*unused=*/0, /*selectedOnly=*/0,
                              /*checkFitting=*/1);
}

// 64 bits, because the hit size can be as large as an int.
static int64_t squaredDistance(int x1, int y1, int x2, int y2)
{
    const int64_t dx = int64_t(x1) - x2, dy = int64_t(y1) - y2;
    return dx * dx + dy * dy;
}

int VN_hitProjDst(__VN_Grafport *view, int x, int y, int *distance)
{
    constexpr int CENTRE = -2, NONE = -1;
    const VN_PickProjection *table = view->pickProjection;
    *distance = hitSize;
    if (!table || table->count == 0)
        return NONE;

    int hit = NONE;
    const auto consider = [&](int number, int pointX, int pointY) {
        if (const int64_t squared = squaredDistance(pointX, pointY, x, y); squared < *distance) {
            *distance = int(squared);
            hit = number;
        }
    };
    for (int i = 0; i < table->count; ++i)
        consider(table->entries[i].index, table->entries[i].x, table->entries[i].y);

    float toScreen[4][4];
    int centreX, centreY;
    VN_matrixMultiply(table->matrix, view->camera->screenMatrix, toScreen);
    if (VN_pointProjection(&VN_origin, toScreen, &centreX, &centreY))
        consider(CENTRE, centreX, centreY);
    return hit;
}

int VN_hitProj(__VN_Grafport *view, int x, int y)
{
    int distance;
    return VN_hitProjDst(view, x, y, &distance);
}

int vn_hitCurvePoint(__VN_Grafport *view, __VN_GrafNode *node, int x, int y, int *distance)
{
    const auto &curve = *vn_curveOf(node);
    int hit = -1;
    *distance = hitSize;
    if (!VN_grafnodeInitProjection(view, node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/1) ||
        view->pickProjection->count < 3 * curve.nbKeys)
        return hit;

    const VN_PickPoint *points = view->pickProjection->entries;
    for (int i = 0; i < curve.nbKeys; ++i)
        for (int handle = 0; handle < 3; ++handle) {
            const VN_PickPoint &point = points[3 * i + handle];
            const int64_t squared = squaredDistance(point.x, point.y, x, y);
            if (squared >= *distance || (handle && !vn_hasSlopeHandle(&curve, i, handle == 2)))
                continue;
            *distance = int(squared);
            hit = 3 * i + handle;
        }
    return hit;
}

// ---- The nearest point of all nodes

namespace
{
// The nearest point so far. Of two points at the same distance, the first one stays.
struct NearestPoint {
    const VN_Camera &camera;
    const int x, y;
    int64_t distance = int64_t(hitSize) + 1;
    __VN_GrafNode *node = nullptr;
    int number = -1;

    // placement: matrix from the space of the next points to the world. consider() returns it with the point.
    void start(const float placement[4][4])
    {
        VN_matrixCopy(placement, matrix);
        VN_matrixMultiply(placement, camera.screenMatrix, toScreen);
    }
    void consider(__VN_GrafNode *from, int pointNumber, const VN_Vector &point, float out[4][4])
    {
        int pointX, pointY;
        if (!VN_pointProjection(&point, toScreen, &pointX, &pointY))
            return;
        const int64_t squared = squaredDistance(pointX, pointY, x, y);
        if (squared >= distance)
            return;
        distance = squared;
        node = from;
        number = pointNumber;
        VN_matrixCopy(matrix, out);
    }

    float matrix[4][4] = {}, toScreen[4][4] = {};
};
} // namespace

// A model that is deformed by a lattice, a curve, a patch or a wave has no centre to pick, nor have metaballs.
static bool hasCentre(__VN_Model *model)
{
    if (model->latdep != model || VN_modelSplineFitting(model, nullptr) ||
        VN_modelPatchFitting(model, nullptr) || VN_modelNodeWave(model) || VN_modelBranchWave(model))
        return false;
    return model->type != VN_MODELTYPE_META_SYSTEM && model->type != VN_MODELTYPE_METABALL;
}

void VN_getNearestCenterProjection(__VN_Grafport *view, __VN_GrafNode **node, float matrix[4][4], int x,
                                   int y)
{
    if (view->camera->viewType == VN_VIEW_SCHEMATIC)
        return;

    NearestPoint nearest = {*view->camera, x, y};
    const VN_GrafList *list = vn_viewGrafList(view);
    for (__VN_GrafNode *each : vn_nodes(list)) {
        if (each->display == VN_SHOW_HIDDEN || !each->data)
            continue;
        __VN_Model *model = vn_modelOf(each);
        const VN_Vector *centre =
            model ? hasCentre(model) ? &VN_origin : nullptr : vn_placeOfNode(each->data, each->type);
        if (!centre)
            continue;
        nearest.start(model ? model->gmat : VN_identite);
        nearest.consider(each, /*pointNumber=*/0, *centre, matrix);
    }
    *node = nearest.node;
}

static bool isSearched(const __VN_GrafNode *node, const __VN_GrafNode *given, int filter)
{
    switch (filter) {
    case VN_POINTS_OF_GIVEN:
        return node == given;
    case VN_POINTS_OF_SELECTED:
        return node->selected;
    case VN_POINTS_OF_UNSELECTED:
        return !node->selected;
    case VN_POINTS_OF_OTHERS:
        return node != given;
    case VN_POINTS_OF_SHOWN_UNSELECTED:
        return !node->selected && node->display != VN_SHOW_HIDDEN;
    case VN_POINTS_OF_SHOWN:
        return node->display != VN_SHOW_HIDDEN;
    default:
        return true;
    }
}

// Considers the keys of a curve, and the handles beside segments of type spline. A key has its index as number, its
// handles have the index plus one.
static void considerCurve(NearestPoint &nearest, __VN_GrafNode *node, float matrix[4][4])
{
    const auto &curve = *vn_curveOf(node);
    nearest.start(VN_identite);
    for (int i = 0; i < curve.nbKeys; ++i) {
        const VN_Fcvkey &key = curve.keys[i];
        nearest.consider(node, i, {VN_secAsFrame(key.time), key.value, 0}, matrix);
        if (i > 0 && curve.keys[i - 1].interp == VN_INTERP_SPLINE)
            nearest.consider(node, i + 1, handleOf(key, &nearest.camera, /*isOut=*/false), matrix);
        if (i + 1 < curve.nbKeys && key.interp == VN_INTERP_SPLINE)
            nearest.consider(node, i + 1, handleOf(key, &nearest.camera, /*isOut=*/true), matrix);
    }
}

int VN_getNearestPointProjection(__VN_Grafport *view, __VN_GrafNode **node, int filter, int selectedOnly,
                                 int checkFitting, float matrix[4][4], int x, int y)
{
    if (view->camera->viewType == VN_VIEW_SCHEMATIC)
        return -1;

    NearestPoint nearest = {*view->camera, x, y};
    const VN_GrafList *list = vn_viewGrafList(view);
    for (__VN_GrafNode *each : vn_nodes(list)) {
        if (!each->data || !isSearched(each, *node, filter))
            continue;
        if (each->type == VN_GRAF_FCURVE) {
            considerCurve(nearest, each, matrix);
            continue;
        }
        __VN_Model *model = vn_modelOf(each);
        if (!model || (checkFitting && isMovedByOthers(model)))
            continue;
        nearest.start(matrixOf(model));
        eachPoint(model, [&](int number, const VN_Vector &point, bool tagged) {
            if (tagged || !selectedOnly)
                nearest.consider(each, number, point, matrix);
        });
    }
    *node = nearest.node;
    return nearest.number;
}
