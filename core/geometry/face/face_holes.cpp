#include <algorithm>

#include "core/geometry/face.h"
#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/trim/regions.h"

// Its loops, with the face on their left, in the unit square
static std::vector<vn_Outline> outlinesOf(const VN_FlatPolygon &flat)
{
    VN_Vector low = flat.points[0], high = low;
    for (const VN_Vector &point : flat.points) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y), 0};
        high = {std::max(high.x, point.x), std::max(high.y, point.y), 0};
    }
    const double size = std::max({double(high.x - low.x), double(high.y - low.y), 1e-30});

    std::vector<vn_Outline> outlines(1);
    for (const int index : flat.indices) {
        if (index < 0) {
            outlines.emplace_back();
            continue;
        }
        const VN_Vector &point = flat.points[index];
        outlines.back().points.push_back({(point.x - low.x) / size, (point.y - low.y) / size});
    }
    return outlines;
}

bool vn_faceCanBeFilled(VN_Face *face)
{
    constexpr double SMALL = 1e-5; // holes may touch
    const vn_MeshPtr mesh(VN_faceConvertToMesh(face, 0));
    if (!mesh)
        return true;

    VN_FlatPolygon flat;
    return flat.lay(mesh.get(), mesh->polygons[0]) && !flat.points.empty() &&
           vn_crossedArea(outlinesOf(flat)) < SMALL && VN_meshTriangulate(mesh.get(), 1);
}
