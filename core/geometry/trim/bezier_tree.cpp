#include "core/geometry/trim/bezier_tree.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/geometry/digest.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/trim_line.h"
#include "core/system/vector_operators.h"

// Bezier clipping. Seen along the line, a patch is a net of points in a plane, with the line at the origin. The convex
// hull of the net shows which part of the patch can contain the origin. The rest is cut off, and so on, until the part
// is nearly a point.

constexpr int MOST_ORDER = 8;

// Patches extend beyond their borders by this part of the surface's range. So a line that only just misses the surface
// still hits it. A line through the common border of two patches hits one of them, but doesn't count twice, which
// matters where the surface has an edge there.
constexpr double OVERLAP = 1e-6, ROUNDING = 1e-9;

// --- patches

static double fractionOf(double value, double start, double range)
{
    return (value - start) / range;
}

// Adds the weights of the span's control points in the bezier points of its part from a to b. A bezier point is a value
// of the blossom, which de Boor's scheme computes if some of its levels use b and the others a.
static void addBezierWeights(const VN_NurbsDir &dir, int span, double a, double b,
                             std::vector<double> *weights)
{
    const int order = dir.order;
    for (int point = 0; point < order; ++point)
        for (int control = 0; control < order; ++control) {
            std::array<double, MOST_ORDER> entry = {};
            entry[control] = 1.0;
            for (int level = 0; level < order - 1; ++level) {
                const double parameter = level < point ? b : a;
                for (int i = 0; i < order - 1 - level; ++i) {
                    const double low = vn_knotAt(dir, span - order + 2 + level + i),
                                 high = vn_knotAt(dir, span + 1 + i);
                    const double fraction = fractionOf(parameter, low, high - low);
                    entry[i] += fraction * (entry[i + 1] - entry[i]);
                }
            }
            weights->push_back(entry[0]);
        }
}

static uint64_t digestOf(const VN_NurbsSrf &srf)
{
    vn_Digest digest;
    digest.addSurface(srf);
    return digest.value();
}

vn_BezierTree::vn_BezierTree(const VN_NurbsSrf &srf)
    : uOrder(srf.uDir.order), vOrder(srf.vDir.order), uStart(srf.uDir.start), uEnd(srf.uDir.end),
      vStart(srf.vDir.start), vEnd(srf.vDir.end), digest(digestOf(srf))
{
    std::vector<int> uFirst, vFirst; // by span: its first control point
    std::vector<double> uWeights, vWeights;
    const auto addSpans = [](const VN_NurbsDir &dir, std::vector<Span> *spans, std::vector<int> *first,
                             std::vector<double> *weights) {
        const double overlap = OVERLAP * (dir.end - dir.start);
        for (int i = vn_firstKnot(dir); i < vn_lastKnot(dir); ++i) {
            if (dir.knots[i + 1] - dir.knots[i] <= NURBS_SAME)
                continue;
            const double from = dir.knots[i], to = dir.knots[i + 1], rounding = ROUNDING * (to - from);
            const bool begins = !dir.closed && from <= dir.start, ends = !dir.closed && to >= dir.end;
            spans->push_back({from - overlap, to + overlap, from - (begins ? overlap : rounding),
                              to + (ends ? overlap : rounding)});
            first->push_back(i - dir.order + 2);
            addBezierWeights(dir, i, spans->back().start, spans->back().end, weights);
        }
    };
    addSpans(srf.uDir, &uSpans, &uFirst, &uWeights);
    addSpans(srf.vDir, &vSpans, &vFirst, &vWeights);

    const int columns = int(uSpans.size()), rows = int(vSpans.size());
    points.resize(size_t(columns) * rows * uOrder * vOrder);
    WeightedPoint *out = points.data();
    // bezier points along u only
    std::vector<WeightedPoint> half(size_t(columns) * uOrder * srf.vDir.noPoints);
    const auto addTo = [](WeightedPoint *sum, double weight, double x, double y, double z, double w) {
        sum->x += weight * x;
        sum->y += weight * y;
        sum->z += weight * z;
        sum->w += weight * w;
    };
    for (int v = 0; v < srf.vDir.noPoints; ++v)
        for (int i = 0; i < columns * uOrder; ++i)
            for (int k = 0; k < uOrder; ++k) {
                const VN_NurbsPoint &p = srf.points[size_t(v) * srf.uDir.noPoints +
                                                    vn_wrapped(uFirst[i / uOrder] + k, srf.uDir.noPoints)];
                addTo(&half[size_t(v) * columns * uOrder + i], uWeights[size_t(i) * uOrder + k], p.x, p.y,
                      p.z, p.w);
            }
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            for (int j = 0; j < vOrder; ++j)
                for (int i = 0; i < uOrder; ++i, ++out)
                    for (int k = 0; k < vOrder; ++k) {
                        const int v = vn_wrapped(vFirst[row] + k, srf.vDir.noPoints);
                        const WeightedPoint &p = half[(size_t(v) * columns + column) * uOrder + i];
                        addTo(out, vWeights[(size_t(row) * vOrder + j) * vOrder + k], p.x, p.y, p.z, p.w);
                    }

    if (columns > 0 && rows > 0) {
        addNodes(/*firstRow=*/0, rows, /*firstColumn=*/0, columns);
        reach = 2.0 * length(nodes[0].half);
    }
}

