#include "core/geometry/fitting.h"

#include <algorithm>
#include <vector>

#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"

// Fits bezier curves to outlines traced from pictures. The points run in stairs from pixel to pixel. So corners are
// judged over some distance, and the stairs between corners are smoothed out before a curve is fitted.

int32_t vn_contourCornerWindow = 7;
double vn_contourFitTolerance = 0.05;
double vn_contourSplitDistance = 1.5;
double vn_contourStraightDistance = 0.2;

// Without the last point, which repeats the first
static std::vector<VN_DblPnt> pointsOf(const my_contour &contour)
{
    std::vector<VN_DblPnt> points;
    for (int i = 0; i + 1 < contour.nbPoints; ++i)
        points.push_back(toDouble(contour.points[i]));
    return points;
}

static bool isTiny(const std::vector<VN_DblPnt> &points)
{
    return int64_t(points.size()) <= 2 * int64_t(vn_contourCornerWindow);
}

// --- corners

void VN_findDiscontinuity(my_contour *contour, int16_t *marks)
{
    constexpr double SUDDEN = 0.2; // drop of the cosine from one point to the next
    const std::vector<VN_DblPnt> points = pointsOf(*contour);
    const int count = int(points.size()), window = std::max(vn_contourCornerWindow, 1);
    std::fill_n(marks, contour->nbPoints + 1, 0);
    if (count == 0)
        return;
    if (isTiny(points)) {
        marks[0] = marks[count - 1] = 1;
        return;
    }

    // Near a corner the cosine drops suddenly. The corner itself is where `ahead` is least: how far the outline still
    // goes forward. The cosine alone fails in narrow tips.
    std::vector<double> cosines(count), ahead(count);
    for (int i = 0; i < count; ++i) {
        const VN_Dvector from = points[(i + count - window) % count], to = points[(i + window) % count];
        const VN_Dvector in = points[i] - from, out = to - points[i];
        cosines[i] = vn_turnCosine(from, points[i], to);
        ahead[i] = dot(in, out) / std::max({dot(in, in), dot(out, out), 1e-9});
    }

    // The search starts where the outline is straightest, so that it doesn't start within a corner.
    const int start = int(std::max_element(cosines.begin(), cosines.end()) - cosines.begin());
    const auto wrapped = [&](int i) { return (start + i) % count; };
    bool hasCorner = false;
    for (int i = 1; i < count; ++i) {
        if (cosines[wrapped(i - 1)] - cosines[wrapped(i)] <= SUDDEN)
            continue;
        int corner = i;
        while (corner < i + window && ahead[wrapped(corner + 1)] <= ahead[wrapped(corner)])
            ++corner;
        marks[wrapped(corner)] = 1;
        hasCorner = true;
        i = 2 * corner - i + 1; // a turn is as long after the corner as before it
    }
    if (!hasCorner)
        marks[0] = 1;
}

// --- from corner to corner

namespace
{
struct FarthestPoint {
    int index;
    double distance;
};
} // namespace

// The point of a run that is farthest from the straight line between two of its points
static FarthestPoint farthestFromChord(const std::vector<VN_DblPnt> &points, int first, int last)
{
    const VN_Dvector chord = points[last] - points[first];
    const double size = dot(chord, chord);
    FarthestPoint result = {first, 0.0};
    for (int i = first + 1; i < last; ++i) {
        const VN_Dvector offset = points[i] - points[first];
        const double share = size > 0.0 ? std::clamp(dot(offset, chord) / size, 0.0, 1.0) : 0.0;
        if (const double distance = length(offset - share * chord); distance > result.distance)
            result = {i, distance};
    }
    return result;
}

