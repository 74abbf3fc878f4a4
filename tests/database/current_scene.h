#pragma once

#include <gtest/gtest.h>
#include <set>
#include <string>
#include <vector>

#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/thread.h"

// An empty scene that is current for the test's thread, with the relation dictionary of the program. The relation
// dictionary of the process is set aside meanwhile.
class CurrentScene : public testing::Test
{
  protected:
    void SetUp() override
    {
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        VN_procData->camera = nullptr;
        dict = VN_elemDicts[VN_procData->dictIndex];
        list = &VN_grafLists[VN_procData->grafIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);

        if (hasRelations)
            return;
        VN_reldictInit(&VN_RD);
        VN_attdictInit(&VN_ATD);
        VN_enmdictInit(&VN_EVD);
        ASSERT_EQ(1, VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", 1));
    }

    void TearDown() override
    {
        // Tests free their curves themselves, so the elements must not free them again.
        const VN_ElemList &animation = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        for (int i = 0; i < animation.nbElems; ++i)
            if (animation.elems[i]->hierLevel > 0)
                animation.elems[i]->data = nullptr;

        VN_graflistClear(list);
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
        dict->live = 0; // a program without a scene also uses this number

        *VN_procData = formerScene;
        if (hasRelations)
            return;
        VN_reldictDispose(&VN_RD);
        VN_attdictDispose(&VN_ATD);
        VN_enmdictDispose(&VN_EVD);
        VN_RD = formerRelations;
        VN_ATD = formerAttributes;
        VN_EVD = formerEnumerations;
    }

    // Frees the materials of all models. Tests that give materials to models call this at their end, since models don't
    // free them.
    void disposeMaterials() { disposeMaterials(takeMaterials()); }

    void disposeMaterials(const std::set<void *> &materials)
    {
        for (void *record : materials) {
            auto *material = static_cast<__VN_Material *>(record);
            VN_materialDispose(nullptr, &material);
            free(record);
        }
        list->materials = nullptr;
    }

    // Takes all materials off the models, and returns them.
    std::set<void *> takeMaterials()
    {
        std::set<void *> materials;
        for (__VN_Model *root : models)
            for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
                while (model->nbMtrl > 0) {
                    materials.insert(model->mtrl[model->nbMtrl - 1]);
                    VN_materialDisassociate(model, model->mtrl[model->nbMtrl - 1], /*relax=*/1,
                                            /*askReset=*/0);
                }
        return materials;
    }

    static int chapter(VN_ChapKind kind) { return VN_cid.id[kind]; }

    // Makes a model without an element. The root of a hierarchy is freed with the scene.
    __VN_Model *newModel(const char *name, __VN_Model *father = nullptr)
    {
        __VN_Model *model = VN_modelAllocate(name);
        if (father)
            VN_modelCreateParentship(father, model);
        else
            models.push_back(model);
        return model;
    }

    // Makes a model with its element.
    __VN_Model *addModel(const char *name, __VN_Model *father = nullptr)
    {
        __VN_Model *model = newModel(name, father);
        VN_edAddModel(model, /*node=*/nullptr, /*rename=*/0);
        return model;
    }

    int add(VN_ChapKind kind, const char *name, void *object, __VN_GrafNode *node = nullptr)
    {
        return VN_elemdictAddElem(dict, chapter(kind), vn_dbListNodeNamed(nullptr, name), object, node, 0,
                                  -1);
    }

    __VN_Elem *elem(VN_ChapKind kind, int index) { return VN_elemdictGetElem(dict, chapter(kind), index); }

    // The names of a chapter's elements: "-" for a free slot, "(name)" for a deleted element.
    std::string names(VN_ChapKind kind)
    {
        std::string text;
        const VN_ElemList &elems = dict->chapters[chapter(kind)];
        for (int i = 0; i < elems.nbElems; ++i) {
            const __VN_Elem *element = elems.elems[i];
            const std::string name = element->deleteState == VN_ELEM_FREE ? "-" : element->listNode->name;
            text += (i > 0 ? " " : "") + (element->deleteState == VN_ELEM_DELETED ? "(" + name + ")" : name);
        }
        return text;
    }

    // The nodes in the order of the list, each with its number of sub-models.
    std::string order() const
    {
        std::string text;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            text += VN_grafnodeGetName(node) + std::to_string(node->nbSub) + " ";
        return text;
    }

    // The elements that an element relates to, or with fwd false those that relate to it, as "300 red, 300 blue".
    std::string relations(const __VN_Elem *from, bool fwd = true)
    {
        std::string text;
        const VN_Relations &side = fwd ? from->forward : from->backward;
        for (int group = 0; group < side.nbGroups; ++group)
            for (int i = 0; i < side.groups[group].nbRels; ++i) {
                const VN_ARelation *rel = side.groups[group].rels[i];
                const __VN_Elem *other = vn_elementAt(dict, *rel);
                text += (text.empty() ? "" : ", ") + std::to_string(rel->id) + " " +
                        (other ? other->listNode->name : "nothing");
            }
        return text;
    }

    VN_ElemDict *dict = nullptr;
    VN_GrafList *list = nullptr;
    std::vector<__VN_Model *> models;

  private:
    const bool hasRelations = VN_RD.count > 0; // tests of the editor start with them (tests/fresh_start.cpp)
    const VN_ProcData formerScene = *VN_procData;
    const VN_RelDict formerRelations = VN_RD;
    const VN_AttributeDict formerAttributes = VN_ATD;
    const VN_EnumValDict formerEnumerations = VN_EVD;
};
