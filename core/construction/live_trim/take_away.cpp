// Removes cuts and projected curves from a live surface.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/construction/live_trim.h"
#include "core/construction/live_trim/cutters.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/trim/surface_trims.h"
#include "core/geometry/trim/trim.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/genlist.h"

namespace
{
// An image of a cutting curve on the surface, in coordinates from 0 to 1
struct Image {
    // Index in the list of cutters from which imagesOf was called.
    size_t cutter;
    // Position in the preview, which is also the index in projCurve.
    int previewIndex;
    std::vector<std::vector<VN_Dpoint2D>> pieces;
    double share; // length of the drawn curve that runs along this image
};
} // namespace

static double distanceTo(const Image &image, const VN_Dpoint2D &point)
{
    // Stays infinite if no piece has two points, so such an image never counts as near.
    double nearest = HUGE_VAL;
    for (const std::vector<VN_Dpoint2D> &piece : image.pieces)
        for (size_t i = 1; i < piece.size(); ++i) {
            const VN_Dpoint2D &a = piece[i - 1], &b = piece[i];
            const double u = b.u - a.u, v = b.v - a.v, squaredLength = u * u + v * v;
            // The nearest point is limited to the segment. From (0, 0) to (1, 0), the point (1.5,
            // 0.5) gives 1.5, clamped to 1, and so a distance of about 0.71. A segment without
            // length uses its start, which avoids a division by 0.
            const double fraction =
                squaredLength > 0
                    ? std::clamp(((point.u - a.u) * u + (point.v - a.v) * v) / squaredLength, 0.0, 1.0)
                    : 0;
            nearest =
                std::min(nearest, std::hypot(a.u + fraction * u - point.u, a.v + fraction * v - point.v));
        }
    return nearest;
}

static std::vector<Image> imagesOf(const std::vector<vn_TrimCutter> &cutters, const __VN_Model *source,
                                   surfaceOpType kind)
{
    std::vector<Image> images;
    auto *surface = static_cast<VN_NurbsSrf *>(source->definition);
    for (size_t k = 0; k < cutters.size(); ++k) {
        // The projection is only previewed on the source's own surface, never cut into it. Cutters
        // of the other kind give no images.
        const vn_TrimPtr trim =
            cutters[k].data->surfOperator == kind ? vn_trimProjected(surface, source, cutters[k]) : nullptr;
        const GenListElem *elem = trim ? trim->orientList->head : nullptr;
        for (int i = 0; elem && i < trim->orientList->count; ++i, elem = elem->next) {
            const auto &curve = *static_cast<const CurveOrient *>(elem->data);
            // `i` has counted the excluded image all the same, so the later indices still match
            // projCurve.
            if (curve.excluded)
                continue;
            images.push_back({k, i, curve.pieces, 0});
            // Repeating the first point adds the closing segment, which distanceTo would otherwise
            // miss. This is done before the conversion, so that the added point is converted, too.
            if (curve.closed)
                images.back().pieces[0].push_back(curve.pieces[0][0]);
            for (std::vector<VN_Dpoint2D> &piece : images.back().pieces)
                for (VN_Dpoint2D &point : piece)
                    point = vn_toUnitSquare(*surface, point);
        }
    }
    return images;
}

// Returns the images along which the drawn curve runs: several if cuts have merged, because it was fitted to all of
// them. An image that only crosses the curve is close to it over a short length, and is left out.
static std::vector<Image> imagesAlong(const __VN_NurbsCrv &drawn, std::vector<Image> images,
                                      const VN_NurbsSrf &surface)
{
    // Distances in the unit square, so the limits don't depend on the parameter range of the
    // surface. SAME lets images that coincide share a segment; LEAST_SHARE is 2 % of the drawn
    // length.
    constexpr double NEAR = 0.005, SAME = 1e-9, LEAST_SHARE = 0.02;
    const auto pointAt = [&](int i) {
        return vn_toUnitSquare(surface, {drawn.points[i].x, drawn.points[i].y});
    };
    double total = 0;
    std::vector<double> distances(images.size());
    for (int i = 1; i < drawn.dir.noPoints && !images.empty(); ++i) {
        const VN_Dpoint2D a = pointAt(i - 1), b = pointAt(i);
        const double length = std::hypot(b.u - a.u, b.v - a.v);
        std::transform(images.begin(), images.end(), distances.begin(), [&](const Image &image) {
            // The farther end counts, so a segment that merely touches an image with one end isn't
            // near it.
            return std::max(distanceTo(image, a), distanceTo(image, b));
        });
        const double nearest = *std::min_element(distances.begin(), distances.end());
        // With distances of 0.001 and 0.004, both are near, but only the first image gets the
        // length.
        for (size_t k = 0; k < images.size(); ++k)
            if (distances[k] < NEAR && distances[k] <= nearest + SAME)
                images[k].share += length;
        total += length;
    }
    // Written as a negation so that a drawn curve without length removes all images: 0 > 0 is
    // false.
    std::erase_if(images, [=](const Image &image) { return !(image.share > LEAST_SHARE * total); });
    return images;
}

