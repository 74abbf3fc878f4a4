/*
 * Reverses geometry, from a single shape up to all shapes of each selected model. VN_modelInverse
 * is the centre: it sets the global VN_gblIndex, which the patch and surface reversals receive,
 * inverts the shapes, then hands the index on to what refers to points by number. A model
 * regenerated from others carries a relation to itself, through which VN_inverseUpdate repeats the
 * inversion once the model is marked as rebuilt. VN_MARK_REBUILT must still be set while that
 * repeat runs and be cleared right after it.
 */
#include "core/anim/updlist.h"
#include "core/construction/live_surface.h"
#include "core/construction/surface_of_curves.h"
#include "core/construction/surface_zip.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/point_remap.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"

void vn_geometryInverse(VN_ModelType type, void *geometry)
{
    switch (type) {
    case VN_MODELTYPE_MESH:
        vn_meshInverse(static_cast<VN_Mesh *>(geometry));
        break;
    case VN_MODELTYPE_FACE:
        VN_faceInverse(static_cast<VN_Face *>(geometry));
        break;
    case VN_MODELTYPE_PATCH:
        // Takes the global index, so VN_gblIndex has to be set, or be null on purpose, before a
        // patch gets here.
        vn_patchInverse(static_cast<VN_Patch *>(geometry), VN_gblIndex);
        break;
    case VN_MODELTYPE_SPLINE:
        VN_splineInverse(static_cast<VN_Spline *>(geometry));
        break;
    case VN_MODELTYPE_NURBS_CURVE:
        VN_nurbsCrvInverse(static_cast<__VN_NurbsCrv *>(geometry));
        break;
    case VN_MODELTYPE_NURBS_SURFACE:
        // One direction only: the normal follows the product of the U and V tangents, so reversing
        // both would leave it unchanged.
        VN_nurbsSrfInverse(static_cast<VN_NurbsSrf *>(geometry), /*inU=*/1, /*inV=*/0);
        break;
    default:
        break;
    }
}

static bool isLiveInversion(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    return elem && VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_GEOM, VN_REL_INVERTED_MODEL,
                                              chapters::models, /*outChapter=*/nullptr, /*outIndex=*/nullptr);
}

void VN_modelInverse(__VN_Model *model)
{
    if (!model)
        return;

    VN_modelTouchGeometry(model);

    // Everything that refers to points by number gets the new numbers. In a live inversion the source has given these
    // numbers already.
    const bool hasNewNumbers = !(isLiveInversion(model) && model->flags & VN_MARK_REBUILT);
    VN_gblIndex = hasNewNumbers ? VN_indexModifAllocate(model, VN_IMODIF_IDENTITY) : nullptr;

    const bool isRemade = VN_modelHasRegenModellingRel(model);
    const auto inverse = [=](void *geometry) {
        auto *srf =
            model->type == VN_MODELTYPE_NURBS_SURFACE ? static_cast<VN_NurbsSrf *>(geometry) : nullptr;
        if (isRemade && srf && !srf->noTrims && !srf->noProjs)
            vn_nurbsSrfReverse(srf, /*inU=*/true, /*inV=*/false, VN_gblIndex, VN_MOVE_SEAM);
        else
            vn_geometryInverse(model->type, geometry);
    };
    for (int i = 0; i < model->nbdef; ++i)
        inverse(model->data[i]);
    // The definition may be the current shape itself or a geometry of its own. If curdef is 1 and
    // definition equals data[1], the loop has inverted it already, and a second pass would turn it
    // back.
    if (model->nbdef > 0 && model->definition != model->data[model->curdef])
        inverse(model->definition);

    if (VN_gblIndex)
        VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    if (hasNewNumbers) {
        vn_clustersFollowReversal(model);
        vn_zipsFollowReversal(model, model->type == VN_MODELTYPE_NURBS_SURFACE);
    }
}

// ---- A model that is made from others would lose its inversion whenever it is made anew. A relation from the model to
// itself inverts it again.

void VN_inverseUpdate(VN_UpdNode *node, float)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;

    if (!VN_modelHasRegenModellingRel(model)) {
        vn_surfaceMessage("Your relation has been deleted.", VN_SEVERITY_WARNING);
        vn_surfaceForgetCurve(model, VN_REL_INVERTED_MODEL);
    } else if (model->flags & VN_MARK_REBUILT) {
        // The mark is cleared after the call, not before, because VN_modelInverse reads it to see
        // that the points have their new numbers. Once cleared, an update without a rebuild leaves
        // the model alone instead of flipping it again.
        VN_modelInverse(model);
        model->flags &= ~uint32_t(VN_MARK_REBUILT);
        vn_surfaceChanged(model);
    }
}

static void keepInversion(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    // Works as a toggle: a second inversion cancels the first, so the relation is dropped rather
    // than added twice.
    if (isLiveInversion(model)) {
        VN_edRelaxRelFromDelModel(model, VN_REL_INVERTED_MODEL);
    } else if (VN_modelHasRegenModellingRel(model)) {
        const int index = vn_edModelIndex(model);
        VN_elemdictAddCompleteRelation(vn_currentDict(), &VN_RD, index, index, VN_REL_INVERTED_MODEL,
                                       /*rule=*/1, /*position=*/0, /*data=*/nullptr, /*active=*/1);
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, index, index, VN_REL_INVERTED_MODEL, /*rule=*/2,
                               /*position=*/0);
    }
    vn_rememberSurface(model);
}

void vn_inverseSelection()
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    const vn_HistoryStep step;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (!node->selected || !vn_graftypeIsModel(node->type))
            continue;
        __VN_Model *model = vn_modelOf(node);
        // Saved before the inversion, since the step would otherwise hold the geometry already
        // inverted.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
        VN_modelInverse(model);
        // Without this, VN_inverseUpdate would take the model for freshly rebuilt and undo the
        // inversion just made.
        model->flags &= ~uint32_t(VN_MARK_REBUILT);
        if (VN_glbManip.modellingRelation && VN_modelHasModellingRel(model))
            keepInversion(node);
    }
}
