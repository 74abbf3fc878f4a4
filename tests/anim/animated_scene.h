#pragma once

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/relation_types.h"
#include "core/matter/camera.h"
#include "tests/database/current_scene.h"

// A scene whose elements get curves. The curves that are left at the end are freed with the scene.
class AnimatedScene : public CurrentScene
{
  protected:
    void TearDown() override
    {
        const VN_ElemList &animation = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        for (int i = 0; i < animation.nbElems; ++i) {
            __VN_Elem *elem = animation.elems[i];
            fcurve *fcv = elem->hierLevel > 0 ? vn_curveOf(elem) : nullptr;
            if (elem->deleteState != VN_ELEM_LIVE)
                continue;
            if (elem->hierLevel == 0) {
                VN_hieranimDispose(vn_animationOf(elem));
                ::free(elem->data);
            }
            VN_fcurveDispose(&fcv);
        }
        CurrentScene::TearDown();
    }

    fcurve *animate(VN_ChapKind kind, int index, int type, int position = 0)
    {
        fcurve *fcv = VN_fcurveAllocate(type, nullptr);
        VN_edFcvInsert(fcv, elem(kind, index), chapter(kind), index, position);
        return fcv;
    }

    fcurve *animate(__VN_Model *model, int type, int position = 0)
    {
        return animate(VN_CHAP_MODELS, vn_elementOf(model)->index, type, position);
    }

    // Adds a curve with these keys, pairs of seconds and value, joined by straight lines
    fcurve *animate(__VN_Model *model, int type, std::vector<std::pair<float, float>> keys)
    {
        return fill(animate(model, type), std::move(keys));
    }

    static fcurve *fill(fcurve *fcv, std::vector<std::pair<float, float>> keys)
    {
        for (auto [time, value] : keys)
            VN_fcurveAddKeyAfter(fcv, vn_newKey(time, value, VN_INTERP_LINEAR));
        return fcv;
    }

    // The frames of a curve's keys
    static std::vector<int> frames(const fcurve *fcv)
    {
        std::vector<int> result;
        for (int i = 0; i < fcv->nbKeys; ++i)
            result.push_back(VN_fkeyFrame(&fcv->keys[i]));
        return result;
    }

    // Adds a relation between two elements and returns it from the first one
    VN_ARelation *relate(VN_ChapKind kind, int from, VN_ChapKind otherKind, int to, int id, int rule = 1,
                         void *data = nullptr, bool active = true)
    {
        VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapter(kind), chapter(otherKind), from, to, id, rule,
                                         /*position=*/0, data, active);
        return VN_elemdictGetRelationFromIds(dict, elem(kind, from), id, chapter(otherKind), to);
    }

    VN_ARelation *relate(__VN_Model *from, __VN_Model *to, int id, int rule = 1)
    {
        return relate(VN_CHAP_MODELS, vn_elementOf(from)->index, VN_CHAP_MODELS, vn_elementOf(to)->index, id,
                      rule);
    }

    static int relationOf(int type)
    {
        int relid, rule, serial;
        VN_fcvGetRelInfo(type, &relid, &rule, &serial);
        return relid;
    }

    // Makes the element of `son` a child of that of `father`.
    void link(__VN_Model *son, __VN_Model *father)
    {
        VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(son)->index, vn_elementOf(father)->index,
                               VN_REL_PARENT_LINK);
        VN_elemdictUpdateModelHierarchy(dict);
    }

    int countFileNodes()
    {
        int count = 0;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            count += node->type == VN_GRAF_ANIMATION;
        return count;
    }
};
