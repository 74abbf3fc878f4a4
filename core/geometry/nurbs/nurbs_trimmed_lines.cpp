#include "core/geometry/nurbs/nurbs_lines.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim_loops.h"
#include "core/system/alloc.h"

// Display lines that can end inside a surface: lines of constant u and v that are cut by trims, the trims themselves,
// and projected curves.

namespace
{
// The parameters at which the displayed surface bends or display lines run. Curves on the surface get a corner at each
// of them, so that they lie on the displayed surface and end exactly at the lines that they cut.
struct Grid {
    std::vector<double> u, v;

    explicit Grid(const VN_NurbsSrf &srf)
        : u(parameters(srf.uDir, srf.uNoStep, srf.vCurveDraw)),
          v(parameters(srf.vDir, srf.vNoStep, srf.uCurveDraw))
    {
    }

    static std::vector<double> parameters(const VN_NurbsDir &dir, int steps, int lines)
    {
        std::vector<double> result = vn_nurbsShownParams(dir, steps);
        for (const vn_LineParameter &line : vn_nurbsLineParameters(dir, lines))
            result.push_back(line.value);
        std::sort(result.begin(), result.end());
        return result;
    }
};
} // namespace

static VN_Dpoint2D flipped(const VN_Dpoint2D &point)
{
    return {point.v, point.u};
}

// Returns v at the point of the line from a to b that has this u
static double crossing(double u, const VN_Dpoint2D &a, const VN_Dpoint2D &b)
{
    return a.v + (u - a.u) * ((b.v - a.v) / (b.u - a.u));
}

// Adds the point a and all corners on the way to b
static void addEdge(const VN_Dpoint2D &a, const VN_Dpoint2D &b, const Grid &grid,
                    std::vector<VN_Dpoint2D> *points)
{
    const auto eachBetween = [](const std::vector<double> &parameters, double from, double to, auto visit) {
        const auto [low, high] = std::minmax(from, to);
        for (auto parameter = std::upper_bound(parameters.begin(), parameters.end(), low);
             parameter != parameters.end() && *parameter < high; ++parameter)
            visit(*parameter);
    };
    const size_t first = points->size();
    points->push_back(a);
    eachBetween(grid.u, a.u, b.u, [&](double u) { points->push_back({u, crossing(u, a, b)}); });
    eachBetween(grid.v, a.v, b.v, [&](double v) {
        points->push_back({crossing(v, flipped(a), flipped(b)), v});
    });

    const auto distanceAlong = [&](const VN_Dpoint2D &point) {
        return std::fabs(point.u - a.u) + std::fabs(point.v - a.v);
    };
    std::sort(
        points->begin() + int64_t(first) + 1, points->end(),
        [&](const VN_Dpoint2D &c, const VN_Dpoint2D &d) { return distanceAlong(c) < distanceAlong(d); });
}

static VN_NurbsLine lineThrough(const VN_NurbsSrf &srf, VN_NurbsLineKind kind, int curve,
                                const std::vector<VN_Dpoint2D> &points)
{
    VN_NurbsLine line = vn_nurbsNewLine(kind, curve, points.size());
    for (int i = 0; i < line.noPoints; ++i) {
        const double u = std::clamp(points[i].u, srf.uDir.start, srf.uDir.end);
        const double v = std::clamp(points[i].v, srf.vDir.start, srf.vDir.end);
        const VN_Dvector position = VN_nurbsSrfValue(&srf, u, v);
        line.points[i] = {u, v, position.x, position.y, position.z};
    }
    return line;
}

// --- the visible parts of lines of constant u or v

namespace
{
// The lines of constant u, or those of constant v
struct Family {
    const VN_NurbsSrf &srf;
    VN_NurbsLineKind kind;
    vn_NurbsSamples samples;  // the corners of each line
    std::vector<double> cuts; // where the lines of the other kind cross

