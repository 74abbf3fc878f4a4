#pragma once

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/hieranim.h"
#include "core/matter/camera.h"
#include "tests/database/current_scene.h"

// A scene whose elements get curves, which are freed with it.
class AnimatedScene : public CurrentScene
{
  protected:
    void TearDown() override
    {
        const VN_ElemList &animation = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        for (int i = 0; i < animation.nbElems; ++i) {
            __VN_Elem *file = animation.elems[i];
            if (file->deleteState == 0 && file->hierLevel == 0) {
                VN_hieranimDispose(static_cast<VN_HierAnim *>(file->data));
                ::free(file->data);
            }
        }
        for (fcurve *fcv : curves)
            VN_fcurveDispose(&fcv);
        CurrentScene::TearDown();
    }

    fcurve *animate(VN_ChapKind kind, int index, int type, int place = 0)
    {
        fcurve *fcv = VN_fcurveAllocate(type, nullptr);
        curves.push_back(fcv);
        VN_edFcvInsert(fcv, elem(kind, index), chapter(kind), index, place);
        return fcv;
    }

    fcurve *animate(__VN_Model *model, int type, int place = 0)
    {
        return animate(VN_CHAP_MODELS, elemOf(model)->index, type, place);
    }

    static int relationOf(int type)
    {
        int relid, rule, serial;
        VN_fcvGetRelInfo(type, &relid, &rule, &serial);
        return relid;
    }

    // The element of a son knows its father's.
    void link(__VN_Model *son, __VN_Model *father)
    {
        VN_elemdictAddRelation(dict, &VN_RD, elemOf(son)->index, elemOf(father)->index, 110, 1, 0);
        VN_elemdictUpdateModelHierarchy(dict);
    }

    int countFileNodes()
    {
        int count = 0;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            count += node->type == VN_GRAF_ANIMATION;
        return count;
    }

    std::vector<fcurve *> curves;
};
