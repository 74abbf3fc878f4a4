#include "core/geometry/trim/projection.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/bezier_tree.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// All positions are in the surface's own space.

namespace
{
// A hit of a line on the surface, with its neighbours on the image of the curve
struct Hit : vn_SurfaceHit {
    int next = -1, before = -1;
    bool leaves = false; // the image leaves the surface here
    bool isUsed = false; // already belongs to an image
};

struct Line {
    double param;
    int first, end; // range of its hits
};

class Projector
{
  public:
    Projector(const Trim &trim, const vn_BezierTree &tree);

    bool castLines();
    std::vector<CurveOrient> images();

  private:
    VN_DblPnt toSurface(VN_DblPnt point, double w) const;
    bool intersect(double param, std::vector<vn_SurfaceHit> *hits) const;
    int addLine(double param, const std::vector<vn_SurfaceHit> &surfaceHits);
    int turnDirection(const std::vector<double> &params) const;

    double parameterDistance(double a, double b, const VN_NurbsDir &dir) const;
    bool areNear(const Hit &a, const Hit &b) const;
    double distanceFromBorder(const Hit &hit, VN_Dpoint2D *border) const;

    void connect(int a, int b, double to);
    void linkByDistance(int a, int b);
    void link(int from, int to, bool forward);
    void joinLooseEnds();

    void addStep(const Hit &from, const Hit &to, CurveOrient *image) const;
    CurveOrient follow(int start);

    const Trim &trim;
    const VN_NurbsSrf &srf;
    const __VN_NurbsCrv &curve;
    const vn_BezierTree &tree;
    double inverse[4][4];
    VN_DblPnt centre = {};
    VN_Dvector direction = {};

    std::vector<Line> lines;
    std::vector<int> order; // the lines in their order along the curve
    std::vector<Hit> hits;
    size_t mostLines = 0;
    bool closed = false;
    // The `side` of hits where the image runs in the direction of the curve; result of turnDirection()
    int forwardSide = 1;
};
} // namespace

Projector::Projector(const Trim &trim, const vn_BezierTree &tree)
    : trim(trim), srf(*trim.shape), curve(*trim.worldCrv), tree(tree)
{
    double matrix[4][4];
    std::copy_n(&trim.srfMatrix[0][0], 16, &matrix[0][0]);
    if (!VN_matrixInverseDouble(matrix, inverse))
        std::fill_n(&inverse[0][0], 16, 0.0); // lines then have no direction, and hit nothing
    centre = toSurface(trim.center, 1.0);
    direction = toSurface(trim.direction, 0.0);
}

VN_DblPnt Projector::toSurface(VN_DblPnt p, double w) const
{
    const auto column = [&](int i) {
        return p.x * inverse[0][i] + p.y * inverse[1][i] + p.z * inverse[2][i] + w * inverse[3][i];
    };
    return {column(0), column(1), column(2)};
}

// --- casting lines

bool Projector::intersect(double param, std::vector<vn_SurfaceHit> *surfaceHits) const
{
    const VN_DblPnt point = toSurface(VN_nurbsCrvValue(&curve, param), 1.0);
    return trim.projType == trimProjPerspective ? tree.intersect(centre, point - centre, surfaceHits)
                                                : tree.intersect(point, direction, surfaceHits);
}

int Projector::addLine(double param, const std::vector<vn_SurfaceHit> &surfaceHits)
{
    const int first = int(hits.size());
    for (const vn_SurfaceHit &hit : surfaceHits)
        hits.push_back({hit});
    lines.push_back({param, first, int(hits.size())});
    return int(lines.size()) - 1;
}

// Returns 1 if the curve turns around the direction of projection by the right-hand rule; an open curve is closed by a
// straight line. Returns -1 if it turns the other way or is straight, and 0 if it goes half around the centre
int Projector::turnDirection(const std::vector<double> &params) const
{
    std::vector<VN_Dvector> directions;
    VN_Dvector axis = direction, middle = {};
    for (const double param : params) {
        directions.push_back(toSurface(VN_nurbsCrvValue(&curve, param), 1.0) - centre);
        middle += directions.back();
    }
    if (trim.projType == trimProjPerspective) {
        axis = middle;
        for (VN_Dvector &direction : directions) {
            const double depth = dot(direction, axis);
            if (!(depth > 1e-9 * length(direction) * length(axis)))
                return 0;
            direction = direction * (1.0 / depth);
        }
    }

    double area = 0.0, around = 0.0;
    const VN_Dvector start = directions.front();
    for (size_t i = 0; i < directions.size(); ++i) {
        const VN_Dvector a = directions[i] - start, b = directions[(i + 1) % directions.size()] - start;
        area += dot(cross(a, b), axis);
        around += length(b - a);
    }
    return area > 1e-6 * around * around * length(axis) ? 1 : -1;
}

