// Makes a key for an item's position: the position becomes a point of the path, and the key puts the item on it.
// Existing keys of all items on the path keep their places, so their percentages follow the new length.

#include "core/anim/path.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/path/path_item.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/spline.h"
#include "core/model/history.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

static constexpr double TOLERANCE = 1e-5; // in percent
static constexpr double ROUNDING = 2e-7;  // of floats, as a part of the largest coordinate
static constexpr double AT_POINT = 0.001; // in parameters of splines

namespace
{

// A point that was added to a path. Parameters after `from` have grown by `growth`
struct NewPoint {
    int point;
    double factor, from, growth;
};

// Spline and NURBS paths with the same interface. Places are parameters of the curve, here called factors, since these
// don't change with edits elsewhere on the path.
class SplinePath
{
  public:
    explicit SplinePath(VN_Spline *spline) : spline(spline) {}

    // Adding points at an end of such a path doesn't change the rest.
    bool isStraight() const { return spline->type == VN_SPLINETYPE_LINEAR && !spline->closed; }
    int points() const { return vn_splinePathPoints(spline); }
    VN_Dvector point(int i) const { return toDouble(spline->keys[vn_splinePathKey(spline, i)].position); }
    double length() { return VN_splineLength(spline); }
    double end() { return VN_splineNbSegment(spline); }
    double lastPoint() const { return points() - 1; } // of a closed path it isn't the end
    double factorAt(double distance) { return VN_splineDistanceToFactor(spline, float(distance)); }
    double distanceTo(double factor) { return VN_splineFactorToDistance(spline, float(factor)); }
    VN_Dvector value(double factor)
    {
        VN_Vector value;
        VN_splineValue(spline, float(factor), &value);
        return toDouble(value);
    }

    // The point at this place, or -1
    int pointAt(double factor) const
    {
        const int nearest = int(std::lround(factor));
        return std::fabs(factor - nearest) < AT_POINT && nearest < points() ? nearest : -1;
    }

    void move(int i, const VN_Vector &to)
    {
        if (spline->type == VN_SPLINETYPE_BEZIER)
            VN_bezierMovePoint(spline, 3 * i + 1, &to);
        else
            VN_splineChangePoint(spline, vn_splinePathKey(spline, i), &to);
    }

    NewPoint addFirst(const VN_Vector &position) { return insert(/*point=*/0, position); }
    NewPoint add(double factor, const VN_Vector &position)
    {
        return insert(points() > 0 ? int(factor + AT_POINT) + 1 : 0, position);
    }

    void setKeyed() { spline->path = 1; }
    void renewPathKeys(fcurve *fcv) { VN_updateFcurvePathKeys(fcv, spline); }

  private:
    NewPoint insert(int point, const VN_Vector &position)
    {
        if (spline->closed) // behind the last point it would be at the end, which is also the start
            point = std::min(point, spline->nbKey - vn_splinePathKey(spline, /*point=*/0));
        VN_splineAddPoint(spline, vn_splinePathKey(spline, point), &position);
        return {point, double(point), point - 1.0 + AT_POINT, 1.0};
    }

    VN_Spline *spline;
};

class NurbsPath
{
  public:
    explicit NurbsPath(__VN_NurbsCrv *curve) : curve(curve) {}

    bool isStraight() const { return false; }
    int points() const { return curve->points ? curve->dir.noPoints : 0; }
    VN_Dvector point(int i) const { return vn_cartesian(curve->points[i]); }
    double length() { return VN_nurbsCurveLength(curve); }
    double end() { return curve->dir.end; }
    double lastPoint() const { return factorOf(points() - 1, curve->dir.end); }
    double factorAt(double distance) { return VN_nurbsDistanceToFactor(curve, distance); }
    double distanceTo(double factor) { return VN_nurbsFactorToDistance(curve, factor); }
    VN_Dvector value(double factor) { return VN_nurbsCrvValue(curve, factor); }
    int pointAt(double factor) const { return vn_nurbsCrvHeaviestPoint(curve, factor); }

    void move(int i, const VN_Vector &to)
    {
        VN_nurbsCrvMovePoint(curve, i, to.x, to.y, to.z);
        VN_nurbsCrvAnimUpdate(curve);
    }

