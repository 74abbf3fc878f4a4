/*
 * Puts a patch or NURBS surface into the tracer's text as numbered vectors, vertices that refer to
 * them, and texture surfaces that refer to the vertices. vn_TracedSurface counts its vectors while
 * it writes them, and the two later steps derive their numbers from these counts, which is why the
 * order of calls is fixed. Control points come first, then the coordinates of each texture, a grey
 * for vertex colours, and last the motion vectors. The statement for dividing the surface into
 * triangles is separate and shares none of this state.
 */
#include "core/mrTrans/translation/surface_group.h"

#include "core/matter/scene_text.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/mrTrans/translation/group_text.h"
#include "core/mrTrans/translation/traced_scene.h"

// The whole surface gets the first material of its model. `material` refers into the scene's
// vector, so the scene must outlive this object and must not gain materials meanwhile.
vn_TracedSurface::vn_TracedSurface(const vn_TracedGroup &written, __VN_Model *model)
    : material(written.scene.materials[size_t(written.traced.materials[0])]),
      projection(written.scene, material, model), group(written),
      nbPoints(int64_t(written.modelMotion.positions.size()))
{
}

void vn_TracedSurface::writeVectors(vn_GroupText &out, const char *beforeTextures, const vn_TracedGrid &grid)
{
    constexpr float last = 0.999999f; // slightly less than 1, where the picture would start again
    const auto add = [&](VN_Vector v) {
        out << v;
        // Motion vectors bypass this counter, so nbVertices ends up as both the number of vertices
        // and the index of the first motion vector.
        ++nbVertices;
    };

    for (const VN_Vector &position : group.modelMotion.positions)
        add(position);
    out << std::string_view(beforeTextures);
    if (projection.hasSolid) {
        for (const VN_Vector &point : grid.points)
            add(point);
        out << '\n';
    }
    for (const vn_TracedProjection::Picture &picture : projection.pictures) {
        if (picture.texture->method == VN_T2D_UV) {
            // A mirrored group runs u from 0.999999 down to 0 instead of up. The corners keep the
            // order of samples, U fastest, with v starting at its high end.
            const float start = group.isMirrored ? last : 0, end = last - start;
            for (const VN_Vector corner :
                 {VN_Vector{start, last, 0}, {end, last, 0}, {start, 0, 0}, {end, 0, 0}})
                add(corner);
        } else {
            for (const VN_Vector &point : grid.points) {
                const VN_Vector coordinates = projection.project(picture, point);
                add({coordinates.x >= 1 ? last : coordinates.x, coordinates.y >= 1 ? last : coordinates.y,
                     0});
            }
        }
        out << '\n';
    }
    if (material.colours >= 0)
        add({0.7f, 0.7f, 0.7f});

    const int mode = group.modelMotion.mode;
    // One motion vector serves all control points if the model moves as a whole; otherwise each
    // point has its own.
    nbMotions = mode == vn_Motion::ModelMotion::NO_BLUR    ? 0
                : mode == vn_Motion::ModelMotion::OF_MODEL ? 1
                                                           : nbPoints;
    for (int64_t i = 0; i < nbMotions; ++i)
        out << group.modelMotion.ofPoint(size_t(i));
}

// Only control points get a motion vector. With 16 of them, 20 vertices and motion for each point,
// vertex 3 becomes "v 3 m 23", while 16 to 19 have no "m". With a single motion vector, all 16
// refer to 20.
void vn_TracedSurface::writeVertices(vn_GroupText &out) const
{
    for (int64_t i = 0; i < nbVertices; ++i) {
        out << std::string_view(i % 4 == 0 ? "\n\t\tv " : "\tv ") << i;
        if (nbMotions > 0 && i < nbPoints)
            out << " m " << nbVertices + (nbMotions > 1 ? i : 0);
    }
}

static void writeParameters(vn_GroupText &out, const std::vector<double> &values)
{
    out << "\n\t\t\t_bezier1";
    for (size_t i = 0; i < values.size(); ++i)
        out << (i % 4 == 0 ? "\n\t\t\t\t" : " ") << values[i];
}

