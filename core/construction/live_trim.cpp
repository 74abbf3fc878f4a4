#include <algorithm>
#include <cmath>
#include <memory>
#include <stdlib.h>
#include <vector>

#include "core/anim/updlist.h"
#include "core/construction/live_trim.h"
#include "core/construction/model_digest.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/surface_trims.h"
#include "core/geometry/trim/trim.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/genlist.h"

__VN_TrimmingData *VN_trimmingDataAllocate()
{
    auto *data = static_cast<__VN_TrimmingData *>(VN_calloc(1, sizeof(__VN_TrimmingData)));
    if (data) {
        data->paraAxis = {0, 0, 1};
        data->coordType = trimCoordSurface;
        data->surfOperator = surfaceOpTrim;
    }
    return data;
}

void VN_trimmingDataDispose(__VN_TrimmingData **data)
{
    if (!data || !*data)
        return;
    free((*data)->projCurve);
    free(*data);
    *data = nullptr;
}

// --- the relations

// Returns the relations from a trimmed model to its source or to a curve: two for each cut, of which one has the data,
// if any.
static std::vector<VN_ARelation *> relationsTo(const __VN_Elem *from, const __VN_Elem *to)
{
    std::vector<VN_ARelation *> found;
    if (!from || !to || vn_relCheck(&from->forward, VN_RELGR_GEOM, VN_REL_TRIM_OR_PROJECTION) < 0)
        return found;
    const VN_RelList &group = from->forward.groups[VN_RELGR_GEOM];
    for (VN_ARelation &relation : vn_relations(group))
        if (relation.id == VN_REL_TRIM_OR_PROJECTION && relation.elem == to->index &&
            relation.chapter == chapters::models)
            found.push_back(&relation);
    return found;
}

void vn_trimAddRelation(__VN_Model *trimmed, __VN_Model *source, __VN_Model *curve, __VN_TrimmingData *data)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *result = vn_elementOf(trimmed), *whole = vn_elementOf(source),
                    *line = vn_elementOf(curve);
    if (!result || !whole || !line)
        return VN_trimmingDataDispose(&data);

    const auto relate = [&](const __VN_Elem *to, int rule, __VN_TrimmingData *carried) {
        if (!VN_elemdictAddCompleteRelation(dict, &VN_RD, result->index, to->index, VN_REL_TRIM_OR_PROJECTION,
                                            rule, 0, carried, 1))
            vn_relFreeData(VN_REL_TRIM_OR_PROJECTION, chapters::models, to->index, carried);
    };
    if (relationsTo(result, whole).empty()) {
        relate(whole, 1, nullptr);
        relate(whole, 2, nullptr);
    }
    relate(line, 1, data);
    relate(line, 2, nullptr);
}

// --- the update

namespace
{
struct Cutter {
    __VN_Model *curve;
    __VN_TrimmingData *data;
};
} // namespace

static void addComposites(VN_NurbsCompCrv *const *composites, int count, vn_Digest *digest)
{
    digest->add(count);
    for (int i = 0; i < count; ++i) {
        digest->add(int(composites[i]->boundary));
        for (int k = 0; k < composites[i]->count; ++k)
            digest->addNurbs(*composites[i]->curves[k]);
    }
}

static uint64_t digestOf(const __VN_Model *trimmed, const __VN_Model *source,
                         const std::vector<Cutter> &cutters)
{
    vn_Digest digest;
    const auto &surface = *static_cast<const VN_NurbsSrf *>(source->definition);
    digest.addSurface(surface);
    addComposites(surface.trims, surface.noTrims, &digest);
    addComposites(surface.projs, surface.noProjs, &digest);
    digest.add(source->latdep->gmat, sizeof source->latdep->gmat);
    for (const auto &[curve, data] : cutters) {
        vn_digestCurve(&digest, curve);
        for (const int setting :
             {int(data->projMethod), int(data->coordType), int(data->trimRegion), int(data->surfOperator)})
            digest.add(setting);
        digest.add(&data->paraAxis, sizeof data->paraAxis);
        digest.add(&data->perspAxis, sizeof data->perspAxis);
        digest.add(data->projCurve, data->projCurve ? size_t(data->nbProjCurve) * sizeof(int16_t) : 0);
    }
    digest.add(trimmed->data ? trimmed->data[0] : nullptr);
    return digest.value();
}