    NewPoint addFirst(const VN_Vector &position)
    {
        const double growth = insert(/*index=*/0, curve->dir.start, position);
        return {0, curve->dir.start, -HUGE_VAL, growth};
    }

    // An open curve ends at its last control point, behind which nothing can be inserted, so the point is appended
    // there.
    NewPoint add(double factor, const VN_Vector &position)
    {
        int index = -1;
        const double aside = 0.001 * (curve->dir.end - curve->dir.start);
        const bool atEnd = !curve->dir.closed && factor > curve->dir.end - TOLERANCE;
        const bool inside =
            !atEnd && (VN_nurbsCrvIndexHit(curve, &index, &factor, VN_HIT_BY_PARAMETER) ||
                       VN_nurbsCrvIndexHit(curve, &index, &(factor += aside), VN_HIT_BY_PARAMETER));
        if (!inside) {
            insert(points(), curve->dir.end, position);
            return {points() - 1, curve->dir.end, HUGE_VAL, 0.0};
        }

        const double growth = insert(index, factor, position);
        return {index, factorOf(index, factor), factor, growth};
    }

    void setKeyed() { curve->pathKeys = 1; }
    void renewPathKeys(fcurve *fcv) { VN_updateFcurveNURBSPathKeys(fcv, curve); }

  private:
    // The parameter of a point. Only a curve of straight lines goes through its points; on others the item stays at
    // `beside`, near the new point
    double factorOf(int point, double beside) const
    {
        const VN_NurbsDir &dir = curve->dir;
        return dir.order == 2 && vn_nurbsDirValid(&dir) ? vn_nurbsPointParam(dir, point) : beside;
    }

    double insert(int index, double u, const VN_Vector &position)
    {
        const double end = curve->dir.end;
        VN_nurbsCrvAddPoint(curve, index, u, position.x, position.y, position.z, 1.0);
        VN_nurbsCurveUpdateLength(curve, /*density=*/100, /*notify=*/1);
        return curve->dir.end - end;
    }

    __VN_NurbsCrv *curve;
};

// The position on the path to which a key moves its item. On a closed path it may be reached after several rounds
struct KeyPosition {
    double rounds, factor;
};

// A path curve with the positions of its keys
struct KeyedCurve {
    fcurve *fcv;
    std::vector<KeyPosition> keyPositions;
};

} // namespace

// --- existing keys

template <class Path>
static KeyPosition keyPositionOf(Path &path, double percent, double total)
{
    const double rounds = percent < 0.0 || percent > 100.0 ? std::floor(percent / 100.0) : 0.0;
    const double rest = percent - 100.0 * rounds;
    return {rounds, rest > 100.0 - TOLERANCE ? path.end() : path.factorAt(rest * 0.01 * total)};
}

// Path curves of all other items on the path
static std::vector<fcurve *> othersAlong(fcurve *own)
{
    std::vector<fcurve *> others = vn_pathCurvesOfItems(vn_findPathSplineOwner(own));
    std::erase(others, own);
    return others;
}

// Returns path curves with the places of their keys, first that of the item.
template <class Path>
static std::vector<KeyedCurve> keyedCurvesAlong(Path &path, fcurve *own, const std::vector<fcurve *> &others,
                                                double total)
{
    std::vector<KeyedCurve> keyedCurves = {{own, {}}};
    for (fcurve *fcv : others)
        keyedCurves.push_back({fcv, {}});
    for (auto &[fcv, keyPositions] : keyedCurves)
        for (int i = 0; i < fcv->nbKeys; ++i)
            keyPositions.push_back(keyPositionOf(path, fcv->keys[i].value, total));
    return keyedCurves;
}

// former: length of the path when the places were found. Slopes that the user has set keep their speed.
template <class Path>
static void renewPercents(Path &path, const std::vector<KeyedCurve> &keyedCurves, double former)
{
    const double total = path.length();
    const float perFormer = total > 0.0 && former > 0.0 ? float(former / total) : 1.0f;
    for (const auto &[fcv, keyPositions] : keyedCurves) {
        for (size_t i = 0; i < keyPositions.size(); ++i) {
            VN_Fcvkey &key = fcv->keys[i];
            const auto [rounds, factor] = keyPositions[i];
            const double fraction = factor >= path.end() ? 1.0 : path.distanceTo(factor) / total;
            key.value = total > 0 ? float(100.0 * (rounds + fraction)) : 0.0f;
            if (key.slopeFlags & VN_SLOPE_SET_BY_USER) {
                key.leftSlope *= perFormer;
                key.rightSlope *= perFormer;
            }
        }
        VN_fcurveDefaultSlope(fcv);
        path.renewPathKeys(fcv);
    }
}

