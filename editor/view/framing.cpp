// Moves the cameras of views so that the selected objects, or all objects, fill the view.

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/geometry/bound.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "draw/node_points.h"
#include "editor/dopesheet.h"
#include "editor/schematic.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "editor/view/draw_over.h"
#include "editor/view/fastplay.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

static constexpr float MORE_ROOM = 1.25f;

template <class Visit>
static void eachPoint(__VN_GrafNode *node, float symbolReach, Visit &&visit)
{
    void *data[] = {const_cast<void *>(static_cast<const void *>(&visit))};
    vn_traversePntsWithin(
        node,
        [](VN_Vector *point, int, void **userData) {
            (*static_cast<std::remove_reference_t<Visit> *>(userData[0]))(*point);
        },
        data, symbolReach);
}

// Calls visit for the nodes to be framed: the selected ones, or all that are shown. Of these, infinite lights and the
// sun count only if there are no models: they are drawn at the origin, from which the models may be far away.
template <class Visit>
static void eachFramed(VN_GrafList *list, int allNodes, const Visit &visit)
{
    bool leaveOutFar = false;
    for (const __VN_GrafNode *node : vn_nodes(list))
        leaveOutFar |= allNodes && node->display != VN_SHOW_HIDDEN && vn_graftypeIsModel(node->type);
    for (__VN_GrafNode *node : vn_nodes(list)) {
        const bool isFar = node->type == VN_GRAF_INFINITE || node->type == VN_GRAF_SUN;
        if (node->display != VN_SHOW_HIDDEN && (allNodes || node->selected) && !(isFar && leaveOutFar))
            visit(node);
    }
}

static bool isCamera(const __VN_GrafNode *node)
{
    return vn_kindOfNode(node->type) == VN_CHAP_CAMERAS;
}

// Calls visit for each point of the framed objects, but not for cameras and f-curves. Lamps, nulls and the like take
// the room of their symbols: mostly a unit to each side, but less among small models.
template <class Visit>
static void eachFramedPoint(VN_GrafList *list, int allNodes, const Visit &visit)
{
    float reach = 0;
    const auto visitPoints = [&](int withUnselected, const auto &visitPoint) {
        const float room = std::min(reach, 1.0f);
        eachFramed(list, withUnselected, [&](__VN_GrafNode *node) {
            if (isCamera(node) || node->type == VN_GRAF_FCURVE)
                return;
            const VN_Vector *lamp = vn_placeOfNode(node->data, node->type);
            if (!lamp || vn_lightOf(node)->area)
                return eachPoint(node, reach, visitPoint);
            visitPoint(*lamp - VN_Vector{room, room, room});
            visitPoint(*lamp + VN_Vector{room, room, room});
        });
    };
    const auto largestSide = [&](int withUnselected) {
        VN_Bound bound = vn_emptyBound;
        visitPoints(withUnselected, [&](const VN_Vector &point) { vn_include(&bound, point); });
        const VN_Vector size = vn_highOf(bound) - vn_lowOf(bound);
        return std::max({size.x, size.y, size.z});
    };
    float largest = largestSide(allNodes);
    if (!(largest > 0.0001f)) // a single symbol takes as much room as among all models
        largest = largestSide(/*withUnselected=*/1);
    reach = largest > 0.0001f && largest < 5 ? largest / 5 : INFINITY;
    visitPoints(allNodes, visit);
}

// ---- Cameras ----

// Gives flat sides some extent, but no more than the other sides of something small have.
static void widen(VN_Vector *min, VN_Vector *max)
{
    const VN_Vector size = *max - *min;
    const float largest = std::max({size.x, size.y, size.z}),
                room = largest > 0.0001f ? std::min(largest / 2, 0.1f) : 0.1f;
    for (float VN_Vector::*axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z})
        if (std::fabs(max->*axis - min->*axis) < 0.0001f) {
            min->*axis -= room;
            max->*axis += room;
        }
}

// Moves the camera to look at a point in its present direction, from a distance between these two. The direction is kept
// exactly: if a view from the top was off by a rounding error, it would turn.
static void lookAt(VN_Camera *camera, const VN_Vector &middle, float nearest = 0, float farthest = INFINITY)
{
    VN_Vector back = camera->position - camera->interest;
    float distance = length(back);
    if (!(distance > 0))
        back = {0, 0, distance = 5};
    camera->interest = middle;
    camera->position = middle + back * (std::clamp(distance, nearest, farthest) / distance);
}

static VN_Vector row(const float matrix[4][4], int i)
{
    return {matrix[i][0], matrix[i][1], matrix[i][2]};
}

