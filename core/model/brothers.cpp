#include "core/model/brothers.h"

#include <unordered_map>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"

void vn_orderElementsOfSons(__VN_Model *father)
{
    const __VN_Elem *elem = vn_elementOf(father);
    if (!elem || elem->backward.nbGroups <= VN_RELGR_TRANSFO)
        return;

    const VN_RelList &list = elem->backward.groups[VN_RELGR_TRANSFO];
    std::unordered_map<int, VN_ARelation *> links;
    std::vector<int> indexes;
    for (int i = 0; i < list.nbRels; ++i)
        if (list.rels[i]->id == VN_REL_PARENT_LINK) {
            links[list.rels[i]->elem] = list.rels[i];
            indexes.push_back(i);
        }
    std::vector<VN_ARelation *> ordered;
    for (const __VN_Model *son = father->son; son; son = son->brother)
        if (const auto link = links.find(son->elem); link != links.end())
            ordered.push_back(link->second);
    if (ordered.size() == indexes.size())
        for (size_t i = 0; i < indexes.size(); ++i)
            list.rels[indexes[i]] = ordered[i];
}

void vn_modelPlaceBefore(__VN_Model *model, __VN_Model *brother)
{
    __VN_Model *father = model->father;
    if (!brother || !father || brother == model || brother->father != father || model->brother == brother)
        return;

    __VN_Model **link = &father->son;
    while (*link != model)
        link = &(*link)->brother;
    *link = model->brother;
    for (link = &father->son; *link != brother;)
        link = &(*link)->brother;
    model->brother = brother;
    *link = model;
    if (father->lastSon) // the last son may be another model now
        father->lastSon->lastSonOf = nullptr;
    father->lastSon = nullptr;
    vn_orderElementsOfSons(father);
}
