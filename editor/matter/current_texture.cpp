// The texture on which the user works, and its numbers in the control panel

#include <cmath>

#include "core/database/settings.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "editor/matter/current_texture.h"
#include "editor/matter/pick_command.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/ui/canvas.h"

// ---- The control panel

// Numbers of the support while it is shown, otherwise of the picture on it

void VN_displayTxtScal(__VN_LclMap *texture)
{
    vn_showInPanel(VN_CELL_SCALE_X,
                   VN_shwSup ? texture->scal : VN_Vector{texture->uScale, texture->vScale, 0});
}

void VN_displayTxtRot(__VN_LclMap *texture)
{
    // The angles are stored in radians but shown in degrees, so a stored 1.5708 appears as 90.
    // Unlike scale and translation, the rotation is the same whether or not VN_shwSup is set.
    constexpr float DEGREES_PER_RADIAN = 57.29577951f;
    vn_showInPanel(VN_CELL_ROTATE_X,
                   {texture->rot.x * DEGREES_PER_RADIAN, texture->rot.y * DEGREES_PER_RADIAN,
                    texture->rot.z * DEGREES_PER_RADIAN});
}

void VN_displayTxtTrans(__VN_LclMap *texture)
{
    vn_showInPanel(VN_CELL_TRANSLATE_X,
                   VN_shwSup ? texture->trans : VN_Vector{texture->uOffset, texture->vOffset, 0});
}

// ---- Messages

static void tellCurrent(__VN_LclMap *texture, int transform)
{
    // A null texture and a texture without a name both print NO_NAME, so callers may pass the
    // current texture unchecked.
    vn_printMessage(VN_SEVERITY_STATUS, " %s texture '%s' is current.",
                    VN_globalTextures ? "Model" : "Material",
                    texture && texture->name ? texture->name : "NO_NAME");
    if (transform && texture) {
        VN_displayTxtScal(texture);
        VN_displayTxtTrans(texture);
    } else if (transform) {
        // There is no texture to take numbers from, so the counter is reset instead.
        VN_resetCounter();
    }
}

// Looks only at the last selected node, whereas the stepping commands go through the whole
// selection. Without a selected model it returns silently, even if verbose is set.
void VN_currentCurrentMap(int transform, int verbose)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list || !list->lastSelected || !vn_graftypeIsModel(list->lastSelected->type))
        return;

    __VN_Model *model = vn_modelOf(list->lastSelected);
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    // The order of the tests matters: the first one catches a null material, so the third can read
    // material->texture2D. The result stays null if there is something to report on.
    const char *missing = !VN_globalTextures && !material              ? " Selected model has no material."
                          : VN_globalTextures && !model->txt           ? " No model texture."
                          : !VN_globalTextures && !material->texture2D ? " No material texture."
                                                                       : nullptr;
    if (missing) {
        if (verbose)
            VN_statusDisplayMessage(missing, VN_SEVERITY_WARNING);
        return;
    }

    tellCurrent(VN_modelGetCurrentTexture(model), transform);
}

// ---- Changes

// Makes another texture current. direction -1: the previous one, 1: the next one; after the last one follows the
// first
static void step(__VN_Model *model, int direction, int transform)
{
    __VN_Material *material = vn_modelCurrentMaterial(model);
    // The chain belongs to the model or to its current material, depending on VN_globalTextures. A
    // null start covers both a missing material and an empty chain; the message below tells them
    // apart.
    __VN_LclMap *first = VN_globalTextures ? model->txt : material ? material->texture2D : nullptr;
    if (!first) {
        VN_statusDisplayMessage(VN_globalTextures ? "Selected model has no global texture."
                                : material        ? "Current material has no texture."
                                                  : "A material must be selected.",
                                VN_SEVERITY_WARNING);
        return;
    }

    // A reference to the pointer itself, so that the assignment below changes the model or the
    // material. In material mode the material can't be null here, since a first texture was found.
    __VN_LclMap *&current = VN_globalTextures ? model->gTxt : material->lastTexture2D;
    __VN_LclMap *next = first;
    // With the chain A, B, C, going forward from C gives A, and from no current texture also A.
    // Going back from B stops at A, whose next is B. From A the test current == first keeps the
    // loop running to the end, which gives C; without a current texture it ends at C too.
    if (direction > 0 && current)
        next = current->next ? current->next : first;
    else if (direction < 0)
        while (next->next && (next->next != current || current == first))
            next = next->next;
    current = next;
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
    tellCurrent(current, transform);
}

static void stepSelected(int direction, int transform)
{
    vn_forSelected([=](__VN_GrafNode *, __VN_Model *model, __VN_Material *) {
        // Nodes without a model are passed over; each model steps through its own chain.
        if (model)
            step(model, direction, transform);
    });
}

void vn_txtPreviousCurrent(int transform)
{
    stepSelected(/*direction=*/-1, transform);
}

void vn_txtNextCurrent(int transform)
{
    stepSelected(/*direction=*/1, transform);
}

// Adds the normals without weighting them by area and scales the sum to length 1. Returns zero if
// nothing is selected or if the normals cancel out, such as (0, 0, 1) and (0, 0, -1); the limit
// avoids a division by a tiny length.
static VN_Vector normalOfSelected(const VN_Mesh *mesh)
{
    VN_Vector sum = {0, 0, 0};
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (mesh->polygons[i].flags & VN_POLYGON_SELECTED)
            sum = sum + mesh->polygons[i].normal;
    const float length = std::hypot(sum.x, sum.y, sum.z);
    return length > 1e-4f ? sum * (1 / length) : VN_Vector{0, 0, 0};
}

void vn_txtAlignOnPolygons()
{
    __VN_Model *model = nullptr;
    // If several models are selected, the last one visited is used.
    vn_forSelected([&](__VN_GrafNode *, __VN_Model *selected, __VN_Material *) {
        if (selected)
            model = selected;
    });
    // Only a mesh has a definition that may be cast to VN_Mesh below, so the type must be tested
    // first.
    __VN_LclMap *texture =
        model && model->type == VN_MODELTYPE_MESH ? VN_modelGetCurrentTexture(model) : nullptr;
    if (!texture)
        return;

    const VN_Vector normal = normalOfSelected(static_cast<const VN_Mesh *>(model->definition));
    // Cleared first, so that a zero normal leaves the projection unrotated.
    texture->rot = {0, 0, 0};
    if (normal.x != 0 || normal.y != 0 || normal.z != 0) {
        // Align the axis of the projection with the normal.
        float matrix[4][4], back[4][4];
        if (texture->method == VN_T2D_XY)
            VN_matrixZAlign(&normal, matrix);
        else if (texture->method == VN_T2D_XZ)
            VN_matrixYAlign(&normal, matrix);
        else
            VN_matrixXAlign(&normal, matrix);
        // The transpose of a rotation matrix is its inverse, so the angles are extracted from the
        // opposite turn to the one that the align function built.
        VN_matrixTranspose(matrix, back);
        VN_matrixExtractXyzRotation(back, &texture->rot);
    }
    VN_texture2DSetDirty(texture);
    VN_displayTxtRot(texture);
}
