// Materials on models. The first in a model's list is its global material, which all polygons show that have no other;
// the rest are local materials of a mesh, whose polygons store an index into the list.

#include <algorithm>
#include <stdio.h>
#include <stdlib.h>
#include <utility>

#include "core/database/elemdict/elemname.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/udf.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/question.h"
#include "core/system/status.h"

// The polygons of a mesh model, in each of its shapes and working copies: calls apply(polygon, number).
template <class Apply>
static void forPolygons(__VN_Model *model, Apply apply)
{
    // Only mesh models keep polygons in their shapes, so the cast below would be wrong for any
    // other type, and callers needn't check the type themselves.
    if (model->type != VN_MODELTYPE_MESH)
        return;

    int next = 0;
    while (auto *mesh = static_cast<VN_Mesh *>(VN_modelNextDefGet(model, &next)))
        for (int i = 0; i < mesh->nbPolygons; ++i)
            apply(mesh->polygons[i], i);
}

// Returns the position of the material in the model's list, which is also the number that polygons
// store, or -1 if the model doesn't have it. A model without a list gives -1 too.
static int findMaterial(const __VN_Model *model, const __VN_Material *material)
{
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i)
        if (model->mtrl[i] == material)
            return i;
    return -1;
}

// A flag for each polygon of the present shape that says whether it is selected; empty if none is.
static std::vector<bool> selectedPolygons(const __VN_Model *model)
{
    std::vector<bool> selected;
    if (model->type != VN_MODELTYPE_MESH || model->nbdef == 0)
        return selected;

    // Only the shape at curdef is read, although a model can have several. VN_materialAssociate
    // then applies these flags by polygon number to the other shapes as well.
    const auto *shape = static_cast<const VN_Mesh *>(model->data[model->curdef]);
    bool isAny = false;
    for (int i = 0; i < shape->nbPolygons; ++i) {
        selected.push_back(shape->polygons[i].flags & VN_POLYGON_SELECTED);
        isAny = isAny || selected.back();
    }
    // An empty result lets callers test for a selection with empty(), instead of looking through
    // flags that are all false.
    return isAny ? selected : std::vector<bool>();
}

// Texture coordinates that are stored in the polygons

static __VN_LclMap *findUvTexture(const __VN_Model *model, int index)
{
    // A negative index picks the model's own textures instead of those of a material. Other
    // indexes aren't checked, so they must come from findMaterial or be below nbMtrl.
    __VN_LclMap *texture = index < 0 ? model->txt : model->mtrl[index]->texture2D;
    while (texture && texture->method != VN_T2D_UV)
        texture = texture->next;
    return texture;
}

// Models that aren't meshes get index -1 here, which gives false. The test index >= 0 also keeps
// findUvTexture from falling back to the model's own textures when the material isn't in the list.
bool vn_hasUvTexture(const __VN_Model *model, const __VN_Material *material)
{
    const int index = model->type == VN_MODELTYPE_MESH ? findMaterial(model, material) : -1;
    return index >= 0 && findUvTexture(model, index);
}

void vn_projectUvTexture(__VN_Model *model, const __VN_Material *material, int projection)
{
    // VN_T2D_UV is left out because it means that coordinates are already stored, so there is
    // nothing to project from.
    const bool isProjection =
        projection >= VN_T2D_XY && projection <= VN_T2D_SPHERICAL && projection != VN_T2D_UV;
    if (!isProjection || !vn_hasUvTexture(model, material))
        return;

    const int index = findMaterial(model, material);
    __VN_LclMap *texture = findUvTexture(model, index);
    // The texture takes the projection's method only while the coordinates are computed. It must
    // go back to VN_T2D_UV afterwards, or findUvTexture would no longer find it.
    texture->method = int16_t(projection);
    VN_meshProjection2Uv(model, texture, /*recursive=*/1, index);
    texture->method = VN_T2D_UV;
}

