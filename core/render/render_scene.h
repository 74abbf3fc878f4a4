#pragma once

#include "core/anim/dopesheet.h"
#include "core/system/memory_refusals.h"

struct __VN_GrafNode;
struct __VN_Model;
struct light;

int vn_isShown(const __VN_GrafNode *node); // 1 unless the user has hidden it
int vn_isIcon(const __VN_Model *model);    // 1: such a one, while they aren't shown

// What a render takes from the current scene's list: its lights as a chain, and its models under wrappers, models of
// type -1 without geometry. Each hierarchy has one, and each instance one of role VN_ALGO_INSTANCE, which holds the
// expansion that is rendered in its place. The wrappers go with this record, the expansions with VN_renExit
class vn_RenderScene
{
  public:
    // shows: whether a node of a model is to be rendered; it goes into the models' `shown`
    explicit vn_RenderScene(int (*shows)(const __VN_GrafNode *node));
    ~vn_RenderScene();
    vn_RenderScene(const vn_RenderScene &) = delete;
    vn_RenderScene &operator=(const vn_RenderScene &) = delete;

    light *lights = nullptr;
    __VN_Model *models = nullptr;
    int nbShown = 0;
    const int64_t refusals = vn_memoryRefusals(); // when it was begun: one more, and something is missing

  private:
    const vn_DopeZoneAside wholeSceneMoves;

    __VN_Model *addWrapper();
    void addInstance(__VN_Model *instance);
    void addHierarchy(__VN_Model *root);

    __VN_Model *last = nullptr;
};
