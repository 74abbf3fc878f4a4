// The relations of a trimmed surface with its source and its curves, and the surface that results from them.

#include "core/construction/live_trim/cutters.h"

#include <stdlib.h>

#include <vector>

#include "core/construction/live_trim.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/trim/surface_trims.h"
#include "core/geometry/trim/trim.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/genlist.h"

// Zeroed memory takes the place of constructors: no excluded images, and both madeFrom and
// lastNote unknown. Only defaults other than 0 are set here.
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
    // Accepts a null pointer and a pointer to null. The list of excluded images belongs to the
    // data and goes first.
    if (!data || !*data)
        return;
    free((*data)->projCurve);
    free(*data);
    *data = nullptr;
}

std::vector<VN_ARelation *> vn_trimRelationsTo(const __VN_Elem *from, const __VN_Elem *to)
{
    std::vector<VN_ARelation *> result;
    // This check comes before the access to the group, which an element without such relations may
    // not have.
    if (!from || !to || vn_relCheck(&from->forward, VN_RELGR_GEOM, VN_REL_TRIM_OR_PROJECTION) < 0)
        return result;
    const VN_RelList &group = from->forward.groups[VN_RELGR_GEOM];
    // An index identifies an element only within its chapter, so both are compared. The result
    // keeps the order of the group, on which VN_trimUpdate relies when a curve cuts several times.
    for (VN_ARelation &relation : vn_relations(group))
        if (relation.id == VN_REL_TRIM_OR_PROJECTION && relation.elem == to->index &&
            relation.chapter == chapters::models)
            result.push_back(&relation);
    return result;
}

void vn_trimAddRelation(__VN_Model *trimmed, __VN_Model *source, __VN_Model *curve, __VN_TrimmingData *data)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *trimmedElem = vn_elementOf(trimmed), *sourceElem = vn_elementOf(source),
                    *curveElem = vn_elementOf(curve);
    // `data` is used up on every path: disposed of here, freed by `relate` if the relation can't
    // be added, or else owned by the relation.
    if (!trimmedElem || !sourceElem || !curveElem)
        return VN_trimmingDataDispose(&data);

    const auto relate = [&](const __VN_Elem *to, int rule, __VN_TrimmingData *relationData) {
        if (!VN_elemdictAddCompleteRelation(dict, &VN_RD, trimmedElem->index, to->index,
                                            VN_REL_TRIM_OR_PROJECTION, rule, /*position=*/0, relationData,
                                            /*active=*/1))
            vn_relFreeData(VN_REL_TRIM_OR_PROJECTION, chapters::models, to->index, relationData);
    };
    // The source is related once, before its first curve, because VN_trimUpdate expects it in the
    // first pair of inputs. Two cuts thus make 2 + 2 * 2 = 6 relations.
    if (vn_trimRelationsTo(trimmedElem, sourceElem).empty()) {
        relate(sourceElem, /*rule=*/1, /*relationData=*/nullptr);
        relate(sourceElem, /*rule=*/2, /*relationData=*/nullptr);
    }
    // Only the first relation of the pair carries the data. Readers count cuts by the relations
    // with data, so a second copy would look like another cut.
    relate(curveElem, /*rule=*/1, data);
    relate(curveElem, /*rule=*/2, /*relationData=*/nullptr);
}

std::vector<vn_TrimCutter> vn_trimCuttersOf(__VN_Model *trimmed, __VN_Model **source)
{
    std::vector<vn_TrimCutter> cutters;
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
        // Data mark a cut. A relation without data is either one to the source or the second one
        // to a curve, and the type of the model tells them apart.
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
    // The call must come first, because it sets `source`, which is read after it.
    return !vn_trimCuttersOf(trimmed, &source).empty() && source;
}

__VN_Model *vn_trimSource(__VN_Model *trimmed)
{
    __VN_Model *source;
    const bool isLive = !vn_trimCuttersOf(trimmed, &source).empty() && source;
    // isLive guards the access to the matrix of the source, which may be null.
    return isLive && VN_matrixEqual(trimmed->latdep->gmat, source->latdep->gmat) ? source : nullptr;
}

Trim *vn_trimFrom(const __VN_TrimmingData &data, VN_NurbsSrf *result, const __VN_Model *source,
                  __VN_Model *curve)
{
    __VN_NurbsCrv *shape = vn_modelNurbsCrv(curve);
    Trim *trim = VN_nurbsTrimCreateP(result, shape, data.trimRegion, data.projMethod, data.coordType,
                                     data.perspAxis, data.paraAxis, source->latdep->gmat, curve->latdep->gmat,
                                     shape->noStep, data.surfOperator);
    // The trim is made on `result`, which may have cuts already, but its shape is the source's own
    // surface. This isn't a copy, so the source must outlive the trim.
    if (trim)
        trim->shape = static_cast<VN_NurbsSrf *>(source->definition);
    return trim;
}

vn_TrimPtr vn_trimProjected(VN_NurbsSrf *result, const __VN_Model *source, const vn_TrimCutter &cutter)
{
    const __VN_TrimmingData &data = *cutter.data;
    vn_TrimPtr trim(vn_trimFrom(data, result, source, cutter.curve));
    if (!trim || !vn_nurbsTrimPreview(trim.get()))
        return nullptr;
    // The list and the flags advance together and stop at the shorter one. With five images and
    // the flags 0, 1, the second image is excluded and the last three stay as the preview left
    // them.
    const GenListElem *elem = trim->orientList->head;
    for (int i = 0; data.projCurve && i < data.nbProjCurve && i < trim->orientList->count;
         ++i, elem = elem->next)
        static_cast<CurveOrient *>(elem->data)->excluded = data.projCurve[i] == 1;
    return trim;
}

VN_NurbsSrf *vn_trimmedBy(const std::vector<vn_TrimCutter> &cutters, const __VN_Model *source)
{
    VN_NurbsSrf *result = VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(source->definition));
    if (!result)
        return nullptr;
    // One object serves all cuts, so it has to be declared outside the loop.
    vn_KnownOutlines known;
    // The cuts add up on the same copy. If a curve can't be projected, its cut is left out and the
    // others still apply.
    for (const vn_TrimCutter &cutter : cutters)
        if (const vn_TrimPtr trim = vn_trimProjected(result, source, cutter))
            vn_nurbsTrimNext(trim.get(), &known);
    return result;
}