static void resetUvTexture(__VN_Model *model, int index, bool ask)
{
    if (model->type != VN_MODELTYPE_MESH || !findUvTexture(model, index))
        return;
    if (!ask || VN_systemWarning("Re-initialize the local ", "UV textures to 0.0?", ""))
        VN_meshInitializeUv(model, /*recursive=*/1, index);
}

// Adding materials to models and removing them

static bool append(__VN_Model *model, __VN_Material *material)
{
    // Room for one more pointer than the list has now. If the allocation fails, neither the list
    // pointer nor the count in the model changes. The relation between model and material is left
    // to the callers.
    const size_t size = sizeof(__VN_Material *) * (size_t(model->nbMtrl) + 1);
    auto **list = static_cast<__VN_Material **>(VN_realloc(model->mtrl, size));
    if (!list)
        return false;

    list[model->nbMtrl++] = material;
    model->mtrl = list;
    return true;
}

// Adds the material to the model if it is new there, gives it to the selected polygons and makes
// it current. With force, the selection is ignored and no polygon changes its material. Without
// force, something must be selected, unless the model has no material yet. Returns 1 on success
// and 0 if nothing was associated.
int VN_materialAssociate(__VN_Model *model, __VN_Material *material, int force, int askProjection,
                         int projection)
{
    if (!model || !material)
        return 0;

    const std::vector<bool> selected = force ? std::vector<bool>() : selectedPolygons(model);
    const int known = findMaterial(model, material);
    // A new material will be appended, so its index is the present length of the list: with
    // materials 0 and 1 it becomes 2. A known one keeps its place and isn't listed twice.
    const int index = known < 0 ? model->nbMtrl : known;
    const bool isWanted = force || !selected.empty() || model->nbMtrl == 0;
    // The state for undo must be saved before append changes the list.
    if (isWanted)
        vn_modelSaveHistoryMaterials(model);
    if (!isWanted || (known < 0 && !append(model, material)))
        return 0;

    forPolygons(model, [&](VN_Polygon &polygon, int number) {
        // The flags come from the present shape, and another shape may have more polygons than
        // there are flags. The check of the size covers those, and also the empty list that force
        // gives.
        if (number < int(selected.size()) && selected[number])
            polygon.material = int16_t(index);
    });
    vn_modelMakeMaterialCurrent(model, index);
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    // A material that was already in the list got its relation when it was added.
    if (known < 0)
        VN_edModelSetMaterial(model, material);
    if (!askProjection)
        vn_projectUvTexture(model, material, projection);
    return 1;
}

// Takes the material out of the model's list and repairs the indexes in its polygons. The material
// itself isn't disposed of here; vn_modelRemoveMaterial does that. relax also ends the relation
// between the two.
int VN_materialDisassociate(__VN_Model *model, __VN_Material *material, int relax, int askReset)
{
    const int index = model && material ? findMaterial(model, material) : -1;
    // The global material can go only if it is the last one left. Otherwise the first local
    // material would move to place 0 and become global.
    if (index < 0 || (index == 0 && model->nbMtrl > 1))
        return 0;

    vn_modelSaveHistoryMaterials(model);
    // This must happen while the material is still in the list, since the texture is looked up
    // through its index.
    resetUvTexture(model, index, askReset);
    // Closes the gap: removing index 1 from A, B, C moves C to place 1, and the count then drops
    // to 2.
    std::copy(model->mtrl + index + 1, model->mtrl + model->nbMtrl, model->mtrl + index);
    if (--model->nbMtrl == 0) {
        free(model->mtrl);
        model->mtrl = nullptr;
    }
    // The material that moved into the gap becomes current, or the new last one if the end was
    // removed: index 2 of three gives min(2, 1) = 1. An empty list gives 0.
    vn_modelMakeMaterialCurrent(model, std::max(0, std::min(index, model->nbMtrl - 1)));

    // Polygons of the removed material fall back to the global one, and higher indexes follow the
    // shift. If index 1 goes, 1 becomes 0, 3 becomes 2, and 0 stays.
    forPolygons(model, [=](VN_Polygon &polygon, int) {
        if (polygon.material == index)
            polygon.material = 0;
        else if (polygon.material > index)
            --polygon.material;
    });
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    if (relax)
        VN_edModelRelaxMaterial(model, material);
    VN_modelTouchDefinition(model);
    return 1;
}