Trim *vn_trimFrom(const __VN_TrimmingData &data, VN_NurbsSrf *result, const __VN_Model *source,
                  __VN_Model *curve)
{
    __VN_NurbsCrv *shape = vn_modelNurbsCrv(curve);
    Trim *trim = VN_nurbsTrimCreateP(result, shape, data.trimRegion, data.projMethod, data.coordType,
                                     data.perspAxis, data.paraAxis, source->latdep->gmat, curve->latdep->gmat,
                                     shape->noStep, data.surfOperator);
    if (trim)
        trim->shape = static_cast<VN_NurbsSrf *>(source->definition);
    return trim;
}

namespace
{
struct TrimDisposer {
    void operator()(Trim *trim) const { VN_nurbsTrimDestroy(&trim); }
};
using TrimPtr = std::unique_ptr<Trim, TrimDisposer>;
} // namespace

// Returns the projected trim without the images that the user has excluded. Null: the projection failed.
static TrimPtr projected(VN_NurbsSrf *result, const __VN_Model *source, const Cutter &cutter)
{
    const __VN_TrimmingData &data = *cutter.data;
    TrimPtr trim(vn_trimFrom(data, result, source, cutter.curve));
    if (!trim || !vn_nurbsTrimPreview(trim.get()))
        return nullptr;
    const GenListElem *elem = trim->orientList->head;
    for (int i = 0; data.projCurve && i < data.nbProjCurve && i < trim->orientList->count;
         ++i, elem = elem->next)
        static_cast<CurveOrient *>(elem->data)->excluded = data.projCurve[i] == 1;
    return trim;
}

// Returns a new surface: that of the source, cut by all curves in their order.
static VN_NurbsSrf *trimmedBy(const std::vector<Cutter> &cutters, const __VN_Model *source)
{
    VN_NurbsSrf *result = VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(source->definition));
    if (!result)
        return nullptr;
    vn_KnownOutlines known;
    for (const Cutter &cutter : cutters)
        if (const TrimPtr trim = projected(result, source, cutter))
            vn_nurbsTrimNext(trim.get(), &known);
    return result;
}

static void forget(__VN_Model *changed)
{
    vn_surfaceForgetCurve(changed, VN_REL_TRIM_OR_PROJECTION);
    vn_surfaceMessage("Your relation has been deleted.", VN_SEVERITY_WARNING);
}

void VN_trimUpdate(VN_UpdNode *node, float)
{
    __VN_Model *trimmed = vn_modelOf(node);
    __VN_Model *source = vn_updNodeCurve(node, 0);
    if (!trimmed || !source)
        return;
    if (source->type != VN_MODELTYPE_NURBS_SURFACE)
        return forget(source);

    std::vector<Cutter> cutters;
    for (int i = 1; 2 * i < node->nbInputs; ++i) {
        __VN_Model *curve = vn_updNodeCurve(node, i);
        if (!curve)
            return;
        if (curve->type != VN_MODELTYPE_NURBS_CURVE)
            return forget(curve);

        // A curve may cut several times, each time with its own settings.
        std::vector<VN_ARelation *> relations = relationsTo(vn_elementOf(trimmed), vn_elementOf(curve));
        std::erase_if(relations, [](const VN_ARelation *relation) { return !relation->data; });
        const auto before = size_t(std::count_if(
            cutters.begin(), cutters.end(), [=](const Cutter &cutter) { return cutter.curve == curve; }));
        if (before >= relations.size() || !relations[before]->active)
            return;
        cutters.push_back({curve, static_cast<__VN_TrimmingData *>(relations[before]->data)});
    }
    if (!cutters.empty() &&
        vn_surfaceIsUpToDate(trimmed, cutters[0].data->madeFrom, digestOf(trimmed, source, cutters)))
        return;

    VN_NurbsSrf *result = trimmedBy(cutters, source);
    if (!result || !vn_modelTakeSurface(&trimmed, trimmed->name, VN_MODELTYPE_NURBS_SURFACE, result))
        return;
    if (!cutters.empty())
        cutters[0].data->madeFrom = digestOf(trimmed, source, cutters);
    vn_surfaceIsNew(trimmed);
}