bool Projector::castLines()
{
    std::vector<double> params = vn_nurbsSampleParams(curve.dir, std::max(trim.step, 1));
    if (params.size() < 2)
        return false;

    const double end = params.back();
    const VN_Dvector gap = VN_nurbsCrvValue(&curve, params.front()) - VN_nurbsCrvValue(&curve, end);
    closed = curve.dir.closed || length(gap) < 1e-6 * vn_nurbsReach(curve.points, curve.dir.noPoints);
    if (closed)
        params.pop_back();
    if (trim.surfaceOp == surfaceOpTrim && (forwardSide = turnDirection(params)) == 0) {
        vn_printMessage(VN_SEVERITY_ERROR, "The curve goes half round the projection's centre.");
        return false;
    }

    // If a line grazes the surface, its hits aren't reliable, so a neighbouring line is tried.
    const int count = int(params.size());
    std::vector<vn_SurfaceHit> surfaceHits;
    for (int i = 0; i < count; ++i) {
        VN_showActivity();
        const double room = (i + 1 < count ? params[i + 1] : closed ? end : params[i - 1]) - params[i];
        for (const double aside : {0.0, 1e-3, 3e-3, 6e-3})
            if (intersect(params[i] + aside * room, &surfaceHits)) {
                addLine(params[i] + aside * room, surfaceHits);
                break;
            }
    }
    if (lines.size() + 2 < params.size())
        vn_printMessage(VN_SEVERITY_WARNING, "Part of the surface is parallel to the projection.");
    if (lines.size() < 2)
        return false;

    mostLines = 20 * lines.size() + 2000;
    const int last = int(lines.size()) - 1;
    order.push_back(0);
    for (int i = 0; i < last; ++i)
        connect(i, i + 1, lines[i + 1].param);
    if (closed) {
        connect(last, 0, end + lines[0].param - curve.dir.start);
        order.pop_back();
    }
    joinLooseEnds();
    return true;
}

// --- linking the hits of neighbouring lines

double Projector::parameterDistance(double a, double b, const VN_NurbsDir &dir) const
{
    const double range = dir.end - dir.start, straight = std::fabs(a - b) / range;
    return dir.closed ? std::min(straight, 1.0 - straight) : straight;
}

bool Projector::areNear(const Hit &a, const Hit &b) const
{
    constexpr double NEAR = 0.125;
    return parameterDistance(a.u, b.u, srf.uDir) <= NEAR && parameterDistance(a.v, b.v, srf.vDir) <= NEAR;
}

// Returns the distance from the border, as a part of the range, or HUGE_VAL if the surface has no border
double Projector::distanceFromBorder(const Hit &hit, VN_Dpoint2D *border) const
{
    double nearest = HUGE_VAL;
    const auto consider = [&](double parameter, double borderParameter, const VN_NurbsDir &dir,
                              VN_Dpoint2D position) {
        const double distance = std::fabs(parameter - borderParameter) / (dir.end - dir.start);
        if (!dir.closed && distance < nearest) {
            nearest = distance;
            *border = position;
        }
    };
    consider(hit.u, srf.uDir.start, srf.uDir, {srf.uDir.start, hit.v});
    consider(hit.u, srf.uDir.end, srf.uDir, {srf.uDir.end, hit.v});
    consider(hit.v, srf.vDir.start, srf.vDir, {hit.u, srf.vDir.start});
    consider(hit.v, srf.vDir.end, srf.vDir, {hit.u, srf.vDir.end});
    return nearest;
}

// Links two hits on the image. forward: in the direction of the curve. Images have the inside on their left, so on one
// side of the surface they run with the curve, and on the other side against it.
void Projector::link(int from, int to, bool forward)
{
    if (!forward)
        std::swap(from, to);
    hits[from].next = to;
    hits[to].before = from;
}

// Links the hits of two successive lines. to: the parameter of b; beyond the end of the curve if it is closed and b is
// its first line
void Projector::connect(int a, int b, double to)
{
    const Line from = lines[a], until = lines[b];
    bool hitsMatch = from.end - from.first == until.end - until.first;
    for (int i = from.first, k = until.first; hitsMatch && i < from.end; ++i, ++k)
        hitsMatch = hits[i].side == hits[k].side && areNear(hits[i], hits[k]);
    if (hitsMatch) {
        for (int i = from.first, k = until.first; i < from.end; ++i, ++k)
            link(i, k, hits[i].side == forwardSide);
        order.push_back(b);
        return;
    }

    // The hits don't match: somewhere in between, the image turns back, leaves the surface or jumps over a pole. So a
    // line in between is cast.
    const double gap = to - from.param;
    std::vector<vn_SurfaceHit> surfaceHits;
    if (gap > 1e-7 * (curve.dir.end - curve.dir.start) && lines.size() < mostLines)
        for (const double fraction : {0.5, 0.37, 0.66}) { // the first that doesn't graze the surface
            const double param = from.param + fraction * gap, beyond = param - curve.dir.end;
            if (!intersect(beyond > 0.0 ? curve.dir.start + beyond : param, &surfaceHits))
                continue;
            const int between = addLine(param, surfaceHits);
            connect(a, between, param);
            connect(between, b, to);
            return;
        }
    linkByDistance(a, b);
    order.push_back(b);
}

