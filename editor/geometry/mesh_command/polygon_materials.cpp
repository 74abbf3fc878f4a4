// A mesh can have several materials: each polygon has the index of one in the model's list. These commands work on the
// selected mesh and its current material.

#include <string>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/material.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/history.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/mesh_command/shown_meshes.h"
#include "editor/matter/editors.h"

// Returns the only selected mesh. Null: there is none, and the user was told.
static __VN_Model *selectedMesh()
{
    const VN_GrafList *list = vn_currentGrafList();
    const char *refusal = nullptr;
    __VN_Model *model = nullptr;
    // The tests build on each other: the list must exist before its selection is read, and the
    // model is only set once something is selected.
    if (!list || list->multiSelect)
        refusal = "Polygon materials need single selection mode.";
    else if (!list->lastSelected)
        refusal = "A model must be selected.";
    else if (model = vn_modelOf(list->lastSelected); !vn_modelIsMesh(model))
        refusal = " Polygon material can be used only with polygon mesh.";
    if (!refusal)
        return model;
    displayStatusWarning(refusal);
    return nullptr;
}

// Select is called with a polygon and returns whether it is to be selected, so the result replaces
// the former selection.
template <class Select>
static void selectAll(Select select)
{
    if (__VN_Model *model = selectedMesh())
        vn_selectPolygons(model, select);
}

void vn_selectPolygonAll()
{
    selectAll([](const VN_Polygon &) { return true; });
}

void vn_unselectPolygonAll()
{
    selectAll([](const VN_Polygon &) { return false; });
}

void vn_togglePolygonAll()
{
    selectAll([](const VN_Polygon &polygon) { return !(polygon.flags & VN_POLYGON_SELECTED); });
}

// ---- The current material

static void showCurrent(__VN_Model *model)
{
    if (model->nbMtrl == 0) {
        displayStatusWarning(" Selected model has no material.");
        return;
    }

    const bool isGlobal = model->curMtrl == 0;
    // An index outside the list is moved to the last material: with 3 materials, 5 becomes 2. This
    // must come before the name is read below.
    if (model->curMtrl < 0 || model->curMtrl >= model->nbMtrl)
        vn_modelMakeMaterialCurrent(model, model->nbMtrl - 1);
    vn_printMessage(VN_SEVERITY_STATUS,
                    isGlobal ? " Global material '%s' is current." : " Material '%s' is current.",
                    model->mtrl[model->curMtrl]->name);
    // The selection follows the current material, so the user sees which polygons have it.
    vn_selectPolygons(model, [&](const VN_Polygon &polygon) { return polygon.material == model->curMtrl; });
}

static void stepCurrent(int step)
{
    __VN_Model *model = selectedMesh();
    if (!model)
        return;
    // At either end of the list the current material stays: with 3 materials, a step from 2 to 3
    // is ignored. It is shown again all the same, which is all that a step of 0 does.
    if (const int next = model->curMtrl + step; next >= 0 && next < model->nbMtrl)
        vn_modelMakeMaterialCurrent(model, next);
    showCurrent(model);
}

void vn_currentPolygonIndex()
{
    stepCurrent(/*step=*/0);
}

void vn_previousPolygonIndex()
{
    stepCurrent(-1);
}

void vn_nextPolygonIndex()
{
    stepCurrent(1);
}

// ---- Other materials for the selected polygons

static void assignToSelected(__VN_Model *model, int material)
{
    // The history must be saved before the first polygon is changed.
    vn_modelSaveHistoryMaterials(model);
    vn_forShownMeshes(model, [&](VN_Mesh *mesh) {
        for (int i = 0; i < mesh->nbPolygons; ++i)
            if (mesh->polygons[i].flags & VN_POLYGON_SELECTED)
                mesh->polygons[i].material = int16_t(material);
        vn_meshChanged(mesh);
    });
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
}

namespace
{
// A copy of the materials and the selection of polygons
class PolygonLooks
{
  public:
    explicit PolygonLooks(const __VN_Model *model)
    {
        // Read from the current definition alone; restore() applies it by polygon number to each
        // shown mesh.
        const auto *mesh = static_cast<const VN_Mesh *>(model->data[model->curdef]);
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            looks.push_back({mesh->polygons[i].material, mesh->polygons[i].flags});
            isAnySelected = isAnySelected || mesh->polygons[i].flags & VN_POLYGON_SELECTED;
        }
    }

    bool hasSelected() const { return isAnySelected; }

    void restore(__VN_Model *model) const
    {
        vn_forShownMeshes(model, [&](VN_Mesh *mesh) {
            // The second limit guards a mesh with fewer polygons than the one that was copied.
            for (size_t i = 0; i < looks.size() && int(i) < mesh->nbPolygons; ++i) {
                mesh->polygons[i].material = looks[i].material;
                mesh->polygons[i].flags = looks[i].flags;
            }
            vn_meshChanged(mesh);
            // The flags were written directly, so the lists that depend on them have to be brought
            // up to date.
            VN_meshUpdatePolygonLists(mesh);
        });
    }

  private:
    struct Look {
        int16_t material;
        uint16_t flags;
    };
    std::vector<Look> looks;
    bool isAnySelected = false;
};
} // namespace

