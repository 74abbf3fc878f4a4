// Patches. The tracer reads linear and cubic Bezier patches, so other kinds of splines are converted.

#include <stdlib.h>

#include <algorithm>

#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/mrTrans/translation/group_text.h"
#include "core/mrTrans/translation/surface_group.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/vector_operators.h"

namespace
{

// One direction of a patch
struct Direction {
    VN_SplineType type;
    bool closed;
    float tension;
    int steps;

    // Every type but linear counts as cubic, since convertU turns those into Bezier segments.
    int degree() const { return type == VN_SPLINETYPE_LINEAR ? 1 : 3; }
};

// Control points; the point (u, v) has the index u * nV + v
struct Points {
    size_t nU, nV;
    std::vector<VN_Vector> positions;
};

// Holds a patch as linear or Bezier control points. The constructor does the whole conversion and
// the const methods only read the result. positions(), sample() and the indices in write() depend
// on each other's order of u and v, so a change to one has to be matched in the others.
class PatchGroup : public vn_TracedGeometry
{
  public:
    explicit PatchGroup(__VN_Model *made);
    bool hasSegments() const { return points.nU >= 2 && points.nV >= 2; }
    std::vector<VN_Vector> positions() const override;
    void write(const vn_TracedGroup &group) const override;

  private:
    vn_TracedGrid sample(const vn_TracedProjection &projection, bool isMirrored) const;

    __VN_Model *model;
    VN_Patch *patch;
    Direction u, v;
    Points points;
    int nbU, nbV; // number of parameters: the borders of the segments
};

} // namespace

// Swaps u and v, so that the functions for u can also convert v. A grid of 4 x 7 points becomes 7
// x 4, and a second call restores it.
static Points transposed(const Points &points)
{
    Points result = {points.nV, points.nU, {}};
    result.positions.reserve(points.positions.size());
    for (size_t v = 0; v < points.nV; ++v)
        for (size_t u = 0; u < points.nU; ++u)
            result.positions.push_back(points.positions[u * points.nV + v]);
    return result;
}

// Changes the number of rows of equal u. Additional rows repeat those from the start
static void resizeU(Points *points, size_t count)
{
    std::vector<VN_Vector> resized;
    resized.reserve(count * points->nV);
    for (size_t u = 0; u < count; ++u) {
        // The modulo wraps around: 4 rows extended to 7 become 0 1 2 3 0 1 2. A count below nU
        // cuts off the last rows.
        const auto row = points->positions.begin() + ptrdiff_t(u % points->nU * points->nV);
        resized.insert(resized.end(), row, row + ptrdiff_t(points->nV));
    }
    *points = {count, points->nV, std::move(resized)};
}

// Converts each four successive rows into a Bezier segment. The last row of a segment is the first one of the next.
static void toBezierU(Points *points, const float (&basis)[4][4])
{
    // A single segment already takes four rows, so fewer leave no points.
    if (points->nU < 4) {
        *points = {};
        return;
    }
    const size_t nV = points->nV;
    // n rows give n - 3 segments of 3 new rows each, plus the final row: 3 (n - 3) + 1 = 3 n - 8.
    // So 5 rows become 7.
    Points bezier = {3 * points->nU - 8, nV, {}};
    for (size_t first = 0; first + 4 <= points->nU; ++first)
        for (int row = 0; row < (first + 4 == points->nU ? 4 : 3); ++row)
            for (size_t v = 0; v < nV; ++v) {
                // Steps of nV stay in the same column and go to the next row.
                const VN_Vector *p = &points->positions[first * nV + v];
                const float *b = basis[row];
                bezier.positions.push_back(b[0] * p[0] + b[1] * p[nV] + b[2] * p[2 * nV] + b[3] * p[3 * nV]);
            }
    *points = std::move(bezier);
}

