// A patch between four splines. Its border rows determine the curves. Each other control point is half the sum of the
// control points at the four ends of its row and column, minus a quarter of the sum of the corners: a Coons patch with
// equal weights.
//
// For each direction, matrix A subtracts from every control point half the sum of the two limit points
// (EndWeights::limit), and matrix B computes the two weighted sums that are the border curves. The index 1 means along
// the columns of the grid X, and 0 along its rows. So X must satisfy
//
//     B1 X = two curves       X B0' = the other two       A1 X A0' = 0
//
// If the columns of E span the null space of A, with B E = 1, the solution is the boolean sum
//
//     X = E1 (B1 X) + (X B0') E0' - E1 (B1 X B0') E0'.

#include <string.h>

#include <algorithm>
#include <array>
#include <tuple>
#include <utility>
#include <vector>

#include "core/construction/four_sided.h"
#include "core/construction/four_sided/corner.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/patch.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

namespace
{
// How the control points determine the start of a curve, for each type; its end is the mirror image.
struct EndWeights {
    double weights[3]; // of the first points, in the start point of the curve
    int limit;         // index of the point with the largest weight
    int nbMoving;      // number of points that move with the end of the curve
};

struct Border {
    VN_SplineType type;
    float tension;
    int closed, steps;
    std::vector<VN_Dvector> keys; // in world coordinates
    VN_Dvector start, end;

    int count() const { return int(keys.size()); }
};

// By control point of a row: the weights of the two border curves at its ends, which are the columns of E
struct Blend {
    std::vector<double> start, end;
};
} // namespace

static const EndWeights &endsOf(VN_SplineType type)
{
    static constexpr EndWeights linear = {{1, 0, 0}, 0, 1}, cardinal = {{0, 1, 0}, 1, 2},
                                bspline = {{1 / 6.0, 4 / 6.0, 1 / 6.0}, 1, 3};
    return type == VN_SPLINETYPE_BSPLINE ? bspline : type == VN_SPLINETYPE_CARDINAL ? cardinal : linear;
}

// --- curves

// Returns the weighted sum of the first points; pointAt(i) returns point i.
template <class PointAt>
static auto weighted(const EndWeights &ends, PointAt pointAt)
{
    auto sum = ends.weights[ends.limit] * pointAt(ends.limit);
    for (int i = 0; i < ends.nbMoving; ++i)
        if (i != ends.limit)
            sum = sum + ends.weights[i] * pointAt(i);
    return sum;
}

static void findEnds(Border &border)
{
    const EndWeights &ends = endsOf(border.type);
    const int last = border.count() - 1;
    if (last < ends.nbMoving - 1)
        return;
    border.start = weighted(ends, [&](int i) { return border.keys[size_t(i)]; });
    border.end = weighted(ends, [&](int i) { return border.keys[size_t(last - i)]; });
}

static Border borderOf(const __VN_Model *model)
{
    const vn_SplinePtr spline = vn_worldSpline(model);
    if (!spline)
        return {};

    Border border = {spline->type, spline->tension, spline->closed != 0, spline->step, {}, {}, {}};
    for (int i = 0; i < spline->nbKey; ++i)
        border.keys.push_back(toDouble(spline->keys[i].position));
    findEnds(border);
    return border;
}

static void reverse(Border &border)
{
    std::reverse(border.keys.begin(), border.keys.end());
    std::swap(border.start, border.end);
}

// Sorts the curves: 0 stays, 1 begins at its start, 2 begins at its end, and 3 is opposite and leads from 1 to 2.
static void sortBorders(std::array<Border, 4> &borders)
{
    for (int index : {1, 2}) {
        const VN_Dvector corner = index == 1 ? borders[0].start : borders[0].end;
        int nearest = index;
        bool byEnd = false;
        double least = HUGE_VAL;
        for (int i = index; i < 4; ++i)
            for (bool end : {false, true}) {
                const double distance = vn_distanceBetween(corner, end ? borders[i].end : borders[i].start);
                if (distance < least) {
                    least = distance;
                    nearest = i;
                    byEnd = end;
                }
            }
        if (byEnd)
            reverse(borders[nearest]);
        std::swap(borders[index], borders[nearest]);
    }

    if (vn_distanceBetween(borders[1].end, borders[3].end) <
        vn_distanceBetween(borders[1].end, borders[3].start))
        reverse(borders[3]);
}

static const char *faultOf(const std::array<Border, 4> &borders)
{
    for (const Border &border : borders)
        if (border.closed)
            return "All 4 curves should be open";
    for (int i : {0, 1}) {
        const Border &one = borders[i], &opposite = borders[3 - i];
        if (one.type != opposite.type || one.count() != opposite.count())
            return "Two opposite curves have different topologies.";
    }
    for (const Border &border : borders) {
        const bool needsFour = border.type == VN_SPLINETYPE_BSPLINE || border.type == VN_SPLINETYPE_CARDINAL;
        if (border.count() < (needsFour ? 4 : 2))
            return "The curves must have visible segments.";
    }
    return nullptr;
}

// Moves both ends of a curve with the control points that determine them. In short b-splines, some points determine
// both ends.
static void moveEnds(Border &border, VN_Dvector atStart, VN_Dvector atEnd)
{
    const EndWeights &ends = endsOf(border.type);
    const int count = border.count();
    double shared = 0;
    for (int i = std::max(0, count - ends.nbMoving); i < ends.nbMoving; ++i)
        shared += ends.weights[i];

    const double scale = 1 / (1 - shared * shared);
    const VN_Dvector start = scale * (atStart - shared * atEnd), end = scale * (atEnd - shared * atStart);
    for (int i = 0; i < ends.nbMoving; ++i) {
        border.keys[size_t(i)] = border.keys[size_t(i)] + start;
        border.keys[size_t(count - 1 - i)] = border.keys[size_t(count - 1 - i)] + end;
    }
    findEnds(border);
}

