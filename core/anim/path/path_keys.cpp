// Keys of path curves that are linked to points of the path, and are updated when the path is edited. `path` of a
// spline and `pathKeys` of a NURBS curve tell whether there are such keys.

#include "core/anim/path.h"

#include <algorithm>

#include "core/anim/fcurve.h"
#include "core/anim/path/path_item.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"

static bool isPathKey(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_PATH;
}

// point -1: the key becomes free
static void linkKey(VN_Fcvkey &key, int point)
{
    vn_fkeySetType(key, point < 0 ? VN_KEY_FREE : VN_KEY_PATH);
    key.pathPoint = int16_t(point);
}

template <class Change>
static bool changeLinks(fcurve *pathFcv, Change change)
{
    if (!pathFcv || pathFcv->nbKeys <= 0)
        return false;
    for (int i = 0; i < pathFcv->nbKeys; ++i)
        if (isPathKey(pathFcv->keys[i]))
            change(pathFcv->keys[i].pathPoint);
    return true;
}

// --- percents

// Calls percents(point), which returns the point's place in percent of the path's length
template <class Percents>
static bool renewPercents(fcurve *pathFcv, int points, Percents percents)
{
    for (int i = 0; i < pathFcv->nbKeys; ++i) {
        VN_Fcvkey &key = pathFcv->keys[i];
        if (isPathKey(key) && key.pathPoint >= 0 && key.pathPoint < points)
            key.value = float(percents(key.pathPoint));
    }
    VN_fcurveDefaultSlope(pathFcv);
    return true;
}

int VN_updateFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline)
{
    if (!pathFcv || pathFcv->nbKeys <= 0 || !spline || spline->path != 1)
        return 0;

    // Doesn't mark the path as changed, since this is called by an edit of the path, which does that.
    if (!spline->lengths)
        VN_splineUpdateLength(spline, /*steps=*/100, /*touch=*/0);
    const double total = spline->lengths ? VN_splineLength(spline) : 0.0;
    if (!(total > 0.0))
        return 0;

    return renewPercents(pathFcv, vn_splinePathPoints(spline), [=](int point) {
        return spline->lengths[point * spline->lengthStep] / total * 100.0;
    });
}

// The curve doesn't go through its control points, so each key gets the place on the curve that belongs to its point.
int VN_updateFcurveNURBSPathKeys(fcurve *pathFcv, __VN_NurbsCrv *curve)
{
    const double total = pathFcv && pathFcv->nbKeys > 0 && curve && curve->pathKeys
                             ? VN_nurbsCurveLength(curve)
                             : 0.0;
    if (!(total > 0.0))
        return 0;

    const VN_NurbsDir &dir = curve->dir;
    return renewPercents(pathFcv, dir.noPoints, [=](int point) {
        const double u = vn_nurbsPointParam(dir, point);
        const double along = u <= dir.end
                                 ? VN_nurbsFactorToDistance(curve, u)
                                 : total + VN_nurbsFactorToDistance(curve, u - dir.end + dir.start);
        return 100.0 * along / total;
    });
}

// --- linking all keys

// Links the first and last key to the ends of the path. If there are more keys than points, those before the last key
// become free.
static bool linkKeys(fcurve *pathFcv, int points)
{
    const int count = pathFcv ? pathFcv->nbKeys : 0;
    if (count < 2 || points < 1)
        return false;

    const int linked = std::min(count, points) - 1;
    for (int i = 0; i < count - 1; ++i)
        linkKey(pathFcv->keys[i], i < linked ? i : -1);
    linkKey(pathFcv->keys[count - 1], points - 1);
    return true;
}

int vn_keySplineToFcurve(fcurve *pathFcv, VN_Spline *spline)
{
    if (!spline || !linkKeys(pathFcv, vn_splinePathPoints(spline)))
        return 0;

    spline->path = 1;
    VN_updateFcurvePathKeys(pathFcv, spline);
    return 1;
}

bool vn_pathLinkKeys(fcurve *pathFcv, __VN_Model *path)
{
    if (VN_Spline *spline = vn_pathSpline(path))
        return vn_keySplineToFcurve(pathFcv, spline);

    __VN_NurbsCrv *curve = vn_pathNurbs(path);
    if (!curve || !linkKeys(pathFcv, curve->dir.noPoints))
        return false;
    curve->pathKeys = 1;
    VN_updateFcurveNURBSPathKeys(pathFcv, curve);
    return true;
}

