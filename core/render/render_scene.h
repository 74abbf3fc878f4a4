#pragma once

#include "core/anim/dopesheet.h"
#include "core/system/memory_refusals.h"

struct __VN_GrafNode;
struct __VN_Model;
struct light;

int vn_isShown(const __VN_GrafNode *node);     // 1 unless the user has hidden it
bool vn_isHiddenIcon(const __VN_Model *model); // true for the models of icons, unless icons are shown

// The lights and models of the current scene that a render uses. The lights form a chain. The models hang under
// wrappers, which are models of type VN_MODELTYPE_WRAPPER: one for each hierarchy, and one of role VN_ALGO_INSTANCE for
// each instance, with the expansion that is rendered instead. This record frees the wrappers, VN_renExit the expansions
class vn_RenderScene
{
  public:
    // shows: returns whether the node of a model is rendered; the result is stored in the model's `shown`
    explicit vn_RenderScene(int (*shows)(const __VN_GrafNode *node));
    ~vn_RenderScene();
    vn_RenderScene(const vn_RenderScene &) = delete;
    vn_RenderScene &operator=(const vn_RenderScene &) = delete;

    light *lights = nullptr;
    __VN_Model *models = nullptr;
    int nbShown = 0;
    const int64_t refusals = vn_memoryRefusals(); // at the beginning; if it has grown, some data are missing

  private:
    const vn_IgnoreDopeZone wholeSceneMoves;

    __VN_Model *addWrapper();
    void addInstance(__VN_Model *instance);
    void addHierarchy(__VN_Model *root);

    __VN_Model *last = nullptr;
};