// Links the hits of two lines that are very near to each other, starting with the closest. If one line has more hits,
// two of them belong together where the surface bends away, or the image leaves the surface there.
void Projector::linkByDistance(int a, int b)
{
    // How the image goes on from a hit: to the other line, back to the same line, or out of the surface
    enum Way { ACROSS, BACK, OUT };
    struct Tie {
        double distance;
        Way way;
        int from, to;
    };
    constexpr double FARTHEST = 0.05, ON_BORDER = 1e-4;

    std::vector<Tie> ties;
    const auto distance = [&](int i, int k) { return length(hits[i].point - hits[k].point) / tree.size(); };
    for (const int line : {a, b})
        for (int i = lines[line].first; i < lines[line].end; ++i) {
            VN_Dpoint2D border;
            ties.push_back({ON_BORDER + distanceFromBorder(hits[i], &border), OUT, i, i});
            for (int k = i + 1; k < lines[line].end; ++k)
                if (hits[i].side != hits[k].side)
                    ties.push_back({distance(i, k), BACK, i, k});
            for (int k = lines[b].first; line == a && k < lines[b].end; ++k)
                if (hits[i].side == hits[k].side)
                    ties.push_back({distance(i, k), ACROSS, i, k});
        }
    std::sort(ties.begin(), ties.end(), [](const Tie &p, const Tie &q) { return p.distance < q.distance; });

    std::vector<int> tied;
    const auto isTied = [&](int hit) { return std::find(tied.begin(), tied.end(), hit) != tied.end(); };
    for (const Tie &tie : ties) {
        if (tie.distance > FARTHEST || isTied(tie.from) || isTied(tie.to))
            continue;
        tied.push_back(tie.from);
        tied.push_back(tie.to);
        if (tie.way == ACROSS)
            link(tie.from, tie.to, hits[tie.from].side == forwardSide);
        else if (tie.way == OUT)
            hits[tie.from].leaves = true;
        else // a hit of the first line comes before its partner, one of the second line after it
            link(tie.from, tie.to,
                 (hits[tie.from].side == forwardSide) ==
                     (tie.from < lines[a].end && tie.from >= lines[a].first));
    }
}

// At a corner where the surface turns away, a line may have hit only one of the two sides. So open ends near to each
// other are linked.
void Projector::joinLooseEnds()
{
    constexpr double NEAR = 1e-4;
    std::vector<int> ends, starts;
    for (int i = 0; i < int(hits.size()); ++i) {
        if (hits[i].next < 0 && !hits[i].leaves)
            ends.push_back(i);
        if (hits[i].before < 0 && !hits[i].leaves)
            starts.push_back(i);
    }
    for (const int end : ends)
        for (const int start : starts)
            if (hits[start].before < 0 && hits[end].next < 0 && start != end &&
                length(hits[start].point - hits[end].point) < NEAR * tree.size())
                link(end, start, /*forward=*/true);
}

// --- seams

void vn_addAcrossSeams(const VN_NurbsSrf &srf, VN_Dpoint2D to, std::vector<std::vector<VN_Dpoint2D>> *pieces)
{
    // If the point lies on a seam, takes the side from which the line comes.
    VN_Dpoint2D position = pieces->back().back();
    const auto unwrap = [](double position, double *target, const VN_NurbsDir &dir) {
        const double range = dir.end - dir.start;
        if (dir.closed && std::fabs(*target - position) > 0.5 * range)
            *target += *target < position ? range : -range;
    };
    unwrap(position.u, &to.u, srf.uDir);
    unwrap(position.v, &to.v, srf.vDir);
    for (;;) {
        // Finds the first seam on the way, since there may be one in each direction.
        const auto seamFraction = [](double position, double to, const VN_NurbsDir &dir) {
            const double seam = std::clamp(to, dir.start, dir.end);
            return seam == to || !dir.closed ? 2.0 : (seam - position) / (to - position);
        };
        const double uShare = seamFraction(position.u, to.u, srf.uDir),
                     vShare = seamFraction(position.v, to.v, srf.vDir);
        if (std::min(uShare, vShare) > 1.0)
            break;
        const bool inU = uShare <= vShare;
        const double fraction = inU ? uShare : vShare;
        position = {position.u + fraction * (to.u - position.u), position.v + fraction * (to.v - position.v)};

        const VN_NurbsDir &dir = inU ? srf.uDir : srf.vDir;
        double VN_Dpoint2D::*const along = inU ? &VN_Dpoint2D::u : &VN_Dpoint2D::v;
        const bool up = to.*along > dir.end;
        position.*along = up ? dir.end : dir.start;
        pieces->back().push_back(position);
        position.*along = up ? dir.start : dir.end;
        to.*along += (up ? -1 : 1) * (dir.end - dir.start);
        pieces->push_back({position});
    }
    pieces->back().push_back(to);
}

