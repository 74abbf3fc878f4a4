/*
 * Builds a scene in which an object can be followed to its node, its element and its path curve.
 * Tests make models with shown(), pick nodes with selectOnly() and evaluate the scene with at().
 * The lookups start from the graphics list, so an object must have been added there first.
 * TearDown goes through the same list to find the models and lights to dispose of.
 */
#pragma once

#include "core/anim/path.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/matter/light.h"
#include "core/model/parenting.h"
#include "tests/anim/animated_scene.h"

// A scene with a camera. Its models, lights and camera have nodes, so that they can be moved as in a view.
class ItemScene : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
        VN_graflistAddData(list, VN_procData->camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    }

    void TearDown() override
    {
        // Lights and camera are noted before the base class tears down the scene and are freed
        // only after that. Models are handed to the base class through its own list.
        std::vector<light *> lights;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_MODEL)
                models.push_back(vn_modelOf(node));
            else if (node->type == VN_GRAF_POINT || node->type == VN_GRAF_SPOT ||
                     node->type == VN_GRAF_INFINITE || node->type == VN_GRAF_SUN)
                lights.push_back(vn_lightOf(node));

        VN_Camera *camera = VN_procData->camera;
        AnimatedScene::TearDown();
        for (light *lig : lights)
            VN_lightDispose(lig);
        cameraFree(camera);
        disposeCamera(&camera);
        VN_frameCurrent = VN_frameStart = 1;
        VN_frameEnd = 100;
    }

    __VN_Model *shown(const char *name, __VN_Model *father = nullptr)
    {
        __VN_Model *model = VN_modelAllocate(name);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Parenting works on nodes, so both models must already be in the list.
        if (father)
            VN_modelCreateParent(nodeOf(father), nodeOf(model), VN_KEEP_SELECTION);
        return model;
    }

    __VN_GrafNode *nodeOf(void *object, VN_GrafType type = VN_GRAF_MODEL)
    {
        return VN_findGlData(list, object, type);
    }

    void selectOnly(__VN_GrafNode *selected)
    {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = node == selected ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    }

    fcurve *curveOf(void *item, VN_GrafType type)
    {
        return VN_edFindFcv(elemOfItem(item, type), VN_RELGR_TRANSFO, vn_pathRelationId(type));
    }

    __VN_Elem *elemOfItem(void *item, VN_GrafType type)
    {
        // The lookup demands both, but only the element it returns is used.
        int chapter, index;
        return VN_elemdictFindElemFromGrafNode(nodeOf(item, type), &chapter, &index);
    }

    // Evaluates the scene at this frame
    static void at(float frame) { VN_sceneUpdateItems(frame / VN_frameRate); }
};