// The order matters for undo: the material must be restored before the model uses it.
bool vn_modelRemoveMaterial(__VN_Model *model, __VN_Material *material)
{
    const __VN_Elem *elem = vn_elementOf(material);
    // Users must be counted before the material is disassociated, because that call removes this
    // model from them.
    const bool isLast =
        vn_usersOf<__VN_Model>(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS) == std::vector{model};
    const int index = findMaterial(model, material);
    // The same condition as in VN_materialDisassociate, tested first so that a refusal leaves no
    // history behind.
    if (index < 0 || (index == 0 && model->nbMtrl > 1))
        return false;

    vn_modelSaveHistoryMaterials(model);
    if (isLast)
        vn_materialSaveHistoryDelete(material);
    VN_materialDisassociate(model, material, /*relax=*/1, /*askReset=*/1);
    if (!VN_materialStillUsed(material))
        VN_edDisposeMaterial(material, /*freeIt=*/1);
    return true;
}

// Replaces the whole list and the relations that go with it. It saves no history itself, so a
// caller that wants undo must do so before, as looks::assign does.
void vn_modelSetMaterials(__VN_Model *model, std::span<__VN_Material *const> materials)
{
    // The old relations are ended while the old list still exists to name the materials.
    for (int i = 0; i < model->nbMtrl; ++i)
        VN_edModelRelaxMaterial(model, model->mtrl[i]);
    free(std::exchange(model->mtrl, nullptr));
    model->nbMtrl = 0;
    // A material that was removed before may still have a relation, in another order.
    for (__VN_Material *material : materials)
        VN_edModelRelaxMaterial(model, material);
    for (__VN_Material *material : materials)
        if (append(model, material))
            VN_edModelSetMaterial(model, material);

    // Polygons keep their numbers, which now refer to the new list. Only those past its end fall
    // back to the global material: with two new materials, 1 stays and 2 becomes 0.
    forPolygons(model, [=](VN_Polygon &polygon, int) {
        if (polygon.material >= model->nbMtrl)
            polygon.material = 0;
    });
    vn_modelMakeMaterialCurrent(model, std::min(model->curMtrl, model->nbMtrl));
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    VN_modelTouchDefinition(model);
}

// Replaces the selection of polygons by those that show the current material. In a model without
// materials nothing stays selected.
static void selectPolygonsOfCurrent(__VN_Model *model)
{
    forPolygons(model, [=](VN_Polygon &polygon, int) {
        const bool isSelected = model->nbMtrl > 0 && polygon.material == model->curMtrl;
        // Clears only the selection bit before setting it anew, so the other flags of the polygon
        // survive.
        polygon.flags =
            uint16_t((polygon.flags & ~VN_POLYGON_SELECTED) | (isSelected ? VN_POLYGON_SELECTED : 0));
    });

    if (model->type != VN_MODELTYPE_MESH)
        return;
    // A second pass over the meshes, since the lists are updated once for each mesh, after all its
    // flags are final.
    int next = 0;
    while (void *mesh = VN_modelNextDefGet(model, &next))
        VN_meshUpdatePolygonLists(static_cast<VN_Mesh *>(mesh));
}

int VN_materialSetCurrent(__VN_Model *model, __VN_Material *material)
{
    const int index = model && material ? findMaterial(model, material) : -1;
    if (index < 0)
        return 0;

    vn_modelMakeMaterialCurrent(model, index);
    selectPolygonsOfCurrent(model);
    return 1;
}

