/*
 * Extends lines by the images of one source point at a time, and describes a line in space by two
 * planes. vn_addImageData evaluates the images on the surface and ranks them by distance from the
 * source point. If there are as many images as lines, the rank decides the line; otherwise the
 * images are grouped by distance, and the end of a line picks from its group.
 */
#include "core/geometry/trim/for_effects/image_points.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/system/vector_operators.h"

namespace
{
struct Image {
    double distance; // squared
    int index;
};
} // namespace

static double squaredDistance(VN_DblPnt a, VN_DblPnt b)
{
    const VN_Dvector offset = a - b;
    return offset.x * offset.x + offset.y * offset.y + offset.z * offset.z;
}

static bool isNearer(const Image &a, const Image &b)
{
    return a.distance < b.distance;
}

void vn_addImageData(VN_TrimStatus *status, int source, int count, const VN_Dpoint2D *uv, VN_DblPnt *points,
                     bool crossed)
{
    std::vector<Image> images;
    for (int i = 0; i < count; ++i) {
        points[i] = VN_nurbsSrfValue(status->srf, uv[i].u, uv[i].v);
        images.push_back({squaredDistance(points[i], status->sourcePoints[source]), i});
    }
    std::stable_sort(images.begin(), images.end(), isNearer);

    const auto add = [&](int line, const Image &image) {
        // An unchanged count means that nothing was inserted; `last` is then an older point or
        // null and must not be marked.
        const int before = status->lines[line]->numPts;
        vn_trmDataIns(status->lines[line], uv[image.index].u, uv[image.index].v);
        if (status->lines[line]->numPts == before) // no memory
            return;
        ++status->imageCount[line];
        if (crossed)
            status->lines[line]->last->flags |= VN_TRIM_COMES_IN;
    };
    if (count == status->numLines) {
        for (int i = 0; i < count; ++i)
            add(i, images[i]);
        return;
    }

    constexpr double TOGETHER = 1.1, FAR_APART = 3; // squared
    const int lines = std::min(count, status->numLines);
    auto group = images.begin();
    for (int line = 0; line < lines && group != images.end(); ++line) {
        auto end = group + 1;
        // Compares neighbours, so a group can spread further than TOGETHER: 1, 1.9, 2.8 and 6 give
        // a group of three and a group of one.
        while (end != images.end() && end->distance - (end - 1)->distance <= TOGETHER)
            ++end;

        const VN_trimData *last = status->lines[line]->last;
        // An empty line has no end to measure from, so the group's first image serves and is
        // itself the nearest.
        const VN_DblPnt from = last ? VN_nurbsSrfValue(status->srf, last->u, last->v) : points[group->index];
        std::vector<Image> seen;
        for (; group != end; ++group)
            seen.push_back({squaredDistance(points[group->index], from), group->index});
        const Image nearest = *std::min_element(seen.begin(), seen.end(), isNearer),
                    farthest = *std::max_element(seen.begin(), seen.end(), isNearer);
        add(line, nearest);
        // The farthest image uses up the next line, if there is one; the group's other images are
        // dropped.
        if (farthest.distance - nearest.distance >= FAR_APART && ++line < lines)
            add(line, farthest);
    }
}

// Picks two normals perpendicular to the direction, with separate cases for components near zero.
// For (1, 2, 2) they are (2, -1, 0) and (2, 4, -5): 2 - 2 = 0 and 2 + 8 - 10 = 0.
int vn_divLnTo2Planes(VN_DblPnt point, VN_Dvector direction, float *planes)
{
    const auto [x, y, z] = direction;
    const auto isSmall = [](double value) { return std::fabs(value) < 1e-5; };
    const VN_Dvector acrossX = {1, 0, 0}, acrossY = {0, 1, 0}, acrossZ = {0, 0, 1};
    VN_Dvector normals[2];
    if (isSmall(x)) {
        normals[0] = acrossX;
        normals[1] = isSmall(y) ? acrossY : isSmall(z) ? acrossZ : VN_Dvector{0, z, -y};
    } else if (isSmall(y)) {
        normals[0] = isSmall(z) ? acrossZ : VN_Dvector{z, 0, -x};
        normals[1] = acrossY;
    } else {
        normals[0] = {y, -x, 0};
        normals[1] = isSmall(z) ? acrossZ : VN_Dvector{x * z, y * z, -(x * x + y * y)};
    }

    // Without a direction, only the first plane is filled and the other four numbers stay 0.
    const bool isLine = !isSmall(x) || !isSmall(y) || !isSmall(z);
    std::fill(planes, planes + 8, 0.0f);
    for (int i = 0; i < (isLine ? 2 : 1); ++i) {
        const VN_Dvector &n = normals[i];
        const double length = std::sqrt(n.x * n.x + n.y * n.y + n.z * n.z);
        planes[4 * i] = float(n.x / length);
        planes[4 * i + 1] = float(n.y / length);
        planes[4 * i + 2] = float(n.z / length);
        planes[4 * i + 3] = float(-(n.x * point.x + n.y * point.y + n.z * point.z) / length);
    }
    return isLine;
}