// Moves ends that don't quite meet to the middle between them.
static void closeCorners(std::array<Border, 4> &borders)
{
    const auto toMiddle = [](VN_Dvector from, VN_Dvector other) {
        return vn_distanceBetween(from, other) > VN_CORNER_GAP ? 0.5 * (other - from) : VN_Dvector{};
    };
    const Border &first = borders[0], &left = borders[1], &right = borders[2], &last = borders[3];
    const VN_Dvector moves[4][2] = {
        {toMiddle(first.start, left.start), toMiddle(first.end, right.start)},
        {toMiddle(left.start, first.start), toMiddle(left.end, last.start)},
        {toMiddle(right.start, first.end), toMiddle(right.end, last.end)},
        {toMiddle(last.start, left.end), toMiddle(last.end, right.end)},
    };
    for (int i = 0; i < 4; ++i)
        moveEnds(borders[i], moves[i][0], moves[i][1]);
}

// --- the grid

static Blend blendOf(VN_SplineType type, int count)
{
    const EndWeights &ends = endsOf(type);
    const int first = ends.limit, last = count - 1 - ends.limit;
    const auto nullVector = [=](double atFirst, double atLast) {
        return [=](int i) { return i == first ? atFirst : i == last ? atLast : (atFirst + atLast) / 2; };
    };

    // The weights of the near and the far limit point in the border curve
    const double near = weighted(ends, nullVector(1, 0)), far = weighted(ends, nullVector(0, 1));
    const double determinant = near * near - far * far;
    Blend blend;
    for (int i = 0; i < count; ++i) {
        blend.start.push_back(nullVector(near / determinant, -far / determinant)(i));
        blend.end.push_back(nullVector(-far / determinant, near / determinant)(i));
    }
    return blend;
}

static VN_Patch *patchBetween(const std::array<Border, 4> &borders)
{
    const Border &first = borders[0], &left = borders[1], &right = borders[2], &last = borders[3];
    constexpr int most = INT16_MAX; // files store numbers of points in 16 bits
    VN_Patch *patch = std::max(first.count(), left.count()) <= most ? VN_patchAllocate() : nullptr;
    if (!patch)
        return nullptr;

    const size_t rows = left.keys.size(), columns = first.keys.size();
    patch->points = static_cast<VN_Hvector *>(VN_calloc(rows * columns, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(rows * columns, sizeof(uint16_t)));
    if (!patch->points || !patch->pointFlags) {
        VN_patchDispose(&patch);
        return nullptr;
    }

    patch->uType = left.type;
    patch->uNbPoints = left.count();
    patch->uTension = left.tension;
    patch->uStep = left.steps;
    patch->vType = first.type;
    patch->vNbPoints = first.count();
    patch->vTension = first.tension;
    patch->vStep = first.steps;

    const Blend down = blendOf(left.type, left.count()), across = blendOf(first.type, first.count());
    VN_Hvector *point = patch->points;
    for (size_t k = 0; k < rows; ++k)
        for (size_t i = 0; i < columns; ++i) {
            const double top = down.start[k], bottom = down.end[k];
            const VN_Dvector x = top * first.keys[i] + bottom * last.keys[i] +
                                 across.start[i] * (left.keys[k] - top * first.start - bottom * last.start) +
                                 across.end[i] * (right.keys[k] - top * first.end - bottom * last.end);
            *point++ = {float(x.x), float(x.y), float(x.z), 1.0f};
        }

    VN_patchUpdateMatrix(patch);
    return patch;
}

// Whether the model already has this patch. The model then keeps its own one, whose samples are computed already.
static bool hasThisPatch(const __VN_Model *model, const VN_Patch *patch)
{
    if (!model || model->type != VN_MODELTYPE_PATCH || model->nbdef != 1 ||
        model->definition != model->data[0])
        return false;

    const auto *old = static_cast<const VN_Patch *>(model->definition);
    const auto settings = [](const VN_Patch *p) {
        return std::tuple(p->uType, p->vType, p->uNbPoints, p->vNbPoints, p->uClosed, p->vClosed, p->uTension,
                          p->vTension, p->uStep, p->vStep);
    };
    const size_t bytes = size_t(patch->uNbPoints) * size_t(patch->vNbPoints) * sizeof(VN_Hvector);
    return settings(old) == settings(patch) && memcmp(old->points, patch->points, bytes) == 0;
}

int vn_createFourSidedPatch(__VN_Model **curves, __VN_Model **model, char *message)
{
    std::array<Border, 4> borders;
    for (int i = 0; i < 4; ++i)
        borders[i] = borderOf(curves[i]);
    sortBorders(borders);
    if (const char *fault = faultOf(borders))
        return vn_fourSidedRefuse(message, fault);

    closeCorners(borders);
    VN_Patch *patch = patchBetween(borders);
    if (!patch)
        return vn_fourSidedRefuse(message, "No surface created.");
    if (hasThisPatch(*model, patch)) {
        VN_patchDispose(&patch);
        return 1;
    }
    VN_patchUpdateSurface(patch);
    return vn_modelTakeSurface(model, "surf", VN_MODELTYPE_PATCH, patch)
               ? 1
               : vn_fourSidedRefuse(message, "No surface created.");
}
