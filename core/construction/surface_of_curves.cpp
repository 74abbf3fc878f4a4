/*
 * Supplies the steps shared by surfaces that are built from the curves of other models. A builder
 * fetches its source models from the update node, takes world copies of their curves, and hands
 * the finished geometry to a model. It then reports the change, so that the scene is drawn anew. A
 * digest comparison lets it skip the work, and a source that can no longer serve has its relations
 * ended here.
 */
#include "core/construction/surface_of_curves.h"

#include <string.h>

#include <algorithm>
#include <utility>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/geometry/face.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/geometry/trim/composite.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/process.h"
#include "core/system/status.h"

// ---- Curves

VN_Spline *vn_modelSpline(const __VN_Model *model)
{
    if (!model || !model->definition)
        return nullptr;
    if (model->type == VN_MODELTYPE_SPLINE)
        return static_cast<VN_Spline *>(model->definition);

    // The flag isSpline decides which of the two lookups answers for a face: this one if it is
    // set, vn_modelNurbsCrv otherwise.
    auto *face = model->type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(model->definition) : nullptr;
    return face && face->isSpline ? &face->contour : nullptr;
}

__VN_NurbsCrv *vn_modelNurbsCrv(const __VN_Model *model)
{
    if (!model || !model->definition)
        return nullptr;
    if (model->type == VN_MODELTYPE_NURBS_CURVE)
        return static_cast<__VN_NurbsCrv *>(model->definition);

    // The first curve of the array is returned, so the count must be at least 1.
    auto *face = model->type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(model->definition) : nullptr;
    return face && !face->isSpline && face->nbHoles > 0 ? face->nurbsCurves : nullptr;
}

vn_SplinePtr vn_worldSpline(const __VN_Model *model)
{
    VN_Spline *spline = vn_modelSpline(model);
    if (!spline || spline->nbKey < 1)
        return nullptr;

    // The transformation below works in place, so it needs a copy; the model keeps its curve in
    // its own space.
    vn_SplinePtr copy(spline->type == VN_SPLINETYPE_BEZIER ? VN_bezierExpand(spline) : VN_splineCopy(spline));
    if (copy)
        VN_splineTransform(copy.get(), model->latdep->gmat);
    return copy;
}

vn_NurbsCrvPtr vn_worldNurbsCrv(const __VN_Model *model)
{
    const __VN_NurbsCrv *curve = vn_modelNurbsCrv(model);
    vn_NurbsCrvPtr copy(curve ? VN_nurbsCrvCopy(curve) : nullptr);
    if (copy)
        VN_nurbsCrvApplyMatrix(copy.get(), model->latdep->gmat);
    return copy;
}

// ---- The surface

bool vn_modelTakeSurface(__VN_Model **model, const char *name, VN_ModelType type, void *geometry)
{
    __VN_Model *target = *model ? *model : VN_modelAllocate(name);
    // A first shape of the same type is substituted at index 0. Otherwise the old definitions go
    // first and the geometry is added as a new one.
    const bool isSameKind = target && target->nbdef > 0 && target->type == type;
    if (target && !isSameKind)
        VN_modelDeleteDefinition(target, VN_ALL_DEFINITIONS);

    // This must happen before the substitution, while data[0] is still the old spline.
    if (isSameKind && type == VN_MODELTYPE_SPLINE) // keep the name, or the file would change each time
        std::swap(static_cast<VN_Spline *>(geometry)->name, static_cast<VN_Spline *>(target->data[0])->name);

    const int isStored = isSameKind ? VN_modelSubstituteIDefinition(target, /*index=*/0, geometry)
                                    : VN_modelAddDefinition(target, type, geometry);
    if (!isStored) {
        // The caller has given up the geometry, so it is freed here on failure. The model is freed
        // only if it was allocated above; a model passed in stays with the caller.
        vn_geometryKind(type)->dispose(geometry);
        if (!*model && target)
            VN_modelDispose(&target, VN_WITHOUT_BROTHERS);
        return false;
    }

    target->flags |= VN_MARK_REBUILT;
    *model = target;
    return true;
}

// ---- Its relation

__VN_Model *vn_updNodeCurve(const VN_UpdNode *node, int curve)
{
    // The product is computed in 64 bits: curve 1073741824 gives 2147483648, which an int can't
    // hold, and so fails the range test instead of wrapping to a negative index.
    const int64_t input = 2 * int64_t(curve);
    if (curve < 0 || input >= node->nbInputs || !node->inputs[input].active)
        return nullptr;

    __VN_Model *model = vn_modelOf(node->inputs[input]);
    return model && model->definition && !vn_isStandIn(model) ? model : nullptr;
}

void vn_surfaceChanged(__VN_Model *surface)
{
    VN_modelTouchGeometry(surface);
    if (VN_GrafList *list = vn_currentGrafList())
        if (__VN_GrafNode *node = VN_findGlData(list, surface, VN_GRAF_MODEL))
            VN_updateGnFunc(node);
}

void vn_surfaceMessage(const char *text, int severity)
{
    VN_statusDisplayMessage(text, severity);
}

void vn_surfaceForgetCurve(__VN_Model *curve, int relation)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(curve);
    if (!elem)
        return;

    // The current list may be null, hence the test in the loop condition. If it is also one of the
    // dictionary's lists, its nodes are merely switched off twice.
    for (VN_UpdList *list : {VN_updListGetCurrent(), &dict->updList, &dict->localUpdList})
        for (int i = 0; list && i < list->count; ++i) {
            VN_UpdNode &node = list->nodes[i];
            const auto reads = [=](const VN_UpdElem &input) { return input.object == curve; };
            if (node.relation == relation && std::any_of(node.inputs, node.inputs + node.nbInputs, reads)) {
                node.active = 0;
                // The pointer would dangle once the relation and its data are gone.
                node.data = nullptr;
            }
        }
    VN_edRelaxRelFromDelModel(curve, relation);
}

bool vn_surfaceIsUpToDate(const __VN_Model *surface, uint64_t madeFrom, uint64_t digest)
{
    // A second shape makes nbdef 2, and a deformed result makes the definition differ from
    // data[0]; either one calls for a new build, even if the digests agree.
    return madeFrom == digest && surface->nbdef == 1 && surface->definition == surface->data[0];
}