static void exclude(__VN_TrimmingData *data, int image)
{
    // With two flags and image 4, the list grows to five: flags 2 to 4 become 0, and then flag 4
    // becomes 1. If there is no memory, the old list stays as it is.
    if (image >= data->nbProjCurve) {
        auto *longer =
            static_cast<int16_t *>(VN_realloc(data->projCurve, size_t(image + 1) * sizeof(int16_t)));
        if (!longer)
            return;
        std::fill(longer + data->nbProjCurve, longer + image + 1, int16_t(0));
        data->projCurve = longer;
        data->nbProjCurve = image + 1;
    }
    data->projCurve[image] = 1;
}

static __VN_TrimmingData *copyOf(const __VN_TrimmingData &data)
{
    __VN_TrimmingData *copy = VN_trimmingDataAllocate();
    if (!copy)
        return nullptr;
    *copy = data;
    // The assignment has also copied the pointer to the flags, which the original still owns, so
    // the copy gets a list of its own. A digest of 0 keeps the next update from relying on the old
    // one.
    copy->madeFrom = 0;
    copy->lastNote = {};
    copy->nbProjCurve = 0;
    copy->projCurve = nullptr;
    for (int i = data.nbProjCurve; i-- > 0;) // from the last one, so that the list is allocated only once
        if (data.projCurve[i] == 1)
            exclude(copy, i);
    return copy;
}

VN_NurbsSrf *vn_trimRemoveCurve(__VN_Model *trimmed, surfaceOpType kind, const __VN_NurbsCrv &drawn)
{
    __VN_Model *source;
    std::vector<vn_TrimCutter> cutters = vn_trimCuttersOf(trimmed, &source);
    if (cutters.empty() || !source || source->type != VN_MODELTYPE_NURBS_SURFACE)
        return nullptr;
    const std::vector<Image> allImages = imagesOf(cutters, source, kind),
                             removedImages = imagesAlong(drawn, allImages,
                                                         *static_cast<VN_NurbsSrf *>(source->definition));
    if (removedImages.empty())
        return nullptr;

    // A curve with three images that loses one has two left and keeps its relation with one more
    // exclusion. If its only image goes, the relation ends.
    std::vector<int> nbImagesLeft(cutters.size()); // of each cutter
    for (const Image &image : allImages)
        ++nbImagesLeft[image.cutter];
    for (const Image &image : removedImages)
        --nbImagesLeft[image.cutter];

    // One curve may have several relations, of which only one ends. So all relations are made anew.
    std::vector<vn_TrimCutter> kept;
    for (size_t i = 0; i < cutters.size(); ++i) {
        const bool losesImage = std::any_of(removedImages.begin(), removedImages.end(),
                                            [=](const Image &image) { return image.cutter == i; });
        // A count of 0 alone isn't enough to end a cut: cutters of the other kind have no images
        // here, yet must be kept.
        __VN_TrimmingData *data = losesImage && nbImagesLeft[i] == 0 ? nullptr : copyOf(*cutters[i].data);
        if (!data)
            continue;
        for (const Image &image : removedImages)
            if (image.cutter == i)
                exclude(data, image.previewIndex);
        kept.push_back({cutters[i].curve, data});
    }
    VN_NurbsSrf *result = vn_trimmedBy(kept, source);

    // The old relations go only now, since `cutters` points to their data until the copies in
    // `kept` are made.
    VN_elemdictRemoveSerialRelId(vn_currentDict(), &VN_RD, chapters::models, vn_edModelIndex(trimmed),
                                 VN_REL_TRIM_OR_PROJECTION, -1);
    // The relations take over the copies in the old order of cutting, and the first call relates
    // the source again. If nothing was kept, the surface has no trim relation any more.
    for (const vn_TrimCutter &cutter : kept)
        vn_trimAddRelation(trimmed, source, cutter.curve, cutter.data);
    return result;
}