// Writes the parameter range of the surface, and the vertices at its corners
static void writeCorners(vn_GroupText &out, const vn_TracedGrid &grid, const int64_t (&vertices)[4])
{
    out << "\n\t\t\t_bezier1 " << grid.startU << ' ' << grid.endU;
    out << "\n\t\t\t_bezier1 " << grid.startV << ' ' << grid.endV << "\n\t\t\t";
    out << vertices[0] << ' ' << vertices[1] << ' ' << vertices[2] << ' ' << vertices[3] << '\n';
}

// Writes one index for each pair of parameters, not of samples. In a closed U direction with nU =
// 4 there are 5 parameters, so from first = 16 the rows are 16 17 18 19 16 and 20 21 22 23 20.
static void writeSamples(vn_GroupText &out, const vn_TracedGrid &grid, int64_t first)
{
    writeParameters(out, grid.u);
    out << '\n';
    writeParameters(out, grid.v);
    out << "\n\n";
    // A closed direction ends with its first sample.
    for (size_t j = 0; j < grid.v.size(); ++j)
        for (size_t i = 0; i < grid.u.size(); ++i)
            out << std::string_view(i % 10 == 0 ? "\n\t\t\t" : " ")
                << first + int64_t(grid.nU * (j % grid.nV) + i % grid.nU);
    out << '\n';
}

void vn_TracedSurface::writeTextures(vn_GroupText &out, const vn_TracedGrid &grid) const
{
    // Repeats the order of writeVectors to find where each texture starts, so a change there needs
    // one here. With 16 control points, 25 samples, a solid texture and a UV picture, the solid
    // texture starts at 16, the picture at 41 and the grey is 45.
    const auto nbSamples = int64_t(grid.nU * grid.nV);
    int64_t first = nbPoints;
    if (projection.hasSolid) {
        out << "\n\t\ttexture";
        writeSamples(out, grid, first);
        first += nbSamples;
    }
    for (const vn_TracedProjection::Picture &picture : projection.pictures) {
        const int method = picture.texture->method;
        const bool isPlanar = method == VN_T2D_XY || method == VN_T2D_XZ || method == VN_T2D_YZ;
        out << std::string_view(isPlanar ? "\n\t\tvolume texture" : "\n\t\ttexture");
        if (method == VN_T2D_UV)
            writeCorners(out, grid, {first, first + 1, first + 2, first + 3});
        else
            writeSamples(out, grid, first);
        first += method == VN_T2D_UV ? 4 : nbSamples;
    }
    if (material.colours >= 0) {
        out << "\n\t\ttexture";
        writeCorners(out, grid, {first, first, first, first});
    }
}

void vn_writeApproximation(const vn_TracedApproximation &approximation, double trimSteps, const char *surface)
{
    const char *const view = approximation.dependsOnView ? " view" : "";
    if (approximation.method == approximation.PARAMETRIC)
        VN_mrpipeFPRINTF("\n\t\tapproximate surface parametric %f %f", approximation.stepsU,
                         approximation.stepsV);
    else if (approximation.method == approximation.SPATIAL)
        VN_mrpipeFPRINTF("\n\t\tapproximate surface spatial%s %f", view, approximation.length);
    else if (approximation.method == approximation.CURVATURE)
        VN_mrpipeFPRINTF("\n\t\tapproximate surface curvature%s %f %f", view, approximation.distance,
                         approximation.angle);
    // Limits follow the values of the method and precede the name of the surface. The parametric
    // method takes none.
    if (approximation.isLimited &&
        (approximation.method == approximation.SPATIAL || approximation.method == approximation.CURVATURE))
        VN_mrpipeFPRINTF(" %d %d", approximation.minSubdivisions, approximation.maxSubdivisions);
    // Ends the line begun above. The range test relies on the order of the enum; NONE writes only
    // the trim statement.
    if (approximation.method >= approximation.PARAMETRIC && approximation.method <= approximation.CURVATURE)
        VN_mrpipeFPRINTF(" %s\n", surface);
    VN_mrpipeFPRINTF("\t\tapproximate trim parametric %f %s\n", trimSteps, surface);
}