// --- removing cuts

// Returns the cutting curves in the order in which they cut. *source is null if the surface isn't live.
static std::vector<Cutter> cuttersOf(__VN_Model *trimmed, __VN_Model **source)
{
    std::vector<Cutter> cutters;
    *source = nullptr;
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(trimmed);
    if (!elem || vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_TRIM_OR_PROJECTION) < 0)
        return cutters;
    const VN_RelList &group = elem->forward.groups[VN_RELGR_GEOM];
    for (const VN_ARelation &relation : vn_relations(group)) {
        const __VN_Elem *other =
            relation.id == VN_REL_TRIM_OR_PROJECTION ? vn_elementAt(dict, relation) : nullptr;
        __VN_Model *model = vn_modelOf(other);
        if (model && relation.data)
            cutters.push_back({model, static_cast<__VN_TrimmingData *>(relation.data)});
        else if (model && !*source && model->type == VN_MODELTYPE_NURBS_SURFACE)
            *source = model;
    }
    return cutters;
}

bool vn_trimIsLive(__VN_Model *trimmed)
{
    __VN_Model *source;
    return !cuttersOf(trimmed, &source).empty() && source;
}

__VN_Model *vn_trimSource(__VN_Model *trimmed)
{
    __VN_Model *source;
    const bool isLive = !cuttersOf(trimmed, &source).empty() && source;
    return isLive && VN_matrixEqual(trimmed->latdep->gmat, source->latdep->gmat) ? source : nullptr;
}

namespace
{
// An image of a cutting curve on the surface, in coordinates from 0 to 1
struct Image {
    size_t cutter;
    int place; // index in the preview of the curve
    std::vector<std::vector<VN_Dpoint2D>> pieces;
    double share; // length of the drawn curve that runs along this image
};
} // namespace

static double distanceTo(const Image &image, const VN_Dpoint2D &point)
{
    double nearest = HUGE_VAL;
    for (const std::vector<VN_Dpoint2D> &piece : image.pieces)
        for (size_t i = 1; i < piece.size(); ++i) {
            const VN_Dpoint2D &a = piece[i - 1], &b = piece[i];
            const double u = b.u - a.u, v = b.v - a.v, way = u * u + v * v;
            const double part =
                way > 0 ? std::clamp(((point.u - a.u) * u + (point.v - a.v) * v) / way, 0.0, 1.0) : 0;
            nearest = std::min(nearest, std::hypot(a.u + part * u - point.u, a.v + part * v - point.v));
        }
    return nearest;
}

static std::vector<Image> imagesOf(const std::vector<Cutter> &cutters, const __VN_Model *source,
                                   surfaceOpType kind)
{
    std::vector<Image> images;
    auto *surface = static_cast<VN_NurbsSrf *>(source->definition);
    for (size_t k = 0; k < cutters.size(); ++k) {
        const TrimPtr trim =
            cutters[k].data->surfOperator == kind ? projected(surface, source, cutters[k]) : nullptr;
        const GenListElem *elem = trim ? trim->orientList->head : nullptr;
        for (int i = 0; elem && i < trim->orientList->count; ++i, elem = elem->next) {
            const auto &found = *static_cast<const CurveOrient *>(elem->data);
            if (found.excluded)
                continue;
            images.push_back({k, i, found.pieces, 0});
            if (found.closed)
                images.back().pieces[0].push_back(found.pieces[0][0]);
            for (std::vector<VN_Dpoint2D> &piece : images.back().pieces)
                for (VN_Dpoint2D &point : piece)
                    point = vn_inSquare(*surface, point);
        }
    }
    return images;
}

