// NURBS surfaces are written with their knots, control points and trims. The tracer divides them into triangles itself.

#include <stdlib.h>

#include <algorithm>
#include <memory>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/mrTrans/translation/group_text.h"
#include "core/mrTrans/translation/surface_group.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/vector_operators.h"

namespace
{

struct SurfaceDeleter {
    // The dispose function takes the address of a pointer. The parameter is a local copy, so its
    // address can be passed.
    void operator()(VN_NurbsSrf *surface) const { VN_nurbsSrfDispose(&surface); }
};
using OwnSurface = std::unique_ptr<VN_NurbsSrf, SurfaceDeleter>;

class NurbsGroup : public vn_TracedGeometry
{
  public:
    explicit NurbsGroup(__VN_Model *made)
        : model(made), surface(static_cast<VN_NurbsSrf *>(made->definition)),
          rest(static_cast<VN_NurbsSrf *>(VN_modelGetData(made, QLN_GEOM_ORIGINAL, /*shape=*/0))),
          nbPoints(size_t(surface->uDir.noPoints) * size_t(surface->vDir.noPoints))
    {
        if (vn_isShownMirrored(model)) { // the tracer derives the outside from the parameters
            // From here on both pointers refer to the reversed copies, which this object owns, and
            // the model itself stays unchanged. Surface and rest shape are reversed together so
            // that the same parameters still meet the same spot on both.
            surface = reversedInU(surface, &reversedSurface);
            rest = reversedInU(rest, &reversedRest);
        }
    }

    std::vector<VN_Vector> positions() const override;
    void write(const vn_TracedGroup &group) const override;

  private:
    static VN_NurbsSrf *reversedInU(const VN_NurbsSrf *surface, OwnSurface *copy);
    vn_TracedGrid sample(const vn_TracedProjection &projection) const;
    void writeSurface(vn_GroupText &out, const std::string &material) const;

    __VN_Model *model;
    VN_NurbsSrf *surface, *rest;
    // Empty unless the model is shown mirrored. Otherwise they own what surface and rest point to.
    OwnSurface reversedSurface, reversedRest;
    size_t nbPoints;
};

struct TrimCurve {
    const __VN_NurbsCrv *curve;
    int loop;
};

} // namespace

VN_NurbsSrf *NurbsGroup::reversedInU(const VN_NurbsSrf *surface, OwnSurface *copy)
{
    // A missing rest shape stays null, and sample() then uses the surface itself.
    copy->reset(surface ? VN_nurbsSrfCopy(surface) : nullptr);
    if (*copy)
        VN_nurbsSrfInverse(copy->get(), /*inU=*/1, /*inV=*/0);
    return copy->get();
}

// The vertices are in reverse order, from the last point to the first.
std::vector<VN_Vector> NurbsGroup::positions() const
{
    std::vector<VN_Vector> result;
    result.reserve(nbPoints);
    // Vertex n is the stored point nbPoints - 1 - n. writeSurface uses the same formula to find
    // the weights, so both must change together.
    for (size_t i = nbPoints; i-- > 0;) {
        const VN_NurbsPoint &point = surface->points[i];
        // Stored coordinates are multiplied by the weight, so they are divided by it here. A
        // weight of zero counts as 1 to avoid a division by zero.
        const double scale = 1 / (point.w == 0 ? 1 : point.w);
        result.push_back({float(point.x * scale), float(point.y * scale), float(point.z * scale)});
    }
    return result;
}

// Writes all knots in the usual textbook form. Models don't store the outermost knots, and for a closed direction those
// of the neighbouring periods are added.
static void writeKnots(vn_GroupText &out, const VN_NurbsDir &dir)
{
    // An open direction lacks one knot at each end, a closed one order - 1 knots at each end.
    const int beyond = dir.closed ? dir.order - 1 : 1, last = dir.noKnots - 1;
    const double period = dir.closed ? dir.knots[last] - dir.knots[0] : 0;
    for (int i = -beyond, column = 0; i <= last + beyond; ++i, ++column) {
        double knot;
        // Clamping repeats the first and the last knot once. The knots 0 0 0 1 1 1 are written as
        // four zeros and four ones.
        if (!dir.closed)
            knot = dir.knots[std::clamp(i, 0, last)];
        else if (i < 0)
            knot = dir.knots[(i % last + last) % last] - period * double((last - 1 - i) / last);
        else
            knot = dir.knots[i % last] + period * double(i / last);
        out << (column % 6 == 0 ? "\n\t\t\t" : " ") << knot;
    }
    out << '\n';
}