void vn_BezierTree::addNodes(int firstRow, int rows, int firstColumn, int columns)
{
    const size_t self = nodes.size();
    nodes.push_back({});
    VN_DblPnt low = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, high = -low;
    const auto include = [&](VN_DblPnt from, VN_DblPnt to) {
        low = {std::min(low.x, from.x), std::min(low.y, from.y), std::min(low.z, from.z)};
        high = {std::max(high.x, to.x), std::max(high.y, to.y), std::max(high.z, to.z)};
    };

    int patch = -1;
    if (rows == 1 && columns == 1) {
        patch = firstRow * int(uSpans.size()) + firstColumn;
        const int count = uOrder * vOrder;
        for (int i = 0; i < count; ++i) {
            const WeightedPoint &p = points[size_t(patch) * count + i];
            const VN_DblPnt position = VN_DblPnt{p.x, p.y, p.z} * (1.0 / p.w);
            include(position, position);
        }
    } else {
        const bool byRows = rows > columns;
        const int half = (byRows ? rows : columns) / 2;
        for (const int second : {0, 1}) {
            const size_t child = nodes.size();
            const int skipped = second ? half : 0;
            addNodes(firstRow + (byRows ? skipped : 0),
                     !byRows  ? rows
                     : second ? rows - half
                              : half,
                     firstColumn + (byRows ? 0 : skipped),
                     byRows   ? columns
                     : second ? columns - half
                              : half);
            include(nodes[child].centre - nodes[child].half, nodes[child].centre + nodes[child].half);
        }
    }
    nodes[self] = {(low + high) * 0.5, (high - low) * 0.5, int(nodes.size()), patch};
}

VN_DblPnt vn_BezierTree::value(int patch, double s, double t, VN_Dvector *ds, VN_Dvector *dt) const
{
    // First reduces each line of constant t to its point and its derivative
    const auto mix = [](const WeightedPoint &a, const WeightedPoint &b, double fraction) {
        return WeightedPoint{a.x + fraction * (b.x - a.x), a.y + fraction * (b.y - a.y),
                             a.z + fraction * (b.z - a.z), a.w + fraction * (b.w - a.w)};
    };
    const auto reduce = [&](WeightedPoint *p, int order, double fraction, WeightedPoint *slope) {
        for (int level = order - 1; level > 0; --level) {
            if (level == 1)
                *slope = {(order - 1) * (p[1].x - p[0].x), (order - 1) * (p[1].y - p[0].y),
                          (order - 1) * (p[1].z - p[0].z), (order - 1) * (p[1].w - p[0].w)};
            for (int i = 0; i < level; ++i)
                p[i] = mix(p[i], p[i + 1], fraction);
        }
        return p[0];
    };

    std::array<WeightedPoint, MOST_ORDER> line, linePoints, slope;
    const WeightedPoint *from = &points[size_t(patch) * uOrder * vOrder];
    for (int j = 0; j < vOrder; ++j, from += uOrder) {
        std::copy_n(from, uOrder, line.begin());
        linePoints[j] = reduce(line.data(), uOrder, s, &slope[j]);
    }
    WeightedPoint along = {}, unused = {};
    const WeightedPoint point = reduce(linePoints.data(), vOrder, t, &along),
                        across = reduce(slope.data(), vOrder, t, &unused);
    const VN_DblPnt position = VN_DblPnt{point.x, point.y, point.z} * (1.0 / point.w);
    *ds = (VN_Dvector{across.x, across.y, across.z} - position * across.w) * (1.0 / point.w);
    *dt = (VN_Dvector{along.x, along.y, along.z} - position * along.w) * (1.0 / point.w);
    return position;
}

