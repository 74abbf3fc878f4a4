// Explicit paths, which have a point for each frame.

#include <stdlib.h>

#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"

// --- the relation

VN_ARelation *vn_explicitPathRelation(__VN_Elem *elem)
{
    return elem ? VN_elemdictGetRelation(vn_currentDict(), elem, VN_REL_EXPLICIT_PATH, chapters::models,
                                         /*n=*/0)
                : nullptr;
}

__VN_Model *vn_explicitPath(__VN_Elem *elem)
{
    const VN_ARelation *rel = vn_explicitPathRelation(elem);
    const __VN_Elem *path = rel ? vn_elementAt(vn_currentDict(), *rel) : nullptr;
    return vn_modelOf(path);
}

// Without a relation, VN_frameStart is returned and nothing is stored. With one, missing data is
// filled in once, so a later change of VN_frameStart no longer moves the path in time.
int vn_getExplPathFirstFrameFromRelation(VN_ARelation *relation)
{
    if (!relation)
        return VN_frameStart;
    if (!relation->data) {
        auto *frame = static_cast<int32_t *>(VN_malloc(sizeof(int32_t)));
        if (!frame)
            return VN_frameStart;
        *frame = VN_frameStart;
        relation->data = frame;
        vn_elemdictSetChanged(vn_currentDict()); // update lists have pointers to the data
    }
    return *static_cast<const int32_t *>(relation->data);
}

// Only reads, unlike vn_getExplPathFirstFrameFromRelation: a relation that has no data yet counts
// as no path, and first and last are then left unset. Both ends are inclusive, so 5 points from
// frame 10 on give first 10 and last 14.
int vn_checkTrajectoryAndTime(__VN_Elem *elem, int *first, int *last)
{
    const VN_ARelation *rel = vn_explicitPathRelation(elem);
    const __VN_Model *path = vn_explicitPath(elem);
    if (!rel || !rel->data || !path)
        return 0;

    *first = *static_cast<const int32_t *>(rel->data);
    *last = *first + vn_pathPoints(path) - 1;
    return 1;
}

// Allocates the frame before it touches the relations, so if an element is missing or memory runs
// out, the model keeps its former path.
void vn_explicitPathConnect(__VN_Model *model, __VN_Model *path, int firstFrame)
{
    const __VN_Elem *from = vn_elementOf(model), *to = vn_elementOf(path);
    auto *frame = from && to ? static_cast<int32_t *>(VN_malloc(sizeof(int32_t))) : nullptr;
    if (!frame)
        return;
    *frame = firstFrame;

    VN_ElemDict *dict = vn_currentDict();
    // Lookups take relation 0 of this type, so the former one must go before the new one is added,
    // or it could still be the one found.
    VN_elemdictRemoveRelationId(dict, &VN_RD, from->index, VN_REL_EXPLICIT_PATH);
    VN_elemdictAddCompleteRelation(dict, &VN_RD, from->index, to->index, VN_REL_EXPLICIT_PATH, /*rule=*/1,
                                   /*position=*/0, frame,
                                   /*active=*/1);
}

// Only models are handled, because explicit paths are looked up in the models chapter; selected
// cameras and lights stay as they are.
void vn_resetExplPathOnSelectedMdl()
{
    for (const __VN_GrafNode *node : vn_selectedPathItems())
        if (vn_graftypeIsModel(node->type))
            VN_elemdictRemoveRelationId(vn_currentDict(), &VN_RD, vn_pathItem(node->data, node->type).index,
                                        VN_REL_EXPLICIT_PATH);
}

// --- the path

static void setPoints(__VN_Model *path, const std::vector<VN_Vector> &points)
{
    VN_Spline *spline = vn_pathSpline(path);
    // Allocated before the old keys are freed: if this fails, the spline keeps its keys and their
    // count.
    VN_SplineKey *keys = spline ? VN_splineKeyAllocate(int(points.size())) : nullptr;
    if (!keys)
        return;

    for (size_t i = 0; i < points.size(); ++i) {
        // Both handles lie on the point itself, so the key has no tangents that could bend the
        // curve between frames.
        keys[i].inHandle = keys[i].position = keys[i].outHandle = points[i];
        keys[i].constraint = int16_t(spline->defConstraint);
        keys[i].segment = int16_t(spline->defSegment);
    }
    free(spline->keys);
    spline->keys = keys;
    spline->nbKey = int(points.size());
    VN_splineTouch(spline);
}

void vn_pathCopyFather(const __VN_Model *model, __VN_Model *path)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list || !model->father || vn_movesByGoal(model) || vn_modelIsEffector(model))
        return;

    // Keeping the path's place would give it a scaling and rotation of its own, which shear below a father with
    // different scalings.
    VN_modelCreateParent(VN_findGlData(list, model->father, VN_GRAF_MODEL),
                         VN_findGlData(list, path, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    // With this identity transform the path's axes are those of the father, so a point (1, 2, 3)
    // in the axes of the model's translation is used without conversion. The branch is updated
    // only after all four values are set.
    path->scal = {1, 1, 1};
    path->vrot = path->trans = {};
    VN_matrixCopy(VN_identite, path->mrot);
    vn_modelUpdateBranch(path->father, path);
}

__VN_Model *vn_pathOfPoints(const __VN_Model *model, const std::vector<VN_Vector> &points)
{
    __VN_Model *path = VN_pathNew(VN_SPLINETYPE_LINEAR);
    if (!path)
        return nullptr;
    setPoints(path, points);

    if (model)
        vn_pathCopyFather(model, path);
    return path;
}
