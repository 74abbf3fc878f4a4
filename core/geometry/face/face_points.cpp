/*
 * Finds, lists, adds and deletes the control points of a face. A point has either one number,
 * counted through the curves from the outer one on, or a pair of curve and point within it. Spline
 * faces number the outer curve -1 and the holes from 0, while NURBS faces keep the outer curve at
 * 0 and include it in nbHoles. The edits turn a number into such a pair, then leave the change to
 * the spline or NURBS routines.
 */
#include <algorithm>
#include <stdlib.h>
#include <utility>

#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_flag.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// ---- Point numbers

static int firstCurve(const VN_Face *face)
{
    return face->isSpline ? -1 : 0;
}

// With handles a spline key takes three numbers, so 4 keys count as 12. NURBS points have no
// handles and ignore the flag.
static int countPoints(VN_Face *face, int curve, bool handles)
{
    if (!face->isSpline)
        return face->nurbsCurves[curve].dir.noPoints;
    return vn_faceSpline(face, curve)->nbKey * (handles ? 3 : 1);
}

void VN_faceGlobalToLocalIndex(VN_Face *face, int index, int *curve, int *point, int handles)
{
    *curve = firstCurve(face);
    *point = index;
    // Stops at the last curve, so a number that is too large leaves *point out of range. Example
    // with handles, an outer spline of 4 keys and one hole: 14 is at least 12, so it becomes curve
    // 0, point 2.
    while (*curve + 1 < face->nbHoles && *point >= countPoints(face, *curve, handles))
        *point -= countPoints(face, (*curve)++, handles);
}

void VN_faceLocalToGlobalIndex(VN_Face *face, int curve, int point, int *index, int handles)
{
    *index = point;
    // Adds up the curves before this one, so curve 0, point 2 gives 12 + 2 = 14 again. The limit
    // keeps the loop within the existing curves.
    for (int before = firstCurve(face); before < std::min(curve, face->nbHoles); ++before)
        *index += countPoints(face, before, handles);
}

int VN_faceSegmentToPoint(VN_Face *face, int index)
{
    // For a spline, 2 gives 6, the first of the three numbers of key 2; for NURBS it gives point
    // 3.
    return face->isSpline ? 3 * index : index + 1;
}

// Returns the number of pairs, or -1 if the array can't be allocated. If *pairs is null, a first
// pass counts so that the array fits; otherwise the caller's array must have room for two ints per
// pair.
int VN_faceGetIndexes(VN_Face *face, int **pairs, int countOnly, int taggedOnly)
{
    if (!face || (!countOnly && !pairs))
        return 0;

    if (!countOnly && !*pairs) {
        const int count = VN_faceGetIndexes(face, /*pairs=*/nullptr, VN_ONLY_COUNT_INDEXES, taggedOnly);
        *pairs = static_cast<int *>(VN_malloc(2 * sizeof(int) * size_t(count)));
        // No points, and so an array of zero bytes, is not an error.
        if (count > 0 && !*pairs)
            return -1;
    }

    int nbPairs = 0;
    for (int curve = firstCurve(face); curve < face->nbHoles; ++curve)
        for (int point = 0; point < countPoints(face, curve, /*handles=*/false); ++point) {
            const uint32_t flags = face->isSpline ? vn_faceSpline(face, curve)->keys[point].flags
                                                  : face->nurbsCurves[curve].points[point].flags;
            if (taggedOnly && !(flags & VN_POINT_TAGGED))
                continue;
            if (!countOnly) {
                (*pairs)[2 * nbPairs] = curve;
                (*pairs)[2 * nbPairs + 1] = point;
            }
            ++nbPairs;
        }
    return nbPairs;
}

// ---- Edits