// Moves the planes of the camera apart until they are at least at these distances. A plane that the user has moved in
// stays: it cuts off on purpose.
static void widenDepthRange(VN_Camera *camera, float nearest, float farthest)
{
    VN_Camera usual;
    VN_camGetDefaultFromId(camera->viewType, &usual);
    if (camera->nearPlane <= usual.nearPlane)
        camera->nearPlane = std::min(camera->nearPlane, nearest);
    if (camera->farPlane >= usual.farPlane)
        camera->farPlane = std::max(camera->farPlane, farthest);
}

// Returns half the width and height of what the camera sees at distance 1.
static VN_Fcoor2D halfSeenSize(const VN_Camera &camera)
{
    if (!camera.projPlaneActive) {
        const float up = std::tan(camera.fov / 2);
        return {up * camera.aspect, up};
    }

    // With a projection window beside the axis, the narrower half counts.
    const auto half = [&](float offset, float size) {
        const float side = offset < 0 ? -1.0f : 1.0f, distance = camera.projPlaneDistance;
        return std::tan(side *
                        (std::atan((offset + side * size / 2) / distance) - std::atan(offset / distance)));
    };
    return {half(camera.projPlaneOffset[0], camera.projPlaneWidth),
            half(camera.projPlaneOffset[1], camera.projPlaneHeight)};
}

// The near planes of cameras as the last framing has found and left them
struct NearPlane {
    float former, moved;
};
static std::unordered_map<const VN_Camera *, NearPlane> nearPlanes;

// Framing moves the near plane towards the camera to show small objects. The next framing begins with the former
// plane, or depths would stay too coarse to tell which surfaces hide others.
static void restoreNearPlane(VN_Camera *camera)
{
    auto &[former, moved] = nearPlanes[camera];
    if (camera->nearPlane != moved) // the user has set it since, or has loaded a scene
        former = camera->nearPlane;

    constexpr float nearest = 0.001f; // in the camera's dialog; scenes can be saved with a plane moved nearer
    if (VN_Camera usual; former < nearest && VN_camGetDefaultFromId(VN_VIEW_PERSPECTIVE, &usual))
        former = usual.nearPlane;
    camera->nearPlane = former;
}

void VN_setCamPerspView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes)
{
    const VN_Camera former = *camera;
    const float size = length(*max - *min);
    const bool isPoint = size < 0.0001f;
    widen(min, max);
    // VN_camMat finds no direction if the camera is very near, and small objects are lost in rounding if it is far away.
    lookAt(camera, (*min + *max) * 0.5f, std::max(size, 0.1f), std::max(1000 * size, 0.1f));
    VN_Vector direction = camera->position - camera->interest;
    const float distance = std::sqrt(dot(direction, direction));
    if (distance > 0.0001f)
        direction = direction * (1 / distance);

    float matrix[4][4], toCamera[4][4];
    if (camera->projPlaneActive && camera->projPlaneDistance > 0) {
        VN_camMat(camera, matrix);
        const float scale = distance / camera->projPlaneDistance;
        camera->position -= row(matrix, 0) * (scale * camera->projPlaneOffset[0]) +
                            row(matrix, 1) * (scale * camera->projPlaneOffset[1]);
    }

    // Find how far back the camera must move for all points to come into view.
    VN_camMat(camera, matrix);
    VN_matrixInverse(matrix, toCamera);
    const VN_Fcoor2D half = halfSeenSize(*camera);
    float back = -INFINITY, nearestZ = -INFINITY, farthestZ = INFINITY;
    eachFramedPoint(list, allNodes, [&](const VN_Vector &point) {
        VN_Vector seen;
        VN_vectorMultiplyMatrix(&point, toCamera, &seen, 1);
        back = std::max(back, std::max(std::fabs(seen.x) / half.x, std::fabs(seen.y) / half.y) + seen.z);
        nearestZ = std::max(nearestZ, seen.z);
        farthestZ = std::min(farthestZ, seen.z);
    });
    if (!std::isfinite(back)) { // the nodes have no points
        *camera = former;
        return;
    }
    if (isPoint) // is framed like the box that widen makes of it
        back += 0.1f + 0.1f / std::min(half.x, half.y);
    restoreNearPlane(camera);

    constexpr float someRoom = 1.1f;
    camera->position = row(matrix, 3) + row(matrix, 2) * back;
    camera->position = camera->interest + (camera->position - camera->interest) * someRoom;
    constexpr float enough = 0.02f; // VN_camMat finds no direction to a nearer interest
    camera->interest =
        camera->position - direction * std::max(dot(camera->position - camera->interest, direction), enough);
    const float nearestDistance = dot(camera->position - row(matrix, 3), row(matrix, 2)) - nearestZ;
    if (nearestDistance > 0 && nearestDistance / 2 < camera->nearPlane)
        camera->nearPlane = nearestDistance / 10; // leaves room for the user to move the camera nearer
    widenDepthRange(camera, camera->nearPlane, 2 * (nearestDistance + nearestZ - farthestZ));
    camera->pictureFit = 0;
    camera->zoom = 1;
    camera->pan[0] = camera->pan[1] = 0;
    nearPlanes[camera].moved = camera->nearPlane;
}

