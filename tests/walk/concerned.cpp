/*
 * Walks the links between the scene's elements from the given objects and collects the names of
 * the live ones it reaches. A stack of chapter and index pairs drives it: each pair that is
 * popped, live and new gives its name, then pushes its backward relations, some forward ones and,
 * for a model, its sons and certain fathers. The result rests on links alone, not on whether
 * anything did move.
 */
#include "tests/walk/concerned.h"

#include <utility>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/metaball.h"
#include "core/model/model.h"

std::set<std::string> concernedBy(const std::vector<__VN_GrafNode *> &objects)
{
    VN_ElemDict *dict = vn_currentDict();
    std::vector<std::pair<int, int>> open; // chapter and index
    for (__VN_GrafNode *node : objects) {
        int chapter = -1, index = -1;
        if (VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
            open.push_back({chapter, index});
    }

    std::set<std::pair<int, int>> seen;
    std::set<std::string> names;
    while (!open.empty()) {
        const auto [chapter, index] = open.back();
        open.pop_back();
        const __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
        // The insert comes last, so only live elements enter the set. It fails for a pair met
        // before, which ends circles such as a skin and its bones pushing each other.
        if (!elem || elem->deleteState != VN_ELEM_LIVE || !seen.insert({chapter, index}).second)
            continue;
        if (elem->listNode && elem->listNode->name)
            names.insert(std::string(dict->chapters[chapter].name) + " " + elem->listNode->name);
        for (const VN_ARelation &relation : vn_relations(elem->backward))
            open.push_back({relation.chapter, relation.elem});
        // Other objects may use the same curves, and an effect is moved by the models it works on.
        for (const VN_ARelation &relation : vn_relations(elem->forward))
            if (relation.chapter == chapters::animation || relation.id == VN_REL_CUSTOM_EFFECT)
                open.push_back({relation.chapter, relation.elem});
        if (chapter != chapters::models || !elem->data)
            continue;
        __VN_Model *model = vn_modelOf(elem);
        for (__VN_Model *son = model->son; son; son = son->brother)
            open.push_back({chapters::models, vn_edModelIndex(son)});
        // The search goes all the way up, as the skin may be several levels above the bone.
        for (__VN_Model *father = model->father; father; father = father->father)
            if (VN_mainGlobEnv(father)) // the skin of its skeleton
                open.push_back({chapters::models, vn_edModelIndex(father)});
        if (model->type == VN_MODELTYPE_METABALL) // metaballs form a common surface
            open.push_back({chapters::models, vn_edModelIndex(VN_metaballGetParentSystem(
                                                  static_cast<VN_Metaball *>(model->definition)))});
    }
    return names;
}
