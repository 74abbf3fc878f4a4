// What the groups of patches and NURBS surfaces share: textures over a grid of samples, and how fine the tracer cuts.

#include "core/matter/texture2d.h"
#include "core/mrTrans/scene_text.h"
#include "core/mrTrans/translation/geometry.h"
#include "core/mrTrans/translation/group_text.h"

int64_t vn_writeGridVectors(const vn_TracedProjection &projection, const vn_TracedGrid &grid)
{
    constexpr float last = 0.999999f; // of a picture: 1 would be its beginning again
    vn_GroupText out;
    int64_t count = 0;
    const auto add = [&](VN_Vector v) {
        out << v;
        ++count;
    };

    if (projection.hasSolid) {
        for (const VN_Vector &point : grid.points)
            add(point);
        out << '\n';
    }
    for (const vn_TracedProjection::Picture &picture : projection.pictures) {
        if (picture.texture->method == VN_T2D_UV) {
            for (const VN_Vector corner : {VN_Vector{0, last, 0}, {last, last, 0}, {0, 0, 0}, {last, 0, 0}})
                add(corner);
        } else {
            for (const VN_Vector &point : grid.points) {
                const VN_Vector pair = projection.pair(picture, point);
                add({pair.x >= 1 ? last : pair.x, pair.y >= 1 ? last : pair.y, 0});
            }
        }
        out << '\n';
    }
    out.send();
    return count;
}

static void writeParameters(vn_GroupText &out, const std::vector<double> &values)
{
    out << "\n\t\t\t_bezier1";
    for (size_t i = 0; i < values.size(); ++i)
        out << (i % 4 == 0 ? "\n\t\t\t\t" : " ") << values[i];
}

// Two parameters and the four corners, or all samples
static void writeTexture(vn_GroupText &out, const vn_TracedGrid &grid, const char *start, bool byCorners,
                         int64_t *first)
{
    out << "\n\t\t" << std::string_view(start) << "texture";
    if (byCorners) {
        out << "\n\t\t\t_bezier1 " << grid.u.front() << ' ' << grid.u.back();
        out << "\n\t\t\t_bezier1 " << grid.v.front() << ' ' << grid.v.back() << "\n\t\t\t";
        out << *first << ' ' << *first + 1 << ' ' << *first + 2 << ' ' << *first + 3 << '\n';
        *first += 4;
        return;
    }

    writeParameters(out, grid.u);
    out << '\n';
    writeParameters(out, grid.v);
    out << "\n\n";
    // A closed direction comes back to its first sample.
    for (size_t j = 0; j < grid.v.size(); ++j)
        for (size_t i = 0; i < grid.u.size(); ++i)
            out << (i % 10 == 0 ? "\n\t\t\t" : " ")
                << *first + int64_t(grid.nU * (j % grid.nV) + i % grid.nU);
    *first += int64_t(grid.nU * grid.nV);
    out << '\n';
}

void vn_writeGridTextures(const vn_TracedProjection &projection, const vn_TracedGrid &grid, int64_t first)
{
    vn_GroupText out;
    if (projection.hasSolid)
        writeTexture(out, grid, "", false, &first);
    for (const vn_TracedProjection::Picture &picture : projection.pictures) {
        const int method = picture.texture->method;
        const bool isPlanar = method == VN_T2D_XY || method == VN_T2D_XZ || method == VN_T2D_YZ;
        writeTexture(out, grid, isPlanar ? "volume " : "", method == VN_T2D_UV, &first);
    }
    out.send();
}

void vn_writeApproximation(const vn_TracedApproximation &how, double trimSteps, const char *surface)
{
    const char *const view = how.dependsOnView ? " view" : "";
    if (how.method == 1)
        VN_mrpipeFPRINTF("\n\t\tapproximate surface parametric %f %f", how.stepsU, how.stepsV);
    else if (how.method == 2)
        VN_mrpipeFPRINTF("\n\t\tapproximate surface spatial%s %f", view, how.length);
    else if (how.method == 3)
        VN_mrpipeFPRINTF("\n\t\tapproximate surface curvature%s %f %f", view, how.distance, how.angle);
    if (how.isLimited && (how.method == 2 || how.method == 3))
        VN_mrpipeFPRINTF(" %d %d", how.least, how.most);
    if (how.method >= 1 && how.method <= 3)
        VN_mrpipeFPRINTF(" %s\n", surface);
    VN_mrpipeFPRINTF("\t\tapproximate trim parametric %f %s\n", trimSteps, surface);
}