// --- clipping

namespace
{
// The control points of a patch, or of a part of it, projected along the line
struct Net {
    int columns, rows;
    std::array<VN_Dpoint2D, MOST_ORDER * MOST_ORDER> points;

    VN_Dpoint2D &at(bool inT, int along, int across)
    {
        return points[inT ? along * columns + across : across * columns + along];
    }
};

struct Interval {
    double from, to;
    double size() const { return to - from; }
    double at(double share) const { return from + share * size(); }
};

class Clipper
{
  public:
    std::vector<VN_Dpoint2D> nearHits; // (s, t), very near to the hits
    int steps = 0;

    // A limit, since a line that lies in the surface hits it everywhere.
    static constexpr int MOST_STEPS = 4000;

    void search(Net net, Interval s, Interval t)
    {
        constexpr double SMALL = 1e-6, NARROWED = 0.8;
        for (bool narrowed = true; narrowed;) {
            narrowed = false;
            for (const bool inT : {false, true}) {
                Interval &interval = inT ? t : s, remaining;
                if (++steps > MOST_STEPS || !canMeet(&net, inT, &remaining))
                    return;
                if (interval.size() > SMALL && remaining.size() < NARROWED) {
                    // Keeps a little more on both sides because of rounding
                    const double margin = 0.01 * remaining.size() + 1e-9;
                    remaining = {std::max(remaining.from - margin, 0.0),
                                 std::min(remaining.to + margin, 1.0)};
                    cut(&net, inT, remaining);
                    interval = {interval.at(remaining.from), interval.at(remaining.to)};
                    narrowed = true;
                }
            }
        }
        if (s.size() <= SMALL && t.size() <= SMALL) {
            nearHits.push_back({s.at(0.5), t.at(0.5)});
            return;
        }

        // The part can't be narrowed further, so there may be two hits: both halves are searched.
        const bool inT = t.size() > s.size();
        for (const Interval half : {Interval{0.0, 0.5}, Interval{0.5, 1.0}}) {
            Net piece = net;
            cut(&piece, inT, half);
            const Interval &interval = inT ? t : s;
            const Interval rest = {interval.at(half.from), interval.at(half.to)};
            search(piece, inT ? s : rest, inT ? rest : t);
        }
    }

  private:
    // Finds the part of the net, from 0 to 1, in which its hull can contain the origin. Distances are measured from a
    // line through the origin that is parallel to the cross direction of the net.
    static bool canMeet(Net *net, bool inT, Interval *interval)
    {
        const int along = (inT ? net->rows : net->columns) - 1, across = (inT ? net->columns : net->rows) - 1;
        const VN_Dpoint2D a = net->at(inT, /*along=*/0, /*across=*/0), b = net->at(inT, along, /*across=*/0),
                          c = net->at(inT, /*along=*/0, across), d = net->at(inT, along, across);
        double x = b.v + a.v - c.v - d.v, y = c.u + d.u - a.u - b.u;
        if (x == 0.0 && y == 0.0)
            x = 1.0;

        // For each column, the least and the largest distance
        std::array<double, 2 * MOST_ORDER> distances;
        for (int i = 0; i <= along; ++i)
            for (int j = 0; j <= across; ++j) {
                const VN_Dpoint2D &p = net->at(inT, i, j);
                const double distance = x * p.u + y * p.v;
                distances[2 * i] = j == 0 ? distance : std::min(distances[2 * i], distance);
                distances[2 * i + 1] = j == 0 ? distance : std::max(distances[2 * i + 1], distance);
            }

        *interval = {2.0, -1.0};
        for (int i = 0; i < 2 * (along + 1); ++i)
            for (int k = 0; k < 2 * (along + 1); ++k)
                if (distances[i] >= 0.0 && distances[k] <= 0.0) {
                    const double height = distances[i] - distances[k],
                                 share = height > 0.0 ? distances[i] / height : 0.0;
                    const double crossing = (i / 2 + (k / 2 - i / 2) * share) / along;
                    *interval = {std::min(interval->from, crossing), std::max(interval->to, crossing)};
                }
        return interval->from <= interval->to;
    }

