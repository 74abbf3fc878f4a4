// Undo for materials: a deleted material returns to the models and polygons that used it, with its textures and
// shaders.

#include <stdlib.h>

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/load_elements.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"
#include "core/model/history/ties.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/temporary_value.h"

using namespace history;

// Calls visit(polygon) for all polygons of all shapes of a mesh model
template <class Visit>
static void eachPolygon(__VN_Model *model, Visit visit)
{
    if (model->type != VN_MODELTYPE_MESH)
        return;
    int next = 0;
    while (void *mesh = VN_modelNextDefGet(model, &next))
        for (int i = 0; i < static_cast<VN_Mesh *>(mesh)->nbPolygons; ++i)
            visit(static_cast<VN_Mesh *>(mesh)->polygons[i]);
}

namespace
{

// A model of the scene that shows the material
class MaterialUser
{
  public:
    MaterialUser(const __VN_GrafNode *node, const __VN_Material *material) : object(node)
    {
        __VN_Model *model = vn_modelOf(node);
        index = int(std::find(model->mtrl, model->mtrl + model->nbMtrl, material) - model->mtrl);
        isCurrent = model->curMtrl == index;
        eachPolygon(model,
                    [this](const VN_Polygon &polygon) { usesMaterial.push_back(polygon.material == index); });
    }

    // Reverses VN_materialDisassociate. If the number of polygons has changed since, polygons don't get the material
    // back
    void addToModel(__VN_Material *material) const
    {
        __VN_Model *model = object.model();
        if (!model || !vn_modelAddMaterial(model, material))
            return;

        const int newIndex = std::min(index, model->nbMtrl - 1);
        std::rotate(model->mtrl + newIndex, model->mtrl + model->nbMtrl - 1, model->mtrl + model->nbMtrl);
        size_t count = 0, next = 0;
        eachPolygon(model, [&](const VN_Polygon &) { ++count; });
        eachPolygon(model, [&](VN_Polygon &polygon) {
            if (count == usesMaterial.size() && usesMaterial[next++])
                polygon.material = int16_t(newIndex);
            else if (polygon.material >= newIndex && polygon.material + 1 < model->nbMtrl)
                ++polygon.material;
        });
        for (int i = newIndex; i < model->nbMtrl; ++i) { // so that the relations have the order of the list
            VN_edModelRelaxMaterial(model, model->mtrl[i]);
            VN_edModelSetMaterial(model, model->mtrl[i]);
        }
        vn_modelMakeMaterialCurrent(model, isCurrent ? newIndex : 0);
        VN_modelTouchDefinition(model);
    }

  private:
    Object object;
    int index;
    bool isCurrent;
    std::vector<bool> usesMaterial; // one entry for each polygon
};

class MaterialExistence : public State
{
  public:
    MaterialExistence(__VN_Material *material, bool deleted) : material(material), wasMade(!deleted)
    {
        if (deleted)
            prepare();
    }
    ~MaterialExistence() override
    {
        // A deleted model in the history may still use it.
        if (isGone && --material->deletedUsers == 0 && !vn_elementOf(material) &&
            !VN_edDisposeMaterial(material, /*freeIt=*/1))
            free(material);
    }

    bool exchange(Changes &) override
    {
        if (isGone) {
            putBack();
        } else if (vn_elementOf(material)) {
            prepare();
            if (!VN_edDisposeMaterial(material, /*freeIt=*/1))
                forget(); // another object still needs the material
        }
        return true;
    }
    const void *newObject() const override { return wasMade ? material : nullptr; }
    std::vector<const void *> subjects() const override { return {material}; }

  private:
    // Called before the material is deleted. `deletedUsers` counts the history too, so that the material isn't freed.
    // Models whose materials the step holds are left out, since they get the material back from their own state
    void prepare()
    {
        isGone = true;
        ++material->deletedUsers;
        if (const __VN_Elem *elem = vn_elementOf(material))
            for (__VN_Model *model : vn_usersOf<__VN_Model>(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS))
                if (const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
                    node && !stepHoldsMaterials(model))
                    users.emplace_back(node, material);
        keepTies(material, VN_GRAF_MATERIAL);
        for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
            keepTies(texture, VN_GRAF_TEXTURE2D);
        keepTies(material->texture3D, VN_GRAF_TEXTURE3D);
    }

    void keepTies(void *object, VN_GrafType type)
    {
        if (__VN_GrafNode *node = object ? VN_findGlData(vn_currentGrafList(), object, type) : nullptr)
            ties.push_back(std::make_unique<Ties>(node));
    }

    void forget()
    {
        isGone = false;
        --material->deletedUsers;
        users.clear();
        ties.clear();
    }

    void putBack()
    {
        isGone = false;
        --material->deletedUsers;
        for (const auto &each : ties)
            each->restoreShaders(material);
        {
            const TemporaryValue keepsName(VN_uniqueNameFlag, 0);
            vn_addMaterialElements(material);
        }
        for (const MaterialUser &owner : users)
            owner.addToModel(material);
        for (const auto &each : ties)
            each->restore();

        users.clear();
        ties.clear();
    }

