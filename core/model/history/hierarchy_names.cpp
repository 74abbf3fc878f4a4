#include "core/model/history/hierarchy_names.h"

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"

using namespace history;

static __VN_Elem *animationOf(__VN_Model *root)
{
    __VN_Elem *elem = root->father ? nullptr : VN_edGetElemFromModel(root, nullptr);
    return elem ? vn_edFindOrAddAnimFile(elem, VN_cid.id[VN_CHAP_MODELS], 1, nullptr) : nullptr;
}

HierarchyNames::Named::Named(int chapter, const __VN_Elem *elem)
    : owner(chapter, elem->index, elem->data), file(elem->listNode), isNew(elem->isNew), shared(elem->shared)
{
}

void HierarchyNames::Named::give(__VN_Elem *elem) const
{
    vn_dbListNodeSetName(elem->listNode, file.name.c_str());
    file.giveBack(elem->listNode);
    elem->isNew = isNew;
    elem->shared = shared;
}

// Null: there is no file yet. Doesn't search the hierarchy for animated models, since thousands may join it one by one
static const __VN_Elem *presentAnimationOf(__VN_Model *root)
{
    const __VN_Elem *elem = root->father ? nullptr : VN_edGetElemFromModel(root, nullptr), *file = nullptr;
    if (elem)
        vn_anyRelated(vn_currentDict(), elem, VN_cid.id[VN_CHAP_ANIMATION],
                      [&](const __VN_Elem *other, const VN_ARelation &relation, int) {
                          file = relation.id == VN_REL_MOD_ANIMATION ? other : nullptr;
                          return file != nullptr;
                      });
    return file;
}

HierarchyNames::Root::Root(__VN_Model *of) : model(of)
{
    if (const __VN_Elem *elem = presentAnimationOf(of); elem && elem->listNode)
        animation.emplace(VN_cid.id[VN_CHAP_ANIMATION], elem);
}

void HierarchyNames::addRoot(__VN_Model *part)
{
    roots.emplace_back(part);
}

void HierarchyNames::addJoined(__VN_Model *branch, __VN_Model *above)
{
    addRoot(branch);
    VN_ElemDict *dict = vn_currentDict();
    const int chapter = VN_cid.id[VN_CHAP_MODELS];
    const __VN_Elem *head = VN_edGetElemFromModel(above, nullptr);
    const char *prefix = head && head->listNode ? head->listNode->prefix : nullptr;
    for (__VN_Model *model = branch; model; model = VN_modelNextSon(branch, model)) {
        __VN_Elem *elem = VN_edGetElemFromModel(model, nullptr);
        if (!elem || !elem->listNode)
            continue;
        models.emplace_back(chapter, elem);
        const int namesake =
            VN_elemdictFindElemByPrjName(dict, chapter, elem, prefix, elem->listNode->name, nullptr, -1, 0);
        if (const __VN_Elem *other = VN_elemdictGetElem(dict, chapter, namesake); other && other->listNode)
            models.emplace_back(chapter, other);
    }
}

HierarchyNames HierarchyNames::present() const
{
    HierarchyNames now;
    for (const Named &each : models)
        if (const __VN_Elem *elem = each.owner.find(); elem && elem->listNode)
            now.models.emplace_back(each.owner.chapter, elem);
    for (const Root &each : roots)
        if (VN_edGetElemFromModel(each.model, nullptr))
            now.roots.emplace_back(each.model);
    return now;
}

void HierarchyNames::give() const
{
    const int chapter = VN_cid.id[VN_CHAP_MODELS];
    for (const Named &each : models) {
        __VN_Elem *elem = each.owner.find();
        if (!elem || !elem->listNode || each.file.hasName(elem->listNode))
            continue;
        const std::string former = elem->listNode->name, &name = each.file.name;
        if (VN_elemdictChangeName(vn_currentDict(), chapter, elem, each.file.prefix.c_str(), name.c_str())) {
            vn_edAnimElemChangeName(elem, chapter, former.c_str(), each.file.prefix.c_str(), name.c_str());
            VN_edVantElemChangeName(elem, chapter, name.c_str());
        }
    }
    // Each renaming may have changed other names.
    for (const Named &each : models)
        if (__VN_Elem *elem = each.owner.find(); elem && elem->listNode && each.file.hasName(elem->listNode))
            each.give(elem);
    for (const Root &each : roots) {
        __VN_Elem *elem =
            each.animation && VN_edGetElemFromModel(each.model, nullptr) ? animationOf(each.model) : nullptr;
        if (elem && elem->listNode)
            each.animation->give(elem);
    }
}