// --- a new key

bool vn_isSamePosition(VN_Vector a, VN_Vector b)
{
    const auto largest = [](VN_Dvector v) {
        return std::max({std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)});
    };
    const VN_Dvector from = toDouble(a), to = toDouble(b);
    return largest(from - to) <= ROUNDING * std::max(largest(from), largest(to));
}

// point: for a path key, or -1. Returns the key's index, or -1
template <class Path>
static int addKey(Path &path, fcurve *fcv, float percent, int point)
{
    VN_Fcvkey *key = vn_newFrameKey(VN_frameCurrent, percent, fcv->interp);
    if (key && point >= 0) {
        vn_fkeySetType(*key, VN_KEY_PATH);
        key->pathPoint = int16_t(point);
    }
    const int slot = VN_fcurveAddKey(fcv, key);
    if (slot >= 0 && point >= 0)
        path.setKeyed();
    return slot;
}

static bool isPathKey(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_PATH && key.pathPoint >= 0;
}

// Makes a key without changing the path, for an item that is already where its curve puts it. A new point would bend
// the path, which isn't wanted where the item pauses or where other items follow the path. Returns false if a new point
// is needed
template <class Path>
static bool addKeyWithoutPoint(Path &path, fcurve *fcv, const VN_Vector &position, int link, bool isShared)
{
    if (fcv->nbKeys < 1)
        return false;
    const float percent = VN_fcurveFrameValue(fcv, VN_frameCurrent);
    const double factor = keyPositionOf(path, percent, path.length()).factor;
    if (!vn_isSamePosition(toFloat(path.value(factor)), position))
        return false;

    const float time = VN_frameToSec(VN_frameCurrent);
    const VN_Fcvkey *key = VN_fcvGetKeyFrame(fcv, time);
    if (key && (!link || isPathKey(*key)))
        return true;

    const int before = VN_fcurveFindKey(fcv, /*start=*/0, time);
    const VN_Fcvkey *pause = nullptr;
    for (int i = std::max(before, 0); i <= std::min(before + 1, fcv->nbKeys - 1); ++i)
        if (std::fabs(double(fcv->keys[i].value) - double(percent)) < TOLERANCE &&
            !(pause && isPathKey(*pause)))
            pause = fcv->keys + i;
    if (!pause && (link || !isShared))
        return false;

    const int point = !link ? -1 : isPathKey(*pause) ? pause->pathPoint : path.pointAt(factor);
    if (link && point < 0)
        return false;
    addKey(path, fcv, percent, point);
    return true;
}

// Whether an existing key on this frame can move its point of the path. It can't if another key puts the item on the
// same point.
template <class Path>
static bool movesItsPoint(Path &path, const fcurve *fcv, const VN_Fcvkey *key, double factor,
                          const VN_Vector &position)
{
    const auto standsThere = [=](const VN_Fcvkey &other) {
        return &other != key && std::fabs(double(key->value) - double(other.value)) < TOLERANCE;
    };
    if (!key || std::any_of(fcv->keys, fcv->keys + fcv->nbKeys, standsThere))
        return false;

    const int point = isPathKey(*key) ? key->pathPoint : path.pointAt(factor);
    if (point < 0 || point >= path.points())
        return false;
    path.move(point, position);
    return true;
}

// The positions of the item on the path at its keys on other frames
template <class Path>
static std::vector<VN_Dvector> positionsAtOtherKeys(Path &path, const KeyedCurve &own)
{
    std::vector<VN_Dvector> positions;
    for (size_t i = 0; i < own.keyPositions.size(); ++i)
        if (VN_fkeyFrame(own.fcv->keys + i) != VN_frameCurrent)
            positions.push_back(path.value(own.keyPositions[i].factor));
    return positions;
}