static std::vector<double> samplesOf(const VN_NurbsDir &dir, int steps)
{
    double *parameters = nullptr;
    int count = 0;
    // The sampling function allocates the array, and the caller has to free it. The values are
    // copied into a vector first.
    VN_SampleKnotVector(&dir, steps, &parameters, &count);
    std::vector<double> samples(parameters, parameters + count);
    free(parameters);
    return samples;
}

vn_TracedGrid NurbsGroup::sample(const vn_TracedProjection &projection) const
{
    vn_TracedGrid grid;
    grid.u = samplesOf(surface->uDir, surface->uNoStep);
    grid.v = samplesOf(surface->vDir, surface->vNoStep);
    grid.nU = grid.u.size();
    grid.nV = grid.v.size();
    grid.startU = surface->uDir.start;
    grid.endU = surface->uDir.end;
    grid.startV = surface->vDir.start;
    grid.endV = surface->vDir.end;
    // Points are evaluated only if a projection needs them. They are stored row by row with u
    // running fastest, and come from the rest shape if there is one.
    if (projection.count() > 0)
        for (const double v : grid.v)
            for (const double u : grid.u)
                grid.points.push_back(toFloat(VN_nurbsSrfValue(rest ? rest : surface, u, v)));
    return grid;
}

// A closed direction begins one point before the first and continues beyond the last one.
static int firstReference(const VN_NurbsDir &dir)
{
    return dir.closed ? -1 : 0;
}

static int lastReference(const VN_NurbsDir &dir)
{
    // Together with firstReference this gives noPoints + order - 1 references for a closed
    // direction, which fits the knots from writeKnots. Four points with order 4 run from 5 down to
    // -1, which makes seven.
    return dir.noPoints - 1 + (dir.closed ? dir.order - 2 : 0);
}

void NurbsGroup::writeSurface(vn_GroupText &out, const std::string &material) const
{
    const VN_NurbsDir &uDir = surface->uDir, &vDir = surface->vDir;
    const int nU = uDir.noPoints, nV = vDir.noPoints;
    out << "\n\n\t\tsurface _nurbs \"" << material << "\"\n";
    out << "\n\t\t\t_unurbs " << uDir.start << ' ' << uDir.end;
    writeKnots(out, uDir);
    out << "\n\t\t\t_vnurbs " << vDir.start << ' ' << vDir.end;
    writeKnots(out, vDir);
    // Vertex numbers run against the stored points, so counting both directions down lists the
    // points in their stored order.
    for (int v = lastReference(vDir); v >= firstReference(vDir); --v)
        for (int u = lastReference(uDir), column = 0; u >= firstReference(uDir); --u, ++column) {
            // Wraps references of closed directions back into the range of real points. Adding the
            // number of points first keeps -1 from giving a negative remainder.
            const int vertex = (v + nV) % nV * nU + (u + nU) % nU;
            out << (column % 4 == 0 ? "\n\t\t\t" : "\t") << vertex << ' '
                << surface->points[nbPoints - 1 - size_t(vertex)].w;
        }
    out << '\n';
}

static void writeTrimCurve(vn_GroupText &out, const __VN_NurbsCrv &curve, int number, int64_t firstVertex)
{
    const VN_NurbsDir &dir = curve.dir;
    out << "\n\n\t\tcurve _curve" << number << " _curve" << number << '\n';
    writeKnots(out, dir);
    // A closed curve begins order - 2 points early and ends with its first point again. With 5
    // points and order 4 the references are 3 4 0 1 2 3 4 0, which are noPoints + order - 1.
    const int start = dir.closed ? 2 - dir.order : 0, perLine = curve.rational ? 4 : 12;
    for (int s = start; s < dir.noPoints + (dir.closed ? 1 : 0); ++s) {
        // The remainder of a negative number is negative in C++, so the count is added and the
        // remainder taken again.
        const int point = (s % dir.noPoints + dir.noPoints) % dir.noPoints;
        out << ((s - start) % perLine == 0 ? "\n\t\t\t" : curve.rational ? "\t" : " ") << firstVertex + point;
        if (curve.rational)
            out << ' ' << curve.points[point].w;
    }
}