static void fitRun(const std::vector<VN_DblPnt> &points)
{
    // A line can only count as straight if it is longer than this, or has this many points.
    constexpr double LONG = 50.0;
    constexpr int MANY = 14;

    // Splits the run into lines that are near to all their points. `lines` is a stack of those still to be tested.
    std::vector<VN_DblPnt> corners = {points[0]};
    std::vector<bool> straight;
    std::vector<std::pair<int, int>> lines = {{0, int(points.size()) - 1}};
    while (!lines.empty()) {
        const auto [first, last] = lines.back();
        lines.pop_back();
        const FarthestPoint farthest = farthestFromChord(points, first, last);
        if (farthest.distance > vn_contourSplitDistance) {
            lines.push_back({farthest.index, last});
            lines.push_back({first, farthest.index});
            continue;
        }
        corners.push_back(points[last]);
        straight.push_back(farthest.distance < vn_contourStraightDistance &&
                           (length(points[last] - points[first]) > LONG || last - first >= MANY));
    }

    // Straight parts and parts that follow a bend are fitted separately.
    for (size_t i = 0, first = 0; i < straight.size(); ++i)
        if (i + 1 == straight.size() || straight[i + 1] != straight[i]) {
            VN_fitBezCurve(&corners[first], int(i + 2 - first), vn_contourFitTolerance);
            vn_fitBreak = 1;
            first = i + 1;
        }
}

// --- the whole outline

// Shortens the handles of a segment if together they are longer than the segment, since this can make a loop. Handles
// that are `most` times as long as the segment, or longer, stay
static void shortenHandles(VN_SplineKey &from, VN_SplineKey &to, float most)
{
    const VN_Vector out = from.outHandle - from.position, in = to.inHandle - to.position;
    const float distance = length(to.position - from.position), handles = length(out) + length(in);
    if (distance < handles && handles < most * distance) {
        from.outHandle = from.position + out * (distance / handles);
        to.inHandle = to.position + in * (distance / handles);
    }
}

static void closeCurve(VN_Spline *spline)
{
    const int last = spline->nbKey - 1;
    spline->keys[0].inHandle = spline->keys[last].inHandle;
    VN_splineDeletePoint(spline, last);
    shortenHandles(spline->keys[last - 1], spline->keys[0], INFINITY);
    spline->closed = 1;
}

VN_Spline *VN_bezierFitContour(my_contour *contour, int16_t *marks)
{
    constexpr float GAP = 10.0f; // the curve is closed if its ends are nearer than this
    if (!vn_fitBezBegin())
        return nullptr;

    const std::vector<VN_DblPnt> points = pointsOf(*contour);
    const int count = int(points.size());
    std::vector<int> corners;
    for (int i = 0; i < count && !isTiny(points); ++i)
        if (marks[i])
            corners.push_back(i);
    if (corners.empty())
        corners = {0};

    // With a single corner, the one piece would start and end in the same place.
    if (corners.size() == 1) {
        int farthest = corners[0];
        for (int i = 0; i < count; ++i)
            if (length(points[i] - points[corners[0]]) > length(points[farthest] - points[corners[0]]))
                farthest = i;
        if (farthest == corners[0])
            return VN_cBez;
        corners.push_back(farthest);
        std::sort(corners.begin(), corners.end());
    }

    corners.push_back(corners[0] + count);
    for (size_t i = 1; i < corners.size(); ++i) {
        std::vector<VN_DblPnt> piecePoints;
        for (int k = corners[i - 1]; k <= corners[i]; ++k)
            piecePoints.push_back(points[k % count]);
        if (isTiny(points))
            VN_fitBezCurve(piecePoints.data(), int(piecePoints.size()), vn_contourFitTolerance);
        else
            fitRun(piecePoints);
        vn_fitBreak = 1;
    }

    for (int i = 1; i + 1 < VN_cBez->nbKey; ++i)
        shortenHandles(VN_cBez->keys[i - 1], VN_cBez->keys[i], 4.0f);
    if (length(contour->points[contour->nbPoints - 1] - contour->points[0]) < GAP)
        closeCurve(VN_cBez);
    return VN_cBez;
}