int VN_mdlAddDefaultMaterial(__VN_Model *model)
{
    if (!model || model->type == VN_MODELTYPE_METABALL)
        return 0;
    __VN_Material *material = VN_materialCopy(&VN_defaultMaterial);
    if (!material)
        return 0;
    vn_modelSaveHistoryMaterials(model);
    // Nothing else refers to the copy yet, so it is disposed of here if it can't enter the list.
    if (!append(model, material)) {
        VN_materialDispose(/*model=*/nullptr, &material);
        return 0;
    }

    vn_modelMakeMaterialCurrent(model, model->nbMtrl - 1);
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    const char *name = VN_elemdictGetNewName(vn_currentDict(), chapters::materials, "mat");
    // A name that is too long for the field is cut off, and always ends with a zero.
    snprintf(material->name, sizeof material->name, "%s", name);
    VN_graflistAddData(vn_currentGrafList(), material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_edModelSetMaterial(model, material);
    return 1;
}

// Returns 1 if the material may be deleted. It may not if any model uses it as global material
// beside local ones, the case that VN_materialDisassociate refuses too.
int VN_materialDeleteCheck(__VN_GrafNode *node)
{
    __VN_Material *material = vn_materialOf(node);
    const __VN_Elem *elem = vn_elementOf(material);
    if (!elem)
        return 0;

    for (const __VN_Model *model : vn_usersOf<__VN_Model>(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS))
        if (model->nbMtrl > 1 && model->mtrl[0] == material) {
            VN_displayStatusMessage("A global material with local ones can't be deleted.");
            return 0;
        }
    return 1;
}

// Shaders of an edited material

void vn_materialMoveShaders(__VN_Material *destination, __VN_Material *source)
{
    if (!destination || !source || destination == source)
        return;

    // Goes through the three shader fields by pointers to members, so that each shader moves
    // between the same fields of both materials.
    for (__VN_UDF *__VN_Material::*shader :
         {&__VN_Material::materialShader, &__VN_Material::volumeShader, &__VN_Material::shadowShader})
        vn_udfHandOver(destination, chapters::materials, &(destination->*shader), &(source->*shader));
}

// The user's commands

static bool isMetaball(const __VN_Model *model)
{
    return model && model->type == VN_MODELTYPE_METABALL;
}

// Whether this model, a descendant, or a later brother with its descendants is selected.
static bool isAnySelected(__VN_Model *model)
{
    for (; model; model = VN_modelNextNode(model)) {
        const __VN_Elem *elem = vn_elementOf(model);
        if (elem && elem->deleteState == VN_ELEM_LIVE && VN_grafNodeIsSelected(elem->grafNode))
            return true;
    }
    return false;
}

// Returns 1 as soon as one selected node has either type and isn't a metaball. If one of the types
// is VN_GRAF_MODEL, selected models below a model node count too, even if that node isn't selected
// itself. Otherwise the user gets a message and the result is 0.
int vn_materialOpCheck(VN_GrafType typeA, VN_GrafType typeB)
{
    const bool countsDescendants = typeA == VN_GRAF_MODEL || typeB == VN_GRAF_MODEL;
    __VN_GrafNode *node = nullptr;
    while (VN_nextGrafnode(vn_currentGrafList(), &node)) {
        const bool isModel = vn_graftypeIsModel(node->type);
        // Stays null for nodes that aren't models. isMetaball accepts null, so such nodes are
        // judged by their type alone.
        __VN_Model *model = isModel ? vn_modelOf(node) : nullptr;
        if (VN_grafNodeIsSelected(node) && (node->type == typeA || node->type == typeB) && !isMetaball(model))
            return 1;
        if (countsDescendants && node->type == VN_GRAF_MODEL && isAnySelected(model))
            return 1;
    }

    VN_displayStatusMessage("Invalid selection for this operation.");
    return 0;
}