    Family(const VN_NurbsSrf &srf, VN_NurbsLineKind kind)
        : srf(srf), kind(kind), samples(along(), isConstantU() ? srf.vNoStep : srf.uNoStep)
    {
        for (const vn_LineParameter &line :
             vn_nurbsLineParameters(along(), isConstantU() ? srf.uCurveDraw : srf.vCurveDraw))
            cuts.push_back(line.value);
    }

    bool isConstantU() const { return kind == VN_LINE_CONSTANT_U; }
    const VN_NurbsDir &across() const { return isConstantU() ? srf.uDir : srf.vDir; }
    const VN_NurbsDir &along() const { return isConstantU() ? srf.vDir : srf.uDir; }

    // Lines at the border of the surface are left out, since trims run there.
    std::vector<double> parameters() const
    {
        std::vector<double> inside;
        for (const vn_LineParameter &line :
             vn_nurbsLineParameters(across(), isConstantU() ? srf.vCurveDraw : srf.uCurveDraw))
            if (line.value > across().start + NURBS_SAME && line.value < across().end - NURBS_SAME)
                inside.push_back(line.value);
        return inside;
    }

    VN_NurbsLine piece(const __VN_NurbsCrv &curve, double value, double from, double to) const
    {
        const size_t first = samples.firstAfter(from + NURBS_SAME);
        const size_t last = std::max(first, samples.firstAfter(to - NURBS_SAME));
        VN_NurbsLine line = vn_nurbsNewLine(kind, /*curve=*/-1, last - first + 2);
        VN_NurbsLinePoint *point = line.points;
        const auto add = [&](double param, const VN_Dvector &position) {
            *point++ = {isConstantU() ? value : param, isConstantU() ? param : value, position.x, position.y,
                        position.z};
        };
        if (line.noPoints == 0)
            return line;

        add(from, VN_nurbsCrvValue(&curve, from));
        for (size_t i = first; i < last; ++i)
            add(samples.parameter(i), samples.position(curve, i));
        add(to, VN_nurbsCrvValue(&curve, to));
        return line;
    }
};
} // namespace

// Returns where the loops cross each line, in ascending order. These places lead alternately into the region and out of
// it. A corner on a line counts as below it, so that the number of crossings is even.
static std::vector<std::vector<double>> crossingsWith(const vn_Loops &loops,
                                                      const std::vector<double> &parameters, bool isConstantU)
{
    std::vector<std::vector<double>> crossings(parameters.size());
    for (int loop = 0; loop < loops.count(); ++loop)
        for (int i = loops.begin(loop), before = loops.ends[loop] - 1; i < loops.ends[loop]; before = i++) {
            const VN_Dpoint2D a = isConstantU ? loops.points[before] : flipped(loops.points[before]);
            const VN_Dpoint2D b = isConstantU ? loops.points[i] : flipped(loops.points[i]);
            const auto [low, high] = std::minmax(a.u, b.u);
            for (auto parameter = std::upper_bound(parameters.begin(), parameters.end(), low);
                 parameter != parameters.end() && *parameter <= high; ++parameter)
                crossings[size_t(parameter - parameters.begin())].push_back(crossing(*parameter, a, b));
        }
    for (std::vector<double> &crossing : crossings)
        std::sort(crossing.begin(), crossing.end());
    return crossings;
}

static void addFamily(const Family &family, const vn_Loops &loops, std::vector<VN_NurbsLine> *lines)
{
    const std::vector<double> parameters = family.parameters();
    const std::vector<std::vector<double>> crossings = crossingsWith(loops, parameters, family.isConstantU());
    for (size_t line = 0; line < parameters.size(); ++line) {
        __VN_NurbsCrv *curve = VN_nurbsSrfExtractCurve(&family.srf, parameters[line],
                                                       family.isConstantU() ? VN_NURBS_U : VN_NURBS_V);
        for (size_t i = 0; curve && i + 1 < crossings[line].size(); i += 2) {
            double from = crossings[line][i];
            const double to = crossings[line][i + 1];
            for (const double cut : family.cuts)
                if (cut > from + NURBS_SAME && cut < to - NURBS_SAME) {
                    lines->push_back(family.piece(*curve, parameters[line], from, cut));
                    from = cut;
                }
            if (to > from + NURBS_SAME)
                lines->push_back(family.piece(*curve, parameters[line], from, to));
        }
        VN_nurbsCrvDispose(&curve);
    }
}

