/*
 * Rebuilds a trimmed surface when the surface it is cut from, a cutting curve or a setting
 * changes. vn_trimAddRelation records a cut as relations between the models, one of which carries
 * the settings. VN_trimUpdate finds these settings again for each curve of its node, and compares
 * a digest of all inputs with the one kept from the last build. If they differ, it copies the
 * source surface, applies the cuts to the copy one after the other, and hands the result to the
 * trimmed model.
 */
#include <algorithm>
#include <stdlib.h>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/surface_of_curves.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim.h"
#include "core/model/current_scene.h"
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

// Clears the pointer it is given, so a second call with the same pointer does nothing.
void VN_trimmingDataDispose(__VN_TrimmingData **data)
{
    if (!data || !*data)
        return;
    free((*data)->projCurve);
    free(*data);
    *data = nullptr;
}

// --- the relations

// Two for each time that one has cut the other. One of them has the data, if there are any
static std::vector<VN_ARelation *> relationsTo(const __VN_Elem *from, const __VN_Elem *to)
{
    std::vector<VN_ARelation *> found;
    if (!from || !to || vn_relCheck(&from->forward, VN_RELGR_GEOM, VN_REL_TRIM_OR_PROJECTION) < 0)
        return found;
    const VN_RelList &group = from->forward.groups[VN_RELGR_GEOM];
    for (int i = 0; i < group.nbRels; ++i)
        if (VN_ARelation *relation = group.rels[i]; relation->id == VN_REL_TRIM_OR_PROJECTION &&
                                                    relation->elem == to->index &&
                                                    relation->chapter == VN_cid.id[VN_CHAP_MODELS])
            found.push_back(relation);
    return found;
}

// Takes over `data` in every case. If a model has no element, the data is freed and only the local
// pointer is cleared, so the caller must not use its own pointer after the call.
void vn_trimAddRelation(__VN_Model *trimmed, __VN_Model *source, __VN_Model *curve, __VN_TrimmingData *data)
{
    int from = -1, surface = -1, line = -1;
    const __VN_Elem *result = VN_edGetElemFromModel(trimmed, &from),
                    *whole = VN_edGetElemFromModel(source, &surface);
    VN_ElemDict *dict = vn_currentDict();
    if (!result || !whole || !VN_edGetElemFromModel(curve, &line) || !dict)
        return VN_trimmingDataDispose(&data);

    // A relation that couldn't be added doesn't own `carried`, so the data is freed here.
    const auto relate = [&](int to, int rule, __VN_TrimmingData *carried) {
        if (!VN_elemdictAddCompleteRelation(dict, &VN_RD, from, to, VN_REL_TRIM_OR_PROJECTION, rule, 0,
                                            carried, 1))
            vn_relFreeData(VN_REL_TRIM_OR_PROJECTION, VN_cid.id[VN_CHAP_MODELS], to, carried);
    };
    // The source is related once, however many curves cut it. After two cuts by the same curve,
    // there are two relations to the source and four to the curve, two of these with data.
    if (relationsTo(result, whole).empty()) {
        relate(surface, 1, nullptr);
        relate(surface, 2, nullptr);
    }
    relate(line, 1, data);
    relate(line, 2, nullptr);
}

// --- the update

namespace
{
// Both pointers are borrowed: the data belongs to a relation, and a Cutter lives only during one
// update.
struct Cutter {
    __VN_Model *curve;
    __VN_TrimmingData *data;
};
} // namespace

static void addComposites(VN_NurbsCompCrv *const *composites, int count, vn_Digest *digest)
{
    // The count separates the lists: without it, a composite that moves from `trims` to `projs`
    // could leave the digest as it was.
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
        digest.addCurve(curve);
        for (const int setting :
             {int(data->projMethod), int(data->coordType), int(data->trimRegion), int(data->surfOperator)})
            digest.add(setting);
        digest.add(&data->paraAxis, sizeof data->paraAxis);
        digest.add(&data->perspAxis, sizeof data->perspAxis);
        digest.add(data->projCurve, data->projCurve ? size_t(data->nbProjCurve) * sizeof(int16_t) : 0);
    }
    // This belongs to the result and not to the inputs, so a digest taken before the result is
    // replaced may not fit afterwards.
    digest.add(trimmed->data ? trimmed->data[0] : nullptr);
    return digest.value();
}