// --- does the path still have keys

bool vn_hasPathKeys(const fcurve *pathFcv)
{
    return pathFcv && std::any_of(pathFcv->keys, pathFcv->keys + pathFcv->nbKeys, isPathKey);
}

int VN_checkSplineToFcurve(fcurve *pathFcv, VN_Spline *spline)
{
    if (!spline)
        return 0;
    spline->path = vn_hasPathKeys(pathFcv);
    return !spline->path;
}

int VN_checkNrbCrvToFcurve(fcurve *pathFcv, __VN_NurbsCrv *curve)
{
    if (!curve)
        return 0;
    curve->pathKeys = vn_hasPathKeys(pathFcv);
    return !curve->pathKeys;
}

void vn_pathNoteKeys(const fcurve *pathFcv, __VN_Model *path)
{
    if (!vn_hasPathKeys(pathFcv))
        return;
    if (VN_Spline *spline = vn_pathSpline(path))
        spline->path = 1;
    else if (__VN_NurbsCrv *curve = vn_pathNurbs(path))
        curve->pathKeys = 1;
}

// --- points come, go and change their order

int VN_addFcurvePathKey(fcurve *pathFcv, int point)
{
    return changeLinks(pathFcv, [=](int16_t &link) { link = int16_t(link + (link >= point)); });
}

int VN_deleteFcurvePathKey(fcurve *pathFcv, int point)
{
    if (!pathFcv || pathFcv->nbKeys <= 0)
        return 0;

    for (int i = pathFcv->nbKeys - 1; i >= 0; --i)
        if (isPathKey(pathFcv->keys[i]) && pathFcv->keys[i].pathPoint == point)
            VN_fcurveRemoveKeyIndex(pathFcv, i + 1);
    changeLinks(pathFcv, [=](int16_t &link) { link = int16_t(link - (link > point)); });
    return 1;
}

int VN_incrementFcurvePathKey(fcurve *pathFcv, int offset)
{
    return changeLinks(pathFcv, [=](int16_t &link) { link = int16_t(link + offset); });
}

int VN_invertFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline, VN_NurbsDir *dir)
{
    if (!spline && !dir)
        return 0;

    return changeLinks(pathFcv, [=](int16_t &link) {
        if (link != -1)
            link =
                int16_t(spline ? vn_splinePathPoints(spline) - 1 - link : vn_nurbsReversedPoint(*dir, link));
    });
}

// --- edits of a curve, told to all that follow it

void vn_pathPointAdded(const void *curve, int point)
{
    for (fcurve *fcv : vn_pathCurvesAlong(curve))
        VN_addFcurvePathKey(fcv, point);
}

void vn_pathPointDeleted(const void *curve, int point)
{
    for (fcurve *fcv : vn_pathCurvesAlong(curve))
        VN_deleteFcurvePathKey(fcv, point);
}

void vn_pathReversed(VN_Spline *spline, __VN_NurbsCrv *curve)
{
    for (fcurve *fcv : vn_pathCurvesAlong(spline ? static_cast<void *>(spline) : curve))
        VN_invertFcurvePathKeys(fcv, spline, curve ? &curve->dir : nullptr);
}

static void setMark(VN_Spline *spline, __VN_NurbsCrv *curve, bool isKeyed)
{
    if (spline)
        spline->path = isKeyed;
    else if (curve)
        curve->pathKeys = isKeyed;
}

void vn_pathRenewMarks(const std::set<const __VN_Model *> &paths)
{
    if (paths.empty())
        return;
    const std::set<const __VN_Model *> keyed = vn_keyedPaths();
    for (const __VN_Model *path : paths)
        setMark(vn_pathSpline(path), vn_pathNurbs(path), keyed.contains(path));
}

void vn_pathChanged(VN_Spline *spline, __VN_NurbsCrv *curve)
{
    const std::vector<fcurve *> along = vn_pathCurvesAlong(spline ? static_cast<void *>(spline) : curve);
    for (fcurve *fcv : along)
        spline ? VN_updateFcurvePathKeys(fcv, spline) : VN_updateFcurveNURBSPathKeys(fcv, curve);
    setMark(spline, curve, std::ranges::any_of(along, vn_hasPathKeys));
}