static void addNurbsPoint(VN_Face *face, int *index, const VN_Hvector *position)
{
    // *index comes in as a sample number counted over all curves and goes out as the number of the
    // new control point. It stays unchanged if nothing is added.
    int target = 0;
    int point = *index; // first the sample within the curve, then the number of the new point
    for (; target < face->nbHoles; ++target) {
        const int samples = vn_nurbsCrvNoSamples(&face->nurbsCurves[target]);
        if (point < samples)
            break;
        point -= samples;
    }
    if (target == face->nbHoles)
        return;

    __VN_NurbsCrv *curve = &face->nurbsCurves[target];
    double u = 0;
    // Below order 3 the sample number serves as a point number, so the new point goes behind it:
    // sample 2 gives point 3. Higher orders must look up both the place and the parameter.
    if (curve->dir.order < 3) {
        ++point;
    } else if (!VN_nurbsCrvIndexHit(curve, &point, &u, VN_HIT_BY_SAMPLE)) {
        return VN_statusDisplayMessage("Unable to insert a point here, please retry.", VN_SEVERITY_ERROR);
    }
    VN_nurbsCrvAddPoint(curve, point, u, position->x, position->y, position->z, position->w);
    VN_faceLocalToGlobalIndex(face, target, point, index, VN_WITHOUT_HANDLES);
}

void VN_faceAddPoint(VN_Face *face, int *index, const VN_Hvector *point)
{
    if (!face->isSpline)
        return addNurbsPoint(face, index, point);

    int curve, key;
    // Here the number counts keys alone, unlike in VN_faceDeletePoint.
    VN_faceGlobalToLocalIndex(face, *index, &curve, &key, VN_WITHOUT_HANDLES);
    const VN_Vector position = {point->x, point->y, point->z};
    VN_splineAddPoint(vn_faceSpline(face, curve), key, &position);
}

int VN_faceDeletePoint(VN_Face *face, int index)
{
    int curve, point;
    VN_faceGlobalToLocalIndex(face, index, &curve, &point, VN_WITH_HANDLES);

    if (face->isSpline) {
        VN_Spline *spline = vn_faceSpline(face, curve);
        // At least three keys stay. Each of a key's three numbers deletes the whole key: 6, 7 and
        // 8 all give key 2.
        if (spline->nbKey > 3)
            return VN_splineDeletePoint(spline, point / 3);
    } else if (curve < face->nbHoles) {
        __VN_NurbsCrv *nurbs = &face->nurbsCurves[curve];
        // A NURBS curve needs at least as many points as its order, so one can go only if there
        // are more.
        if (nurbs->dir.noPoints > nurbs->dir.order) {
            VN_nurbsCrvDeletePoint(nurbs, point);
            return 1;
        }
    }
    VN_statusDisplayMessage("The last points stay: delete the hole or exterior.", VN_SEVERITY_WARNING);
    return 1;
}

int VN_faceDeleteSelection(VN_Face *face)
{
    for (int curve = -1; face->isSpline && curve < face->nbHoles; ++curve)
        VN_splineDeleteSelection(vn_faceSpline(face, curve));
    return 1;
}

// Removes one record from the array, without reallocating it.
template <class Curve>
static void dropCurve(Curve *&curves, int &count, int index, void (*release)(Curve *))
{
    // Must come before the move, which overwrites this record. It may free only what the record
    // holds, since the record itself lies in the array.
    release(&curves[index]);
    std::move(curves + index + 1, curves + count, curves + index);
    if (--count == 0) {
        free(curves);
        curves = nullptr;
    }
}

void VN_faceDeleteHole(VN_Face *face, int hole)
{
    if (hole < 1)
        return;

    // Hole numbers start at 1 for both kinds, and the outer curve can't be deleted here. Hole 1 is
    // holes[0] of a spline face, but nurbsCurves[1] of a NURBS face, hence the different limits.
    if (face->isSpline && hole <= face->nbHoles)
        dropCurve(face->holes, face->nbHoles, hole - 1, vn_splineRelease);
    else if (!face->isSpline && hole < face->nbHoles)
        dropCurve(face->nurbsCurves, face->nbHoles, hole, vn_nurbsCrvRelease);
}