    __VN_Material *material;
    bool isGone = false, wasMade;
    std::vector<MaterialUser> users;
    std::vector<std::unique_ptr<Ties>> ties;
};

// The node of a material that was merged into another one. The material loses its node, but its element stays.
class MaterialNode : public State
{
  public:
    explicit MaterialNode(const __VN_GrafNode *node) : material(vn_materialOf(node)), colour(node->colour) {}
    // Once the merge can't be undone any more, the element would only keep its name from others.
    ~MaterialNode() override
    {
        const __VN_Elem *elem = vn_elementOf(material);
        if (!elem || elem->grafNode)
            return;
        const TemporaryValue unsaved(VN_historyActive, 1); // its textures aren't saved again
        VN_edDisposeMaterial(material, /*freeIt=*/1);
    }

    bool exchange(Changes &) override
    {
        VN_ElemDict *dict = vn_currentDict();
        int index = VN_elemdictFindElemByData(dict, chapters::materials, material);
        if (index < 0)
            index = VN_elemdictFindElemByDelData(dict, chapters::materials, material);
        __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::materials, index);
        if (elem && elem->grafNode) {
            colour = elem->grafNode->colour;
            vn_materialRemoveNode(elem);
        } else if (elem) {
            __VN_GrafNode *node = newNodeOf(material, VN_GRAF_MATERIAL, /*isSelected=*/false);
            VN_edElementSetDeleteFlag(elem, chapters::materials, index, /*del=*/0, material, node);
            elem->grafNode = node; // also for an element that was never deleted
            if (node)
                node->colour = colour;
        }
        return true;
    }
    std::vector<const void *> subjects() const override { return {material}; }

  private:
    __VN_Material *material;
    int colour;
};

// Which materials a model and its polygons use
class UsedMaterials : public State
{
  public:
    explicit UsedMaterials(const __VN_GrafNode *node) : object(node), saved(vn_modelOf(node)) {}

    bool isIdle() const override
    {
        __VN_Model *model = object.model();
        return model && Materials(model) == saved;
    }

    bool exchange(Changes &) override
    {
        __VN_Model *model = object.model();
        if (!model)
            return true;
        Materials now(model);
        std::swap(now, saved);
        now.apply(model);
        return true;
    }
    const void *materialOwner() const override { return object.record(); }

  private:
    struct Materials {
        explicit Materials(__VN_Model *model)
            : list(model->mtrl, model->mtrl + model->nbMtrl), current(model->curMtrl)
        {
            eachPolygon(model, [this](const VN_Polygon &polygon) { polygons.push_back(polygon.material); });
        }
        bool operator==(const Materials &) const = default;

        // If the number of polygons has changed since, polygons keep their materials.
        void apply(__VN_Model *model) const
        {
            std::vector<__VN_Material *> present;
            std::copy_if(list.begin(), list.end(), std::back_inserter(present),
                         [](__VN_Material *material) { return vn_elementOf(material) != nullptr; });
            vn_modelSetMaterials(model, present);
            size_t count = 0, next = 0;
            eachPolygon(model, [&](const VN_Polygon &) { ++count; });
            if (count == polygons.size())
                eachPolygon(model, [&](VN_Polygon &polygon) { polygon.material = polygons[next++]; });
            vn_modelMakeMaterialCurrent(model, std::min(current, model->nbMtrl));
            vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
            VN_modelTouchDefinition(model);
        }

        std::vector<__VN_Material *> list;
        int current;
        std::vector<int16_t> polygons;
    };

    Object object;
    Materials saved;
};

} // namespace

void vn_modelSaveHistoryMaterials(__VN_Model *model)
{
    if (!commandIsOpen() || !records() || !VN_addInDictionary || stepHoldsMaterials(model))
        return;
    if (const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL))
        save(std::make_unique<UsedMaterials>(node));
}

void vn_materialSaveHistoryNode(__VN_Material *material)
{
    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), material, VN_GRAF_MATERIAL);
    if (node && commandIsOpen() && records())
        save(std::make_unique<MaterialNode>(node));
}

bool vn_materialSaveHistoryDelete(__VN_Material *material)
{
    const __VN_Elem *elem = records() ? vn_elementOf(material) : nullptr;
    if (!elem || (commandIsOpen() && isNewObject(material)))
        return false; // made by the same command, so it needn't come back
    // The models are saved first, so that undo brings the material back before they use it.
    for (__VN_Model *model : vn_usersOf<__VN_Model>(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS))
        vn_modelSaveHistoryMaterials(model);
    save(std::make_unique<MaterialExistence>(material, /*deleted=*/true));
    return true;
}

void history::saveNewMaterial(__VN_GrafNode *node)
{
    saveFirst(std::make_unique<MaterialExistence>(vn_materialOf(node), /*deleted=*/false));
}
