/*
 * Fills, checks and renumbers the knots and points of one NURBS direction, so that curves and both
 * directions of a surface follow the same rules. New knots take two steps: qln_checkKnots works on
 * a copy and reports errors, then qln_takeKnots stores the result. Around them, qln_prepareKnots
 * comes before the geometry is fetched, and qln_knotsChanged after the edit.
 */
#include "sceneapi/nurbs_knots.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "core/system/errors.h"

// Knots closer together than sameKnot count as equal. Weights below leastWeight are raised to it,
// so no stored w is zero or negative.
static constexpr double sameKnot = 1e-6, leastWeight = 1e-5;

// A cubic with 7 vertices gets order 4 and 9 knots if open, 8 if closed.
void qln_fillDirection(VN_NurbsDir *dir, int degree, bool closed, int nbVertices)
{
    dir->order = degree + 1;
    dir->noPoints = nbVertices;
    dir->noKnots = closed ? nbVertices + 1 : nbVertices + degree - 1;
    dir->closed = closed;
}

bool qln_fillPoints(VN_NurbsPoint **points, int count, const QLN_DVector *vertices)
{
    *points = VN_nurbsPointsAllocate(count);
    if (!*points)
        return false;
    for (int i = 0; i < count; ++i) {
        const QLN_DVector &v = vertices[i];
        // A NaN weight fails this comparison too and becomes leastWeight. Points are stored
        // already multiplied by their weight.
        const double w = v.w >= leastWeight ? v.w : leastWeight;
        VN_NurbsPoint &point = (*points)[i];
        point.x = v.x * w;
        point.y = v.y * w;
        point.z = v.z * w;
        point.w = w;
    }
    return true;
}

static void setRange(VN_NurbsDir *dir)
{
    // An open cubic with 9 knots runs from knots[2] to knots[6], a closed one over its whole
    // array.
    dir->start = dir->knots[dir->closed ? 0 : dir->order - 2];
    dir->end = dir->knots[dir->closed ? dir->noKnots - 1 : dir->noKnots - dir->order + 1];
}

int qln_checkKnots(const char *function, const VN_NurbsDir &dir, const double *knots,
                   std::vector<double> *checked)
{
    checked->assign(knots, knots + dir.noKnots);
    int equal = 1;
    for (size_t i = 1; i < checked->size(); ++i) {
        double &knot = (*checked)[i], previous = (*checked)[i - 1];
        // Negated so that NaN is refused as well. A step back smaller than sameKnot passes and is
        // flattened below.
        if (!(knot - previous > -sameKnot))
            return VN_error(VN_ERR_ERROR, (std::string(function) + " Non-increasing knot values").c_str());
        const bool isRepeated = knot - previous < sameKnot;
        equal = isRepeated ? equal + 1 : 1;
        // `previous` may itself have been flattened, so a run of equal knots is measured from its
        // first and can't drift.
        if (isRepeated)
            knot = previous;
        if (equal >= dir.order)
            return VN_error(VN_ERR_ERROR,
                            (std::string(function) + " Knot multiplicity greater than degree").c_str());
    }

    // The trial borrows the checked array, so `dir` keeps its own knots and range.
    VN_NurbsDir trial = dir;
    trial.knots = checked->data();
    setRange(&trial);
    return vn_nurbsDirValid(&trial)
               ? 0
               : VN_error(VN_ERR_ERROR, (std::string(function) + " Non-increasing knot values").c_str());
}

void qln_takeKnots(VN_NurbsDir *dir, const std::vector<double> &knots)
{
    std::copy(knots.begin(), knots.end(), dir->knots);
    setRange(dir);
}

int qln_prepareKnots(const char *function, __VN_Model *model, VN_GeomType which, int index)
{
    if (which == QLN_GEOM_SHAPE && index < 1)
        return VN_error(VN_ERR_SHAPE_ID, function);
    if (which == QLN_GEOM_CURRENT)
        VN_modelCheckCreateDefinition(model);
    return 0;
}

void qln_knotsChanged(__VN_Model *model, VN_GeomType which)
{
    if (which == QLN_GEOM_CURRENT)
        VN_modelTouchDefinition(model);
    else
        VN_modelTouchGeometry(model);
}

void qln_shiftStart(VN_NurbsDir *dir, int shift, VN_NurbsPoint *points, int step, int count, int rowStep,
                    int *table)
{
    const int nbPoints = dir->noPoints;
    if (!dir->closed || nbPoints < 1)
        return;

    // Brings negative shifts into range: -1 with 5 points gives 4. With offset 2, old point 2
    // becomes 0 and old point 0 becomes 3.
    const int offset = (shift % nbPoints + nbPoints) % nbPoints;
    std::vector<VN_NurbsPoint> former;
    for (int row = 0; row < count; ++row) {
        // The row is rewritten in place, so its old points are copied first.
        former.clear();
        for (int i = 0; i < nbPoints; ++i)
            former.push_back(points[row * rowStep + i * step]);
        for (int i = 0; i < nbPoints; ++i) {
            const int newIndex = row * rowStep + (i - offset + nbPoints) % nbPoints * step;
            points[newIndex] = former[size_t(i)];
            if (table)
                table[row * rowStep + i * step] = newIndex;
        }
    }
    VN_shiftDirKnotsClosed(dir, offset);
}