void NurbsGroup::write(const vn_TracedGroup &group) const
{
    const VN_NurbsDir &uDir = surface->uDir, &vDir = surface->vDir;
    vn_TracedSurface traced(group, model);
    const vn_TracedGrid grid = sample(traced.projection);
    std::vector<TrimCurve> trims;
    // The curves of all loops go into one list, and their place in it gives the names _curve0,
    // _curve1 and so on. Curves of a loop stay neighbours, so a change of the loop number marks
    // the start of the next loop.
    for (int i = 0; i < surface->noTrims; ++i)
        for (int k = 0; k < surface->trims[i]->count; ++k)
            trims.push_back({surface->trims[i]->curves[k], i});

    vn_GroupText out;
    out << "\tbasis _bezier1 bezier 1\n";
    out << "\tbasis _unurbs rational bspline " << uDir.order - 1 << '\n';
    out << "\tbasis _vnurbs rational bspline " << vDir.order - 1 << '\n';
    for (size_t i = 0; i < trims.size(); ++i)
        out << "\tbasis _curve" << int64_t(i) << (trims[i].curve->rational ? " rational" : "") << " bspline "
            << trims[i].curve->dir.order - 1 << '\n';

    // ---- Vectors
    out << "\n\tgroup _nurbs\n";
    traced.writeVectors(out, "\n# texs\n", grid);
    for (size_t i = 0; i < trims.size(); ++i) {
        const __VN_NurbsCrv &curve = *trims[i].curve;
        if (i == 0 || trims[i].loop != trims[i - 1].loop)
            out << "# curve " << trims[i].loop << '\n';
        // Trim curves lie in the parameter plane of the surface, so the third coordinate is zero.
        for (int k = 0; k < curve.dir.noPoints; ++k)
            out << VN_Vector{float(curve.points[k].x), float(curve.points[k].y), 0};
    }

    // ---- Vertices
    traced.writeVertices(out);
    int64_t vector = traced.nbVertices + traced.nbMotions;
    for (size_t i = 0; i < trims.size(); ++i) {
        if (i == 0 || trims[i].loop != trims[i - 1].loop)
            out << "\n# curve " << trims[i].loop;
        for (int k = 0; k < trims[i].curve->dir.noPoints; ++k)
            out << (k % 8 == 0 ? "\n\t\tv " : "\tv ") << vector++;
    }
    // The vertices of the curves follow those of the surface, in the order of the list. Each curve
    // moves the start on by its number of points, the same number as in the loop that wrote them.
    int64_t firstVertex = traced.nbVertices;
    for (size_t i = 0; i < trims.size(); ++i) {
        writeTrimCurve(out, *trims[i].curve, int(i), firstVertex);
        firstVertex += trims[i].curve->dir.noPoints;
    }

    // ---- The surface
    writeSurface(out, traced.material.name);
    traced.writeTextures(out, grid);
    for (size_t i = 0; i < trims.size(); ++i) {
        const bool startsLoop = i == 0 || trims[i].loop != trims[i - 1].loop;
        // The keyword is written once for each loop, and the other curves of the loop follow it.
        if (startsLoop)
            out << "\n\t\t" << (surface->trims[trims[i].loop]->boundary ? "trim" : "hole");
        out << (startsLoop ? "\t_curve" : "\t\t\t_curve") << int64_t(i) << ' ' << trims[i].curve->dir.start
            << ' ' << trims[i].curve->dir.end;
    }
    out << '\n';
    // The collected text has to go out before the end of the group is written directly to the
    // pipe.
    out.send();

    // Converts the steps to steps per degree. 12 steps with order 4 give 12 / 3 = 4. The cast
    // keeps fractions, so 10 steps give about 3.33.
    const double stepsU = double(surface->uNoStep) / (uDir.order - 1);
    const double stepsV = double(surface->vNoStep) / (vDir.order - 1);
    const double trimSteps = !trims.empty() ? 1.0 / 3 : surface->uNoStep < surface->vNoStep ? stepsV : stepsU;
    vn_writeApproximation({surface->approxMethod, surface->approxViewDependent != 0,
                           surface->approxSpatialLength, surface->approxCurvatureDistance,
                           surface->approxCurvatureAngle, surface->approxUseSubdiv != 0,
                           surface->approxMinSubdiv, surface->approxMaxSubdiv, stepsU, stepsV},
                          trimSteps, "_nurbs");
    vn_mrpipeWrite("\tend group\n");
}

std::unique_ptr<vn_TracedGeometry> vn_tracedNurbs(__VN_Model *model)
{
    const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition);
    // Checked before the constructor runs, because that already uses the point counts and may copy
    // the surface. The caller leaves out models for which this returns null.
    if (!vn_nurbsDirValid(&surface->uDir) || !vn_nurbsDirValid(&surface->vDir))
        return nullptr;
    return std::make_unique<NurbsGroup>(model);
}
