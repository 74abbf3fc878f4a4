/*
 * Keeps the names, file data and new/shared flags of model elements and of the animation of root
 * models, and writes them back. addRoot() and addJoined() fill two lists, present() takes the same
 * entries again with their values of the moment, and apply() puts a set back into the scene.
 * Entries for models find their element again through a RelationEnd and are skipped if that gives
 * nothing. Entries for roots hold the address of the model and look up its element first.
 */
#include "core/model/history/hierarchy_names.h"

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"

using namespace history;

// May add the animation file, unlike presentAnimationOf(), so apply() calls it only for roots
// whose animation had a file when it was kept.
static __VN_Elem *animationOf(__VN_Model *root)
{
    __VN_Elem *elem = root->father ? nullptr : vn_elementOf(root);
    return elem ? vn_edFindOrAddAnimFile(elem, chapters::models, /*onlyIfAnimated=*/1) : nullptr;
}

// Needs an element with a list node; the callers test that before.
HierarchyNames::ElementName::ElementName(int chapter, const __VN_Elem *elem)
    : owner(chapter, elem->index, elem->data), file(elem->listNode), isNew(elem->isNew), shared(elem->shared)
{
}

void HierarchyNames::ElementName::apply(__VN_Elem *elem) const
{
    vn_dbListNodeSetName(elem->listNode, file.name.c_str());
    file.giveBack(elem->listNode);
    elem->isNew = isNew;
    elem->shared = shared;
}

// Null: there is no file yet. Doesn't search the hierarchy for animated models, since thousands may join it one by one
static const __VN_Elem *presentAnimationOf(__VN_Model *root)
{
    const __VN_Elem *elem = root->father ? nullptr : vn_elementOf(root), *file = nullptr;
    if (elem)
        vn_anyRelated(vn_currentDict(), elem, chapters::animation,
                      [&](const __VN_Elem *other, const VN_ARelation &relation, int) {
                          file = relation.id == VN_REL_MOD_ANIMATION ? other : nullptr;
                          return file != nullptr;
                      });
    return file;
}

// `animation` stays empty for a model that has a father, since presentAnimationOf() looks at roots
// only.
HierarchyNames::AnimationName::AnimationName(__VN_Model *model) : model(model)
{
    if (const __VN_Elem *elem = presentAnimationOf(model); elem && elem->listNode)
        animation.emplace(chapters::animation, elem);
}

void HierarchyNames::addRoot(__VN_Model *part)
{
    roots.emplace_back(part);
}

void HierarchyNames::addJoined(__VN_Model *branch, __VN_Model *above)
{
    addRoot(branch);
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *head = vn_elementOf(above);
    const char *prefix = head && head->listNode ? head->listNode->prefix : nullptr;
    for (__VN_Model *model = branch; model; model = VN_modelNextSon(branch, model)) {
        __VN_Elem *elem = vn_elementOf(model);
        if (!elem || !elem->listNode)
            continue;
        models.emplace_back(chapters::models, elem);
        // Looks for the name under the prefix of the hierarchy above, where the branch would
        // collide with it. The element found there is kept too, so that its name can also be given
        // back.
        const int namesake =
            VN_elemdictFindElemByPrjName(dict, chapters::models, elem, prefix, elem->listNode->name);
        if (const __VN_Elem *other = VN_elemdictGetElem(dict, chapters::models, namesake);
            other && other->listNode)
            models.emplace_back(chapters::models, other);
    }
}

HierarchyNames HierarchyNames::present() const
{
    HierarchyNames now;
    for (const ElementName &each : models)
        if (const __VN_Elem *elem = each.owner.find(); elem && elem->listNode)
            now.models.emplace_back(each.owner.chapter, elem);
    // The constructor of AnimationName reads model->father, so the element is looked up before.
    for (const AnimationName &each : roots)
        if (vn_elementOf(each.model))
            now.roots.emplace_back(each.model);
    return now;
}

void HierarchyNames::apply() const
{
    // The first pass renames through the dictionary and carries the new name on to the animation
    // elements. The second writes the names directly, along with the flags, but only where the
    // name has arrived.
    for (const ElementName &each : models) {
        __VN_Elem *elem = each.owner.find();
        if (!elem || !elem->listNode || each.file.hasName(elem->listNode))
            continue;
        // `former` has to be a copy taken before the renaming, because the animation elements are
        // then renamed from that name.
        const std::string former = elem->listNode->name, &name = each.file.name;
        if (VN_elemdictChangeName(vn_currentDict(), chapters::models, elem, each.file.prefix.c_str(),
                                  name.c_str())) {
            vn_edAnimElemChangeName(elem, chapters::models, former.c_str(), each.file.prefix.c_str(),
                                    name.c_str());
            VN_edVantElemChangeName(elem, chapters::models, name.c_str());
        }
    }
    // Each renaming may have changed other names.
    for (const ElementName &each : models)
        if (__VN_Elem *elem = each.owner.find(); elem && elem->listNode && each.file.hasName(elem->listNode))
            each.apply(elem);
    for (const AnimationName &each : roots) {
        // The order of the tests matters: without a kept animation no file may be added, and
        // animationOf() reads the model, which needs an element first.
        __VN_Elem *elem = each.animation && vn_elementOf(each.model) ? animationOf(each.model) : nullptr;
        if (elem && elem->listNode)
            each.animation->apply(elem);
    }
}