// --- all lines

// Returns the trim loops in the parameters of the surface
static vn_Loops loopsOf(const VN_NurbsSrf &srf, std::vector<int> *trims)
{
    vn_Loops loops = vn_trimLoops(srf, trims);
    const double u = vn_trimScale(srf.uDir), v = vn_trimScale(srf.vDir);
    for (VN_Dpoint2D &point : loops.points)
        point = {point.u / u, point.v / v};
    return loops;
}

std::vector<VN_NurbsLine> vn_nurbsTrimmedLines(const VN_NurbsSrf &srf)
{
    std::vector<int> trims;
    const vn_Loops loops = loopsOf(srf, &trims);
    std::vector<VN_NurbsLine> lines;
    addFamily(Family(srf, VN_LINE_CONSTANT_U), loops, &lines);
    addFamily(Family(srf, VN_LINE_CONSTANT_V), loops, &lines);

    const Grid grid(srf);
    std::vector<VN_Dpoint2D> points;
    for (int loop = 0; loop < loops.count(); ++loop) {
        points.clear();
        for (int i = loops.begin(loop), before = loops.ends[loop] - 1; i < loops.ends[loop]; before = i++)
            addEdge(loops.points[before], loops.points[i], grid, &points);
        points.push_back(points.front());
        lines.push_back(lineThrough(srf, VN_LINE_TRIM, trims[loop], points));
    }
    return lines;
}

VN_NurbsLine vn_nurbsProjectedLine(const VN_NurbsSrf &srf, int curve)
{
    std::vector<VN_Dpoint2D> corners, points;
    const VN_NurbsCompCrv &composite = *srf.projs[curve];
    for (int i = 0; i < composite.count; ++i) {
        const __VN_NurbsCrv *piece = composite.curves[i];
        if (!piece || !piece->points || !vn_nurbsDirValid(&piece->dir))
            continue;
        for (const double parameter : vn_nurbsShownParams(piece->dir, piece->noStep)) {
            const VN_Dvector position = VN_nurbsCrvValue(piece, parameter);
            corners.push_back({position.x, position.y});
        }
    }

    const Grid grid(srf);
    for (size_t i = 0; i + 1 < corners.size(); ++i)
        addEdge(corners[i], corners[i + 1], grid, &points);
    if (!corners.empty())
        points.push_back(corners.back());
    return lineThrough(srf, VN_LINE_PROJECTED, curve, points);
}

// --- samples of trims

void vn_nurbsSrfSampleTrims(VN_NurbsSrf *srf)
{
    constexpr double STEP = 0.002;
    for (int i = 0; i < srf->noTrims; ++i) {
        VN_NurbsCompCrv *trim = srf->trims[i];
        std::vector<VN_Dpoint2D> samples;
        for (int k = 0; k < trim->count; ++k) {
            // The first sample is skipped, since it repeats the last one of the piece before.
            int count = 0;
            VN_DblPnt *points = nullptr;
            VN_nurbsCrvSamples(trim->curves[k], /*mode=*/0, STEP, &count, &points);
            for (int j = 1; j < count; ++j)
                samples.push_back({points[j].x, points[j].y});
            free(points);
        }

        free(trim->aux);
        trim->aux = static_cast<VN_Dpoint2D *>(VN_malloc(samples.size() * sizeof(VN_Dpoint2D)));
        trim->auxCount = trim->aux ? int32_t(samples.size()) : 0;
        std::copy_n(samples.begin(), trim->auxCount, trim->aux);
    }
}