    static void cut(Net *net, bool inT, Interval interval)
    {
        const int order = inT ? net->rows : net->columns, lines = inT ? net->columns : net->rows;
        const auto mix = [](const VN_Dpoint2D &a, const VN_Dpoint2D &b, double fraction) {
            return VN_Dpoint2D{a.u + fraction * (b.u - a.u), a.v + fraction * (b.v - a.v)};
        };
        const double second = interval.to > 0.0 ? interval.from / interval.to : 0.0;
        for (int line = 0; line < lines; ++line) {
            std::array<VN_Dpoint2D, MOST_ORDER> p;
            for (int i = 0; i < order; ++i)
                p[i] = net->at(inT, i, line);
            for (int level = 1; level < order; ++level) // keeps the part up to interval.to
                for (int i = order - 1; i >= level; --i)
                    p[i] = mix(p[i - 1], p[i], interval.to);
            for (int level = order - 1; level > 0; --level) // keeps the part from interval.from on
                for (int i = 0; i < level; ++i)
                    p[i] = mix(p[i], p[i + 1], second);
            for (int i = 0; i < order; ++i)
                net->at(inT, i, line) = p[i];
        }
    }
};
} // namespace

// --- casting a line

// Computes the exact hit from a place near to it. False: the line grazes the surface there
bool vn_BezierTree::refineHit(int patch, const Line &line, double s, double t, SurfaceHits *refined) const
{
    const auto &[origin, direction, across1, across2] = line;
    VN_Dvector ds, dt;
    VN_DblPnt point = value(patch, s, t, &ds, &dt);
    for (int i = 0; i < 4; ++i) {
        const VN_Dvector offset = point - origin;
        const double x = dot(across1, offset), y = dot(across2, offset);
        const double xs = dot(across1, ds), xt = dot(across1, dt), ys = dot(across2, ds),
                     yt = dot(across2, dt);
        const double determinant = xs * yt - xt * ys;
        if (std::fabs(determinant) <= 1e-6 * length(ds) * length(dt))
            return false;
        const double sStep = (xt * y - yt * x) / determinant, tStep = (ys * x - xs * y) / determinant;
        // A large step means that there is no hit, or one that is found from another place
        if (std::fabs(sStep) > 0.01 || std::fabs(tStep) > 0.01)
            return false;
        s += sStep;
        t += tStep;
        point = value(patch, s, t, &ds, &dt);
        if (std::fabs(sStep) + std::fabs(tStep) < 1e-12)
            break;
    }

    const VN_Dvector normal = cross(ds, dt);
    const double facing = dot(normal, direction);
    if (std::fabs(facing) < 1e-3 * length(normal) * length(direction) || length(normal) == 0.0)
        return false;

    const int columns = int(uSpans.size());
    const Span &uSpan = uSpans[patch % columns], &vSpan = vSpans[patch / columns];
    const double u = uSpan.start + s * (uSpan.end - uSpan.start),
                 v = vSpan.start + t * (vSpan.end - vSpan.start);
    const double uNear = std::clamp(u, uStart, uEnd), vNear = std::clamp(v, vStart, vEnd);
    const bool inPatch = u >= uSpan.firstHit && u <= uSpan.endHit && v >= vSpan.firstHit && v <= vSpan.endHit;
    (!inPatch                   ? refined->inOverlap
     : u == uNear && v == vNear ? refined->hits
                                : refined->besideSurface)
        .push_back({uNear, vNear, dot(point - origin, direction) / dot(direction, direction), point,
                    facing > 0.0 ? 1 : -1});
    return true;
}