// Places the camera 100 units from the origin, whatever it frames, so that the near plane cuts nothing off.
static void standBack(VN_Camera *camera)
{
    const int kind = camera->viewType;
    float VN_Vector::*const axis = kind == VN_VIEW_FRONT   ? &VN_Vector::z
                                   : kind == VN_VIEW_TOP   ? &VN_Vector::y
                                   : kind == VN_VIEW_RIGHT ? &VN_Vector::x
                                                           : nullptr;
    if (!axis)
        return;
    camera->interest.*axis = 0;
    camera->position.*axis = 100;
}

void VN_setCamOrthoView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes)
{
    const __VN_Grafport *view = nullptr;
    for (__VN_Grafport *each = nullptr; !view && VN_windowGetNext(&each);)
        if (each->camera == camera)
            view = each;
    if (!view)
        return;
    if (!vn_showsScene(view))
        return VN_setCamView(camera, min, max, /*stretches=*/0);

    VN_Vector low = *min, high = *max;
    widen(&low, &high);
    lookAt(camera, (low + high) * 0.5f);

    float matrix[4][4], toCamera[4][4];
    VN_camMat(camera, matrix);
    VN_matrixInverse(matrix, toCamera);
    VN_Bound seen = vn_emptyBound;
    const auto add = [&](const VN_Vector &point) {
        VN_Vector inView;
        VN_vectorMultiplyMatrix(&point, toCamera, &inView, 1);
        vn_include(&seen, inView);
    };
    if (allNodes)
        eachFramedPoint(list, /*allNodes=*/1, add);
    // There are no points, or they lie behind each other, as those of a line along the direction of the view.
    if (!(std::max(seen.xMax - seen.xMin, seen.yMax - seen.yMin) > 0))
        for (int corner = 0; corner < 8; ++corner)
            add({corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 4 ? high.z : low.z});

    const float aspect = camera->aspect > 0 ? camera->aspect : 1;
    camera->fov = std::max((seen.xMax - seen.xMin) / aspect, seen.yMax - seen.yMin);
    if (!view->ctrlCam || view->ctrlCam->angle == 0)
        standBack(camera);

    const float distance = dot(camera->position - row(matrix, 3), row(matrix, 2)),
                depth = seen.zMax - seen.zMin;
    widenDepthRange(camera, distance - seen.zMax - depth, distance - seen.zMin + depth);
}

// ---- Views ----

namespace
{
struct FramedBounds {
    VN_Bound models = vn_emptyBound;
    VN_Bound cameras = vn_emptyBound;
    VN_Bound curves = vn_emptyBound;
    bool anything = false; // also nodes without points
};
} // namespace

static void addAround(VN_Bound *box, const VN_Vector &point)
{
    vn_include(box, point - VN_Vector{1, 1, 1});
    vn_include(box, point + VN_Vector{1, 1, 1});
}

static void addCurve(VN_Bound *box, __VN_GrafNode *node)
{
    const fcurve *curve = vn_curveOf(node);
    if (curve && curve->nbKeys > 0)
        return eachPoint(node, INFINITY, [=](const VN_Vector &point) { vn_include(box, point); });
    vn_include(box, {float(VN_frameStart), -90, 0});
    vn_include(box, {float(VN_frameEnd), 90, 0});
}

static FramedBounds collect(VN_GrafList *list, int allNodes)
{
    FramedBounds framed;
    eachFramed(list, allNodes, [&](__VN_GrafNode *node) {
        framed.anything = true;
        const VN_Camera *camera = isCamera(node) ? vn_cameraOf(node) : nullptr;
        if (camera)
            addAround(&framed.cameras, node->type == VN_GRAF_CAMERA ? camera->position : camera->interest);
        else if (node->type == VN_GRAF_FCURVE)
            addCurve(&framed.curves, node);
    });
    eachFramedPoint(list, allNodes, [&](const VN_Vector &point) { vn_include(&framed.models, point); });
    return framed;
}

static void frameCurves(__VN_Grafport *view, const VN_Bound &box)
{
    constexpr float names = 130; // width in pixels of the list of curves
    const float width = float(view->frame.xmax - view->frame.xmin);
    VN_Vector low = vn_lowOf(box), high = vn_highOf(box);
    if (width > names)
        high.x += (high.x - low.x) * names / (width - names);
    VN_setCamView(view->camera, &low, &high, /*stretches=*/1);
    view->camera->aspectScale = 0; // computed when the view is drawn, as its shape may have changed
    view->camera->fov *= MORE_ROOM;
}