int vn_newPolygonIndex(int openEditor)
{
    __VN_Model *model = selectedMesh();
    if (!model)
        return 0;
    // The copy must be made before the assignment below. It also tells whether there is anything
    // to assign to.
    const PolygonLooks before(model);
    if (!before.hasSelected()) {
        displayStatusWarning(" No selected polygon.");
        return 0;
    }

    const int former = model->curMtrl;
    // The count is the index of the material that comes next: with materials 0 and 1, the polygons
    // get 2. Until that material is added, the index points past the end of the list.
    assignToSelected(model, model->nbMtrl);
    vn_modelMakeMaterialCurrent(model, model->nbMtrl);
    if (!openEditor)
        return 1; // the caller sets the material

    if (vn_materialDialog()) {
        VN_cleanUpTriangle(/*onlySelected=*/1);
        showCurrent(model);
        return 1;
    }
    // The order matters: showCurrent() selects the polygons of the former material, so the user's
    // own selection must be restored after it.
    vn_modelMakeMaterialCurrent(model, former);
    showCurrent(model);
    before.restore(model);
    return 0;
}

void vn_selectPolygonByIndex()
{
    __VN_Model *model = selectedMesh();
    if (!model)
        return;
    if (model->curMtrl < 0 || model->curMtrl >= model->nbMtrl) {
        displayStatusWarning("A material must be selected.");
        return;
    }

    assignToSelected(model, model->curMtrl);
    // Widens the selection from the polygons just assigned to all that have this material.
    vn_selectPolygons(model, [&](const VN_Polygon &polygon) { return polygon.material == model->curMtrl; });
    VN_cleanUpTriangle(/*onlySelected=*/1);
}

// ---- A map of many colours

int vn_meshColourPolygons(VN_Mesh *mesh)
{
    // Goes through the polygons once and gives each the lowest colour that no coloured neighbour
    // has. The result is the highest index used, not the number of colours.
    int highest = 0;
    // -1 marks polygons that have no colour yet, so old materials aren't taken for colours of
    // neighbours.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        mesh->polygons[i].material = -1;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        // One bit for each colour found around the polygon: neighbours with 0, 1 and 3 give binary
        // 1011, and the first free colour is 2.
        unsigned usedColours = 0;
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (const int number = polygon.nodes[k].edge) {
                const VN_Edge &edge = vn_meshEdge(mesh, number);
                // The sign of the number tells which side of the edge this polygon is on; the
                // neighbour is on the other one. -1 means the edge has no second polygon.
                const int neighbor = number > 0 ? edge.polygon2 : edge.polygon1;
                if (neighbor != -1 && mesh->polygons[neighbor].material != -1)
                    usedColours |= 1u << mesh->polygons[neighbor].material;
            }

        int colour = 0;
        while (colour < VN_POLYGON_COLOURS && usedColours >> colour & 1)
            ++colour;
        // If the neighbours use up all colours, the search ends at VN_POLYGON_COLOURS and the
        // remainder makes it 0. The polygon then has the same colour as a neighbour.
        polygon.material = int16_t(colour % VN_POLYGON_COLOURS);
        highest = std::max(highest, int(polygon.material));
    }
    vn_meshChanged(mesh);
    return highest;
}

void vn_colourModel(__VN_Model *model)
{
    vn_modelSaveHistoryMaterials(model);
    // Removes from the end until the list is empty or a material can't be removed.
    while (model->nbMtrl > 0 && vn_modelRemoveMaterial(model, model->mtrl[model->nbMtrl - 1]))
        ;
    int highest = 0;
    vn_forShownMeshes(model, [&](VN_Mesh *mesh) { highest = vn_meshColourPolygons(mesh); });

    static constexpr VN_Vector palette[VN_POLYGON_COLOURS] = {{1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                                              {0, 1, 1}, {0, 0, 1}, {1, 0, 1}};
    // The polygons hold indices from 0 to highest, so one material more than highest is needed.
    // The loop ends early if one can't be added.
    for (int i = 0; i <= highest && VN_mdlAddDefaultMaterial(model); ++i) {
        __VN_Material *material = model->mtrl[i];
        VN_copyMaterialShaders(material, &VN_defaultMaterial);
        const VN_Vector &colour = palette[i];
        material->diffuse = {colour.x, colour.y, colour.z, material->diffuse.alpha};
        // The ambient colour is half as bright: red gives (0.5, 0, 0). Both alphas stay as the
        // default material set them.
        material->ambient = {colour.x / 2, colour.y / 2, colour.z / 2, material->ambient.alpha};
    }
}

void vn_materialAutomaticColour()
{
    VN_GrafList *list = vn_currentGrafList();
    bool isMesh = false;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        // A node that isn't selected gives null, which is then passed over like a model that isn't
        // a mesh.
        __VN_Model *model = node->selected ? vn_modelOf(node) : nullptr;
        if (!vn_modelIsMesh(model))
            continue;
        isMesh = true;
        // 0 is the first answer, Replace. Cancel ends the whole command, and models coloured
        // before it keep their new materials.
        if (model->nbMtrl > 0 && VN_dialogRequest2("The selected polygon mesh already has", "material(s).",
                                                   "Do you want to replace them ?", "Replace", "Cancel") != 0)
            return;
        vn_colourModel(model);
    }
    if (!isMesh)
        return displayStatusWarning("A mesh must be selected.");
    VN_cleanUpTriangle(/*onlySelected=*/0);
}