bool vn_joinEnds(std::vector<std::vector<VN_Dpoint2D>> *pieces)
{
    const VN_Dpoint2D begin = pieces->front().front(), end = pieces->back().back();
    if (std::fabs(begin.u - end.u) + std::fabs(begin.v - end.v) > NURBS_SAME) // the end is across a seam
        pieces->push_back({begin});
    std::vector<VN_Dpoint2D> &last = pieces->back();
    if (pieces->size() == 1) {
        last.pop_back();
        return true;
    }
    last.insert(last.end(), pieces->front().begin() + 1, pieces->front().end());
    pieces->front() = std::move(last);
    pieces->pop_back();
    return false;
}

// --- images

void Projector::addStep(const Hit &from, const Hit &to, CurveOrient *image) const
{
    if (areNear(from, to))
        return vn_addAcrossSeams(srf, {to.u, to.v}, &image->pieces);

    // At a pole, or where borders touch, (u, v) jumps.
    constexpr double FARTHEST = 0.05;
    VN_Dpoint2D out, in;
    if (distanceFromBorder(from, &out) > FARTHEST || distanceFromBorder(to, &in) > FARTHEST) {
        image->endsInside = true;
        out = {from.u, from.v};
        in = {to.u, to.v};
    }
    vn_addAcrossSeams(srf, out, &image->pieces);
    image->pieces.push_back({in});
    vn_addAcrossSeams(srf, {to.u, to.v}, &image->pieces);
}

CurveOrient Projector::follow(int start)
{
    int first = start;
    while (hits[first].before >= 0 && hits[first].before != start)
        first = hits[first].before;
    const bool isLoop = hits[first].before >= 0;
    if (isLoop)
        first = start;

    // Unless the image is closed, both its ends must lie on the border.
    CurveOrient image = {{{}}};
    const auto endOf = [&](const Hit &hit) {
        VN_Dpoint2D border;
        constexpr double ON_BORDER = 1e-4;
        if (distanceFromBorder(hit, &border) < (hit.leaves ? HUGE_VAL : ON_BORDER))
            return border;
        image.endsInside = true;
        return VN_Dpoint2D{hit.u, hit.v};
    };
    const VN_Dpoint2D begin = {hits[first].u, hits[first].v};
    image.pieces[0].push_back(isLoop ? begin : endOf(hits[first]));
    if (!isLoop)
        vn_addAcrossSeams(srf, begin, &image.pieces);
    int current = first;
    hits[current].isUsed = true;
    for (int next; (next = hits[current].next) >= 0 && !hits[next].isUsed; current = next) {
        addStep(hits[current], hits[next], &image);
        hits[next].isUsed = true;
    }
    if (!isLoop) {
        vn_addAcrossSeams(srf, endOf(hits[current]), &image.pieces);
        return image;
    }

    addStep(hits[current], hits[first], &image);
    image.closed = vn_joinEnds(&image.pieces);
    return image;
}

std::vector<CurveOrient> Projector::images()
{
    // Starts with a line that misses the surface, if there is one, so that the order of the images stays the same: the
    // user's exclusions depend on it.
    const auto misses = [&](int line) { return lines[line].first == lines[line].end; };
    std::rotate(order.begin(), std::find_if(order.begin(), order.end(), misses), order.end());

    std::vector<CurveOrient> images;
    for (const int line : order)
        for (int i = lines[line].first; i < lines[line].end; ++i)
            if (!hits[i].isUsed)
                images.push_back(follow(i));
    return images;
}

bool vn_projectCurve(const Trim &trim, std::vector<CurveOrient> *images)
{
    images->clear();
    const vn_BezierTree *tree = vn_nurbsSrfBezierTree(trim.shape);
    if (!tree || !trim.worldCrv || !vn_nurbsDirValid(&trim.worldCrv->dir) || !trim.worldCrv->points) {
        vn_printMessage(VN_SEVERITY_ERROR, "The surface or the curve has no shape to project.");
        return false;
    }

    Projector projector(trim, *tree);
    if (!projector.castLines()) {
        vn_printMessage(VN_SEVERITY_ERROR, "Error projecting Ray");
        return false;
    }
    *images = projector.images();
    return true;
}