static void frameView(__VN_Grafport *view, VN_GrafList *list, const FramedBounds &framed, bool schematic,
                      int allNodes, bool isOnlyView)
{
    VN_Camera *camera = view->camera;
    if (camera->pictureFit) {
        VN_statusDisplayMessage("Camera Zoom being reset", VN_SEVERITY_STATUS);
        return VN_dovViewReset(view);
    }

    // The scene's camera counts only if there are no models: if it is far away, it would make them tiny.
    const VN_Bound &box = vn_isEmpty(framed.models) ? framed.cameras : framed.models;
    VN_Vector low = vn_lowOf(box), high = vn_highOf(box);
    switch (camera->viewType) {
    case VN_VIEW_SCHEMATIC: {
        VN_Vector min, max;
        if (!vn_schematicComputeBounding(vn_currentGrafList(), camera, allNodes, &min, &max))
            return;
        VN_setCamView(camera, &min, &max, schematic);
        camera->fov *= MORE_ROOM;
        return;
    }
    case VN_VIEW_PERSPECTIVE: // keeps the user's point of view unless only this view is framed
        if (isOnlyView && !vn_isEmpty(framed.models))
            VN_setCamPerspView(camera, &low, &high, list, allNodes);
        return;
    case VN_VIEW_FCURVES:
        if (!vn_isEmpty(framed.curves))
            frameCurves(view, framed.curves);
        return;
    case VN_VIEW_DOPESHEET:
        if (!vn_isEmpty(box))
            VN_dopeSheetFrame(view, /*force=*/1);
        return;
    case VN_VIEW_SPREADSHEET:
        return;
    default:
        if (vn_isEmpty(box))
            return;
        VN_setCamOrthoView(camera, &low, &high, list, allNodes);
        camera->fov *= MORE_ROOM;
        VN_doSaveCamPos(view);
    }
}

static __VN_Grafport *viewUnderPointer()
{
    VN_Event event = {};
    VN_viewGrafportSelect(VN_activeCanvas, &event, gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
    return event.type == VN_EVENT_VIEW ? static_cast<__VN_Grafport *>(event.data) : nullptr;
}

void VN_autozoom(VN_GrafList *list, __VN_Grafport *only, int schematic, int allNodes, int allViews)
{
    VN_showActivity();
    if (!list)
        list = vn_currentGrafList();
    const bool everywhere =
        allViews || VN_supraMode == VN_KEYMODE_FRAMEALL || VN_supraMode == VN_KEYMODE_FRAMESELECTIONALL;
    std::vector<__VN_Grafport *> views;
    if (!everywhere)
        only = viewUnderPointer();
    if (only)
        views = {only};
    else if (everywhere)
        for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
            views.push_back(view);
    else
        VN_statusDisplayMessage("Put the pointer over the view that is to be framed.", VN_SEVERITY_WARNING);

    const FramedBounds scene = collect(list, allNodes),
                       curves = VN_scngl && VN_scngl != list ? collect(VN_scngl, allNodes) : scene;
    const bool hasNodes = scene.anything || curves.anything;
    for (__VN_Grafport *view : views) {
        const bool isCurves = VN_scngl && view->camera->viewType == VN_VIEW_FCURVES;
        if (isCurves)
            frameView(view, VN_scngl, curves, schematic, allNodes, !everywhere);
        else if (hasNodes && vn_viewGrafList(view) == list)
            frameView(view, list, scene, schematic, allNodes, !everywhere);
    }

    if (VN_fastPlayBackActive)
        VN_fastSetDirty();
    VN_stopActivity();
}

void VN_orthoCamSetInterest(__VN_Grafport *view, VN_ViewPart axis)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list || axis < VN_PART_X || axis > VN_PART_Z)
        return;
    if (list->multiSelect)
        return VN_statusDisplayMessage("you must be in single selection mode.", VN_SEVERITY_WARNING);

    const __VN_GrafNode *node = list->first;
    while (node && (!node->selected || node->display == VN_SHOW_HIDDEN))
        node = node->next;
    const __VN_Model *model = vn_modelOf(node);
    if (!model)
        return VN_statusDisplayMessage(node ? "This object is not supported" : "A model must be selected.",
                                       VN_SEVERITY_WARNING);

    view->camera->interest = row(model->gmat, 3);
    view->camera->position = view->camera->interest + row(model->gmat, axis - VN_PART_X) * 100;
}