// Tells the user if other keys have moved, or if the path doesn't reach the position: curves that don't go through
// their points change with each new one.
template <class Path>
static void tellWhatMoved(Path &path, const KeyedCurve &own, const std::vector<VN_Dvector> &former,
                          const VN_Vector &position, bool isShared)
{
    const double total = path.length(), tolerance = 0.001 * total;
    const auto isSame = [=](VN_Dvector a, VN_Dvector b) {
        return length(a - b) <= tolerance || vn_isSamePosition(toFloat(a), toFloat(b));
    };
    const double percent = VN_fcurveFrameValue(own.fcv, VN_frameCurrent);
    const char *here =
        total == 0 || isSame(path.value(keyPositionOf(path, percent, total).factor), toDouble(position))
            ? ""
            : "The path only passes near this place. ";
    const char *others = isShared ? "The path has changed for all that follow it."
                         : !std::ranges::equal(positionsAtOtherKeys(path, own), former, isSame)
                             ? "The path has moved at other keys, too."
                             : "";
    if (*here || *others)
        vn_printMessage(VN_SEVERITY_WARNING, "%s%s", here, others);
}

template <class Path>
static void keyPosition(Path path, fcurve *fcv, const VN_Vector &position, int link)
{
    const double total = path.length();
    const std::vector<fcurve *> others = othersAlong(fcv);
    const bool isShared = !others.empty();
    if (addKeyWithoutPoint(path, fcv, position, link, isShared))
        return;
    vn_fcurveSnapKey(fcv, VN_frameCurrent);

    std::vector<KeyedCurve> keyedCurves = keyedCurvesAlong(path, fcv, others, total);
    const std::vector<VN_Dvector> former = positionsAtOtherKeys(path, keyedCurves.front());
    const int last = path.points() - 1;
    NewPoint newPoint = {last, path.lastPoint(), HUGE_VAL, 0.0};
    if (last >= 0 && vn_isSamePosition(toFloat(path.point(last)), position)) {
        // the path already ends there
    } else if (fcv->nbKeys > 0 && VN_frameCurrent < VN_fkeyFrame(fcv->keys)) {
        newPoint = path.addFirst(position);
    } else {
        const VN_Fcvkey *key = VN_fcvGetKeyFrame(fcv, VN_frameToSec(VN_frameCurrent));
        const double percent = key               ? key->value
                               : fcv->nbKeys < 2 ? 100.0
                                                 : VN_fcurveFrameValue(fcv, VN_frameCurrent);
        const double factor = keyPositionOf(path, percent, total).factor;
        if (movesItsPoint(path, fcv, key, factor, position)) {
            renewPercents(path, keyedCurves, total);
            tellWhatMoved(path, keyedCurves.front(), former, position, isShared);
            return;
        }
        newPoint = path.add(factor, position);
    }

    const int points = path.points();
    const bool isLonger = newPoint.point == 0 || newPoint.point == points - 1;
    for (KeyedCurve &keyedCurve : keyedCurves)
        for (KeyPosition &key : keyedCurve.keyPositions)
            if (key.factor > newPoint.from)
                key.factor += newPoint.growth;

    std::vector<KeyPosition> &own = keyedCurves.front().keyPositions;
    const int slot = addKey(path, fcv, 0, link ? newPoint.point : -1);
    if (slot >= 0) {
        if (size_t(fcv->nbKeys) > own.size())
            own.insert(own.begin() + slot, KeyPosition{});
        own[size_t(slot)] = {0.0, newPoint.factor};
    }
    renewPercents(path, keyedCurves, total);
    tellWhatMoved(path, keyedCurves.front(), former, position,
                  isShared && points > last + 1 && !(isLonger && path.isStraight()));
}

void VN_pathAddKeyPct(VN_Spline *path, fcurve *pathFcv, VN_Vector *position, int link)
{
    if (path && pathFcv && position)
        keyPosition(SplinePath(path), pathFcv, *position, link);
}

void VN_nurbsPathAddKeyPct(__VN_NurbsCrv *path, fcurve *pathFcv, VN_Vector *position, int link)
{
    if (path && pathFcv && position)
        keyPosition(NurbsPath(path), pathFcv, *position, link);
}
