#include "core/deform/unkeyed_points.h"

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"

// What the keys of the model's shapes, clusters and lattices give at this time, or a formula in their place. Empty:
// there are no keys
static std::vector<float> keyedAt(const __VN_Model *model, float time)
{
    std::vector<float> keyed;
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = dict ? vn_elementOf(model) : nullptr;
    if (elem)
        vn_forEachModelPart(dict, elem, [&](const VN_ModelPart &part) {
            vn_anyCurve(dict, part.elem, [&](const fcurve *curve) {
                fcurve probe = *curve; // a copy, since reading a curve changes its caches
                keyed.push_back(vn_drivenValue(&probe, time));
                return false;
            });
        });
    return keyed;
}

// Constraints of clusters, and effects, start from the points that the keys give, and move these points again.
static bool movesPointsFurther(const __VN_Model *model)
{
    const __VN_Elem *elem = vn_elementOf(model);
    return model->nbCus > 0 || vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_CLUSTER_CENTRE) >= 0 ||
           vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_CLUSTER_CENTRE_MATRIX) >= 0;
}

void vn_keepUnkeyedPoints(__VN_Model *model)
{
    const float now = VN_frameToSec(VN_frameCurrent);
    std::vector<float> keyed = keyedAt(model, now);
    if (!keyed.empty() && !movesPointsFurther(model))
        vn_savedState(vn_currentDict()).unkeyedPoints[model] = {now, std::move(keyed)};
}

bool vn_hasUnkeyedPoints(const __VN_Model *model, float time)
{
    auto &unkeyedPoints = vn_savedState(vn_currentDict()).unkeyedPoints;
    const auto entry = unkeyedPoints.find(model);
    if (entry == unkeyedPoints.end())
        return false;
    const auto &[atTime, keyed] = entry->second;
    const bool stays = !vn_renderPass && atTime == time && keyed == keyedAt(model, time);
    if (!stays)
        unkeyedPoints.erase(entry);
    return stays;
}
