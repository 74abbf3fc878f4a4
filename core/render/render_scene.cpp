/*
 * Gathers what a render of the current scene needs. The constructor passes over the scene's nodes
 * twice: first it settles `shown` for the models, then it chains the lights and walks down the
 * model hierarchies, where an instance gets an expansion under a wrapper of its own. The passes
 * can't be merged, since addInstance hands an instance's `shown` on to its expansion. Wrappers
 * hang together by `brother` in the order they were made, and the destructor frees them along that
 * chain.
 */
#include "core/render/render_scene.h"

#include <new>
#include <stdlib.h>
#include <vector>

#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/instance.h"
#include "core/model/model.h"

int vn_isShown(const __VN_GrafNode *node)
{
    return node->display != VN_SHOW_HIDDEN;
}

bool vn_isHiddenIcon(const __VN_Model *model)
{
    return vn_isControlVolume(model) && !VN_shwCtl;
}

vn_RenderScene::vn_RenderScene(int (*shows)(const __VN_GrafNode *node))
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node)) {
            model->shown = shows(node) && !vn_isHiddenIcon(model);
            nbShown += model->shown;
        }

    // `end` is the link to fill next, at first `lights` itself, so the first light needs no
    // special case.
    light **end = &lights;
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->type == VN_GRAF_MODEL && node->data) {
            addHierarchy(vn_modelOf(node));
        } else if (node->data && vn_graftypeIsLight(node->type)) {
            light *source = vn_lightOf(node);
            source->visible = node->display == VN_SHOW_VISIBLE;
            source->next = nullptr;
            *end = source;
            end = &source->next;
        }
}

vn_RenderScene::~vn_RenderScene()
{
    while (__VN_Model *wrapper = models) {
        models = wrapper->brother;
        free(wrapper->name);
        free(wrapper);
    }
}

__VN_Model *vn_RenderScene::addWrapper()
{
    __VN_Model *wrapper = VN_modelAllocate("render");
    if (!wrapper)
        throw std::bad_alloc();
    wrapper->type = VN_MODELTYPE_WRAPPER;
    wrapper->shown = 1;
    (last ? last->brother : models) = wrapper;
    last = wrapper;
    return wrapper;
}

void vn_RenderScene::addInstance(__VN_Model *instance)
{
    __VN_Model *master = VN_modelMasterFromInstance(instance);
    __VN_Model *expansion =
        master ? VN_modelExpandAllWithoutGeometry(master, nullptr, instance->shown, VN_EXPAND_INSTANCES)
               : nullptr;
    // Without a master or an expansion the instance adds no wrapper, so a wrapper of this role has
    // a son.
    if (!expansion)
        return;

    VN_expandCopyInfoFromInstance(instance, expansion);
    __VN_Model *wrapper = addWrapper();
    wrapper->role = VN_ALGO_INSTANCE;
    wrapper->son = expansion;
    expansion->father = wrapper;
}

void vn_RenderScene::addHierarchy(__VN_Model *root)
{
    std::vector<__VN_Model *> open = {root};
    while (!open.empty()) {
        __VN_Model *model = open.back();
        open.pop_back();
        if (model->role == VN_ALGO_INSTANCE)
            addInstance(model);
        for (__VN_Model *son = model->son; son; son = son->brother)
            open.push_back(son);
    }
    // The root's `father` stays as it was: the root belongs to the scene and outlives the wrapper.
    addWrapper()->son = root;
}
