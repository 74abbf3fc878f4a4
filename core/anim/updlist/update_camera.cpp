// Moves cameras to what constrains them, and shows or hides them.

#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"

void vn_setNodesShown(const VN_UpdNode *node, bool shown)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    const auto nodes = list->byData.equal_range(node->object);
    for (auto i = nodes.first; i != nodes.second; ++i)
        i->second->display = shown ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    if (__VN_Elem *elem = vn_elementAt(vn_currentDict(), *node))
        elem->dispState = shown ? VN_SHOW_VISIBLE : elem->dispState & ~VN_SHOW_VISIBLE;
}

void vn_animCamConstrUpdate(VN_UpdNode *node, float time)
{
    VN_Camera *camera = vn_cameraOf(node);
    if (!camera)
        return;

    const int index =
        node->relation == VN_REL_CAMERA_CONSTRAINT ? VN_edGetCamFromCamInt(node->element) : node->element;
    const VN_GrafType type = VN_dbChapter2GrafType(node->chapter, index);
    if (type == VN_GRAF_CAMERA)
        vn_constrainPoint(node, time, &camera->position);
    else if (type == VN_GRAF_CAMERA_INTEREST)
        vn_constrainPoint(node, time, &camera->interest);
}

void vn_animCamVisibleUpdate(VN_UpdNode *node, float time)
{
    fcurve *fcv = vn_firstCurve(node);
    if (node->object && vn_hasCurveValue(fcv))
        vn_setNodesShown(node, VN_fcurveValue(fcv, time, VN_READ_ACTIVE_RANGE) == 1.0f);
}