// `result` is the surface that gets cut; `source` gives only its matrix and its uncut definition.
// The caller must destroy the returned trim, as trimBy does.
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

static void trimBy(VN_NurbsSrf *result, const __VN_Model *source, const Cutter &cutter)
{
    const __VN_TrimmingData &data = *cutter.data;
    Trim *trim = vn_trimFrom(data, result, source, cutter.curve);
    if (!trim)
        return;

    // The preview must come first, since the choice of pieces is written into orientList and
    // VN_nurbsTrimTrim runs after that.
    if (vn_nurbsTrimPreview(trim)) {
        const GenListElem *elem = trim->orientList->head;
        // The stored choice may be longer or shorter than the present list. With projCurve = {0,
        // 1, 0} and two pieces, only the second is excluded; with five, the last two keep the
        // value they had.
        for (int i = 0; data.projCurve && i < data.nbProjCurve && i < trim->orientList->count;
             ++i, elem = elem->next)
            static_cast<CurveOrient *>(elem->data)->excluded = data.projCurve[i] == 1;
        VN_nurbsTrimTrim(trim);
    }
    VN_nurbsTrimDestroy(&trim);
}

static void forget(__VN_Model *changed)
{
    vn_surfaceForgetCurve(changed, VN_REL_TRIM_OR_PROJECTION);
    vn_surfaceMessage("Your relation has been deleted.", VN_SEVERITY_WARNING);
}

void VN_trimUpdate(VN_UpdNode *node, float)
{
    auto *trimmed = static_cast<__VN_Model *>(node->object);
    __VN_Model *source = vn_updNodeCurve(node, 0);
    if (!trimmed || !source)
        return;
    if (source->type != VN_MODELTYPE_NURBS_SURFACE)
        return forget(source);

    std::vector<Cutter> cutters;
    // The node has two inputs for each model: if nbInputs is 6, the source is number 0 and the
    // curves are numbers 1 and 2.
    for (int i = 1; 2 * i < node->nbInputs; ++i) {
        __VN_Model *curve = vn_updNodeCurve(node, i);
        if (!curve)
            return;
        if (curve->type != VN_MODELTYPE_NURBS_CURVE)
            return forget(curve);

        // It may cut several times, each time in its own way.
        std::vector<VN_ARelation *> relations =
            relationsTo(VN_edGetElemFromModel(trimmed, nullptr), VN_edGetElemFromModel(curve, nullptr));
        std::erase_if(relations, [](const VN_ARelation *relation) { return !relation->data; });
        // The n-th appearance of a curve in the node takes its n-th relation with data. For the
        // inputs A, B, A, the third finds one earlier A and so takes relations[1].
        const auto before = size_t(std::count_if(
            cutters.begin(), cutters.end(), [=](const Cutter &cutter) { return cutter.curve == curve; }));
        // One cut that is inactive or has no data ends the whole update, and the result keeps its
        // last shape.
        if (before >= relations.size() || !relations[before]->active)
            return;
        cutters.push_back({curve, static_cast<__VN_TrimmingData *>(relations[before]->data)});
    }
    // The digest is stored with the first cutter. Without cutters there is no place for it, so the
    // surface is copied anew at each update.
    if (!cutters.empty() &&
        vn_surfaceIsUpToDate(trimmed, cutters[0].data->madeFrom, digestOf(trimmed, source, cutters)))
        return;

    VN_NurbsSrf *result = VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(source->definition));
    if (!result)
        return;
    for (const Cutter &cutter : cutters)
        trimBy(result, source, cutter);
    // The call gets the address of `trimmed`, so the lines below must use the pointer as it is
    // afterwards.
    if (!vn_modelTakeSurface(&trimmed, trimmed->name, VN_MODELTYPE_NURBS_SURFACE, result))
        return;
    // Calculated again instead of reusing the value from the test above, because the digest
    // includes trimmed->data[0].
    if (!cutters.empty())
        cutters[0].data->madeFrom = digestOf(trimmed, source, cutters);
    vn_surfaceIsNew(trimmed);
}
