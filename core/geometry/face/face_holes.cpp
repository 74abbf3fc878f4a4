/*
 * Decides whether a face can be filled in spite of its holes. The face becomes a mesh, whose first
 * polygon is flattened and scaled to unit size, so that one tolerance suits faces of each size.
 * The loops are then tested for crossings and for the area they leave, and triangulation is tried
 * last.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/face.h"
#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/trim/regions.h"

// Scales the loops to the unit square
static std::vector<vn_Outline> outlinesOf(const VN_FlatPolygon &flat)
{
    // Needs at least one point; the caller tests this first.
    VN_Vector low = flat.points[0], high = low;
    for (const VN_Vector &point : flat.points) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y), 0};
        high = {std::max(high.x, point.x), std::max(high.y, point.y), 0};
    }
    // The tiny minimum prevents a division by zero if all points coincide.
    const double size = std::max({double(high.x - low.x), double(high.y - low.y), 1e-30});

    std::vector<vn_Outline> outlines(1);
    for (const int index : flat.indices) {
        // A negative index ends a loop, so outlines[0] is the outer one and the others are holes.
        if (index < 0) {
            outlines.emplace_back();
            continue;
        }
        const VN_Vector &point = flat.points[index];
        outlines.back().points.push_back({(point.x - low.x) / size, (point.y - low.y) / size});
    }
    return outlines;
}

static double areaOf(const vn_Outline &outline)
{
    double sum = 0;
    const std::vector<VN_Dpoint2D> &points = outline.points;
    for (size_t i = 0; i < points.size(); ++i) {
        const VN_Dpoint2D &a = points[i], &b = points[(i + 1) % points.size()];
        // Sums twice the signed area: the unit square gives 0 + 1 + 1 + 0 = 2, so 1 is returned.
        sum += a.u * b.v - b.u * a.v;
    }
    return std::fabs(sum) / 2;
}

// Returns false if the holes are as large as the face.
static bool holesLeaveArea(const std::vector<vn_Outline> &outlines, double small)
{
    double remaining = areaOf(outlines[0]);
    const double smallest = remaining * small;
    for (size_t i = 1; i < outlines.size(); ++i)
        remaining -= areaOf(outlines[i]);
    // Without holes even an outline with no area passes.
    return outlines.size() == 1 || remaining > smallest;
}

bool vn_faceCanBeFilled(VN_Face *face)
{
    constexpr double SMALL = 1e-5; // tolerance, since holes may touch
    const vn_MeshPtr mesh(VN_faceConvertToMesh(face));
    if (!mesh)
        return true;

    VN_FlatPolygon flat;
    if (!flat.project(mesh.get(), mesh->polygons[0]) || flat.points.empty())
        return false;
    const std::vector<vn_Outline> outlines = outlinesOf(flat);
    return vn_crossedArea(outlines) < SMALL && holesLeaveArea(outlines, SMALL) &&
           VN_meshTriangulate(mesh.get());
}