// Returns the images along which the drawn curve runs: several if cuts have merged, because it was fitted to all of
// them. An image that only crosses the curve is close to it over a short length, and is left out.
static std::vector<Image> imagesAlong(const __VN_NurbsCrv &drawn, std::vector<Image> images,
                                      const VN_NurbsSrf &surface)
{
    constexpr double NEAR = 0.005, SAME = 1e-9, LEAST = 0.02;
    const auto at = [&](int i) { return vn_inSquare(surface, {drawn.points[i].x, drawn.points[i].y}); };
    double whole = 0;
    std::vector<double> apart(images.size());
    for (int i = 1; i < drawn.dir.noPoints && !images.empty(); ++i) {
        const VN_Dpoint2D a = at(i - 1), b = at(i);
        const double way = std::hypot(b.u - a.u, b.v - a.v);
        std::transform(images.begin(), images.end(), apart.begin(), [&](const Image &image) {
            return std::max(distanceTo(image, a), distanceTo(image, b));
        });
        const double least = *std::min_element(apart.begin(), apart.end());
        for (size_t k = 0; k < images.size(); ++k)
            if (apart[k] < NEAR && apart[k] <= least + SAME)
                images[k].share += way;
        whole += way;
    }
    std::erase_if(images, [=](const Image &image) { return !(image.share > LEAST * whole); });
    return images;
}

static void exclude(__VN_TrimmingData *data, int image)
{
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
    copy->madeFrom = 0;
    copy->left = {};
    copy->nbProjCurve = 0;
    copy->projCurve = nullptr;
    for (int i = data.nbProjCurve; i-- > 0;)
        if (data.projCurve[i] == 1)
            exclude(copy, i);
    return copy;
}

VN_NurbsSrf *vn_trimTakeAway(__VN_Model *trimmed, surfaceOpType kind, const __VN_NurbsCrv &drawn)
{
    __VN_Model *source;
    std::vector<Cutter> cutters = cuttersOf(trimmed, &source);
    if (cutters.empty() || !source || source->type != VN_MODELTYPE_NURBS_SURFACE)
        return nullptr;
    const std::vector<Image> all = imagesOf(cutters, source, kind),
                             gone = imagesAlong(drawn, all, *static_cast<VN_NurbsSrf *>(source->definition));
    if (gone.empty())
        return nullptr;

    std::vector<int> left(cutters.size());
    for (const Image &image : all)
        ++left[image.cutter];
    for (const Image &image : gone)
        --left[image.cutter];

    // One curve may have several relations, of which only one ends. So all relations are made anew.
    std::vector<Cutter> kept;
    for (size_t i = 0; i < cutters.size(); ++i) {
        const bool loses =
            std::any_of(gone.begin(), gone.end(), [=](const Image &image) { return image.cutter == i; });
        __VN_TrimmingData *data = loses && left[i] == 0 ? nullptr : copyOf(*cutters[i].data);
        if (!data)
            continue;
        for (const Image &image : gone)
            if (image.cutter == i)
                exclude(data, image.place);
        kept.push_back({cutters[i].curve, data});
    }
    VN_NurbsSrf *result = trimmedBy(kept, source);

    VN_elemdictRemoveSerialRelId(vn_currentDict(), &VN_RD, chapters::models, vn_edModelIndex(trimmed),
                                 VN_REL_TRIM_OR_PROJECTION, -1);
    for (const Cutter &cutter : kept)
        vn_trimAddRelation(trimmed, source, cutter.curve, cutter.data);
    return result;
}