bool vn_BezierTree::intersect(VN_DblPnt origin, VN_Dvector direction, std::vector<vn_SurfaceHit> *hits) const
{
    const double speed = length(direction);
    if (!(speed > 0.0) || !std::isfinite(speed + dot(origin, origin)))
        return false;

    // The line is the intersection of two planes, which are perpendicular to across1 and across2
    const VN_Dvector unitDirection = direction * (1.0 / speed);
    const VN_Dvector aside = std::fabs(unitDirection.x) < 0.6 ? VN_Dvector{1, 0, 0} : VN_Dvector{0, 1, 0};
    VN_Dvector across1 = cross(aside, unitDirection);
    across1 = across1 * (1.0 / length(across1));
    const VN_Dvector across2 = cross(unitDirection, across1);
    const auto reachOf = [](VN_Dvector axis, VN_Dvector half) {
        return std::fabs(axis.x) * half.x + std::fabs(axis.y) * half.y + std::fabs(axis.z) * half.z;
    };

    const Line line = {origin, direction, across1, across2};
    SurfaceHits refined;
    Clipper clipper;
    const int count = uOrder * vOrder, nbNodes = int(nodes.size());
    for (int i = 0; i < nbNodes;) {
        const Node &node = nodes[i];
        const VN_Dvector offset = node.centre - origin;
        if (std::fabs(dot(across1, offset)) > reachOf(across1, node.half) ||
            std::fabs(dot(across2, offset)) > reachOf(across2, node.half)) {
            i = node.after;
            continue;
        }
        ++i;
        if (node.patch < 0)
            continue;

        Net net = {uOrder, vOrder, {}};
        const double a = dot(across1, origin), b = dot(across2, origin);
        for (int k = 0; k < count; ++k) {
            const WeightedPoint &p = points[size_t(node.patch) * count + k];
            const VN_Dvector position = {p.x, p.y, p.z};
            net.points[k] = {dot(across1, position) - a * p.w, dot(across2, position) - b * p.w};
        }
        clipper.nearHits.clear();
        clipper.search(net, /*s=*/{0.0, 1.0}, /*t=*/{0.0, 1.0});
        if (clipper.steps > Clipper::MOST_STEPS)
            return false;
        for (const VN_Dpoint2D &nearHit : clipper.nearHits)
            if (!refineHit(node.patch, line, nearHit.u, nearHit.v, &refined))
                return false;
    }

    const auto isNear = [&](const vn_SurfaceHit &a, const vn_SurfaceHit &b) {
        return length(a.point - b.point) < 20 * OVERLAP * reach;
    };
    // At an edge where the surface turns away from the line, only rounding decides whether there is a hit, so the
    // result isn't reliable.
    *hits = std::move(refined.hits);
    for (const vn_SurfaceHit &other : refined.inOverlap)
        for (const vn_SurfaceHit &hit : *hits)
            if (hit.side != other.side && isNear(hit, other))
                return false;
    // At a pole, and where borders touch, a line just beside the surface hits the surface on the other side.
    for (const vn_SurfaceHit &hit : refined.besideSurface)
        if (std::none_of(hits->begin(), hits->end(), [&](const auto &other) { return isNear(hit, other); }))
            hits->push_back(hit);

    // A hit on the border between two patches, or between two halves, may be found twice.
    std::sort(hits->begin(), hits->end(), [](const auto &a, const auto &b) { return a.t < b.t; });
    const double tolerance = 1e-7 * reach / speed;
    size_t kept = 0;
    for (const vn_SurfaceHit &hit : *hits) {
        if (kept > 0 && hit.t - (*hits)[kept - 1].t <= tolerance) {
            if (hit.side != (*hits)[kept - 1].side) // the line only touches a sharp edge
                return false;
            continue;
        }
        (*hits)[kept++] = hit;
    }
    hits->resize(kept);
    return true;
}

// --- the tree of a surface

const vn_BezierTree *vn_nurbsSrfBezierTree(VN_NurbsSrf *srf)
{
    if (srf->bezPatches && srf->bezPatches->madeFrom() != digestOf(*srf))
        vn_bezierTreeDispose(&srf->bezPatches);
    if (!srf->bezPatches && srf->points && vn_nurbsDirValid(&srf->uDir) && vn_nurbsDirValid(&srf->vDir) &&
        srf->uDir.order <= MOST_ORDER && srf->vDir.order <= MOST_ORDER)
        srf->bezPatches = new vn_BezierTree(*srf);
    return srf->bezPatches;
}

void vn_bezierTreeDispose(vn_BezierTree **tree)
{
    delete *tree;
    *tree = nullptr;
}