static void convertU(Points *points, const Direction &direction)
{
    const size_t n = points->nU;
    // A cardinal segment runs from its second row to its third, and its tangent at the start is
    // tension * (p2 - p0). The inner Bezier point lies a third of the tangent away from the end
    // point, hence the division.
    const float t = direction.tension / 3;
    switch (direction.type) {
    case VN_SPLINETYPE_LINEAR:
        // Closed, 4 rows become 5 and give 4 segments.
        return resizeU(points, n + direction.closed);
    case VN_SPLINETYPE_BEZIER: // k segments need 3 k + 1 points; surplus points are dropped
        // Open, 6 points lose (6 + 2) % 3 = 2 and leave 4, which is one segment. Closed, 6 points
        // become 7, which is two segments.
        return resizeU(points, direction.closed ? n + (n % 3 == 0) : n - (n + 2) % 3);
    case VN_SPLINETYPE_BSPLINE:
        // With three repeated rows, n rows give n segments instead of n - 3, and the curve closes.
        resizeU(points, n + (direction.closed ? 3 : 0));
        return toBezierU(points, {{0.166666f, 0.666666f, 0.166666f, 0},
                                  {0, 0.666666f, 0.333333f, 0},
                                  {0, 0.333333f, 0.666666f, 0},
                                  {0, 0.166666f, 0.666666f, 0.166666f}});
    case VN_SPLINETYPE_CARDINAL:
        resizeU(points, n + (direction.closed ? 3 : 0));
        return toBezierU(points, {{0, 1, 0, 0}, {-t, 1, t, 0}, {0, t, 1, -t}, {0, 0, 1, 0}});
    }
}

PatchGroup::PatchGroup(__VN_Model *made)
    : model(made), patch(static_cast<VN_Patch *>(made->definition)), u{patch->uType, patch->uClosed != 0,
                                                                       patch->uTension, patch->uStep},
      v{patch->vType, patch->vClosed != 0, patch->vTension, patch->vStep}, points{size_t(patch->uNbPoints),
                                                                                  size_t(patch->vNbPoints),
                                                                                  {}}
{
    for (size_t i = 0; i < points.nU * points.nV; ++i)
        points.positions.push_back({patch->points[i].x, patch->points[i].y, patch->points[i].z});
    // convertU handles rows of equal u only, so v is converted between two transpositions. The
    // second one restores the index order u * nV + v.
    convertU(&points, u);
    points = transposed(points);
    convertU(&points, v);
    points = transposed(points);
    // Neighboring segments share a border: 7 cubic points give 6 / 3 + 1 = 3 parameters, 0 to 2.
    nbU = (int(points.nU) - 1) / u.degree() + 1;
    nbV = (int(points.nV) - 1) / v.degree() + 1;
}

// The points in rows from the last v to the first. This reverses the surface along u, which gives the right normals. If
// the model is mirrored, the surface runs along u.
std::vector<VN_Vector> PatchGroup::positions() const
{
    std::vector<VN_Vector> result;
    result.reserve(points.positions.size());
    for (size_t column = points.nV; column-- > 0;)
        for (size_t row = 0; row < points.nU; ++row)
            result.push_back(points.positions[row * points.nV + column]);
    return result;
}

static std::vector<double> evenValues(int last, size_t count)
{
    // With last 4 and count 9 the values are 0, 0.5, 1 and so on up to 4. A single value is 0, as
    // the division would have a zero divisor.
    std::vector<double> values;
    for (size_t i = 0; i < count; ++i)
        values.push_back(count > 1 ? last * double(i) / double(count - 1) : 0);
    return values;
}

