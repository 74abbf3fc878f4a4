#include "editor/model/transform/moved_centres.h"

#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint/surroundings.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

// Returns whether saved keys have made the path, and nothing else needs it. Only its name tells: drawn curves are
// called after their kind, or as the user likes.
static bool isMadeByKeys(__VN_Model *path, const VN_PathItem &item)
{
    const __VN_Elem *elem = vn_elementOf(path);
    if (!vn_pathHasDefaultName(elem))
        return false;
    for (const VN_ARelation &relation : vn_relations(elem->backward))
        if (relation.chapter != item.chapter || relation.elem != item.index)
            return false;
    return true;
}

void vn_MovedCentres::add(__VN_Model *model, bool isSon)
{
    const VN_PathItem item = vn_pathItem(model, VN_GRAF_MODEL);
    if (!item || vn_movesByGoal(model))
        return;
    const VN_PositionCurves keys = vn_positionCurves(item);
    __VN_Model *path = *item.path ? *item.path : vn_explicitPath(item.elem);
    if (path && !(isSon ? path->father == model->father : isMadeByKeys(path, item)))
        path = nullptr;
    if (!path && !keys.any())
        return;
    const VN_Vector pathPosition = path ? path->trans : VN_Vector{};
    if (!motions.try_emplace(model, Motion{keys, path, model->trans, pathPosition}).second)
        return; // already there as the son of another one

    if (path && !isSon) // else it is saved with its father
        VN_modelSaveHistoryTransform(VN_findGlData(vn_currentGrafList(), path, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                     VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
}

void vn_MovedCentres::save(__VN_GrafNode *node, VN_SelectMode mode)
{
    __VN_Model *model = vn_modelOf(node);
    if (mode == VN_ONLY_NODE)
        for (__VN_Model *son = model->son; son; son = son->brother)
            add(son, /*isSon=*/true);
    // Instances, and branches whose head has no points, move as a whole.
    if (mode == VN_ONLY_NODE ? model->role != VN_ALGO_INSTANCE : vn_geometryKind(model->type) != nullptr)
        add(model, /*isSon=*/false);
}

static void moveKeys(fcurve *curve, float offset)
{
    if (!curve || offset == 0)
        return;
    fcurveIncValueAfter(curve, nullptr, offset);
    VN_fcvMinMaxValue(curve);
}

// Converts an offset in the space below `from` to the space below `to`. Null: the world
static VN_Vector offsetBelow(const __VN_Model *to, const __VN_Model *from, VN_Vector offset)
{
    if (from != to && from)
        offset = vn_transformDirection(offset, from->gmat);
    if (from != to && to) {
        float into[4][4];
        vn_worldToPlacement(to->gmat, into);
        offset = vn_transformDirection(offset, into);
    }
    return offset;
}

void vn_MovedCentres::moveKeysAlong()
{
    for (auto &[model, motion] : motions) {
        const VN_Vector offset = model->trans - motion.position;
        motion.position = model->trans;
        moveKeys(motion.keys.x, offset.x);
        moveKeys(motion.keys.y, offset.y);
        moveKeys(motion.keys.z, offset.z);
        if (!motion.path)
            continue;
        motion.pathPosition += offsetBelow(motion.path->father, model->father, offset);
        VN_modelSetTranslation(motion.path, &motion.pathPosition, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    }
}
