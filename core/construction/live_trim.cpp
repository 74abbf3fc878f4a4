/*
 * Cuts a trimmed surface anew when its source or a cutting curve has changed. VN_trimUpdate
 * collects the source and the curves from the inputs of the node, pairs each curve with the
 * settings in its relation, and compares a digest of all this with the one stored in the data of
 * the first cutter. If they differ, vn_trimmedBy makes a new surface, which the trimmed model
 * takes over before the digest is stored.
 */
#include "core/construction/live_trim.h"

#include <algorithm>
#include <vector>

#include "core/anim/updlist.h"
#include "core/construction/live_trim/cutters.h"
#include "core/construction/model_digest.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/geometry/trim/composite.h"
#include "core/model/model.h"
#include "core/system/errors.h"

static void addComposites(VN_NurbsCompCrv *const *composites, int count, vn_Digest *digest)
{
    // The count separates the lists: one trim without projected curves gives 1, the curve, 0,
    // while the reverse gives 0, 1, the curve.
    digest->add(count);
    for (int i = 0; i < count; ++i) {
        digest->add(int(composites[i]->boundary));
        for (int k = 0; k < composites[i]->count; ++k)
            digest->addNurbs(*composites[i]->curves[k]);
    }
}

static uint64_t digestOf(const __VN_Model *trimmed, const __VN_Model *source,
                         const std::vector<vn_TrimCutter> &cutters)
{
    vn_Digest digest;
    const auto &surface = *static_cast<const VN_NurbsSrf *>(source->definition);
    digest.addSurface(surface);
    addComposites(surface.trims, surface.noTrims, &digest);
    addComposites(surface.projs, surface.noProjs, &digest);
    digest.add(source->latdep->gmat, sizeof source->latdep->gmat);
    // The order of the cutters is part of the digest, as is each setting that vn_trimFrom passes
    // on.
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

static void forget(__VN_Model *changed)
{
    // `changed` is the source or the curve whose type no longer fits, not the trimmed model.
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

    std::vector<vn_TrimCutter> cutters;
    // With six inputs, i is 1 and 2: two curves, after the pair of the source.
    for (int i = 1; 2 * i < node->nbInputs; ++i) { // each curve has two inputs; those before are the source's
        __VN_Model *curve = vn_updNodeCurve(node, i);
        if (!curve)
            return;
        if (curve->type != VN_MODELTYPE_NURBS_CURVE)
            return forget(curve);

        // A curve may cut several times, each time with its own settings.
        std::vector<VN_ARelation *> relations =
            vn_trimRelationsTo(vn_elementOf(trimmed), vn_elementOf(curve));
        // Of the two relations for each cut, this leaves the one with the settings.
        std::erase_if(relations, [](const VN_ARelation *relation) { return !relation->data; });
        // The second time that a curve occurs, this is 1, which selects its second relation. So
        // inputs and relations must have the same order.
        const auto nbEarlierCuts =
            size_t(std::count_if(cutters.begin(), cutters.end(),
                                 [=](const vn_TrimCutter &cutter) { return cutter.curve == curve; }));
        if (nbEarlierCuts >= relations.size() || !relations[nbEarlierCuts]->active)
            return;
        cutters.push_back({curve, static_cast<__VN_TrimmingData *>(relations[nbEarlierCuts]->data)});
    }
    if (!cutters.empty() &&
        vn_surfaceIsUpToDate(trimmed, cutters[0].data->madeFrom, digestOf(trimmed, source, cutters)))
        return;

    VN_NurbsSrf *result = vn_trimmedBy(cutters, source);
    if (!result || !vn_modelTakeSurface(&trimmed, trimmed->name, VN_MODELTYPE_NURBS_SURFACE, result))
        return;
    // The digest is made again because it includes the data of the trimmed model, which have just
    // been replaced.
    if (!cutters.empty())
        cutters[0].data->madeFrom = digestOf(trimmed, source, cutters);
    vn_surfaceChanged(trimmed);
}
