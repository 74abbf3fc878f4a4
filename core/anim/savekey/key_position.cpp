// Keys for the positions of models, cameras, lights and interests. They are either on a path or curves of the
// translation, never both.

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

namespace
{
struct Refusal {
    int path; // relation of the item to its path
    const char *hasPath, *hasTranslation;
};
} // namespace

static constexpr Refusal refusals[] = {
    {VN_REL_MODEL_PATH, "Selected model already has a path translation fcurve.",
     "Selected model already has explicit translation."},
    {VN_REL_WAVE_PATH, "The selected wave already has path translation",
     "Selected wave already has explicit fcurves."},
    {VN_REL_CAMERA_PATH, "Camera already has a path position fcurve.",
     "Camera already has explicit position fcurves."},
    {VN_REL_INTEREST_PATH, "Camera already has a path interest fcurve.",
     "Camera already has explicit interest fcurves."},
    {VN_REL_LIGHT_PATH, "Light already has a path position fcurve.",
     "Light already has explicit position fcurves."},
    {VN_REL_LIGHT_INTEREST_PATH, "Light already has a path interest fcurve.",
     "Light already has explicit interest fcurves."},
};

static bool refuse(const VN_PathItem &item, const char *const Refusal::*reason)
{
    for (const Refusal &refusal : refusals)
        if (refusal.path == item.kind->path)
            VN_displayStatusError(refusal.*reason);
    return false;
}

static bool hasPath(const VN_PathItem &item)
{
    return *item.path || vn_pathItemCurve(item, item.kind->path);
}

// Whether curves of the translation place the item now. It can also have a path, which places it at other frames
static bool isPlacedByCurves(const VN_PathItem &item)
{
    const fcurve *translation = vn_pathItemCurve(item, item.kind->translation);
    return translation &&
           (!hasPath(item) || vn_leavesPath(item.model, translation, VN_frameToSec(VN_frameCurrent)));
}

bool vn_isKeyedByTranslation(void *record, VN_GrafType type)
{
    const VN_PathItem item = vn_pathItem(record, type);
    return item && isPlacedByCurves(item);
}

bool vn_mayKeyTranslation(void *record, VN_GrafType type)
{
    const VN_PathItem item = vn_pathItem(record, type);
    if (!item)
        return false;
    return !hasPath(item) || isPlacedByCurves(item) || refuse(item, &Refusal::hasPath);
}

// A path with several shapes, or with an envelope, changes its form, and a new point would only be in one of its
// shapes.
static bool takesPoints(const __VN_Model *path)
{
    if (path->nbdef <= 1 && !vn_modelIsSkin(path))
        return true;

    VN_dialogRequest("Selected item's path is animated.", "", "Cannot add a point to the path.", "Ok");
    return false;
}

bool vn_mayKeyOnPath(void *record, VN_GrafType type)
{
    const VN_PathItem item = vn_pathItem(record, type);
    if (!item)
        return false;
    if (isPlacedByCurves(item))
        return refuse(item, &Refusal::hasTranslation);
    return !*item.path || takesPoints(*item.path);
}

// The present position of the item. A joint can still have the goal of its keys after the user has moved its hand
static VN_Vector positionToKey(const VN_PathItem &item)
{
    return item.model && vn_isChainJoint(item.model)
               ? vn_placementForKeys(item.model, VN_ATTR_MODEL_TRANSLATION)
               : vn_placeOf(item);
}

// Converts the position to the path's own curve, without what deformers add there to the curve as shown. If the item is
// where its curve puts it, this point is returned, since a conversion through the world adds rounding errors
static VN_Vector positionOnPath(const VN_PathItem &item, __VN_Model *path, fcurve *pathCurve)
{
    VN_Vector point, own, bend = {};
    float distance;
    const float percent = pathCurve->nbKeys > 0 ? VN_fcurveFrameValue(pathCurve, VN_frameCurrent) : 0;
    if (pathCurve->nbKeys > 0 && vn_pathPointAt(path, item.model, percent, &distance, &point)) {
        VN_Vector position = point;
        if (item.model)
            vn_modelComputePathTranslation(item.model, path, &position);
        else
            VN_vectorMultiplyMatrix(&position, path->gmat, &position, 1);
        vn_pathPointAt(path, /*follower=*/path, percent, &distance, &own);
        if (vn_isSamePosition(position, positionToKey(item)))
            return own;
        bend = point - own;
    }
    if (item.model) {
        vn_notePositionKeyed(item.model);
        return vn_modelPositionOnPath(item.model, path) - bend;
    }

    float intoPath[4][4];
    vn_worldToPlacement(path->gmat, intoPath);
    VN_vectorMultiplyMatrix(item.position, intoPath, &point, 1);
    return point - bend;
}

fcurve *vn_keyOnPath(void *record, VN_GrafType type, int link)
{
    const VN_PathItem item = vn_pathItem(record, type);
    if (!item)
        return nullptr;

    const vn_WithUsersValues users(vn_currentDict(), record);
    if (!*item.path) {
        __VN_Model *newPath = VN_pathNew(VN_SPLINETYPE_CARDINAL);
        if (!newPath)
            return nullptr;
        vn_itemSetPath(record, type, newPath);
        if (item.model)
            vn_pathCopyFather(item.model, newPath);
    }

    __VN_Model *path = *item.path;
    fcurve *pathCurve = VN_fcurveCheckAdd(item.elem, item.kind->curveType);
    if (vn_historyClusterIsOpen())
        VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), path, VN_GRAF_MODEL),
                                    VN_GEOTARGET_GEOMETRY);
    VN_Vector position = positionOnPath(item, path, pathCurve);
    if (VN_Spline *spline = vn_pathSpline(path))
        VN_pathAddKeyPct(spline, pathCurve, &position, link);
    else
        VN_nurbsPathAddKeyPct(vn_pathNurbs(path), pathCurve, &position, link);
    if (VN_isModelDeformed(path)) // shows the new point
        VN_modelTouchGeometry(path);
    return pathCurve;
}