vn_TracedGrid PatchGroup::sample(const vn_TracedProjection &projection, bool isMirrored) const
{
    // If the model has a patch under QLN_GEOM_ORIGINAL, that one is sampled instead of the current
    // one.
    auto *rest = static_cast<VN_Patch *>(VN_modelGetData(model, QLN_GEOM_ORIGINAL, /*shape=*/0));
    VN_Vector *samples = nullptr;
    int nU = 0, nV = 0;
    if (projection.count() > 0)
        VN_patchSurface(rest ? rest : patch, &samples, &nU, &nV);
    if (projection.count() > 0 && !samples)
        sfatal("no memory for texture coords");

    vn_TracedGrid grid;
    grid.nU = size_t(nU);
    grid.nV = size_t(nV);
    grid.startU = grid.startV = 0;
    // The range 0 to nbU - 1 is the one that writeBasis gives to the surface, so both must change
    // together.
    grid.endU = nbU - 1;
    grid.endV = nbV - 1;
    // 8 samples in a closed direction need 9 values, the last one for the repeated first sample.
    grid.u = evenValues(nbU - 1, grid.nU + u.closed);
    grid.v = evenValues(nbV - 1, grid.nV + v.closed);
    // A closed direction contains its first sample at both ends.
    const auto reversedU = [&](int a) { return u.closed ? (nU - a) % nU : nU - 1 - a; };
    // Runs through u like the surface indices in write(): backwards unless mirrored. With 8
    // samples this is 0, 7, 6 down to 1 if closed, and 7 down to 0 if open.
    for (int b = 0; samples && b < nV; ++b)
        for (int a = 0; a < nU; ++a)
            grid.points.push_back(samples[(isMirrored ? a : reversedU(a)) * nV + b]);
    free(samples);
    return grid;
}

static void writeBasis(vn_GroupText &out, const Direction &direction, int count)
{
    out << "\n\t\t\t_bezier" << direction.degree() << " 0.0 " << count - 1 << ".0";
    for (int i = 0; i < count; ++i)
        out << (i % 6 == 0 ? "\n\t\t\t" : "\t") << (i < 10 ? " " : "") << i << ".0";
    out << '\n';
}

void PatchGroup::write(const vn_TracedGroup &group) const
{
    vn_TracedSurface traced(group, model);
    const vn_TracedGrid grid = sample(traced.projection, group.isMirrored);

    vn_GroupText out;
    out << "\tbasis _bezier3 bezier 3\n\tbasis _bezier1 bezier 1\n\n\tgroup _patch\n";
    traced.writeVectors(out, "\n", grid);
    traced.writeVertices(out);

    out << "\n\n\t\tsurface _patch \"" << traced.material.name << "\"\n";
    writeBasis(out, u, nbU);
    writeBasis(out, v, nbV);
    const auto nbPoints = int64_t(points.positions.size()), nbInRow = int64_t(points.nU);
    // positions() starts with the last v, so counting down begins at the first v and takes u
    // backwards. For a mirrored model the index is flipped within its row: with 4 points in a row,
    // 15 14 13 12 become 12 13 14 15.
    for (int64_t i = nbPoints; i-- > 0;) {
        const int64_t inRow = i % nbInRow, point = group.isMirrored ? i - inRow + nbInRow - 1 - inRow : i;
        out << ((nbPoints - 1 - i) % 12 == 0 ? "\n\t\t\t" : " ") << point;
    }
    out << '\n';
    traced.writeTextures(out, grid);
    // The collected text has to go out before the approximation and the end of the group, which
    // don't pass through it.
    out.send();

    // 12 steps in two cubic directions give 12 / 3 = 4 for each direction and 12 / 6 + 0.000001 =
    // 2.000001 here.
    const double trimSteps = double(std::max(u.steps, v.steps)) / (u.degree() + v.degree()) + 0.000001;
    vn_writeApproximation({patch->approxMethod, patch->approxView != 0, patch->approxLength,
                           patch->approxDistance, patch->approxAngle, patch->approxMinMax != 0,
                           patch->approxMin, patch->approxMax, double(u.steps) / u.degree(),
                           double(v.steps) / v.degree()},
                          trimSteps, "_patch");
    vn_mrpipeWrite("\tend group\n");
}

std::unique_ptr<vn_TracedGeometry> vn_tracedPatch(__VN_Model *model)
{
    auto group = std::make_unique<PatchGroup>(model);
    // Fewer than two rows or columns span no surface. An open Bezier direction with 3 points, for
    // example, keeps just 1.
    if (!group->hasSegments())
        return nullptr;
    return group;
}
